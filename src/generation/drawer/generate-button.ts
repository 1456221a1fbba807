import { html, type TemplateResult } from 'lit-html';
import type { ImageNode } from '../../canvas/kinds/image/image-node';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { askForKey, hasKey } from '../controls/ask-for-key';
import { chooseOutput } from '../recipes/current-recipe';
import type { Recipe } from '../recipes/recipe';
import { runGenerate } from './runs/run-generate';

/** Between the first press and the one that counts, in milliseconds. */
const TO_CONFIRM = 4000;

/** Whoever presses again sooner than this has not read yet what there is to confirm, in milliseconds. */
const TO_READ = 500;

/** What the next press starts, and since when: each picture costs money. */
let armed = { at: Number.NEGATIVE_INFINITY, order: '' };

/** Has pictures made of the selected images, or says how that goes. `redraw` draws the panel anew. */
export function generateButton(images: readonly ImageNode[], recipe: Recipe, redraw: () => void): TemplateResult {
  const status = images.map((image) => workOn(image)?.words).find((each) => each !== undefined);
  const total = images.length * recipe.batch;
  // Another selection is another order, which nobody has confirmed.
  const { engineId, model, size, batch } = recipe;
  const order = JSON.stringify([images.map(({ vdId }) => vdId), engineId, model, size, batch]);
  const sinceArmed = (at: number) => (armed.order === order ? at - armed.at : TO_CONFIRM);
  const isArmed = sinceArmed(performance.now()) < TO_CONFIRM;
  const press = ({ timeStamp }: MouseEvent) => {
    const since = sinceArmed(timeStamp);
    if (since < TO_READ) return;
    if (!hasKey(engineId)) {
      void askForKey(engineId, (other) => {
        chooseOutput({ engineId: other, model: undefined });
        redraw();
      });
      return;
    }
    if (since < TO_CONFIRM) {
      armed.order = '';
      void guarded(() => runGenerate(images, recipe));
    } else {
      armed = { at: performance.now(), order };
      say('已就绪：请在 4 秒内再点一次「生成」按钮确认');
      setTimeout(redraw, TO_CONFIRM);
    }
    redraw();
  };
  return html`
    <button
      id="gp-gen"
      class="button primary ${isArmed ? 'armed' : ''}"
      type="button"
      ?disabled=${status !== undefined}
      @click=${press}
    >
      ${icon('generate', 16)}
      <span>${status ?? (isArmed ? `再点一次确认生成 ${total} 张` : `生成渲染 ×${total}`)}</span>
    </button>
  `;
}

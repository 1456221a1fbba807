/*
 * Lets the user select areas in a large view of a card's picture, and orders their repainting.
 * What is drawn on the card is first turned into pixels of one canvas. From there, each new
 * selection goes through `select`, which adds it to a history, has the stage show it and updates
 * the shell; `undo` takes the last entry off again. The other choices are plain variables that the
 * templates read anew. `generate` makes a mask from the last entry and closes the editor once the
 * order is made or waiting.
 */
import './editor.css';
import { html, nothing } from 'lit-html';
import { choice } from '../../../canvas/editing/controls/choice';
import { slider } from '../../../canvas/editing/controls/fields';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { mediaOutputDataURL, shownPicture } from '../../../canvas/stage/media/outputs';
import { canvasOf, loadDataURLImage } from '../../../canvas/stage/media/pictures';
import { say } from '../../../canvas/stage/say';
import { REF_UPLOAD_MAX_SIDE } from '../../../providers/requests/small-pictures';
import { guarded } from '../../../shell/guarded';
import { choiceOf } from '../../../shell/settings/setting-rows';
import { asDataURL } from '../../../shell/workers/off-screen';
import { isOnPicture, ontoCopies } from '../../drawing/shapes';
import { inpaintModelOptions } from '../../masked-edit/edit-engines';
import { makeEditor } from '../../workbench/editor-shell';
import { areasOf, type InpaintNode, inpaintModelNow } from '../inpaint-card';
import { aboutInpaintModel } from '../menus';
import { repaint } from '../run-inpaint';
import { type Area, keptOf, NOTHING, type Selected, selectionOf } from './areas';
import { type AreaTool, openPictureStage } from './picture-stage';

const TOOLS: Record<AreaTool, string> = { rect: '框选', lasso: '圈选', wand: '魔术棒' };

/** Opens the picture of a card large, with finer tools to select what is to be repainted. It begins with what is drawn on the card. */
export async function openInpaintEditor(card: InpaintNode, source: CanvasNode): Promise<void> {
  // The node can show another picture before the user has done: what he selects is a part of the one that he has opened.
  const [shown, ontoCopy, ops] = [shownPicture(source), ontoCopies(source), areasOf(card)];
  const address = await mediaOutputDataURL(source, REF_UPLOAD_MAX_SIDE);
  if (!address) throw new Error('这张图没有可用于重绘的图像数据');
  const picture = canvasOf(await loadDataURLImage(address));
  const onto = ontoCopy(picture);
  // Ops that `isOnPicture` refuses are left out. The rest become outlines in pixels of `picture`,
  // the unit in which the stage and the mask count.
  const drawn = ops.filter(isOnPicture).map(({ points }) => points.map((point) => onto.point(point)));
  const begun: Selected = { ...NOTHING, areas: drawn };

  /** All that has been selected, change by change: the last one counts. */
  const history: Selected[] = [begun];
  const selected = () => history.at(-1) ?? NOTHING;
  const options = inpaintModelOptions();
  // Read apart from `options`, so the menu below matches the two by engine and model, and not by
  // identity.
  let option = inpaintModelNow(card);
  let tool: AreaTool = 'rect';
  let tolerance = 26;
  let feather = card.vdInpaintFeather;
  let prompt = '';
  let isRunning = false;

  const shell = makeEditor({
    title: '局部重绘',
    source,
    // Undo is off while only `begun` is left, so the entry that the editor began with stays at the
    // bottom of the history.
    tools: () => html`
      ${choiceOf('选择工具', TOOLS, tool, (id) => change(() => (tool = id)))}
      ${
        tool === 'wand'
          ? slider({
              name: '容差',
              value: tolerance,
              range: { least: 0, most: 100 },
              shown: String(tolerance),
              move: (value) => change(() => (tolerance = value)),
            })
          : nothing
      }
      <span class="editor-gap"></span>
      ${button('撤销', undo, history.length < 2)}
      ${button('反选', () => select({ ...selected(), isInverted: !selected().isInverted }), !selected().areas.length)}
      ${button('清空', () => select(NOTHING), !selected().areas.length)}
    `,
    // Typing writes `prompt` without an update of the shell; `generate` and `lost` read it from
    // there.
    footer: () => html`
      <input
        class="field inpaint-request"
        aria-label="修改要求"
        placeholder="只写要改的内容，例如：把沙发换成深棕色皮质沙发"
        autocomplete="off"
        .value=${prompt}
        @input=${({ currentTarget }: Event) => {
          if (currentTarget instanceof HTMLInputElement) prompt = currentTarget.value;
        }}
      />
      ${choice({
        name: '选择局部重绘模型',
        tip: option ? aboutInpaintModel(option) : '先在设置中填写引擎的 API Key',
        options: options.map((each) => ({
          value: `${each.engineId} ${each.model}`,
          label: each.alias,
          note: aboutInpaintModel(each),
          group: each.engineLabel,
        })),
        value: option ? `${option.engineId} ${option.model}` : '',
        shown: option?.alias ?? '暂无可用模型',
        isLocked: !option,
        choose: (value) =>
          change(() => (option = options.find(({ engineId, model }) => `${engineId} ${model}` === value))),
      })}
      ${slider({
        name: '边缘',
        value: feather,
        range: { least: 0, most: 48 },
        shown: String(feather),
        move: (value) => change(() => (feather = value)),
      })}
      <button class="button primary" type="button" ?disabled=${isRunning || !option} @click=${() => guarded(generate)}>
        ${isRunning ? '重绘中…' : '生成'}
      </button>
    `,
    // What is under way comes onto the canvas all the same.
    lost() {
      if (isRunning) return '';
      // Compared by identity: undoing back to the start gives `begun` itself, and what is drawn on
      // the card is not lost by closing.
      if (selected() !== begun && selected().areas.length) return '选好的区域不会保留。';
      return prompt.trim() && '写好的修改要求不会保留。';
    },
  });
  const stage = openPictureStage(shell.stage, picture, {
    tool: () => tool,
    tolerance: () => tolerance,
    // The inversion is kept: an area that is added to an inverted selection is taken out of what
    // will be repainted.
    take: (area: Area) => select({ ...selected(), areas: [...selected().areas, area] }),
  });
  stage.show(begun);

  // Writes first and updates after, as the templates read these variables when they are drawn.
  function change(write: () => void): void {
    write();
    shell.update();
  }

  // Entries are replaced and not altered, so that each older one can still be shown. Clearing is
  // an entry too, and undo brings the areas back.
  function select(next: Selected): void {
    history.push(next);
    stage.show(next);
    shell.update();
  }

  function undo(): void {
    history.pop();
    stage.show(selected());
    shell.update();
  }

  async function generate(): Promise<void> {
    // Asks for areas whether inverted or not: an inverted selection without any would be the whole
    // picture.
    if (!selected().areas.length) {
      say('请先框选、圈选或用魔术棒选择要重绘的区域', true);
      return;
    }
    if (!prompt.trim()) {
      say('请填写要修改成什么', true);
      return;
    }
    if (!option || isRunning) return;
    change(() => (isRunning = true));
    // Drawn before the order begins, so what is selected later does not change it. The areas are
    // transparent in it and the rest is opaque; with an inverted selection it is the other way
    // round.
    const mask = keptOf(selectionOf(selected(), picture));
    const maskDataURL = async () => asDataURL(await mask.convertToBlob());
    const wanted = { ...option, picture: shown, prompt: prompt.trim(), feather, maskDataURL };
    const { ending } = await repaint(card, source, wanted);
    // After any other ending the editor stays open with its selection and words, and the button
    // works again.
    if (ending === 'made' || ending === 'waiting') shell.close();
    else change(() => (isRunning = false));
  }
}

function button(name: string, press: () => void, isOff: boolean) {
  return html`<button class="button" type="button" ?disabled=${isOff} @click=${press}>${name}</button>`;
}

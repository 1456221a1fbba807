import { html, type TemplateResult } from 'lit-html';
import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { graphInputNodeForPort } from '../../canvas/graph/connected';
import { beginOrCancel, workOn } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { awaitedInput } from '../cameras';
import { askForKey, hasKey } from '../controls/ask-for-key';
import { changeParams } from '../controls/edits';
import { engineChange } from '../controls/models';
import { effectiveGeneratorParams, paramsFromNodes } from '../generator/effective-params';
import type { GeneratorNode } from '../generator/generator-node';
import { DESIGN_MODE_VISUAL, normalizeDesignMode } from '../recipes/design-modes';
import { expandInputs, groupsAtInputs } from './expand-inputs';
import { runGeneratorNode } from './run-generator';
import { pictureCount } from './run-size';

/**
 * Starts a generator, and says what it will make: so many pictures, or something else; while it works, ends that. It is the
 * same button throughout, which keeps the focus; `data-generate` is on it while a press starts something. A second press of
 * an impatient hand, or one that comes a moment too late, neither ends a run nor pays for another.
 */
export function runButton(node: GeneratorNode, label?: string): TemplateResult {
  const isBusy = workOn(node) !== undefined;
  const awaited = isBusy || node.vdTextOnly ? '' : awaitedInput(node);
  const announced = pictureCount(node);
  const begin = () => {
    const { engineId } = node.vdParams;
    if (!hasKey(engineId)) void askForKey(engineId, (other) => changeParams(node, engineChange(other)));
    else void guarded(() => runAsAnnounced(node, announced));
  };
  const press = ({ timeStamp }: Event) => {
    if (timeStamp - (asked.get(node) ?? Number.NEGATIVE_INFINITY) < TO_READ) return;
    // By the time of the hand: a busy page hears of the press late.
    beginOrCancel(node, begin, timeStamp);
  };
  return html`
    <button
      class=${isBusy ? 'button' : `button gen-cta ${hasSomething(node) ? 'primary' : ''}`}
      type="button"
      ?disabled=${!!awaited}
      ?data-generate=${!isBusy}
      @click=${press}
    >
      ${isBusy ? '取消生成' : html`${icon('generate', 15)}${awaited || whatItMakes(node, announced, label)}`}
    </button>
  `;
}

/** Whoever presses again sooner than this has not read yet that there are more, in milliseconds. */
const TO_READ = 500;

/** When the user was last asked to confirm, on the page's clock. */
const asked = new WeakMap<GeneratorNode, number>();

/** What comes back from a merged card, or has changed since, can stand for more pictures than the button has said, and set others. */
async function runAsAnnounced(node: GeneratorNode, announced: number): Promise<void> {
  const given = () => JSON.stringify(paramsFromNodes(node));
  const shown = given();
  if (groupsAtInputs(node).length > 0 && (await expandInputs(node))) return;
  const count = pictureCount(node);
  const news = count > announced ? `现在共 ${count} 张` : given() !== shown && '展开后由参数节点控制设置';
  if (!news) {
    await runGeneratorNode(node);
    return;
  }
  asked.set(node, performance.now());
  say(`${news}，请再点一次确认`, true);
  invalidatePersistentPanels([node]);
}

/** The button waits quietly until there is something to make pictures from. */
function hasSomething(node: GeneratorNode): boolean {
  const { designMode, visualPrompt } = effectiveGeneratorParams(node);
  if (node.vdTextOnly) return !!(node.vdPrompt.trim() || graphInputNodeForPort(node, 'prompt'));
  const isWorded = normalizeDesignMode(designMode) === DESIGN_MODE_VISUAL && !!visualPrompt?.trim();
  return isWorded || graphInputNodeForPort(node, 'structure') !== undefined;
}

/** Several pictures are never made unannounced: each is paid for. */
function whatItMakes(node: GeneratorNode, count: number, label?: string): string {
  const isVisual = normalizeDesignMode(effectiveGeneratorParams(node).designMode) === DESIGN_MODE_VISUAL;
  if (!label) return `生成 ${count} 张${isVisual ? '视觉底图' : '渲染'}`;
  return count > 1 ? `${label} · 共 ${count} 张` : label;
}

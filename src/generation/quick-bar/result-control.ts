import { html, nothing, render } from 'lit-html';
import { changeFields } from '../../canvas/editing/history/fields';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { followNodeWork, hadJustTurned, workOn } from '../../canvas/stage/node-work/node-work';
import { seenRect } from '../../canvas/stage/scene/hand';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { rerollGeneratedImage } from '../reroll/reroll';
import { generationResultContext } from '../results/generation-context';
import { collapseMediaQuickBar, FROM_EDGE, fitOf, standOnPicture } from './quick-bar';

const control = document.createElement('div');

/** The selected result, and whether anything of the control has been pressed since it is there. */
let result: ImageNode | null = null;
let isPressed = false;

/** In the corner of the selected result, it is kept as it is, or made anew. */
export function startResultControl(): void {
  Object.assign(control, { id: 'vd-generated-result-control', role: 'group', ariaLabel: '生成结果' });
  standOnPicture(control, syncGeneratedResultControl, place);
  followNodeWork(syncGeneratedResultControl);
  control.addEventListener('click', keepSecondClick, { capture: true });
}

/** The first of two clicks can bring a button under the pointer. The second one is the picture's, too, and presses nothing. */
function keepSecondClick(event: MouseEvent): void {
  if (event.detail > 1) {
    event.stopPropagation();
    if (result && !isPressed) nodeKind(result.vdType)?.open?.(result);
  }
  isPressed = true;
}

/** Whether a result can be made anew now. */
function canRerollGeneratedImage(node: CanvasNode): boolean {
  const isLocked = isImageNode(node) && node.vdConfirmed;
  return !isLocked && !workOn(node) && generationResultContext(node) !== null;
}

function syncGeneratedResultControl(): void {
  const node = activeMediaNode();
  const before = result;
  result = node && isImageNode(node) && generationResultContext(node) ? node : null;
  if (result !== before) isPressed = false;
  control.classList.toggle('hidden', !result);
  if (!result) return;
  const shown = result;
  const { vdConfirmed: isLocked } = shown;
  const lockTip = isLocked ? '已锁定 · 点击解锁' : '锁定当前结果';
  render(
    html`
      <button
        class="lock-action"
        type="button"
        title=${lockTip}
        aria-label=${lockTip}
        aria-pressed=${isLocked}
        @click=${() => toggleLock(shown)}
      >${icon(isLocked ? 'lock' : 'unlock', 15)}</button>
      ${
        isLocked
          ? nothing
          : html`
              <button
                class="reroll-action"
                type="button"
                title="重绘此张"
                aria-label="重绘此张"
                ?disabled=${!canRerollGeneratedImage(shown)}
                @click=${({ timeStamp }: Event) => guarded(() => reroll(shown, timeStamp))}
              >${icon('refresh', 15)}</button>
            `
      }
    `,
    control,
  );
  place();
}

/** What is locked cannot be made anew, and goes first where others are to look like it. */
function toggleLock(node: ImageNode): void {
  const vdConfirmed = !node.vdConfirmed;
  changeFields(node, { vdConfirmed }, vdConfirmed ? '当前结果已锁定' : '当前结果已解锁');
}

/** A press that comes a moment too late was meant for the picture before, and pays for no other. */
async function reroll(node: ImageNode, pressed: number): Promise<void> {
  if (hadJustTurned(node, pressed)) return;
  collapseMediaQuickBar();
  await rerollGeneratedImage(node);
}

function place(): void {
  if (!result) return;
  const { x, y, width, height } = seenRect(result);
  const corner = `${x + width - FROM_EDGE}px, ${y + height - FROM_EDGE}px`;
  const at = `translate(${corner}) scale(${fitOf(width)}) translate(-100%, -100%)`;
  if (control.style.transform !== at) control.style.transform = at;
}

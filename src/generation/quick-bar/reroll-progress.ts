/*
 * Shows a counter of seconds over each picture with a reroll under way, and fades the picture
 * itself. Both are worked out afresh from the list of ongoing work: `showChips` with the frames of
 * the view, and again by its own timer while there is something to count; `fadeRerolled` when a
 * reroll changes or the canvas does.
 */
import { html, render } from 'lit-html';
import { followMutations } from '../../canvas/stage/after-mutation';
import { canvasNodes } from '../../canvas/stage/node-list';
import { followNodeWork, type OngoingWork, workOnCanvas } from '../../canvas/stage/node-work/node-work';
import { seenRect } from '../../canvas/stage/scene/hand';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { panelsWorld } from '../../canvas/stage/view/panels-world';
import { followView, zoom } from '../../canvas/stage/view/view';
import { repeat } from '../../shell/repeat';
import { REROLLING } from '../reroll/reroll';

/** How often the seconds are looked at, in milliseconds. */
const TICK = 250;

/**
 * It is also the mark of a faded node: `fadeRerolled` compares the opacity with exactly this
 * value.
 */
const FADED = 0.45;

const chips = document.createElement('div');
let timer: ReturnType<typeof setTimeout> | undefined;

/** In the middle of each result that is being made anew, the seconds are counted. */
export function startRerollProgress(): void {
  chips.className = 'reroll-progress';
  panelsWorld().append(chips);
  followView('frame', showChips);
  followNodeWork(({ job }) => job === REROLLING && fadeRerolled());
  followMutations('badges', fadeRerolled);
}

function rerolls(): OngoingWork[] {
  return workOnCanvas().filter(({ job }) => job === REROLLING);
}

/** The old picture is seen through while the new one is made, also when it has left the canvas and is back. */
function fadeRerolled(): void {
  const faded = new Set(rerolls().map(({ nodeId }) => nodeId));
  // Those whose look and work disagree: opacity 1 with a reroll is faded, 0.45 without one goes
  // back to 1, and the others are left alone.
  const others = canvasNodes().filter((node) => (node.opacity() === FADED) !== faded.has(node.vdId));
  if (!others.length) return;
  redrawAround(others, () => {
    for (const node of others) node.opacity(faded.has(node.vdId) ? FADED : 1);
  });
}

function showChips(): void {
  const shown = rerolls().flatMap((work) => {
    const node = work.node();
    const seconds = Math.max(0, Math.floor((performance.now() - work.began) / 1000));
    return node ? [{ id: work.nodeId, node, seconds }] : [];
  });
  // The last chip needs one more rendering with an empty list to go away.
  if (!shown.length && !chips.firstElementChild) return;
  const scale = 1 / Math.max(0.05, zoom());
  render(
    repeat(
      shown,
      ({ id }) => id,
      ({ node, seconds }) => {
        const { x, y, width, height } = seenRect(node);
        const at = `translate(${x + width / 2}px, ${y + height / 2}px) scale(${scale}) translate(-50%, -50%)`;
        return html`<span role="timer" .style=${`transform: ${at}`}><i></i>${seconds}s</span>`;
      },
    ),
    chips,
  );
  // Frames of the view call this, too; without the clearing, each would leave a timer chain of its
  // own.
  clearTimeout(timer);
  if (shown.length) timer = setTimeout(showChips, TICK);
}

import { html, render } from 'lit-html';
import { nodeById } from '../../canvas/stage/node-list';
import { seenRect } from '../../canvas/stage/scene/hand';
import { panelsWorld } from '../../canvas/stage/view/panels-world';
import { followView, zoom } from '../../canvas/stage/view/view';
import { repeat } from '../../shell/repeat';
import { rerollsUnderWay } from '../reroll/reroll';

/** How often the seconds are looked at, in milliseconds. */
const TICK = 250;

const chips = document.createElement('div');
let timer: ReturnType<typeof setTimeout> | undefined;

/** In the middle of each result that is being made anew, the seconds are counted. */
export function startRerollProgress(): void {
  chips.className = 'reroll-progress';
  panelsWorld().append(chips);
  followView('frame', showChips);
}

function showChips(): void {
  const shown = [...rerollsUnderWay()].flatMap(([id, began]) => {
    const node = nodeById(id);
    return node ? [{ id, node, seconds: Math.max(0, Math.floor((performance.now() - began) / 1000)) }] : [];
  });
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
  clearTimeout(timer);
  if (shown.length) timer = setTimeout(showChips, TICK);
}

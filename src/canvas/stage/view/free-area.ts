import { mount, wrap } from '../stage';
import { type Box, sharedBox, stageBox } from './boxes';

/** What floats at the canvas's edges for as long as the user works there. Higher floors mark theirs with `data-takes-room`. */
const AT_THE_EDGES = '#vd-rail, #tb-user, .canvas-drawer.open, .key-hints, [data-takes-room]';

/** The part of the stage beside all that floats over it, in pixels. */
export function freeArea(): Box {
  const { left, top } = mount().getBoundingClientRect();
  let free = stageBox();
  // All of it floats right there: to look through the panels of nodes, too, would take a while.
  for (const element of wrap().children) {
    if (!element.matches(AT_THE_EDGES)) continue;
    const { x, y, width, height } = element.getBoundingClientRect();
    const taken = { x: x - left, y: y - top, width, height };
    if (sharedBox(taken, free)) free = largestBeside(taken, free);
  }
  return free;
}

function largestBeside(taken: Box, { x, y, width, height }: Box): Box {
  const [right, bottom] = [taken.x + taken.width, taken.y + taken.height];
  const beside: Box[] = [
    { x: right, y, width: x + width - right, height },
    { x, y, width: taken.x - x, height },
    { x, y: bottom, width, height: y + height - bottom },
    { x, y, width, height: taken.y - y },
  ];
  return beside.reduce((best, next) => (next.width * next.height > best.width * best.height ? next : best));
}

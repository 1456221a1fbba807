import { mount, wrap } from '../stage';
import { absRect, type Box, sharedBox, stageBox } from './boxes';

/** What floats at the canvas's edges for as long as the user works there. Higher floors mark theirs with `data-takes-room`. */
const AT_THE_EDGES = '#vd-rail, #tb-user, .canvas-drawer.open, [data-takes-room]';

/** They give way to a panel that would lie below them. */
const KEY_HINTS = '.key-hints';

/** The part of the stage beside all that floats over it, in pixels. */
export function freeArea(): Box {
  return floating(`${AT_THE_EDGES}, ${KEY_HINTS}`).reduce(
    (free, taken) => (sharedBox(taken, free) ? largestBeside(taken, free) : free),
    stageBox(),
  );
}

/** Whether a part of the world lies below something that floats over it. */
export function isBelowEdges(part: Box): boolean {
  return floating(AT_THE_EDGES).some((taken) => sharedBox(absRect(taken), part));
}

function floating(what: string): Box[] {
  const { left, top } = mount().getBoundingClientRect();
  // All of it floats right there: to look through the panels of nodes, too, would take a while.
  const elements = [...wrap().children].filter((element) => element.matches(what));
  return elements.map((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return { x: x - left, y: y - top, width, height };
  });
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

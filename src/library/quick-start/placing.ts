import type { Size } from '../../canvas/stage/media/pictures';

interface Place {
  left: number;
  top: number;
}

/** The frame around what the card speaks of, in pixels of the window. */
export function spotAround({ left, top, width, height }: DOMRect): Place & Size {
  return {
    left: Math.max(6, left - 5),
    top: Math.max(50, top - 5),
    width: Math.max(18, width + 10),
    height: Math.max(18, height + 10),
  };
}

/** Where the card stands: beside its target where there is room, else below or above it, or where it covers least of it. */
export function cardPlace(card: Size, target: DOMRect | null, window: Size): Place {
  const within = ({ left, top }: Place) => ({
    left: Math.max(12, Math.min(left, window.width - card.width - 12)),
    top: Math.max(54, Math.min(top, window.height - card.height - 36)),
  });
  if (!target) return within({ left: 24, top: Math.max(78, window.height - card.height - 52) });
  const { left, top, right, bottom } = target;
  const places = [
    { left: right + 18, top },
    { left: left - card.width - 18, top },
    { left, top: bottom + 16 },
    { left, top: top - card.height - 16 },
  ].map(within);
  const covered = places.map((place) => coveredArea({ ...place, ...card }, target));
  return places[covered.indexOf(Math.min(...covered))] as Place;
}

/** How much of a target lies under the card. */
function coveredArea(card: Place & Size, { left, top, right, bottom }: DOMRect): number {
  const width = Math.min(card.left + card.width, right) - Math.max(card.left, left);
  const height = Math.min(card.top + card.height, bottom) - Math.max(card.top, top);
  return Math.max(0, width) * Math.max(0, height);
}

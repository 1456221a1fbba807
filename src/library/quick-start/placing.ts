interface Sized {
  width: number;
  height: number;
}

/** The frame around what the card speaks of, in pixels of the window. */
export function spotAround({ left, top, width, height }: DOMRect): { left: number; top: number } & Sized {
  return {
    left: Math.max(6, left - 5),
    top: Math.max(50, top - 5),
    width: Math.max(18, width + 10),
    height: Math.max(18, height + 10),
  };
}

/** Where the card stands: beside its target where there is room, else below or above it. */
export function cardPlace(card: Sized, target: DOMRect | null, window: Sized): { left: number; top: number } {
  const wished = target
    ? besideTarget(card, target, window)
    : { left: 24, top: Math.max(78, window.height - card.height - 52) };
  return {
    left: Math.max(12, Math.min(wished.left, window.width - card.width - 12)),
    top: Math.max(54, Math.min(wished.top, window.height - card.height - 36)),
  };
}

function besideTarget(
  card: Sized,
  { left, top, right, bottom }: DOMRect,
  window: Sized,
): { left: number; top: number } {
  if (right + card.width + 28 < window.width) return { left: right + 18, top };
  if (left - card.width - 28 > 0) return { left: left - card.width - 18, top };
  const isRoomBelow = bottom + 16 + card.height <= window.height - 36;
  return { left, top: isRoomBelow ? bottom + 16 : top - card.height - 16 };
}

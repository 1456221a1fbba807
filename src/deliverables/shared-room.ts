import type { CanvasNode } from '../canvas/stage/canvas-node';

/** Makes the room of a card that of the list which it holds: whoever gives the card another one gives it to the list. */
export function shareRoom<Field extends string, List extends { room: string }>(
  card: CanvasNode & Record<Field, List>,
  field: Field,
): void {
  Object.defineProperty(card, 'vdRoom', {
    get: () => card[field].room,
    set(room = '') {
      Object.assign(card, { [field]: { ...card[field], room } });
    },
  });
}

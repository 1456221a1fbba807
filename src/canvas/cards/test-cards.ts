import { wrap } from '../stage/stage';
import { type Point, shownView } from '../stage/view/view';
import { hands } from '../test-hands';
import { type Card, faceOf } from './card';

/** For tests: all texts on a card, from top to bottom. */
export function textsOn(card: Card): string[] {
  return faceOf(card).flatMap((piece) => ('text' in piece ? piece.text : []));
}

/** For tests: clicks on a text that stands on a card. */
export function clickOn(card: Card, text: string): void {
  hands.click(pointOf(card, text));
}

/** For tests: where a text on a card is on the page. */
export function pointOf(card: Card, text: string): Point {
  const piece = faceOf(card).find((each) => 'text' in each && each.text === text);
  if (!piece) throw new Error(`the card has no "${text}"`);
  const { x, y } = card.getTransform().point({ x: piece.x + piece.width / 2, y: piece.y + 5 });
  const { left, top } = wrap().getBoundingClientRect();
  const view = shownView();
  return { x: left + view.x + x * view.scale, y: top + view.y + y * view.scale };
}

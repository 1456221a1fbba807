import { type Piece, SMALL_TEXT } from '../../canvas/cards/pieces';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import type { Box } from '../../canvas/stage/view/boxes';

interface CardButton extends Box {
  text: string;
  /** What the card is there for. */
  isMain?: boolean;
  /** What is chosen of several. */
  isOn?: boolean;
  /** Nothing is there yet that it leads to. */
  isFaint?: boolean;
  /** It can't be pressed now. */
  isOff?: boolean;
  press(): unknown;
}

const HEIGHT = 11;

/** A button on a card. */
export function cardButton({ text, isMain, isOn, isFaint, isOff, press, ...box }: CardButton): Piece[] {
  const isFilled = isMain && !isOff;
  const words: Piece = {
    ...box,
    x: box.x + 5,
    y: box.y + (box.height - HEIGHT) / 2,
    width: box.width - 10,
    height: HEIGHT,
    text,
    size: SMALL_TEXT,
    isBold: isMain || isOn,
    tone: isFilled ? '#ffffff' : isOff || isFaint ? 'faint' : isOn ? 'text' : 'sub',
    align: 'center',
  };
  const ground: Piece = {
    ...box,
    radius: 6,
    fill: isFilled ? SELECT_BLUE : 'raised',
    stroke: isFilled || isOn ? SELECT_BLUE : 'line',
    // A second press on a button is no double click.
    press: isOff ? () => {} : () => press(),
  };
  return [ground, words];
}

/** Buttons of the same size beside one another. */
export function buttonRow(
  { x, y, width, height, gap }: Box & { gap: number },
  buttons: readonly Omit<CardButton, keyof Box>[],
): Piece[] {
  return buttons.flatMap((button, place) => cardButton({ ...button, x: x + place * (width + gap), y, width, height }));
}

import type { IconName } from '../../shell/icons';
import { NODE_CARD_H, nodeFooterTextY, SELECT_BLUE } from '../stage/constants';
import type { Box } from '../stage/view/boxes';
import type { Tone } from './tones';

/** A text. It begins at the top of its box, and breaks and ends where the box does. */
export interface Words extends Box {
  text: string;
  /** That of small texts unless told otherwise. */
  size?: number;
  isBold?: boolean;
  tone?: Tone;
  align?: 'center' | 'right';
  /** As a multiple of the size, 1 unless told otherwise. */
  lineHeight?: number;
  isStruck?: boolean;
}

/** A coloured area, a frame or, of a height of 1, a line. */
export interface Plate extends Box {
  fill?: Tone;
  stroke?: Tone;
  strokeWidth?: number;
  radius?: number;
}

/** One of the interface's glyphs, as large as its box. */
export interface Sign extends Box {
  icon: IconName;
  tone?: Tone;
}

/**
 * Something that stands on a card, at its place in the card's own units. A card's face is the list of them, lowest first:
 * it is worked out anew from the node whenever the card is drawn or pressed, so there is nothing to keep in step.
 */
export type Piece = (Words | Plate | Sign) & {
  /** What a press on this piece does, wherever it is large enough to be read; a double click is two of them. */
  press?(isSecond: boolean): unknown;
};

/** The size of all but the titles. */
export const SMALL_TEXT = 10.5;

/** Behind a glyph that says what a card is. */
export const SOFT_BLUE: Tone = 'rgba(131, 160, 178, 0.14)';

interface Head {
  title: string;
  /** In small letters below the title. */
  detail: string;
  /** A dot stands for the cards without one. */
  icon?: IconName;
  /** How much room there is for the words. */
  width: number;
}

/** What a card is, at its top. */
export function cardHead({ title, detail, icon, width }: Head): Piece[] {
  const x = icon ? 48 : 33;
  const sign: Piece[] = icon
    ? [
        { x: 14, y: 12, width: 26, height: 26, radius: 13, fill: SOFT_BLUE },
        { x: 20, y: 18, width: 14, height: 14, icon, tone: SELECT_BLUE },
      ]
    : [{ x: 17.5, y: 17.5, width: 9, height: 9, radius: 4.5, fill: SELECT_BLUE }];
  return [
    ...sign,
    { x, y: 12, width, height: 18, text: title, size: 13, isBold: true },
    { x, y: 31, width, height: 14, text: detail, tone: 'faint' },
  ];
}

/** What a card's lowest line says: what can be done with it, or how it is. */
export function cardFooter(text: string, width: number, cardHeight = NODE_CARD_H): Piece {
  return { x: 12, y: nodeFooterTextY(cardHeight), width, height: 13, text, tone: 'faint' };
}

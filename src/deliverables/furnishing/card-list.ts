import { type Piece, SMALL_TEXT, type Words } from '../../canvas/cards/pieces';
import type { Tone } from '../../canvas/cards/tones';
import { typeset } from '../../canvas/cards/typesetting';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import { placeNumber } from '../../shell/texts';

/** What a row says of one thing. */
interface Row {
  name: string;
  /** In small letters below the name. */
  detail: string;
  /** On the right, with its colour and what stands below it. */
  status: string;
  tone: Tone;
  below?: string;
}

interface List<Item> {
  cardWidth: number;
  /** At the most. */
  statusWidth: number;
  row(item: Item): Row;
  /** What the card says without any items. */
  invitation: string;
  /** The measure word for items. */
  unit: string;
}

/** From a card's edges to what stands on it. */
export const LIST_MARGIN = 14;

/** How many rows have room on a card. */
const MOST_ROWS = 9;
const FIRST_ROW = 62;
const ROW = 33;
const NUMBER = 28;
/** Where the words of a row begin. */
const WORDS = LIST_MARGIN + NUMBER + 8;
/** Between them and what stands on the right. */
const BETWEEN = 12;

/** Numbered rows on a card, as many as have room, and how many more there are. */
export function cardList<Item>(items: readonly Item[], list: List<Item>): Piece[] {
  const width = list.cardWidth - 2 * LIST_MARGIN;
  if (items.length === 0) {
    const words = { text: list.invitation, align: 'center', tone: 'faint' } as const;
    return [{ x: LIST_MARGIN, y: 196, width, height: 16, size: SMALL_TEXT + 1, ...words }];
  }
  const rows = items.slice(0, MOST_ROWS).flatMap((item, place) => numberedRow(place, list.row(item), list));
  const more = items.length - MOST_ROWS;
  if (more <= 0) return rows;
  const text = `另有 ${more} ${list.unit} · 双击查看全部`;
  return [...rows, { x: WORDS, y: FIRST_ROW + MOST_ROWS * ROW + 1, width, height: 12, text, tone: 'sub' }];
}

function numberedRow(
  place: number,
  { name, detail, status, tone, below = '' }: Row,
  { cardWidth, statusWidth }: Pick<List<never>, 'cardWidth' | 'statusWidth'>,
): Piece[] {
  const y = FIRST_ROW + place * ROW;
  /** What stands on the right takes no more room than it needs, and leaves the rest to the words beside it. */
  const line = (left: Words, right: Words): Piece[] => {
    const [{ width = 0 } = {}] = typeset(right);
    return [{ ...left, width: left.width + statusWidth - Math.ceil(width) }, ...(right.text ? [right] : [])];
  };
  const right = { x: cardWidth - LIST_MARGIN - statusWidth, width: statusWidth, align: 'right' } as const;
  const words = { x: WORDS, width: right.x - WORDS - BETWEEN };
  return [
    { x: LIST_MARGIN, y, width: NUMBER, height: 18, radius: 5, fill: 'rgba(131, 160, 178, 0.16)' },
    {
      x: LIST_MARGIN,
      y: y + 4,
      width: NUMBER,
      height: 11,
      text: placeNumber(place),
      align: 'center',
      tone: SELECT_BLUE,
    },
    ...line(
      { ...words, y: y + 1, height: 14, text: name, size: 12 },
      { ...right, y: y + 2, height: 12, text: status, tone },
    ),
    ...line(
      { ...words, y: y + 16, height: 12, text: detail, tone: 'faint' },
      { ...right, y: y + 16, height: 12, text: below, tone: 'sub' },
    ),
  ];
}

import type { Box } from '../../../canvas/stage/view/box';
import { clamp } from '../../../contract/numbers';
import type { LayoutConfig } from '../config/layout-config';
import type { Book } from '../plan/book';
import type { LayoutPage } from '../plan/page-plan';
import { type PagePlace, studioName, today } from './frame';
import { shapeOf } from './loading';
import type { PagePiece, PageText } from './piece';
import type { Sheet } from './sheet';
import { isCut, setText, setTitle } from './type';

/** As long as nobody has written what the design is about. */
export const USUAL_CONCEPT = '以空间为线索，呈现材质、光影与生活方式的整体关系。';

interface Cover {
  /** The picture's place. It begins at the page's edge. */
  hero: Box;
  words: PagePiece[];
  /** The text ends with the page. */
  fits: boolean;
  worth: number;
}

/** What the foot of a cover takes. */
const FOOT_ROOM = 118;
/** From a picture's edge to the words beside it. */
const GAP = 66;
/** A panorama is seen as if it were no wider: whole, it would be a strip on an empty page. */
const WIDEST = 2.4;
/** What is free then stands partly above the words, and no more than this. */
const MOST_ABOVE = 40;
/** Where a wide picture leaves more of the page free, a part of that is above it. */
const MOST_FREE = 0.3;
const ABOVE_HERO = 0.38;
/** From a picture in the corner to the title below it. */
const ABOVE_TITLE = 50;

/** The first page: a picture of the design, and what that is about. */
export async function coverPieces(
  { item }: Extract<LayoutPage, { kind: 'cover' }>,
  { layout, pictures, projectPath }: Book,
  sheet: Sheet,
  { page, pages }: PagePlace,
): Promise<PagePiece[]> {
  const picture = pictures.get(item) ?? { src: item.src, name: item.label };
  const shape = (await shapeOf(picture, projectPath)) ?? 1.5;
  const { hero, words } = bestCover(layout, shape, sheet);
  const when = `${page + 1} / ${pages}  ·  ${today()}`;
  return [
    { ...hero, picture, fit: 'cover', ground: sheet.style.panel },
    ...words,
    ...coverFoot(studioName(layout.studio), when, hero, sheet),
  ];
}

/** Who hands the book over, and when: on one line or, where the name is too long for that, on two. */
function coverFoot(studio: string, when: string, hero: Box, sheet: Sheet): PageText[] {
  const { width, margin, unit, style } = sheet;
  const type = { size: unit * 0.0095, color: style.muted };
  const [x, y] = [hero.width < width ? hero.width + GAP : margin, footOf(sheet) - type.size];
  const room = width - margin - x;
  const date = setText(when, type, { x: x + room, y, width: room, align: 'right' });
  const left = date.lines[0]?.x ?? x;
  const name = setText(studio, type, { x, y, width: left - x - 24, least: 0.85 });
  if (!isCut(name)) return [name, { ...date, x: left, width: x + room - left }];
  const above = { x, y: y - type.size * 1.5, width: room, least: 0.85 };
  return [setText(studio, type, above), setText(when, type, { x, y, width: room })];
}

/** The picture is as large as it can be, nearly whole, and with all of the text. */
function bestCover(layout: LayoutConfig, whole: number, sheet: Sheet): Cover {
  const { width, height } = sheet;
  const shape = Math.min(whole, WIDEST);
  const covers = [0.64, 0.58, 0.52, 0.46, 0.36].flatMap((share) => {
    const beside = { x: 0, y: 0, width: Math.min(width * share, height * shape), height };
    const above = { x: 0, y: 0, width, height: Math.min(height * share, width / shape) };
    const corner = cornerAbove(layout, width * share, shape, sheet);
    return [
      coverWith(beside, whole, wordsBeside(layout, beside, sheet), sheet),
      filled(coverWith(above, whole, wordsBelow(layout, above, sheet), sheet), whole, sheet),
      coverWith(corner, whole, wordsAround(layout, corner, sheet), sheet),
    ];
  });
  const fitting = covers.filter(({ fits }) => fits);
  return (fitting.length > 0 ? fitting : covers.slice(-3)).reduce((best, next) =>
    next.worth > best.worth ? next : best,
  );
}

/** A picture in the corner leaves what the title below it takes, which can be more where it is narrower. */
function cornerAbove(layout: LayoutConfig, width: number, shape: number, sheet: Sheet): Box {
  const corner = { x: 0, y: 0, width, height: width / shape };
  const [title] = titleUnder(layout, corner, sheet);
  const most = title.y - ABOVE_TITLE;
  return corner.height < most + 1 ? corner : cornerAbove(layout, most * shape, shape, sheet);
}

/** A picture that spans the page takes of what the words below it leave as much as it needs to be seen whole. */
function filled(cover: Cover, shape: number, { width, height }: Sheet): Cover {
  const { hero, words } = cover;
  const left = Math.max(0, height - FOOT_ROOM - Math.max(...words.map((piece) => piece.y + piece.height)));
  const taller = clamp(width / Math.min(shape, WIDEST) - hero.height, 0, left);
  const free = left - taller;
  const above = free > height * MOST_FREE ? free * ABOVE_HERO : 0;
  const larger = { ...hero, y: above, height: hero.height + taller };
  return {
    ...cover,
    hero: larger,
    worth: worthOf(larger, shape),
    words: words.map((piece) => movedDown(piece, taller + above + Math.min(free - above, MOST_ABOVE))),
  };
}

function coverWith(hero: Box, shape: number, words: PageText[], { width, height, style }: Sheet): Cover {
  const [first] = words;
  const bar = first ? [{ x: first.x, y: first.y - 24, width: 42, height: 4, fill: style.accent }] : [];
  return {
    hero,
    words: [...bar, ...words],
    // Below a picture in the corner, the title stands beside the foot.
    fits: words.every(
      (text) => !isCut(text) && (endsAbove(text, height) || (text.x < hero.width && hero.width < width)),
    ),
    worth: worthOf(hero, shape),
  };
}

function worthOf(hero: Box, shape: number): number {
  const heroShape = hero.width / hero.height;
  return hero.width * hero.height * Math.min(shape / heroShape, heroShape / shape) ** 3;
}

/** Where the last line of a cover stands. */
function footOf({ height }: Sheet): number {
  return height - 52;
}

function wordsBeside(layout: LayoutConfig, hero: Box, sheet: Sheet): PageText[] {
  const place = { x: hero.width + GAP, width: sheet.width - hero.width - GAP - sheet.margin };
  const label = labelAt({ ...place, y: 112 }, sheet);
  const [title, subtitle] = titleAt(layout, { ...place, y: label.y + label.height + 30 }, sheet);
  return [label, title, subtitle, conceptAt(layout, { ...place, y: subtitle.y + subtitle.height + 46 }, sheet)];
}

function wordsBelow(layout: LayoutConfig, hero: Box, sheet: Sheet): PageText[] {
  const { margin, width, height } = sheet;
  const [y, room] = [hero.height + 84, width - 2 * margin];
  if (height > width) return wordsInTurn(layout, { x: margin, y, width: room }, sheet);
  const label = labelAt({ x: margin, y, width: room * 0.33 }, sheet);
  const title = titleAt(layout, { x: margin, y: label.y + label.height + 30, width: room * 0.33 }, sheet);
  return [label, ...title, conceptAt(layout, { x: margin + room * 0.38, y, width: room * 0.62 }, sheet)];
}

/** On upright paper, the title spans the page, and the text stands under it. */
function wordsInTurn(layout: LayoutConfig, place: Place, sheet: Sheet): PageText[] {
  const label = labelAt(place, sheet);
  const title = titleAt(layout, { ...place, y: label.y + label.height + 34 }, sheet, 1.5);
  const [, subtitle] = title;
  const [x, y] = [place.x + place.width * 0.3, subtitle.y + subtitle.height + 60];
  return [label, ...title, conceptAt(layout, { x, y, width: place.width * 0.7 }, sheet)];
}

/** The title below the picture, and the text beside it. */
function wordsAround(layout: LayoutConfig, hero: Box, sheet: Sheet): PageText[] {
  const { margin, width } = sheet;
  const place = { x: hero.width + GAP, width: width - hero.width - GAP - margin };
  const label = labelAt({ ...place, y: 112 }, sheet);
  const concept = conceptAt(layout, { ...place, y: label.y + label.height + 30 }, sheet);
  return [label, concept, ...titleUnder(layout, hero, sheet)];
}

/** It ends with the page. */
function titleUnder(layout: LayoutConfig, hero: Box, sheet: Sheet): [PageText, PageText] {
  const { margin } = sheet;
  const [title, subtitle] = titleAt(layout, { x: margin, y: 0, width: hero.width - margin }, sheet, 1.15);
  const down = footOf(sheet) - subtitle.y - subtitle.height;
  return [movedDown(title, down), movedDown(subtitle, down)];
}

type Place = Omit<Box, 'height'>;

function labelAt(place: Place, { unit, style }: Sheet): PageText {
  const type = { size: unit * 0.0098, weight: 700, color: style.muted } as const;
  return setText('DESIGN CONCEPT  /  设计概念', type, { ...place, least: 0.7 });
}

function titleAt(layout: LayoutConfig, place: Place, { unit, style }: Sheet, larger = 1): [PageText, PageText] {
  const title = setTitle(
    layout.title || '室内设计方案',
    { size: unit * 0.029 * larger, isSerif: true, color: style.ink, leading: 1.2 },
    { ...place, most: larger > 1 ? 2 : 3, least: 0.5 },
  );
  const type = { size: unit * 0.0125, color: style.muted, leading: 1.6 };
  const most = larger > 1 ? 1 : 2;
  return [title, setText(layout.subtitle, type, { ...place, y: title.y + title.height + 26, most })];
}

/** A long text is set a little smaller before anything of it is left out. */
function conceptAt(layout: LayoutConfig, place: Place, { height, unit, style }: Sheet): PageText {
  const words = layout.concept.trim() || USUAL_CONCEPT;
  const setIn = (size: number) => {
    const type = { size: unit * size, color: style.ink, leading: 1.75 };
    const most = Math.max(2, Math.floor((height - FOOT_ROOM - place.y) / (type.size * type.leading)));
    return setText(words, type, { ...place, most, isJustified: true });
  };
  let text = setIn(0.0118);
  for (const size of [0.0109, 0.01]) if (isCut(text) || !endsAbove(text, height)) text = setIn(size);
  return text;
}

/** Whether a text leaves the foot of a cover free. */
function endsAbove({ y, height }: PageText, pageHeight: number): boolean {
  return y + height <= pageHeight - FOOT_ROOM;
}

function movedDown<Piece extends PagePiece>(piece: Piece, by: number): Piece {
  const moved = { ...piece, y: piece.y + by };
  return 'lines' in moved ? { ...moved, lines: moved.lines.map((line) => ({ ...line, y: line.y + by })) } : moved;
}

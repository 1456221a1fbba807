import { number, storedTransform, text } from '../../../canvas/cards/record-fields';
import { projectScope } from '../../../canvas/stage/project-scope';
import type { SeenPicture } from '../../../canvas/stage/textures/card-pictures';
import { clamp } from '../../../contract/numbers';
import { asRecord, asText, recordsIn } from '../../../contract/plain';
import { DESIGN_MODE_VISUAL, type DesignMode, normalizeDesignMode } from '../../../generation/recipes/design-modes';

/** A picture of a book: what its node shows or, where it has none, what stands here. */
export interface LayoutItem extends SeenPicture {
  /** The node of the canvas that it comes from; a picture from outside has none. */
  sourceNodeId?: string;
  /** The generator that is connected in its place. */
  fedBy?: string;
  label: string;
  room: string;
  /** Which of the results for a room it is, by its style and its camera. */
  view?: string | undefined;
  /** The node of what it was made from in the end. Earlier versions have not noted it. */
  photograph?: string | undefined;
  /** Whether it was rendered. Earlier versions have not noted it. */
  made?: boolean | undefined;
  /** When it came into the book, counted as for its words. */
  came?: number | undefined;
}

/** A picture that has gone from a book: words that were written for it go over to another one. */
export interface GonePicture extends Partial<Pick<LayoutItem, 'photograph' | 'made' | 'room'>> {
  id: string;
  /** The one that has come in its place. */
  next?: string | undefined;
}

/** The words of a page of pictures. They belong to these, and go where most of them go. */
export interface LayoutPageCopy {
  /** The place of the first of them in the book, from 0; -1 while none of them is there. */
  start: number;
  /** For which pictures it was written: their nodes or, where they have none, their files. Earlier versions have not noted it. */
  pictures?: string[] | undefined;
  /** What it is known by, whatever becomes of it. Earlier versions have not noted it. */
  id?: string | undefined;
  /** When that was, counted in what came into the book or was written there. Earlier versions have not noted it. */
  written?: number | undefined;
  /** Earlier versions have noted here what had gone of its pictures. */
  shown?: string[] | undefined;
  title: string;
  body: string;
}

/** Pages are 16 to 9, square, or upright as paper. */
export type LayoutAspect = '16:9' | '1:1' | 'A4';

/** A proposal book, as its node holds it. */
export interface LayoutConfig {
  designMode: DesignMode;
  title: string;
  subtitle: string;
  /** Who hands the book to the client; in the foot of every page. */
  studio: string;
  /** What the whole design is about. Blank lines part its paragraphs. */
  concept: string;
  /** In the order of the pictures. */
  pageCopy: LayoutPageCopy[];
  /** The id of a `LayoutStyle`, and whether the pages are dark where this version does not know it. */
  style: string;
  theme: 'light' | 'dark';
  /** From 1 to 3: the more, the more pictures a page has. */
  columns: number;
  aspect: LayoutAspect;
  /** Who writes the texts; both are empty until one has been chosen. */
  visionEngine: string;
  visionModel: string;
  items: LayoutItem[];
  /**
   * What connected generators have made, and the user has taken out of the book, by the ids of the nodes. Earlier versions have
   * not noted it.
   */
  dropped?: string[] | undefined;
  /** Pictures that have stood on pages without words, also where some have been written since. */
  silent?: string[] | undefined;
  gone?: GonePicture[] | undefined;
}

/** What a book begins with. It is called like its project. */
export function layoutConfigDefaults(items: LayoutItem[], mode?: unknown): LayoutConfig {
  const designMode = normalizeDesignMode(mode);
  const isVisual = designMode === DESIGN_MODE_VISUAL;
  return {
    designMode,
    title: projectScope()?.project.name || (isVisual ? '视觉平面设计' : '室内设计方案'),
    subtitle: isVisual ? '视觉底图与品牌版式' : '空间效果图与软装选品',
    studio: '',
    concept: '',
    pageCopy: [],
    style: 'editorial',
    theme: 'light',
    columns: usualColumns(items),
    aspect: isVisual ? '1:1' : '16:9',
    visionEngine: '',
    visionModel: '',
    items,
    dropped: [],
  };
}

export function usualColumns({ length }: readonly LayoutItem[]): number {
  return length > 1 ? 2 : 1;
}

/** What a file says of a book. What cannot be one counts as not said; what this version does not know stays. */
export function storedLayoutConfig(stored: unknown): LayoutConfig {
  const found = asRecord(stored);
  const usual = layoutConfigDefaults([]);
  const said = (field: 'title' | 'subtitle' | 'studio' | 'concept' | 'style' | 'visionEngine' | 'visionModel') =>
    text(found[field]) ?? usual[field];
  return {
    ...found,
    designMode: normalizeDesignMode(found.designMode),
    title: said('title'),
    subtitle: said('subtitle'),
    studio: said('studio'),
    concept: said('concept'),
    pageCopy: recordsIn(found.pageCopy).map(storedPageCopy),
    style: said('style'),
    theme: found.theme === 'dark' ? 'dark' : 'light',
    columns: storedColumns(found.columns, usual.columns),
    aspect: found.aspect === 'A4' || found.aspect === '1:1' ? found.aspect : '16:9',
    visionEngine: said('visionEngine'),
    visionModel: said('visionModel'),
    items: recordsIn(found.items).map(storedItem),
    dropped: storedTexts(found.dropped),
    silent: storedTexts(found.silent),
    gone: found.gone === undefined ? undefined : recordsIn(found.gone).map(storedGone),
  };
}

/** How many columns a book has of what was said; 2 where that is no number. */
export function storedColumns(value: unknown, otherwise = 2): number {
  return value === undefined ? otherwise : clamp(Math.round(Number(value)) || 2, 1, 3);
}

function storedPageCopy(stored: Record<string, unknown>): LayoutPageCopy {
  return {
    ...stored,
    start: number(stored.start) ?? (Number(stored.start) || 0),
    pictures: storedTexts(stored.pictures),
    id: text(stored.id),
    written: number(stored.written),
    shown: storedTexts(stored.shown),
    title: asText(stored.title),
    body: asText(stored.body),
  };
}

function storedItem(stored: Record<string, unknown>): LayoutItem {
  return {
    ...stored,
    sourceNodeId: text(stored.sourceNodeId),
    src: asText(stored.src),
    turned: storedTransform(stored.turned),
    label: asText(stored.label),
    room: asText(stored.room),
    view: text(stored.view),
    photograph: text(stored.photograph),
    made: typeof stored.made === 'boolean' ? stored.made : undefined,
    came: number(stored.came),
  };
}

function storedGone({ id, photograph, made, room, next }: Record<string, unknown>): GonePicture {
  return { id: asText(id), photograph: text(photograph), made: made === true, room: asText(room), next: text(next) };
}

function storedTexts(stored: unknown): string[] | undefined {
  return Array.isArray(stored) ? stored.filter((each) => typeof each === 'string') : undefined;
}

import { storedTransform, text } from '../../canvas/cards/record-fields';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import { type MediaTransform, UPRIGHT } from '../../canvas/stage/media/pictures';
import { randomBase36 } from '../../contract/ids';
import { clamp } from '../../contract/numbers';
import { asRecord, asText, isRecord, recordsIn } from '../../contract/plain';

/** What is seen in the renderings of a room and can be bought, as the user has reviewed it. */
export interface SoftConfig {
  title: string;
  room: string;
  /** Who is asked what is in the renderings; both are empty until one has been chosen. */
  visionEngine: string;
  visionModel: string;
  /** In their order; the numbers that the user sees are their places, from 1. */
  items: SoftItem[];
}

/** The left, upper, right and lower edge, in shares of the picture. */
export type SoftBox = [x1: number, y1: number, x2: number, y2: number];

/** Where a piece is seen. */
export interface SoftPlacement {
  sourceNodeId: string;
  /** Which of the renderings that were looked at together it was, from 0. */
  image: number;
  box: SoftBox;
  /** How that was turned when the piece was found in it; as it is now, where nobody has taken note of it. */
  turned?: MediaTransform;
  /** Its file: the rendering may show another picture by now. */
  picture?: string;
}

/** One piece of furnishing. Its texts are empty, and its price is 0, as long as nobody knows better. */
export interface SoftItem {
  id: string;
  name: string;
  category: string;
  material: string;
  color: string;
  note: string;
  qty: number;
  /** The number is the user's own. */
  isCounted: boolean;
  brand: string;
  /** In yuan, for one. */
  price: number;
  /** The address of the product's page. */
  link: string;
  /** The brand and the price as the product brought them: they go with it. */
  fetched?: { brand: string; price: number };
  /** The user has approved of it. */
  confirmed: boolean;
  /** The rendering in which it was found first, and where. */
  sourceNodeId: string;
  image: number;
  box: SoftBox | null;
  placements: SoftPlacement[];
  /** Small pictures, as data URLs: how it looks in the rendering, and the product. */
  cropThumb: string;
  productThumb: string;
  /** The product's picture: its file in the project, and where it came from. */
  productImage: string;
  productImageRemote: string;
}

export const SOFT_TITLE = '软装提取与选品';

const EARLIER_TITLE = '软装清单';

/** What lies closer together in a picture shows nothing. */
const LEAST_SIDE = 0.008;

/** By their keys; each is seen in its colour wherever it is shown. */
export const SOFT_STATUSES = {
  confirmed: { key: 'confirmed', label: '已确认', color: '#5C8A73' },
  matched: { key: 'matched', label: '已匹配', color: '#8A6FB0' },
  detected: { key: 'detected', label: '已识别', color: SELECT_BLUE },
  manual: { key: 'manual', label: '待完善', color: '#B08D57' },
} as const;

type SoftStatus = keyof typeof SOFT_STATUSES;

const YUAN = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 0 });
const YUAN_AND_FEN = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** A piece of which only this much is known. */
export function newSoftItem(known: Partial<SoftItem> = {}): SoftItem {
  return {
    id: `si${Date.now().toString(36)}${randomBase36(5)}`,
    name: '',
    category: '',
    material: '',
    color: '',
    note: '',
    qty: 1,
    isCounted: false,
    brand: '',
    price: 0,
    link: '',
    confirmed: false,
    sourceNodeId: '',
    image: 0,
    box: null,
    placements: [],
    cropThumb: '',
    productThumb: '',
    productImage: '',
    productImageRemote: '',
    ...known,
  };
}

/** What a file says of a list. What cannot be one counts as not said; what this version does not know stays. */
export function storedSoftConfig(stored: unknown, room = ''): SoftConfig {
  const found = asRecord(stored);
  const title = text(found.title) ?? SOFT_TITLE;
  return {
    ...found,
    title: title === EARLIER_TITLE ? SOFT_TITLE : title,
    room: text(found.room) ?? room,
    visionEngine: asText(found.visionEngine),
    visionModel: asText(found.visionModel),
    items: storedSoftItems(found.items),
  };
}

function storedSoftItems(stored: unknown): SoftItem[] {
  const items = new Map<string, SoftItem>();
  for (const each of recordsIn(stored)) {
    const item = storedSoftItem(each);
    if (items.has(item.id)) item.id = newSoftItem().id;
    items.set(item.id, item);
  }
  return [...items.values()];
}

function storedSoftItem(stored: Record<string, unknown>): SoftItem {
  const usual = newSoftItem();
  const read = Object.entries(usual).map(([name, value]) => {
    const said = stored[name];
    return [name, typeof value === 'number' ? atLeast(value, said) : text(said) || value];
  });
  return {
    ...stored,
    ...Object.fromEntries(read),
    isCounted: stored.isCounted === true,
    confirmed: stored.confirmed === true,
    box: softItemBox(stored),
    placements: placedAt(recordsIn(stored.placements)),
  };
}

/** Earlier versions have stored what was typed. */
function atLeast(least: number, value: unknown): number {
  const amount = Number(value);
  return Number.isFinite(amount) ? Math.max(least, amount) : least;
}

/** Where a piece is in its first rendering, from the upper left to the lower right corner; null where that is not known. */
export function softItemBox({ box }: { box?: unknown }): SoftBox | null {
  if (!Array.isArray(box) || box.length !== 4) return null;
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = box.map((value) => clamp(Number(value) || 0, 0, 1));
  const ordered: SoftBox = [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)];
  const isSeen = ordered[2] - ordered[0] >= LEAST_SIDE && ordered[3] - ordered[1] >= LEAST_SIDE;
  return isSeen ? ordered : null;
}

/** All places where a piece is seen, its own first. */
export function softItemPlacements(item: SoftItem): SoftPlacement[] {
  const placements = placedAt(item.placements);
  const { sourceNodeId, image } = item;
  const isNamed = placements.some((placement) => placement.sourceNodeId === sourceNodeId);
  return isNamed ? placements : [...placedAt([{ sourceNodeId, image, box: item.box }]), ...placements];
}

function placedAt(places: readonly { [Field in keyof SoftPlacement]?: unknown }[]): SoftPlacement[] {
  return places.flatMap((place) => {
    const box = softItemBox(place);
    const { sourceNodeId, image, turned, picture } = place;
    if (!box || typeof sourceNodeId !== 'string' || !sourceNodeId) return [];
    const view = {
      ...(isRecord(turned) && { turned: storedTransform(turned) ?? UPRIGHT }),
      ...(text(picture) && { picture: text(picture) }),
    };
    return [{ sourceNodeId, image: Math.max(0, Number(image) || 0), box, ...view }];
  });
}

/** How far a piece has come on its way to the client, with the name and the colour of that for the user. */
export function softItemStatus(item: SoftItem): (typeof SOFT_STATUSES)[SoftStatus] {
  if (item.confirmed) return SOFT_STATUSES.confirmed;
  if (item.productThumb || item.productImage || item.productImageRemote || item.link) return SOFT_STATUSES.matched;
  return item.cropThumb || softItemBox(item) ? SOFT_STATUSES.detected : SOFT_STATUSES.manual;
}

/** How many pieces there are, and how many of each status. */
export function softStatusCounts(items: readonly SoftItem[] = []): Record<'total' | SoftStatus, number> {
  const counts = { total: items.length, detected: 0, matched: 0, confirmed: 0, manual: 0 };
  for (const item of items) counts[softItemStatus(item).key]++;
  return counts;
}

/** A price as the client reads it: one decimal would look like a mistake. */
export function softMoney(value: unknown): string {
  const fen = Math.round(Number(value) * 100);
  const amount = Number.isFinite(fen) ? fen / 100 : 0;
  return `¥${(Number.isInteger(amount) ? YUAN : YUAN_AND_FEN).format(amount)}`;
}

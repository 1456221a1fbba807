import { text } from '../../canvas/cards/record-fields';
import { isSame, type Merge, merged } from '../../canvas/editing/writing/merged';
import type { ShownPicture } from '../../canvas/stage/media/outputs';
import { randomBase36 } from '../../contract/ids';
import { clamp } from '../../contract/numbers';
import { asText, isRecord, recordsIn } from '../../contract/plain';
import { joined } from '../../shell/texts';
import { type SoftBox, softItemBox } from '../furnishing/items';
import { withoutTools, wordsOfUser } from '../plain-names';

export const SOFT_PLANT_TITLE = '软装植入';

/** What belongs to no other category. */
export const OTHER = '其他';

/** What products are, as the user chooses it. */
export const SOFT_PLANT_CATEGORIES = [
  '沙发',
  '单椅',
  '茶几',
  '边几',
  '餐桌',
  '餐椅',
  '床',
  '床头柜',
  '柜体',
  '落地灯',
  '吊灯',
  '台灯',
  '地毯',
  '窗帘',
  '挂画',
  '绿植',
  '装饰',
  OTHER,
] as const;

/** A product whose name says nothing of what it is. */
export const ANY_FURNITURE = '家具';

/** What the picture of the space can be. */
export const SOFT_PLANT_SPACE_TYPES = [
  { id: 'auto', label: '自动判断' },
  { id: 'white', label: '白模 / SU 截图' },
  { id: 'concept', label: '已有概念图' },
  { id: 'plan', label: '平面图' },
] as const;

export type SpaceType = (typeof SOFT_PLANT_SPACE_TYPES)[number]['id'];

export const MOST_OF_ONE = 9;

/** Products that are to stand in a picture of a space. */
export interface SoftPlantConfig {
  title: string;
  room: string;
  /** Something is added to the space, or takes the place of what stands there. */
  mode: 'implant' | 'replace';
  spaceType: SpaceType;
  /** Who makes the pictures; empty for the engine of the recipe, and for the model that it is set to. */
  engine: string;
  model: string;
  /** In the order in which they are placed. */
  items: SoftPlantItem[];
  /** What the boxes lie on, and what the products stand in already; null until one of them does. */
  space: ShownPicture | null;
  /** It is a plan, and the boxes lie on the rendering that was made of it. Not known as long as nobody has called it a plan. */
  isRendered?: boolean | undefined;
  /** What was ordered for that space, the latest last: each picture has those before it in it. */
  placed: Placement[];
  /** What was done in pictures of the space that were connected before. */
  earlier: EarlierSpace[];
  /** Connected products that the user has taken off the list, by their nodes. */
  dropped: string[];
}

/** A picture of a space as it was left for another one, with how far each product was there. */
interface EarlierSpace extends Pick<SoftPlantConfig, 'items' | 'placed' | 'isRendered'> {
  space: ShownPicture;
}

/** A picture that was ordered for a product. Its node has this id as soon as it has come. */
export interface Placement {
  id: string;
  /** The product. */
  item: string;
  /** All of the space was drawn anew. */
  isWhole: boolean;
}

export interface SoftPlantItem {
  id: string;
  category: string;
  name: string;
  /** What its picture has said of both: that goes with the picture, and what the user has typed stays. */
  said?: Pick<SoftPlantItem, 'category' | 'name'>;
  qty: number;
  /** Where it is to stand, and how large it is. */
  note: string;
  /** The only part of the picture that may change; null for all of it. */
  box: SoftBox | null;
  /** Where the product stands that had its row before. */
  replaces?: SoftBox | null | undefined;
  /** What that is on the other of the two: the plan of a space, and the rendering that was made of it. */
  planBox?: SoftBox | null | undefined;
  /** The product's picture: a file of the project with a small copy, or a node of the canvas. */
  productImage: string;
  productThumb: string;
  sourceNodeId: string;
  status: 'pending' | 'done' | 'failed';
  /** The node of the picture in which it was placed, or is to be. */
  resultId: string;
  error: string;
}

/** How far a product has come. */
export type ItemState = Pick<SoftPlantItem, 'status' | 'resultId' | 'error'>;

export const NOT_PLACED: ItemState = { status: 'pending', resultId: '', error: '' };

function softPlantDefaults(room = ''): SoftPlantConfig {
  return {
    title: SOFT_PLANT_TITLE,
    room,
    mode: 'implant',
    spaceType: 'auto',
    engine: '',
    model: '',
    items: [],
    space: null,
    placed: [],
    earlier: [],
    dropped: [],
  };
}

export function softPlantItemDefaults(known: Partial<SoftPlantItem> = {}): SoftPlantItem {
  return {
    id: `sp${Date.now().toString(36)}${randomBase36(3)}`,
    category: SOFT_PLANT_CATEGORIES[0],
    name: '',
    qty: 1,
    note: '',
    box: null,
    productImage: '',
    productThumb: '',
    sourceNodeId: '',
    ...NOT_PLACED,
    ...known,
  };
}

/** What a file says of the products. What cannot be one counts as not said; what this version does not know stays. */
export function storedSoftPlant(stored: unknown, room = ''): SoftPlantConfig {
  const usual = softPlantDefaults(room);
  if (!isRecord(stored)) return usual;
  const { mode, spaceType, space, placed, earlier, dropped } = stored;
  return {
    ...stored,
    ...textsOf(usual, stored, ['title', 'room', 'engine', 'model']),
    mode: mode === 'replace' ? 'replace' : 'implant',
    spaceType: SOFT_PLANT_SPACE_TYPES.find(({ id }) => id === spaceType)?.id ?? 'auto',
    ...storedBoxes(stored),
    space: storedSpace(space),
    placed: storedPlacements(placed),
    earlier: recordsIn(earlier).flatMap((each) => {
      const left = storedSpace(each.space);
      return left ? { space: left, placed: storedPlacements(each.placed), ...storedBoxes(each) } : [];
    }),
    dropped: Array.isArray(dropped) ? dropped.filter((id) => typeof id === 'string') : [],
  };
}

function storedSpace(stored: unknown): ShownPicture | null {
  return isRecord(stored) && text(stored.source) ? (stored as unknown as ShownPicture) : null;
}

function storedPlacements(stored: unknown): Placement[] {
  return recordsIn(stored).flatMap(({ id, item, isWhole }) =>
    text(id) ? { id: String(id), item: asText(item), isWhole: isWhole === true } : [],
  );
}

/** Earlier versions have not said what the boxes lie on; but once there was a rendering, those on its plan stood apart. */
function storedBoxes({
  items: stored,
  isRendered,
}: Record<string, unknown>): Pick<SoftPlantConfig, 'items' | 'isRendered'> {
  const items = storedItems(stored);
  const isKnown = typeof isRendered === 'boolean';
  return { items, isRendered: isKnown ? isRendered : items.some(({ planBox }) => planBox) || undefined };
}

function storedItems(stored: unknown): SoftPlantItem[] {
  const items = new Map<string, SoftPlantItem>();
  for (const each of recordsIn(stored)) {
    const usual = softPlantItemDefaults();
    const item: SoftPlantItem = {
      ...each,
      ...textsOf(usual, each, ['id', 'category', 'name', 'note', 'resultId', 'error']),
      ...textsOf(usual, each, ['productImage', 'productThumb', 'sourceNodeId']),
      qty: quantity(each.qty),
      box: softItemBox(each),
      planBox: softItemBox({ box: each.planBox }) ?? undefined,
      status: each.status === 'done' || each.status === 'failed' ? each.status : 'pending',
    };
    if (!item.id || items.has(item.id)) item.id = usual.id;
    items.set(item.id, item);
  }
  return [...items.values()];
}

function textsOf<Fields extends object, Name extends keyof Fields & string>(
  usual: Fields,
  stored: Record<string, unknown>,
  names: readonly Name[],
): Pick<Fields, Name> {
  return Object.fromEntries(names.map((name) => [name, text(stored[name]) ?? usual[name]])) as Pick<Fields, Name>;
}

/** How many of one product there are, whatever was typed. */
export function quantity(typed: unknown): number {
  return clamp(Math.round(Number(typed)) || 1, 1, MOST_OF_ONE);
}

/** What a product is by its name. Of several categories in it, the longest counts: 床头柜 is no 床. */
function guessSoftPlantCategory(label: string): string {
  const named = SOFT_PLANT_CATEGORIES.filter((category) => label.includes(category));
  return named.sort((one, other) => other.length - one.length)[0] ?? ANY_FURNITURE;
}

/** What the label of a picture, or the name of its file, says of the product on it. */
export function describedBy(label = ''): Pick<SoftPlantItem, 'category' | 'name'> {
  const name = wordsOfUser(withoutTools(label.trim()));
  const category = guessSoftPlantCategory(name);
  return { category, name: name === category ? '' : name };
}

/** A product in a line: what it is, which, and how many. */
export function softPlantItemBrief({ category, name, qty }: Partial<SoftPlantItem>): string {
  return joined(category, name, !!qty && qty > 1 && `数量 ${qty}`);
}

export function softPlantSpaceLabel({ spaceType }: Pick<SoftPlantConfig, 'spaceType'>): string {
  const type = SOFT_PLANT_SPACE_TYPES.find(({ id }) => id === spaceType);
  return type && type.id !== 'auto' ? type.label : '空间图';
}

/**
 * The products as they stand in a picture of a space. In another one, nothing is placed yet, and no box means anything; when an
 * earlier one is back, all is as it was.
 */
export function inSpace(config: SoftPlantConfig, space: ShownPicture): SoftPlantConfig {
  const { space: left, items, placed, earlier, isRendered } = config;
  if (!left || isSame(left, space)) return { ...config, space };
  const known = earlier.find((each) => isSame(each.space, space));
  const isTouched = placed.length > 0 || items.some(({ box }) => box);
  const now = { space: left, placed, items, isRendered };
  return {
    ...config,
    space,
    isRendered: known?.isRendered,
    placed: known?.placed ?? [],
    items: items.map((item) => {
      const there = known?.items.find(({ id }) => id === item.id);
      return {
        ...item,
        box: there?.box ?? null,
        planBox: there?.planBox,
        ...(there && pictureKeyOf(item) === pictureKeyOf(there) ? stateOf(there) : NOT_PLACED),
      };
    }),
    earlier: [...earlier.filter((each) => each !== known), ...(isTouched ? [now] : [])],
  };
}

/**
 * The products with their boxes on a plan, or on the rendering that was made of it: no place on one means anything on the other.
 * As long as either is not known, they stay where they were drawn.
 */
export function laidOn(config: SoftPlantConfig, isRendered = config.isRendered): SoftPlantConfig {
  const { items, isRendered: were = isRendered } = config;
  const turnedOver = items.map((item) => ({ ...item, box: item.planBox ?? null, planBox: item.box }));
  return { ...config, isRendered, items: were === isRendered ? items : turnedOver };
}

/** The products in the picture that another state of them is for. Each box stays with the picture on which it was drawn. */
export function broughtInto(config: SoftPlantConfig, { space, isRendered }: SoftPlantConfig): SoftPlantConfig {
  return laidOn(space ? inSpace(config, space) : config, isRendered);
}

/** Whether boxes that were drawn in one state of the products mean the same in another. */
export function haveOnePicture(one: SoftPlantConfig, other: SoftPlantConfig): boolean {
  const { isRendered = other.isRendered } = one;
  return isSame(one.space, other.space) && isRendered === (other.isRendered ?? isRendered);
}

/**
 * What has been edited, with how far each product is `now`: runs can have gone on meanwhile. One that has got another place or
 * picture since then is still to be placed.
 */
export function withPlacements(changed: SoftPlantConfig, now: SoftPlantConfig): SoftPlantConfig {
  const { space, placed } = now;
  const edited = broughtInto(changed, now);
  const items = edited.items.map((item) => {
    const held = now.items.find(({ id }) => id === item.id);
    const isPlaced = held && pictureKeyOf(item) === pictureKeyOf(held) && (!item.box || isSame(item.box, held.box));
    return { ...item, ...(isPlaced ? stateOf(held) : NOT_PLACED) };
  });
  return { ...edited, items, space, placed, earlier: earlierWith(edited.earlier, now.earlier) };
}

/** What was drawn on pictures of the space that have left, with how far each product is there. */
function earlierWith(edited: readonly EarlierSpace[], now: readonly EarlierSpace[]): EarlierSpace[] {
  const isIn = (spaces: readonly EarlierSpace[]) => (one: EarlierSpace) =>
    spaces.find(({ space }) => isSame(space, one.space));
  const states = (items: readonly SoftPlantItem[]) => new Map(items.map((item) => [item.id, stateOf(item)]));
  return [
    ...now.map((each) => {
      const [drawn, known] = [isIn(edited)(each), states(each.items)];
      return drawn ? { ...each, items: drawn.items.map((item) => ({ ...item, ...known.get(item.id) })) } : each;
    }),
    ...edited.filter((each) => !isIn(now)(each)),
  ];
}

/** What the user edits, whatever runs make of it. */
export function withoutPlacements(config: SoftPlantConfig): SoftPlantConfig {
  const drawn = <Space extends Pick<SoftPlantConfig, 'items' | 'placed'>>(space: Space): Space => ({
    ...space,
    placed: [],
    items: space.items.map((item) => ({ ...item, ...NOT_PLACED })),
  });
  return { ...drawn(config), earlier: config.earlier.map(drawn) };
}

/** What has come of both is in the picture of the space as it is now. */
export const mergedPlanting: Merge<SoftPlantConfig> = (before, mine, theirs, clash) =>
  merged(broughtInto(before, theirs), broughtInto(mine, theirs), theirs, clash);

function stateOf({ status, resultId, error }: ItemState): ItemState {
  return { status, resultId, error };
}

/** A text that two products share when they have the same picture. */
export function pictureKeyOf({ productImage, productThumb, sourceNodeId }: SoftPlantItem): string {
  return [productImage, productThumb, sourceNodeId].join(' ');
}

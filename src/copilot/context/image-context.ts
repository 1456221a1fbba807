import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { selectionMoment } from '../../canvas/editing/selection/untouched';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { shownPicture } from '../../canvas/stage/media/outputs';
import { turnedMediaThumbDataURL } from '../../canvas/stage/media/previews';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { followersOf } from '../../contract/followers';
import { originOf } from '../../generation/results/origin';
import { isVariantNode } from '../../generation/variants/variant-node';
import { placeNumber } from '../../shell/texts';
import { MOST_PICTURES } from '../intents/order-for';
import { ROOMS } from '../intents/vocabulary';
import type { PlannedPicture } from '../plans/plan';

const THUMB = 180;

/** A picture that the conversation is about. */
export interface CopilotAttachment extends PlannedPicture {
  /** An address; empty until it is there. */
  thumbnail: string;
  /** The user has added it: it stays when the selection changes. */
  isAdded: boolean;
}

/** The pictures of a conversation, and how the user has chosen them. */
interface Chosen {
  pictures: readonly CopilotAttachment[];
  /** What the user has taken out, and not selected or added again. */
  takenOut: ReadonlySet<string>;
  /** What they have selected by hand: another list whenever they mean it anew. */
  by: readonly string[];
  /** Something has been made of it: who selects the same once more does not mean what was made. */
  isDone: boolean;
  isLocked: boolean;
  /** What was chosen before, until something is said of this, or it is added to or locked. */
  before?: Chosen;
}

const NOTHING: Chosen = { pictures: [], takenOut: new Set(), by: [], isDone: false, isLocked: false };

/** In each project. While its canvas is away, they are only out of sight. */
const choices = new Map<ProjectScope | null, Chosen>();
/** The moment of the selection that was followed last. */
let followed = -1;

const followers = followersOf('the pictures of the conversation');

/** `run` is called whenever the pictures, or whether they are locked, have changed. */
export const followContext = followers.follow;

let plannedIds = (): readonly string[] => [];

/** Whoever knows the plans tells of which pictures they are. */
export function tellPlanned(ids: () => readonly string[]): void {
  plannedIds = ids;
}

/** What was only selected to be deleted, or to be looked at, was not chosen, and neither is what is left selected then. */
function chosen(): Chosen {
  const now = choices.get(projectScope()) ?? NOTHING;
  const { by, before } = now;
  if (!before) return now;
  const isLeftOver = before.by.length > by.length && `${before.by.filter(nodeById)}` === `${by}`;
  const isLook = before.pictures.length > 0 && isOnlySeen(by);
  if (by.some(nodeById) && !isLeftOver && !isLook) return now;
  // What was taken out meanwhile is out of these, too.
  const takenOut = new Set([...before.takenOut, ...now.takenOut]);
  return { ...before, takenOut, pictures: before.pictures.filter(({ id }) => !takenOut.has(id)) };
}

/** Whether these are a single picture that had been planned, or made from one that was, and that has been let go of. */
function isOnlySeen([id = '', second]: readonly string[]): boolean {
  if (second || selectedPictures().some(({ vdId }) => vdId === id)) return false;
  const planned = plannedIds();
  return wayTo(id).some((each) => planned.includes(each));
}

export function contextPictures(): readonly CopilotAttachment[] {
  return chosen().pictures.filter(({ id }) => nodeById(id));
}

/** The same until the user selects pictures by hand. */
export function lastChoice(): readonly string[] {
  return chosen().by;
}

/** Whether something has been made since the user selected them. */
export function isDoneSince(): boolean {
  return chosen().isDone;
}

/** What the pictures are called, with the numbers that stand on them. */
export function numberedPictures(): string[] {
  return contextPictures().map(({ label }, place) => `${placeNumber(place)} ${label}`);
}

export function isContextLocked(): boolean {
  return chosen().isLocked && contextPictures().length > 0;
}

/** A picture of the canvas as it is now; null for any other node. */
export function nodeInfo(node: CanvasNode | undefined): Omit<CopilotAttachment, 'thumbnail' | 'isAdded'> | null {
  if (!node || !isComparableNode(node)) return null;
  const isVariant = isVariantNode(node);
  return {
    id: node.vdId,
    label: (isVariant && node.vdStyleName) || pictureName(node) || (isVariant ? '生成结果' : '画布图片'),
    room: node.vdRoom || roomInName(originOf(node).photograph),
    resultIndex: isVariant ? Math.max(0, node.vdCur) : 0,
    src: mediaNodeSource(node),
  };
}

/** The room that a photograph's name tells: its results are called by their styles. */
function roomInName(photograph: CanvasNode): string {
  const name = pictureName(photograph);
  return ROOMS.filter((room) => name.includes(room)).join(' ');
}

/** Adds pictures for good, as far as there is room. */
export function addPictures(nodes: readonly CanvasNode[]): void {
  const isOne = ({ id }: CopilotAttachment) => nodes.some(({ vdId }) => vdId === id);
  const known = contextPictures().map((each) => (isOne(each) ? { ...each, isAdded: true } : each));
  change(withMore(known, nodes, true), { before: undefined });
}

function withMore(known: readonly CopilotAttachment[], nodes: readonly CanvasNode[], isAdded: boolean) {
  const fresh = nodes.filter(({ vdId }) => !known.some(({ id }) => id === vdId));
  const room = MOST_PICTURES - known.length;
  const why = room
    ? `已加入前 ${room} 张，超出上下文上限的图片未添加`
    : `一次对话最多保留 ${MOST_PICTURES} 张图片上下文`;
  if (fresh.length > room) say(why, true);
  return [...known, ...fresh.slice(0, room).flatMap((node) => attachmentOf(node, isAdded) ?? [])];
}

/**
 * Brings the pictures up to date: cards can show another result by now. What the user has selected since takes their place, beside
 * what was added. A press on the empty canvas only ends a look.
 */
export function followSelected(): void {
  const nodes = selectedPictures();
  if (!isContextLocked() && followed !== selectionMoment() && nodes.length) choose(nodes);
  const { pictures, isLocked } = chosen();
  // While their canvas is away, they stay as they were.
  if (isLocked || !contextPictures().length) followers.tell();
  else change(pictures.map((each) => attachmentOf(nodeById(each.id), each.isAdded) ?? each));
}

function choose(nodes: readonly CanvasNode[]): void {
  const isAnew = followed !== selectionMoment();
  followed = selectionMoment();
  const before = chosen();
  const meant = nodes.filter(({ vdId }) => isAnew || !before.takenOut.has(vdId));
  const added = contextPictures().filter(({ isAdded }) => isAdded);
  const by = nodes.map(({ vdId }) => vdId);
  const isOther = before.isDone || `${by}` !== `${before.by}`;
  const how = isOther ? { by, isDone: false, before: { ...before, before: undefined } } : {};
  change(withMore(added, meant, false), how);
}

/** What is said now is of these pictures. */
export function settlePictures(): void {
  followSelected();
  change(chosen().pictures, { before: undefined });
}

/** What is made is selected by itself. Whatever else is selected once it is there was chosen by the user. */
export function followSelectedBeside(made: readonly string[]): void {
  if (selectedPictures().every(({ vdId }) => made.includes(vdId))) followed = selectionMoment();
  change(chosen().pictures, { isDone: true });
  followSelected();
}

/** Others are meant than those that are selected. */
export function takePictures(nodes: readonly CanvasNode[]): void {
  change(nodes.flatMap((node) => attachmentOf(node, false) ?? []));
}

export function removePicture(id: string): void {
  const { pictures, takenOut } = chosen();
  const others = pictures.filter((each) => each.id !== id);
  change(others, { takenOut: new Set([...takenOut, id]) });
}

/** The pictures that have led to this one, and itself. */
export function wayTo(id: string): string[] {
  const node = nodeById(id);
  return node ? originOf(node).way.map(({ vdId }) => vdId) : [id];
}

/** Whether a picture is still there, and neither it nor what it was made from was taken out. */
export function isLeft(id: string): boolean {
  return !!nodeById(id) && !wayTo(id).some((each) => chosen().takenOut.has(each));
}

export function clearPictures(): void {
  followed = selectionMoment();
  change([], { by: [], before: undefined, takenOut: new Set() });
}

/** Who speaks of what is selected has chosen it, whoever has selected it, but for what they have taken out since. */
export function followNewSelection(): void {
  const nodes = selectedPictures();
  if (!isContextLocked() && nodes.length) choose(nodes);
  followSelected();
}

/** While they are locked, the pictures stay, whatever is selected. Without any, there is nothing to lock. */
export function lockContext(isLocked: boolean): void {
  change(chosen().pictures, { isLocked: isLocked && contextPictures().length > 0, before: undefined });
  followSelected();
}

function change(pictures: readonly CopilotAttachment[], how: Partial<Chosen> = {}): void {
  const now = { ...chosen(), isLocked: isContextLocked(), ...how, pictures };
  // Who chooses what was made of a picture that they have taken out means that.
  const meant = new Set(pictures.flatMap(({ id }) => wayTo(id)));
  const takenOut = new Set([...now.takenOut].filter((id) => !meant.has(id)));
  choices.set(projectScope(), { ...now, takenOut });
  followers.tell();
}

function attachmentOf(node: CanvasNode | undefined, isAdded: boolean): CopilotAttachment | undefined {
  const info = nodeInfo(node);
  if (!node || !info) return undefined;
  const before = chosen().pictures.find(({ id, src }) => id === info.id && src === info.src);
  if (!before) void bringThumbnail(node);
  return { ...info, thumbnail: before?.thumbnail ?? '', isAdded };
}

async function bringThumbnail(node: CanvasNode): Promise<void> {
  const shown = shownPicture(node)?.source;
  const thumbnail = await turnedMediaThumbDataURL(node, THUMB).catch(() => '');
  if (!thumbnail || shown !== shownPicture(nodeById(node.vdId))?.source) return;
  change(chosen().pictures.map((each) => (each.id === node.vdId ? { ...each, thumbnail } : each)));
}

import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { isComparableNode } from '../../canvas/editing/selection/selection';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { shownPicture } from '../../canvas/stage/media/outputs';
import { turnedMediaThumbDataURL } from '../../canvas/stage/media/previews';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { followersOf } from '../../contract/followers';
import { storedContext } from '../../generation/results/generation-context';
import { originOf } from '../../generation/results/origin';
import { isVariantNode } from '../../generation/variants/variant-node';
import { placeNumber } from '../../shell/texts';
import { MOST_PICTURES } from '../intents/order-for';
import { ROOMS } from '../intents/vocabulary';
import type { PlannedPicture } from '../plans/plan';

const THUMB = 180;

/** A picture that the conversation is about. */
export interface CopilotAttachment extends PlannedPicture {
  label: string;
  room: string;
  /** An address; empty until it is there. */
  thumbnail: string;
  /** The user has added it: it stays when the selection changes. */
  isAdded: boolean;
}

let attachments: readonly CopilotAttachment[] = [];
/** The selected pictures that the user has taken out. */
let takenOut: ReadonlySet<string> = new Set();
/** Who has locked them: the user, or a plan that goes by them. */
let holder: object | null = null;

const USER = {};

const followers = followersOf('the pictures of the conversation');

/** `run` is called whenever the pictures, or whether they are locked, have changed. */
export const followContext = followers.follow;

export function contextPictures(): readonly CopilotAttachment[] {
  return attachments;
}

/** What the pictures are called, with the numbers that stand on them. */
export function numberedPictures(): string[] {
  return attachments.map(({ label }, place) => `${placeNumber(place)} ${label}`);
}

export function isContextLocked(): boolean {
  return holder !== null;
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
  const ids = new Set(nodes.map(({ vdId }) => vdId));
  takenOut = new Set([...takenOut].filter((id) => !ids.has(id)));
  const known = attachments.map((each) => (ids.has(each.id) ? { ...each, isAdded: true } : each));
  const fresh = nodes.filter(({ vdId }) => !known.some(({ id }) => id === vdId));
  const room = MOST_PICTURES - known.length;
  if (fresh.length && !room) say(`一次对话最多保留 ${MOST_PICTURES} 张图片上下文`, true);
  else if (fresh.length > room) sayLeftOut(room);
  change([...known, ...fresh.slice(0, room).flatMap((node) => attachmentOf(node, true))]);
}

/** The pictures that are selected on the canvas now, without those that the user has taken out since. */
function selectedNow(): CanvasNode[] {
  return selectedPictures().filter(({ vdId }) => !takenOut.has(vdId));
}

export function selectedIds(): string[] {
  return selectedNow().map(({ vdId }) => vdId);
}

/** Others are selected. */
export function followNewSelection(): void {
  takenOut = new Set();
  followSelected();
}

/** The pictures that are selected on the canvas are those of the conversation, after what the user has added. */
export function followSelected(): void {
  if (holder) return;
  const added = attachments.filter(({ isAdded }) => isAdded);
  const nodes = selectedNow().filter(({ vdId }) => !added.some(({ id }) => id === vdId));
  const followed = nodes.slice(0, MOST_PICTURES - added.length).flatMap((node) => {
    return attachments.find(({ id }) => id === node.vdId) ?? attachmentOf(node, false);
  });
  const next = [...added, ...followed];
  if (next.length === attachments.length && next.every((each, place) => each === attachments[place])) return;
  if (nodes.length > followed.length) sayLeftOut(followed.length);
  change(next);
}

/** Whether pictures are selected that are not those of the conversation, and that the user has not locked out. */
export function isSelectionLeftOut(): boolean {
  return holder !== USER && selectedNow().some(({ vdId }) => !attachments.some(({ id }) => id === vdId));
}

/** Whether a picture is selected that is none of the conversation's, and was made from none of them. */
export function isAnotherSelected(): boolean {
  const ids = new Set(attachments.map(({ id }) => id));
  return selectedNow().some((node) => {
    const source = isVariantNode(node) ? node.vdSourceId : storedContext(node)?.sourceNodeId;
    return !ids.has(node.vdId) && !(source && ids.has(source));
  });
}

/** The selected pictures take the place of those that a plan goes by, which has taken note of them. */
export function takeSelected(): void {
  if (holder === USER) return;
  holder = null;
  followSelected();
}

/** The same with others, where the user has not locked them out. What was made of one that was taken out stays out with it. */
export function takePictures(ids: readonly string[]): void {
  const isOut = (node: CanvasNode) => originOf(node).way.some(({ vdId }) => takenOut.has(vdId));
  const nodes = ids.flatMap((id) => nodeById(id) ?? []).filter((node) => !isOut(node));
  nodes.splice(MOST_PICTURES);
  if (holder === USER || !nodes.length) return;
  holder = null;
  change(nodes.flatMap((node) => attachmentOf(node, false)));
}

/** Some can have been deleted, and cards can show another result by now. What is locked stays as it was while it is there. */
export function refreshPictures(): void {
  const now = attachments.flatMap((each) => {
    const node = nodeById(each.id);
    const info = nodeInfo(node);
    if (!node || !info) return [];
    if (holder) return each;
    if (info.src !== each.src) void bringThumbnail(node);
    return { ...each, ...info };
  });
  change(now);
}

export function removePicture(id: string): void {
  takenOut = new Set([...takenOut, id]);
  change(attachments.filter((each) => each.id !== id));
}

/** Whether the user has taken one of these pictures out since they have selected others. */
export function isAnyTakenOut(pictures: readonly PlannedPicture[]): boolean {
  return pictures.some(({ id }) => takenOut.has(id));
}

export function clearPictures(): void {
  change([]);
}

/** While they are locked, the pictures stay, whatever is selected. Without any, there is nothing to lock. */
export function lockContext(locked: boolean): void {
  holder = locked && attachments.length ? USER : null;
  followers.tell();
}

/** Locks them for a plan, in the place of an earlier one. What the user has locked stays theirs. */
export function lockContextFor(plan: object): void {
  if (holder === USER || !attachments.length) return;
  holder = plan;
  followers.tell();
}

/** The plan no longer needs the pictures as they were. */
export function releaseContext(plan: object): void {
  if (holder === plan) lockContext(false);
}

function change(next: readonly CopilotAttachment[]): void {
  const ids = next.map(({ id }) => id);
  attachments = next.map((each) => (each.room && isBesideItsPhotograph(each.id, ids) ? { ...each, room: '' } : each));
  if (!next.length) holder = null;
  followers.tell();
}

/** Whether its photograph, which alone tells the room, is there itself: who names the room does not mean both. */
function isBesideItsPhotograph(id: string, ids: readonly string[]): boolean {
  const node = nodeById(id);
  const photograph = node && !node.vdRoom && originOf(node).photograph;
  return !!photograph && photograph !== node && ids.includes(photograph.vdId);
}

function sayLeftOut(count: number): void {
  say(`已加入前 ${count} 张，超出上下文上限的图片未添加`, true);
}

function attachmentOf(node: CanvasNode, isAdded: boolean): CopilotAttachment[] {
  const info = nodeInfo(node);
  if (!info) return [];
  void bringThumbnail(node);
  return [{ ...info, thumbnail: '', isAdded }];
}

async function bringThumbnail(node: CanvasNode): Promise<void> {
  const shown = shownPicture(node)?.source;
  const thumbnail = await turnedMediaThumbDataURL(node, THUMB).catch(() => '');
  if (!thumbnail || shown !== shownPicture(nodeById(node.vdId))?.source) return;
  attachments = attachments.map((each) => (each.id === node.vdId ? { ...each, thumbnail } : each));
  followers.tell();
}

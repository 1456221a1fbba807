import { isImageNode, pictureName, UNNAMED_PICTURE } from '../../../canvas/kinds/image/image-node';
import { type CanvasNode, picturesOf } from '../../../canvas/stage/node-kinds';
import { nodeById } from '../../../canvas/stage/node-list';
import { currentRoom } from '../../../canvas/stage/state-sections';
import { seenPicture } from '../../../canvas/stage/textures/card-pictures';
import { UNNAMED_ROOM } from '../../../materials/store/store';
import type { LayoutConfig, LayoutItem } from './layout-config';

/** What a picture is called that has no name of its own. */
const UNNAMED = '效果图';
const DROPPED = '拖入图片';

/** How tools call what they have made of a picture. Behind some of their words is its own name. */
const MADE_BY_TOOL = /^(高清放大|本地放大|局部重绘|全景修复|标记图)(?=\s|$)/;
const BEFORE_NAME = /^(高清放大[^·]*·\s*短边\s*\d+|本地放大[^·]*|标记图|文生图)\s*·\s*/;
const BEHIND_NAME = /(\s*·\s*(锐化版|变体\s*\d+))+$/;

/** A name that a camera or a program has given, and that tells nobody anything. */
const FILE_NAME = /^[\w\s().-]*\d{3,}[\w\s().-]*$|^(微信图片|屏幕截图|截图|图片)[\d\s_.-]*$/;

/** What a node gives to a book; undefined when it shows no picture. */
export function layoutItemFromNode(node: CanvasNode | null | undefined): LayoutItem | undefined {
  const seen = seenPicture(node ?? undefined);
  if (!node || !(seen.src || picturesOf(node)?.handedOn?.(node))) return undefined;
  const room = toldRoom(node.vdRoom || currentRoom());
  return { sourceNodeId: node.vdId, ...seen, label: nameOf(node) || UNNAMED, room };
}

/** A book with its pictures as they are on the canvas now: turned, renamed, with another result chosen. */
export function withCurrentItems(layout: LayoutConfig): LayoutConfig {
  const items = layout.items.map((item) => {
    const now = layoutItemFromNode(nodeById(item.sourceNodeId));
    return { ...item, ...now, room: toldRoom(nodeById(item.sourceNodeId)?.vdRoom || item.room) };
  });
  return { ...layout, items };
}

/** A client reads of no room that nobody has named. */
function toldRoom(room: string): string {
  return room.trim() === UNNAMED_ROOM ? '' : room;
}

/** Files are often numbered for their order alone. */
const NUMBERED = /^\d+[-_.、]\s*(?=\D)/;

/** What stands below a picture; empty where there is nothing to say that a client would understand. */
export function captionOf({ label, room }: Pick<LayoutItem, 'label' | 'room'>): string {
  const name = label.trim().replace(NUMBERED, '');
  const saysNothing = !name || name === UNNAMED || name === DROPPED || FILE_NAME.test(name);
  return saysNothing ? room.trim() : name;
}

/** What the user calls a picture, whatever tools have made of it since: they work on copies, and name these anew. */
function nameOf(node: CanvasNode, copies: readonly CanvasNode[] = []): string {
  const name = (isImageNode(node) ? pictureName(node) : (node.vdLabel ?? '')).trim();
  const original = MADE_BY_TOOL.test(name) ? nodeById(node.vdSourceId) : undefined;
  if (original && picturesOf(original)?.isMedia && !copies.includes(original)) {
    return nameOf(original, [...copies, node]);
  }
  const own = name.replace(BEFORE_NAME, '').replace(BEHIND_NAME, '');
  return own.startsWith(UNNAMED_PICTURE) || MADE_BY_TOOL.test(own) ? '' : own;
}

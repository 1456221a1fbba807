import { isImageNode, pictureName, UNNAMED_PICTURE } from '../../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { picturesOf } from '../../../canvas/stage/node-kinds';
import { seenPicture } from '../../../canvas/stage/textures/card-pictures';
import { UNNAMED_ROOM } from '../../../materials/store/store';
import { joined } from '../../../shell/texts';
import { isToolNode } from '../../../tools/tool-node';
import { sourceOf } from '../../../tools/tool-source';
import { MADE_BY_TOOL, withoutTools, wordsOfUser } from '../../plain-names';
import { isSoftPlantNode, softPlantSourceNode } from '../../planting/soft-plant-node';
import type { LayoutConfig, LayoutItem } from './layout-config';

/** What a picture is called that has no name of its own. */
const UNNAMED = '效果图';
const DROPPED = '拖入图片';

/** What a node gives to a book; undefined when it shows no picture. A picture that nobody has put into a room is in none. */
export function layoutItemFromNode(node: CanvasNode | null | undefined): LayoutItem | undefined {
  const seen = seenPicture(node ?? undefined);
  if (!node || !(seen.src || picturesOf(node)?.handedOn?.(node))) return undefined;
  return { sourceNodeId: node.vdId, ...seen, label: nameOf(node) || UNNAMED, room: toldRoom(node.vdRoom) };
}

/** A book with its pictures as they are on the canvas now: turned, renamed, with another result chosen. */
export function withCurrentItems(layout: LayoutConfig): LayoutConfig {
  const items = layout.items.map((item) => {
    const now = layoutItemFromNode(presentNode(item.sourceNodeId));
    return { ...item, ...now, room: toldRoom((now ?? item).room) };
  });
  return { ...layout, items };
}

/** A client reads of no room that nobody has named. */
function toldRoom(room = ''): string {
  return room.trim() === UNNAMED_ROOM ? '' : room;
}

/** Files are often numbered for their order alone, as 01 客厅 and 2-卧室 are, and not 12 栋, 90 后婚房 or 08 栋. */
const NUMBERED = /^(\d+[-_.、]\s*(?=\D)|0\d+\s*(?![栋幢座号楼层室年月])(?=\p{Script=Han}))/u;

/** What stands below a picture; empty where there is nothing to say that a client would understand. */
export function captionOf({ label, room }: Pick<LayoutItem, 'label' | 'room'>): string {
  const name = wordsOfUser(label).replace(NUMBERED, '');
  return !name || name === UNNAMED || name === DROPPED ? room.trim() : name;
}

/** The same where nothing else tells the room: results are called by their cameras, which each room counts anew. */
export function captionWithRoom(item: Pick<LayoutItem, 'label' | 'room'>): string {
  const [caption, room] = [captionOf(item), item.room.trim()];
  return caption.includes(room) ? caption : joined(room, caption);
}

/** What the user calls a picture, whatever tools have made of it since: they work on copies, and name these anew. */
function nameOf(node: CanvasNode, copies: readonly CanvasNode[] = []): string {
  const name = (isImageNode(node) ? pictureName(node) : (node.vdLabel ?? '')).trim();
  const isMade = MADE_BY_TOOL.test(name) && !isToolNode(node);
  const maker = isMade ? presentNode(node.vdSourceId) : node;
  const original = workedOn(maker) ?? maker;
  const known = [...copies, node];
  if (original && picturesOf(original)?.isMedia && !known.includes(original)) return nameOf(original, known);
  return ownName(name);
}

/** The picture that a card changes, or shows something in. */
function workedOn(card: CanvasNode | undefined): CanvasNode | undefined {
  if (isToolNode(card)) return sourceOf(card);
  return isSoftPlantNode(card) ? softPlantSourceNode(card) : undefined;
}

/** A name without what tools have added to it; empty where nothing else is left. */
function ownName(name: string): string {
  const own = withoutTools(name);
  return own.startsWith(UNNAMED_PICTURE) ? '' : own;
}

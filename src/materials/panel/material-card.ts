/*
 * Draws a material node as plain pieces: a head with the room and a summary, then one row per
 * surface in the order of the slots. The materials are read from the store by room on each call,
 * so nodes of one room show the same rows.
 */
import { cardHead, type Piece } from '../../canvas/cards/pieces';
import { materialReferenceEntries } from '../pictures/reference-entries';
import { type MaterialSet, materialSlotLabel, materialSlotRef } from '../store/entries';
import { MATERIAL_SLOTS, type SlotKey } from '../store/slots';
import { materialsForRoom } from '../store/store';
import { type MaterialNode, roomOf } from './material-node';

const TOP = 62;
const ROW = 34;
const SWATCH = 17;

/** What a drawing of the canvas shows in place of the panel. */
export function materialFace(node: MaterialNode): Piece[] {
  const room = roomOf(node);
  const set = materialsForRoom(room) ?? {};
  const width = node.width() - 60;
  return [
    ...cardHead({ title: '空间材质', detail: `${room} · ${materialSummary(set)}`, icon: 'material', width }),
    ...MATERIAL_SLOTS.flatMap(({ key }, place) => row(set, key, TOP + place * ROW, node.width())),
  ];
}

/** How many surfaces of a room are set, and how many pictures there are of them. */
function materialSummary(set: MaterialSet): string {
  // A picture alone is enough for a surface to count, while a name made of blanks is not.
  const count = MATERIAL_SLOTS.filter(({ key }) => set[key]?.name?.trim() || set[key]?.ref).length;
  return `${count} 类已设置 · ${materialReferenceEntries(set).length} 张参考图`;
}

function row(set: MaterialSet, slot: SlotKey, y: number, width: number): Piece[] {
  const entry = set[slot];
  const name = entry?.name?.trim();
  const value = name || (materialSlotRef(set, slot) ? '有参考图' : '未设置');
  const color = entry?.color ? (entry.color as `#${string}`) : undefined;
  // The third row starts at y = 62 + 2 * 34 = 130. The last text starts at 112 and is 130 narrower
  // than the node, which leaves 18 free on the right, as on the left.
  return [
    { x: 18, y, width: SWATCH, height: SWATCH, radius: 4, fill: color, stroke: 'line' },
    { x: 44, y: y + 3, width: 60, height: 12, text: materialSlotLabel(slot, entry), tone: 'sub' },
    { x: 112, y: y + 3, width: width - 130, height: 12, text: value, tone: name ? 'text' : 'faint' },
  ];
}

import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece, SMALL_TEXT } from '../../canvas/cards/pieces';
import { text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import { SELECT_BLUE } from '../../canvas/stage/constants';
import { workOn } from '../../canvas/stage/node-work/node-work';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import {
  SOFT_TITLE,
  type SoftItem,
  softItemStatus,
  softMoney,
  softNumber,
  softStatusCounts,
  storedSoftConfig,
} from './items';
import type { SoftNode } from './soft-node';

export const SOFT_W = 400;

const MARGIN = 14;
const INNER = SOFT_W - 2 * MARGIN;

/** So many pieces stand on the card. */
const MOST_ROWS = 9;
const FIRST_ROW = 62;
const ROW = 33;

/** How wide the words on the left and on the right of a row are. */
const NUMBER = 28;
const STATUS = 120;

/** Puts a list of furnishing on the canvas, whether it is new or stored. */
export function buildSoftGroup(record: NodeRecord): SoftNode {
  const { id, type, x, y, stack, soft, room } = record;
  const vdSoft = storedSoftConfig(soft, text(room));
  const fields = { vdSoft, vdRoom: vdSoft.room };
  const node: SoftNode = buildCard({ id, type, x, y, stack }, { width: SOFT_W, fields, face });
  keepStored(node, record, describeSoft(node));
  return node;
}

export function describeSoft(node: SoftNode): NodeRecord {
  return { ...cardRecord(node), w: SOFT_W, h: node.height(), soft: clonePlain(node.vdSoft) };
}

function face(node: SoftNode): Piece[] {
  const { title, room, items } = node.vdSoft;
  const { total, detected, matched, confirmed } = softStatusCounts(items);
  const detail = `${room || '未指定空间'} · ${total} 项 · 已匹配 ${matched + confirmed} · 已确认 ${confirmed}`;
  const counts = `已识别 ${detected} · 已匹配 ${matched} · 已确认 ${confirmed} · 仅显示单价`;
  return [
    ...cardHead({ title: title || SOFT_TITLE, detail, icon: 'soft', width: INNER - 34 }),
    ...items.slice(0, MOST_ROWS).flatMap(row),
    ...(items.length ? [] : [invitation()]),
    ...(items.length > MOST_ROWS ? [more(items.length)] : []),
    cardFooter(workOn(node)?.words ?? counts, INNER),
  ];
}

/** A number, the piece with its look below it, and how far it has come with its price. */
function row(item: SoftItem, place: number): Piece[] {
  const { name, qty, category, material, color, price, confirmed } = item;
  const y = FIRST_ROW + place * ROW;
  const words = { x: MARGIN + NUMBER + 8, width: INNER - NUMBER - 8 - STATUS };
  const status = { x: MARGIN + INNER - STATUS, width: STATUS, align: 'right' } as const;
  const { label } = softItemStatus(item);
  return [
    { x: MARGIN, y, width: NUMBER, height: 18, radius: 5, fill: 'rgba(131, 160, 178, 0.16)' },
    { x: MARGIN, y: y + 4, width: NUMBER, height: 11, text: softNumber(place), align: 'center', tone: SELECT_BLUE },
    { ...words, y: y + 1, height: 14, text: `${name || '未命名软装'}${qty > 1 ? ` ×${qty}` : ''}`, size: 12 },
    { ...words, y: y + 16, height: 12, text: [category, material, color].filter(Boolean).join(' · '), tone: 'faint' },
    { ...status, y: y + 2, height: 12, text: label, tone: confirmed ? '#5C8A73' : 'sub' },
    { ...status, y: y + 16, height: 12, text: price > 0 ? softMoney(price) : '', tone: 'sub' },
  ];
}

function invitation(): Piece {
  const words = { text: '连接同空间效果图，双击识图、定位与选品', align: 'center', tone: 'faint' } as const;
  return { x: MARGIN, y: 196, width: INNER, height: 16, size: SMALL_TEXT + 1, ...words };
}

function more(total: number): Piece {
  const text = `另有 ${total - MOST_ROWS} 项 · 双击查看全部`;
  return { x: MARGIN + NUMBER + 8, y: FIRST_ROW + MOST_ROWS * ROW + 1, width: INNER, height: 12, text, tone: 'sub' };
}

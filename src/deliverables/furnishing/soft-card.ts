import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece } from '../../canvas/cards/pieces';
import { text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import { workOn } from '../../canvas/stage/node-work/node-work';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { joined } from '../../shell/texts';
import { shareRoom } from '../shared-room';
import { cardList, LIST_MARGIN } from './card-list';
import { SOFT_TITLE, type SoftItem, softItemStatus, softMoney, softStatusCounts, storedSoftConfig } from './items';
import type { SoftNode } from './soft-node';

const SOFT_W = 400;

const INNER = SOFT_W - 2 * LIST_MARGIN;

/** Puts a list of furnishing on the canvas, whether it is new or stored. */
export function buildSoftGroup(record: NodeRecord): SoftNode {
  const { id, type, x, y, stack, soft, room } = record;
  const fields = { vdSoft: storedSoftConfig(soft, text(room)) };
  const node: SoftNode = buildCard({ id, type, x, y, stack }, { width: SOFT_W, fields, face });
  shareRoom(node, 'vdSoft');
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
    ...cardList(items, {
      cardWidth: SOFT_W,
      statusWidth: 120,
      row,
      invitation: '连接同空间效果图，双击识图、定位与选品',
      unit: '项',
    }),
    cardFooter(workOn(node)?.words ?? counts, INNER),
  ];
}

function row(item: SoftItem) {
  const { name, qty, category, material, color, price, confirmed } = item;
  return {
    name: `${name || '未命名软装'}${qty > 1 ? ` ×${qty}` : ''}`,
    detail: joined(category, material, color),
    status: softItemStatus(item).label,
    tone: confirmed ? '#5C8A73' : 'sub',
    below: price > 0 ? softMoney(price) : '',
  } as const;
}

import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece, SMALL_TEXT } from '../../canvas/cards/pieces';
import { text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import type { Tone } from '../../canvas/cards/tones';
import { NODE_CARD_H, SELECT_BLUE } from '../../canvas/stage/constants';
import { workOn } from '../../canvas/stage/node-work/node-work';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { joined } from '../../shell/texts';
import { softNumber } from '../furnishing/items';
import {
  SOFT_PLANT_TITLE,
  type SoftPlantConfig,
  type SoftPlantItem,
  softPlantSpaceLabel,
  storedSoftPlant,
} from './planting';
import {
  plantingOf,
  type SoftPlantNode,
  softPlantItemStatus,
  softPlantPendingItems,
  softPlantReadyItems,
} from './soft-plant-node';

export const SOFTPLANT_W = 400;
export const SOFTPLANT_H = NODE_CARD_H;

const MARGIN = 14;
const INNER = SOFTPLANT_W - 2 * MARGIN;

/** So many products stand on the card. */
const MOST_ROWS = 9;
const FIRST_ROW = 62;
const ROW = 33;

/** How wide the words on the left and on the right of a row are. */
const NUMBER = 28;
const STATUS = 84;

/** In which colour the state of a product stands; that of most is faint. */
const STATUS_TONES: Record<string, Tone> = { done: '#5C8A73', failed: '#C46B62' };

/** Puts a card on the canvas, whether it is new or stored. */
export function buildSoftPlantGroup(record: NodeRecord): SoftPlantNode {
  const { id, type, x, y, stack, softPlant, room } = record;
  const vdSoftPlant = storedSoftPlant(softPlant, text(room));
  const fields = { vdSoftPlant, vdRoom: vdSoftPlant.room, vdLabel: SOFT_PLANT_TITLE };
  const card: SoftPlantNode = buildCard({ id, type, x, y, stack }, { width: SOFTPLANT_W, fields, face });
  keepStored(card, record, describeSoftPlant(card));
  return card;
}

export function describeSoftPlant(card: SoftPlantNode): NodeRecord {
  const softPlant = clonePlain(card.vdSoftPlant);
  return { ...cardRecord(card), w: SOFTPLANT_W, h: SOFTPLANT_H, softPlant };
}

function face(card: SoftPlantNode): Piece[] {
  const config = plantingOf(card);
  const { title, room, mode, items } = config;
  const done = items.filter(({ status }) => status === 'done').length;
  const detail = joined(
    room || '未指定空间',
    mode === 'replace' ? '置换' : '植入',
    `${items.length} 件`,
    `已植入 ${done}`,
    softPlantSpaceLabel(config),
  );
  const more = items.length - MOST_ROWS;
  return [
    ...cardHead({ title: title || SOFT_PLANT_TITLE, detail, icon: 'soft', width: INNER - 34 }),
    ...items.slice(0, MOST_ROWS).flatMap(row),
    ...(items.length ? [] : [invitation()]),
    ...(more > 0 ? [line(`另有 ${more} 件 · 双击查看全部`)] : []),
    cardFooter(workOn(card)?.words ?? footer(config, done), INNER),
  ];
}

/** A number, the product with what is said of it below, and how far it has come. */
function row(item: SoftPlantItem, place: number): Piece[] {
  const { category, name, note, qty } = item;
  const y = FIRST_ROW + place * ROW;
  const words = { x: MARGIN + NUMBER + 8, width: INNER - NUMBER - 8 - STATUS };
  const { key, label } = softPlantItemStatus(item);
  const status = { text: qty > 1 ? `${label} ×${qty}` : label, tone: STATUS_TONES[key] ?? 'sub' };
  return [
    { x: MARGIN, y, width: NUMBER, height: 18, radius: 5, fill: 'rgba(131, 160, 178, 0.16)' },
    { x: MARGIN, y: y + 4, width: NUMBER, height: 11, text: softNumber(place), align: 'center', tone: SELECT_BLUE },
    { ...words, y: y + 1, height: 14, text: name || category || '未命名软装', size: 12 },
    { ...words, y: y + 16, height: 12, text: joined(name && category, note), tone: 'faint' },
    { x: MARGIN + INNER - STATUS, y: y + 2, width: STATUS, height: 12, align: 'right', ...status },
  ];
}

function invitation(): Piece {
  const words = { text: '左侧接空间图，双击添加商品，按件生成', align: 'center', tone: 'faint' } as const;
  return { x: MARGIN, y: 196, width: INNER, height: 16, size: SMALL_TEXT + 1, ...words };
}

function line(text: string): Piece {
  return { x: MARGIN + NUMBER + 8, y: FIRST_ROW + MOST_ROWS * ROW + 1, width: INNER, height: 12, text, tone: 'sub' };
}

function footer(config: SoftPlantConfig, done: number): string {
  const { length: pending } = softPlantPendingItems(config);
  const { length: ready } = softPlantReadyItems(config);
  if (pending) return `可生成 ${ready} 件 · 待生成 ${pending} 件 · 预计消耗 ${pending} 张`;
  return done ? `已全部植入 ${done} 件 · 换一件可继续` : '还没有可生成的商品图';
}

import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece, SMALL_TEXT } from '../../canvas/cards/pieces';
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

const MOST_ROWS = 9;
const FIRST_ROW = 60;
const ROW = 24;
const NUMBER: Tone = 'rgba(131, 160, 178, 0.13)';

/** In which colour the state of a product stands; that of most is faint. */
export const STATUS_TONES: Record<string, Tone> = { done: '#5C8A73', failed: '#C46B62' };

/** Puts a card on the canvas, whether it is new or stored. */
export function buildSoftPlantGroup(record: NodeRecord): SoftPlantNode {
  const card: SoftPlantNode = buildCard(record, {
    width: SOFTPLANT_W,
    fields: {
      vdSoftPlant: storedSoftPlant(record.softPlant, typeof record.room === 'string' ? record.room : ''),
      vdLabel: SOFT_PLANT_TITLE,
    },
    face: (live) => face(live as SoftPlantNode),
  });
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
  const line = (text: string, place: number): Piece => {
    return { x: 18, y: FIRST_ROW + ROW * place, width: 364, height: 16, text, tone: 'faint' };
  };
  return [
    ...cardHead({ title: title || SOFT_PLANT_TITLE, detail, width: SOFTPLANT_W - 52 }),
    ...items.slice(0, MOST_ROWS).flatMap(row),
    ...(more > 0 ? [line(`另有 ${more} 件 · 双击查看全部`, MOST_ROWS)] : []),
    ...(items.length ? [] : [line('左侧接空间图，双击添加商品，按件生成', 0)]),
    cardFooter(workOn(card)?.words ?? footer(config, done), SOFTPLANT_W - 24),
  ];
}

function row(item: SoftPlantItem, place: number): Piece[] {
  const y = FIRST_ROW + ROW * place;
  const { category, name, note, qty } = item;
  const { key, label } = softPlantItemStatus(item);
  const about = joined(category, note);
  return [
    { x: 18, y: y - 1, width: 25, height: 19, radius: 5, fill: NUMBER },
    {
      x: 18,
      y: y + 3,
      width: 25,
      height: 12,
      text: softNumber(place),
      isBold: true,
      tone: SELECT_BLUE,
      align: 'center',
    },
    {
      x: 51,
      y: y + 3,
      width: 228,
      height: 13,
      text: [name || category || '未命名软装', about].filter(Boolean).join('  ·  '),
      size: SMALL_TEXT,
    },
    {
      x: 282,
      y: y + 3,
      width: 100,
      height: 13,
      text: qty > 1 ? `${label} ×${qty}` : label,
      tone: STATUS_TONES[key] ?? 'faint',
      align: 'right',
    },
  ];
}

function footer(config: SoftPlantConfig, done: number): string {
  const { length: pending } = softPlantPendingItems(config);
  const { length: ready } = softPlantReadyItems(config);
  if (pending) return `可生成 ${ready} 件 · 待生成 ${pending} 件 · 预计消耗 ${pending} 张`;
  return done ? `已全部植入 ${done} 件 · 换一件可继续` : '还没有可生成的商品图';
}

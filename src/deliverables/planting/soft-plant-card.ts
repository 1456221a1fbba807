/*
 * Draws the card that lists the products to be placed in a picture, and turns it into a stored
 * record and back. Building reads the stored list into vdSoftPlant, and describing writes that
 * field out again. The face does not show the field as it is: it asks plantingOf, which corrects
 * each product by the pictures now on the canvas. Header, rows and footer are all derived from
 * that one reading, so their counts agree.
 */
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { cardFooter, cardHead, type Piece } from '../../canvas/cards/pieces';
import { text } from '../../canvas/cards/record-fields';
import { keepStored } from '../../canvas/cards/stored-record';
import type { Tone } from '../../canvas/cards/tones';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { workOn } from '../../canvas/stage/node-work/node-work';
import type { NodeRecord } from '../../contract/canvas-state';
import { clonePlain } from '../../contract/plain';
import { joined } from '../../shell/texts';
import { cardList, LIST_MARGIN } from '../furnishing/card-list';
import { shareRoom } from '../shared-room';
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

const SOFTPLANT_W = 400;
const SOFTPLANT_H = NODE_CARD_H;

const INNER = SOFTPLANT_W - 2 * LIST_MARGIN;

/** In which colour the state of a product stands; that of most is faint. */
const STATUS_TONES: Record<string, Tone> = { done: '#5C8A73', failed: '#C46B62' };

/** Puts a card on the canvas, whether it is new or stored. */
export function buildSoftPlantGroup(record: NodeRecord): SoftPlantNode {
  const { id, type, x, y, stack, softPlant, room } = record;
  const fields = { vdSoftPlant: storedSoftPlant(softPlant, text(room)), vdLabel: SOFT_PLANT_TITLE };
  const card: SoftPlantNode = buildCard({ id, type, x, y, stack }, { width: SOFTPLANT_W, fields, face });
  // From here on, vdRoom reads and writes the room inside vdSoftPlant. It goes by the name of the
  // field, so the list may be replaced as a whole without breaking the link.
  shareRoom(card, 'vdSoftPlant');
  keepStored(card, record, describeSoftPlant(card));
  return card;
}

export function describeSoftPlant(card: SoftPlantNode): NodeRecord {
  const softPlant = clonePlain(card.vdSoftPlant);
  // The fixed size comes after the spread, so it wins over a size that cardRecord may give.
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
  return [
    ...cardHead({ title: title || SOFT_PLANT_TITLE, detail, icon: 'soft', width: INNER - 34 }),
    ...cardList(items, {
      cardWidth: SOFTPLANT_W,
      statusWidth: 84,
      row,
      invitation: '左侧接空间图，双击添加商品，按件生成',
      unit: '件',
    }),
    cardFooter(workOn(card)?.words ?? footer(config, done), INNER),
  ];
}

function row(item: SoftPlantItem) {
  const { category, name, note, qty } = item;
  const { key, label } = softPlantItemStatus(item);
  // A product without a name is called by its category. The detail then leaves the category out,
  // which would otherwise stand there twice.
  return {
    name: name || category || '未命名软装',
    detail: joined(name && category, note),
    status: qty > 1 ? `${label} ×${qty}` : label,
    tone: STATUS_TONES[key] ?? 'sub',
  };
}

function footer(config: SoftPlantConfig, done: number): string {
  const { length: pending } = softPlantPendingItems(config);
  const { length: ready } = softPlantReadyItems(config);
  // Pending products are those of the ready ones that are not done. Of 5 products, 4 with a
  // picture and 1 of these done, this says 4 ready, 3 pending and 3 pictures to pay for.
  if (pending) return `可生成 ${ready} 件 · 待生成 ${pending} 件 · 预计消耗 ${pending} 张`;
  // With nothing pending and nothing done, no product has a picture yet.
  return done ? `已全部植入 ${done} 件 · 换一件可继续` : '还没有可生成的商品图';
}

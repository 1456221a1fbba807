/*
 * Tells the canvas how a planting card is built, stored, copied, created, described and run. Its
 * record holds ids of other nodes, for the products' pictures, the results and the rows taken off,
 * both for the present space and for earlier ones, so copying and carrying have to go through all
 * of these. A run asks ahead for what is to come, then step either places the pending products or
 * hands on what was placed before.
 */
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { FED_WITH_PICTURES } from '../../canvas/kinds/image/import/feed-pictures';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { newCount, outcomeOf } from '../../canvas/stage/node-work/work-outcome';
import { engineOfRecipe } from '../../generation/recipes/current-recipe';
import { openSoftPlantEditor } from './editor/open-planting-editor';
import { SOFT_PLANT_TITLE, type SoftPlantConfig, storedSoftPlant } from './planting';
import { runSoftPlant } from './run-planting';
import { buildSoftPlantGroup, describeSoftPlant } from './soft-plant-card';
import {
  itemsShownBy,
  pictureOnCanvas,
  plantingOf,
  type SoftPlantNode,
  softPlantPendingItems,
} from './soft-plant-node';

const NOTHING_TO_PLACE = '没有待植入的商品：先在编辑器里选商品图';

/** Products that are placed in the picture of a space. */
export const softPlantKind: NodeKind<SoftPlantNode> = {
  ...KIND_TRAITS.softplant,
  ...FED_WITH_PICTURES,
  type: 'softplant',
  build: buildSoftPlantGroup,
  write: (card) => storedUnlessChanged(card, describeSoftPlant(card)),
  // What was placed in the original is in the copy, too, and is not bought for it again.
  remapIds(record, newId) {
    // The two lists are taken apart because they differ in shape: earlier holds spaces with items
    // and placements of their own, dropped holds bare ids.
    const { dropped, earlier, ...config } = storedSoftPlant(record.softPlant);
    // resultId and the ids in placed must change together, since a product's placement is found by
    // comparing them. If only one changed, a product whose picture has gone would stay done
    // instead of waiting again.
    const copied = <Space extends Pick<SoftPlantConfig, 'items' | 'placed'>>(space: Space): Space => ({
      ...space,
      items: space.items.map((item) => ({
        ...item,
        sourceNodeId: String(newId(item.sourceNodeId)),
        resultId: String(newId(item.resultId)),
      })),
      placed: space.placed.map((each) => ({ ...each, id: String(newId(each.id)) })),
    });
    // The dropped ids follow the copied nodes as well. With the old ones, products that the user
    // took off the list would be offered again as new rows.
    return {
      ...record,
      softPlant: {
        ...copied(config),
        earlier: earlier.map(copied),
        dropped: dropped.map((id) => String(newId(id))),
      },
    };
  },
  // The pictures of the canvas that show the products may stay behind.
  carried({ softPlant }) {
    const { earlier, ...config } = storedSoftPlant(softPlant);
    // A stored product image is kept as it is. Only where there is none is the picture read from
    // the canvas, while its node is still there to be read.
    const withPictures = <Space extends Pick<SoftPlantConfig, 'items'>>(space: Space): Space => ({
      ...space,
      items: space.items.map((item) => ({
        ...item,
        productImage: item.productImage || pictureOnCanvas(item.sourceNodeId),
      })),
    });
    return { softPlant: { ...withPictures(config), earlier: earlier.map(withPictures) } };
  },
  create: {
    label: SOFT_PLANT_TITLE,
    aim: '选品→出图',
    icon: 'soft',
    after: 'soft',
    takesSeveral: true,
    isOpened: true,
    record: (from) => ({ softPlant: { items: itemsShownBy(from) } }),
  },
  open: openSoftPlantEditor,
  words: {
    describe(card) {
      const { items, room } = plantingOf(card);
      const done = items.filter(({ status }) => status === 'done').length;
      const short = `软装植入 · ${items.length} 件 · 已植入 ${done}`;
      return { short, full: `${short} · ${room || '未指定空间'}` };
    },
  },
  work: {
    engine: ({ vdSoftPlant: { engine } }) => engine || engineOfRecipe(),
    ahead(card) {
      const planting = plantingOf(card);
      const { length: pictures } = softPlantPendingItems(planting);
      // A card on which all is placed is not held up: with 0 pending and 3 done it announces 0
      // pictures and leaves awaits undefined, as step can still hand on the 3.
      const hasAny = pictures > 0 || placedIn(planting).length > 0;
      return { label: SOFT_PLANT_TITLE, pictures, awaits: hasAny ? undefined : NOTHING_TO_PLACE };
    },
    async step(card) {
      if (softPlantPendingItems(plantingOf(card)).length) return runSoftPlant(card);
      const made = placedIn(plantingOf(card));
      // Nothing is ordered here. The ids of earlier results count as made, and only a card that
      // has none of them is reported as waiting.
      if (made.length) return outcomeOf({ ...newCount(), made }, '没有待植入的商品');
      return outcomeOf({ ...newCount(), waiting: [card.vdId] }, NOTHING_TO_PLACE);
    },
  },
};

/** The ids of the pictures in which products have been placed. */
function placedIn({ items }: SoftPlantConfig): string[] {
  // An id is added whole and an empty list adds nothing, so this filters and maps at once. The
  // node of an id may have left the canvas: a product stays done while a later picture shows it.
  return items.flatMap(({ status, resultId }) => (status === 'done' ? resultId : []));
}

import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { storedUnlessChanged } from '../../canvas/cards/stored-record';
import { FED_WITH_PICTURES } from '../../canvas/kinds/image/import/feed-pictures';
import type { NodeKind } from '../../canvas/stage/node-kinds';
import { newCount, outcomeOf } from '../../canvas/stage/node-work/work-outcome';
import { asRecord } from '../../contract/plain';
import { currentRecipe } from '../../generation/recipes/current-recipe';
import { USUAL_ENGINE } from '../../generation/recipes/recipe';
import { openSoftPlantEditor } from './editor/open-editor';
import { SOFT_PLANT_TITLE, storedSoftPlant } from './planting';
import { runSoftPlant } from './run-planting';
import { buildSoftPlantGroup, describeSoftPlant } from './soft-plant-card';
import { plantingOf, type SoftPlantNode, softPlantPendingItems } from './soft-plant-node';

/** Products that are placed in the picture of a space. */
export const softPlantKind: NodeKind<SoftPlantNode> = {
  ...KIND_TRAITS.softplant,
  ...FED_WITH_PICTURES,
  type: 'softplant',
  build: buildSoftPlantGroup,
  write: (card) => storedUnlessChanged(card, describeSoftPlant(card)),
  // What was placed in the original is in the copy, too, and is not bought for it again.
  remapIds(record, newId) {
    const { items, placed, dropped, ...config } = storedSoftPlant(asRecord(record.softPlant));
    return {
      ...record,
      softPlant: {
        ...config,
        items: items.map((item) => ({
          ...item,
          sourceNodeId: String(newId(item.sourceNodeId) ?? ''),
          resultId: String(newId(item.resultId) ?? ''),
        })),
        placed: placed.map((each) => ({ ...each, id: String(newId(each.id)) })),
        dropped: dropped.map((id) => String(newId(id))),
      },
    };
  },
  create: {
    label: SOFT_PLANT_TITLE,
    icon: 'soft',
    after: 'soft',
    takesSeveral: true,
    isOpened: true,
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
    engine: ({ vdSoftPlant: { engine } }) => engine || currentRecipe()?.engineId || USUAL_ENGINE,
    async step(card) {
      const hasWork = softPlantPendingItems(plantingOf(card)).length > 0;
      return hasWork ? runSoftPlant(card) : outcomeOf(newCount(), '没有待植入的商品');
    },
  },
};

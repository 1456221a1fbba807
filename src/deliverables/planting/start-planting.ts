/*
 * Connects planting with the rest of the canvas: startPlanting registers the kind of card, its
 * menu, its way to retry a failed order and the functions that the canvas publishes. Menu and
 * retry read the card through plantingOf when they are asked, so they go by its present products.
 * A new card is made from the selected pictures and can be opened at once.
 */
import { makeNode } from '../../canvas/editing/making/make-node';
import { deleteEntry } from '../../canvas/editing/menus/common-entries';
import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import { registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { workOn } from '../../canvas/stage/node-work/node-work';
import { refuse } from '../../canvas/stage/node-work/work-outcome';
import { requireProject } from '../../canvas/stage/project-scope';
import type { Point } from '../../canvas/stage/view/view';
import { registerRetry } from '../../orders/retrying/retry';
import { publishOnCanvas } from '../../shell/publishing';
import { softPlantMaskDataURL } from './box-mask';
import { openSoftPlantEditor } from './editor/open-planting-editor';
import { SOFT_PLANT_TITLE } from './planting';
import { softPlantPrompt } from './prompt';
import { plantedBy, runSoftPlant } from './run-planting';
import { softPlantKind } from './soft-plant-kind';
import {
  isSoftPlantNode,
  itemsShownBy,
  plantingOf,
  type SoftPlantNode,
  softPlantPendingItems,
} from './soft-plant-node';

const CANVAS_MEMBERS = {
  createSoftPlantNode,
  openSoftPlantEditor,
  __debugRunSoftPlant: runSoftPlant,
  __debugSoftPlantPrompt: softPlantPrompt,
  __debugSoftPlantMask: softPlantMaskDataURL,
};

declare global {
  // Merges with the global interface of the same name, and takes its members from the object
  // above: whatever is added there is typed here, too.
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/** Lets the user place products in pictures of a space. */
export function startPlanting(): void {
  registerNodeKind(softPlantKind);
  registerNodeMenu([softPlantKind.type], (card) => {
    if (!isSoftPlantNode(card)) return [];
    // Counted each time the menu is asked for. With 2 pending products the entry names 2 pictures;
    // with none, the number is left out and the entry is disabled.
    const { length: pending } = softPlantPendingItems(plantingOf(card));
    return [
      { section: 'node', id: 'edit', label: '编辑软装植入', run: () => openSoftPlantEditor(card) },
      {
        section: 'node',
        id: 'run',
        label: `生成待植入项${pending ? `（${pending} 张）` : ''}`,
        isDisabled: !pending || !!workOn(card),
        run: () => runSoftPlant(card),
      },
      deleteEntry(card, '删除软装植入节点'),
    ];
  });
  registerRetry((failed, card) => {
    const plants = plantedBy(failed);
    // Null says that this failure is not one of a planting card. A planting card whose product has
    // been taken off the list still gets a function, which refuses with a reason.
    if (!isSoftPlantNode(card) || !plants) return null;
    const items = plantingOf(card).items.filter(({ id }) => id === plants);
    // Hands over just the failed product, so that a retry does not name the others that are
    // pending.
    return () => (items.length ? runSoftPlant(card, { items }) : refuse('这件商品已不在清单里'));
  });
  publishOnCanvas(CANVAS_MEMBERS);
}

/** Makes a card of the selected pictures, at a point or beside them, and opens it: the space comes first, then its products. */
function createSoftPlantNode(at?: Point | null, { openEditor = true } = {}): SoftPlantNode | null {
  if (!requireProject()) return null;
  const from = selectedPictures();
  const step = `创建${SOFT_PLANT_TITLE}节点`;
  // Of three selected pictures, the first is left out of the items as the space, and the other two
  // give the products. All three are still passed on as from.
  const record = { softPlant: { items: itemsShownBy(from) } };
  const card = makeNode(softPlantKind, { at, from, record, step, message: `已${step}` });
  if (openEditor) openSoftPlantEditor(card);
  return card;
}

import { addToCapture, beginCreationCapture } from '../../../canvas/editing/history/creation';
import { fedBy } from '../../../canvas/graph/connected';
import type { ImageFields } from '../../../canvas/kinds/image/add-image';
import { besideNode } from '../../../canvas/kinds/image/beside-node';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { nodeById } from '../../../canvas/stage/node-list';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { say } from '../../../canvas/stage/say';
import { fastVisualNodeRect } from '../../../canvas/stage/view/boxes';
import type { Placed } from '../../../orders/order';
import { commitRunStep } from '../../../orders/undone/run-step';
import type { ToolNode } from '../../tool-node';

const GAP = 40;

/** Where a repaired panorama belongs, and what it is: right of its tool, below all that has come from that before. */
export function describeRepaired(scope: ProjectScope, card: ToolNode, label: string): ImageFields {
  const { y = 0, ...place } = besideNode(scope, card, 'flow');
  const tool = scope.isOpen() ? nodeById(card.vdId) : undefined;
  const above = tool ? fedBy(tool).map(fastVisualNodeRect) : [];
  const lowest = Math.max(y, ...above.map((box) => Math.round(box.y + box.height + GAP)));
  return { label, toolKind: 'panorama-repair', source: card.vdId, ...place, ...(place.edge && { y: lowest }) };
}

/** Brings a repaired panorama by `place`, as one undo step, and tells the user. */
export async function placeRepaired(scope: ProjectScope, label: string, place: () => Promise<Placed>): Promise<Placed> {
  const capture = beginCreationCapture();
  const placed = await place();
  if (placed.node) {
    addToCapture(capture, placed.node);
    commitRunStep(capture, '全景修复');
    afterMutation(`${label}已生成`);
  } else say(`「${scope.project.name}」${label}已生成`);
  return placed;
}

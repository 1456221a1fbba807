import { selectedPictures } from '../../canvas/editing/selection/selected-media';
import {
  contextPictures,
  isAnotherSelected,
  isSelectionLeftOut,
  refreshPictures,
  takeSelected,
} from '../context/image-context';
import { isUnclear, type Unclear } from '../intents/choose-pictures';
import { type OrderFor, orderFor } from '../intents/order-for';
import type { Task } from '../intents/orders';
import { A_SINGLE_ONE, SELECTED } from '../intents/pictures-named';
import { asksForChanges } from '../intents/read-request';
import { layoutPlan } from './layout-plan';
import type { Plan, PlanKind, PlannedPicture } from './plan';
import { renderPlan } from './render-plan';
import { softPlan } from './soft-plan';
import { upscalePlan } from './upscale-plan';
import { workflowPlan } from './workflow-plan';

/** What a request leads to; nothing at all when it orders nothing. */
type Detected =
  | Unclear
  /** `isAsked`: it was put as a question, and is not carried out at once. `next` has what else is ordered. */
  | { plan: Plan; isAsked: boolean; next: readonly PlanKind[] }
  /** The last plan is to go on. */
  | 'continue'
  | null;

const CHANGED: Unclear = {
  error: '要求有变化',
  text: '已有的计划和节点不会按新的要求改，所以没有运行。请去掉这些要求再说一次，或重新说明要做什么。',
};

/** What the user orders by a sentence. Nothing is changed by it, and nothing bought. */
export async function detectPlan(text: string): Promise<Detected> {
  refreshPictures();
  const read = () => {
    const selectedIds = selectedPictures().map(({ vdId }) => vdId);
    return orderFor(text, contextPictures(), selectedIds);
  };
  let order = read();
  if (isSelectionLeftOut() && meansSelected(text, order)) {
    takeSelected();
    order = read();
  }
  if (!order || isUnclear(order)) return order;
  const { task } = order.request;
  if ((task === 'continue' || task === 'run') && asksForChanges(order.request)) return CHANGED;
  if (task === 'continue') return 'continue';
  const plan = await planFor(order);
  if (isUnclear(plan)) return plan;
  const { isAsked, next } = order.request;
  return { plan, isAsked, next: next.filter(isPlanned).filter((task) => plan.kind !== 'soft' || task !== 'layout') };
}

/** After a plan, its pictures are still those of the conversation, though what it has made is selected. All can have been taken out. */
function meansSelected(text: string, order: ReturnType<typeof orderFor>): boolean {
  const isUnsaid = !!order && isUnclear(order);
  if (SELECTED.test(text) || (isUnsaid && !contextPictures().length)) return true;
  const isUpscale = !!order && !isUnclear(order) && order.request.task === 'upscale';
  return A_SINGLE_ONE.test(text) && (isUnsaid || isUpscale || !contextPictures().length || isAnotherSelected());
}

function isPlanned(task: Task): task is Task & PlanKind {
  return task !== 'mark' && task !== 'run' && task !== 'continue';
}

async function planFor({ request, pictures, each }: OrderFor<PlannedPicture>): Promise<Plan | Unclear> {
  switch (request.task) {
    case 'soft':
      return softPlan(pictures, request.next.includes('layout'));
    case 'layout':
      return layoutPlan(pictures);
    case 'upscale':
      return upscalePlan(request.clause, pictures);
    case 'render':
      return renderPlan(request, pictures, each);
    default:
      return workflowPlan();
  }
}

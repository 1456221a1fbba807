/*
 * Builds a plan from its kind, its pictures and what is special to it, with a fresh id and the
 * kind's title.
 */
import { randomBase36 } from '../../contract/ids';
import type { Plan, PlanKind, PlannedPicture } from './plan';

const TITLES: Record<PlanKind, string> = {
  render: '多机位一致性渲染',
  soft: '软装提取与选品',
  upscale: '高清放大',
  layout: '客户方案排版',
  workflow: '运行选中的工作流',
};

export function newPlan(
  kind: PlanKind,
  pictures: readonly PlannedPicture[],
  own: Omit<Plan, 'id' | 'kind' | 'title' | 'pictures'>,
): Plan {
  // Only these five fields are copied, so later changes to them on the passed objects don't reach
  // the plan.
  return {
    id: `plan-${Date.now().toString(36)}-${randomBase36(3)}`,
    kind,
    title: TITLES[kind],
    pictures: pictures.map(({ id, label, room, resultIndex, src }) => ({ id, label, room, resultIndex, src })),
    ...own,
  };
}

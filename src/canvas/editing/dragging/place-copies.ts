import { failureText } from '../../../contract/plain';
import { say } from '../../stage/say';
import type { Point } from '../../stage/view/view';
import { instantiateTemplate, type WorkflowTemplate } from '../copies/templates';
import type { GeometryRecord } from '../history/geometry';

/** Makes the copies that were dragged off the nodes, as far from these as they were dragged. */
export async function placeCopies(
  template: WorkflowTemplate,
  originals: readonly GeometryRecord[],
  offset: Point,
): Promise<void> {
  const left = Math.min(...originals.map(({ x }) => x));
  const top = Math.min(...originals.map(({ y }) => y));
  try {
    await instantiateTemplate(template, { x: left + offset.x, y: top + offset.y }, { label: '已复制节点' });
  } catch (failure) {
    say(`复制节点失败：${failureText(failure)}`, true);
  }
}

import { setTimeout as pause } from 'node:timers/promises';

/** Steps that wait for a disk in threads of their own, where the platform does not see them. */
const steps = new Set<Promise<unknown>>();

export function countDiskWork<Result>(step: Promise<Result>): Promise<Result> {
  steps.add(step);
  const end = () => steps.delete(step);
  step.then(end, end);
  return step;
}

/** Whether all work with files ends within so many milliseconds. Otherwise a drive does not answer. */
export async function diskWorkEnds(limit: number): Promise<boolean> {
  const end = performance.now() + limit;
  while (steps.size > 0 || process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))) {
    if (performance.now() > end) return false;
    await pause(20);
  }
  return true;
}

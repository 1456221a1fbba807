import { registerSaveBeforeExit, registerUnsaved } from '../../../shell/leaving';
import type { ProjectScope } from '../../engine/project-scope';
import { say } from '../../engine/say';

/** What is on its way onto the canvas, with the names of the projects. */
const underWay = new Map<Promise<unknown>, string>();

/** Pictures that the user has brought and that are not stored yet count as unsaved; a save before the exit waits for them. */
export async function arriving<Result>(scope: ProjectScope, coming: Promise<Result>): Promise<Result> {
  underWay.set(coming, scope.project.name);
  try {
    return await coming;
  } finally {
    underWay.delete(coming);
  }
}

/** Whether pictures are on their way onto the canvas. */
export function isArriving(): boolean {
  return underWay.size > 0;
}

export function startArrivals(): void {
  registerUnsaved(() => [...underWay.values()]);
  registerSaveBeforeExit(async () => {
    if (isArriving()) say('图片还在导入，完成后继续');
    await Promise.allSettled(underWay.keys());
    return true;
  });
}

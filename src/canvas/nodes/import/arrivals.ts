import { registerSaveBeforeExit, registerUnsaved } from '../../../shell/leaving';
import type { ProjectScope } from '../../engine/project-scope';
import { say } from '../../engine/say';

/** What is on its way onto the canvas, with its project. */
const underWay = new Map<Promise<unknown>, ProjectScope>();

/** Pictures that the user has brought and that are not stored yet count as unsaved; a save before the exit waits for them. */
export async function arriving<Result>(scope: ProjectScope, coming: Promise<Result>): Promise<Result> {
  underWay.set(coming, scope);
  try {
    return await coming;
  } finally {
    underWay.delete(coming);
  }
}

/** Whether pictures are on their way onto the canvas. */
export function isArriving(): boolean {
  return awaited().length > 0;
}

export function startArrivals(): void {
  registerUnsaved(() => awaited().map(([, { project }]) => project.name));
  registerSaveBeforeExit(async () => {
    if (isArriving()) say('图片还在导入，完成后继续');
    await Promise.allSettled(awaited().map(([coming]) => coming));
    return true;
  });
}

/** What comes for a project that has been left is dropped, and nobody waits for it. */
function awaited() {
  return [...underWay].filter(([, scope]) => scope.isOpen());
}

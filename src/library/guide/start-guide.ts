import { canvasNodes } from '../../canvas/stage/node-list';
import { GUIDE_PROJECT } from '../../contract/projects';
import { publish } from '../../shell/publishing';
import { openGuideProject, registerGuideBuilder } from '../../storage/projects';
import { buildGuideContent } from './build-guide';

const OBJECTS = { VD_buildGuideContent: buildGuideContent };

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

/** Newcomers find a project that explains the canvas on the canvas itself. */
export function startGuide(): void {
  registerGuideBuilder(buildGuideContent);
  publish(OBJECTS);
  // One that was left before it was written, or could not be, is written when it is seen again.
  addEventListener('project-ready', ({ detail: { id } }) => {
    if (id === GUIDE_PROJECT && canvasNodes().length === 0) void openGuideProject();
  });
}

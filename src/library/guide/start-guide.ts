import { publish } from '../../shell/publishing';
import { registerGuideBuilder } from '../../storage/projects';
import { buildGuideContent } from './build-guide';

const OBJECTS = { VD_buildGuideContent: buildGuideContent };

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

/** Newcomers find a project that explains the canvas on the canvas itself. */
export function startGuide(): void {
  registerGuideBuilder(buildGuideContent);
  publish(OBJECTS);
}

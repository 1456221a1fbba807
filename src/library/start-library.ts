import { startGuide } from './guide/start-guide';

/** Lets the user keep workflows, recipes and pictures for other projects, and shows newcomers around. */
export function startLibrary(): void {
  startGuide();
}

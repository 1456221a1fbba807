import type Konva from 'konva';
import type { WindowObjects } from '../../src/page/window-objects';

declare global {
  /** What a test finds on the window of the application's page. */
  interface Window extends WindowObjects {
    Konva: typeof Konva;
  }
}

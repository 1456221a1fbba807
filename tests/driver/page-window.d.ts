import type Konva from 'konva';
import '../../src/page/start';

declare global {
  /** What a test finds on the window of the application's page. */
  interface Window extends WindowObjects {
    Konva: typeof Konva;
  }
}

import Konva from 'konva';

/** The scene graph would draw a layer anew for each thing that changes on it. */
export function withoutDrawing(run: () => void): void {
  const before = Konva.autoDrawEnabled;
  Konva.autoDrawEnabled = false;
  try {
    run();
  } finally {
    Konva.autoDrawEnabled = before;
  }
}

import Konva from 'konva';

/** The scene graph would draw a layer anew for each thing that changes on it. */
export function withoutDrawing<Result>(run: () => Result): Result {
  const before = Konva.autoDrawEnabled;
  Konva.autoDrawEnabled = false;
  try {
    return run();
  } finally {
    Konva.autoDrawEnabled = before;
  }
}

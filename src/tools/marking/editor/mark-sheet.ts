import type { Size } from '../../../canvas/stage/media/pictures';
import { screenRatio } from '../../../canvas/stage/stage';
import type { Point } from '../../../canvas/stage/view/view';
import { unitOn } from '../../card/measures';
import { MARK_RED, paintOps } from '../../drawing/paint-ops';
import { type DrawOp, drawnShape, isOnPicture, type OntoCopy, type StoredOp } from '../../drawing/shapes';
import { followHand, hasMoved } from '../../workbench/hand';

/** What the next mark is drawn with. */
export interface Ink {
  type: DrawOp['type'];
  color: string;
  /** In pixels of the picture. */
  size: number;
}

interface Paper {
  /** As it is seen. */
  picture: HTMLImageElement;
  ontoCopy: OntoCopy;
  /** How high the place of the picture is on its card; 0 without one. */
  previewHeight: number;
  ink(): Ink;
  /** Something has been drawn. */
  take(op: DrawOp): void;
}

/** Shows a picture on which the pointer draws marks. */
export function openMarkSheet(stage: HTMLElement, { picture, ontoCopy, previewHeight, ink, take }: Paper) {
  // What is being drawn lies over the rest, which need not be painted anew with each move.
  const [base, draft] = [layer(), layer()];
  // A photograph is made smaller once, and not with each mark.
  const ground = layer();
  let shown: readonly StoredOp[] = [];

  const paint = (pen: CanvasRenderingContext2D, ops: readonly StoredOp[]) =>
    paintOps(pen, ops.filter(isOnPicture), { onto: ontoCopy(pen.canvas), unit: unitOn(pen.canvas, previewHeight) });
  const showDraft = (ops: readonly DrawOp[]) => {
    draft.clearRect(0, 0, draft.canvas.width, draft.canvas.height);
    paint(draft, ops);
  };
  const showAll = () => {
    const { width, height } = base.canvas;
    base.clearRect(0, 0, width, height);
    base.drawImage(ground.canvas, 0, 0);
    paint(base, shown);
  };
  // With a pixel for each of the screen's, nothing has to be made smaller in each frame.
  const fitStage = () => {
    // The editor has been closed.
    if (!stage.clientWidth || !stage.clientHeight) return;
    const { naturalWidth: width, naturalHeight: height } = picture;
    const scale = Math.min(1, stage.clientWidth / width, stage.clientHeight / height);
    for (const { canvas } of [ground, base, draft]) {
      Object.assign(canvas.style, { width: `${width * scale}px`, height: `${height * scale}px` });
      canvas.width = Math.round(width * scale * screenRatio());
      canvas.height = Math.round(height * scale * screenRatio());
    }
    ground.drawImage(picture, 0, 0, ground.canvas.width, ground.canvas.height);
    showAll();
  };
  stage.append(base.canvas, draft.canvas);
  new ResizeObserver(fitStage).observe(stage);
  fitStage();

  const drawn = (path: readonly Point[]): DrawOp => {
    const { type, color, size } = ink();
    const width = size / Math.max(picture.naturalWidth, picture.naturalHeight);
    const shape = drawnShape(type, path, ontoCopy(draft.canvas).invert());
    return { ...shape, ...(color !== MARK_RED && { color }), width };
  };
  followHand(draft.canvas, {
    begin: () => true,
    move: (path) => showDraft([drawn(path)]),
    end(path) {
      showDraft([]);
      const isMark = ink().type === 'pen' ? path.length > 1 : hasMoved([...path.slice(0, 1), ...path.slice(-1)]);
      if (isMark) take(drawn(path));
    },
  });

  return {
    show(ops: readonly StoredOp[]): void {
      shown = ops;
      showAll();
    },
  };
}

function layer(): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { className: 'editor-sheet' });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('图片解码失败');
  return pen;
}

/** What of it can be drawn, with points that are parts of a picture as it is seen. */
export function marksAsSeen(ops: readonly StoredOp[], ontoCopy: OntoCopy, seen: Size): DrawOp[] {
  const onto = ontoCopy(seen);
  const partOf = (point: Point): Point => {
    const { x, y } = onto.point(point);
    return { x: x / seen.width, y: y / seen.height };
  };
  return ops.filter(isOnPicture).map((op) => ({ ...op, points: op.points.map(partOf) }));
}

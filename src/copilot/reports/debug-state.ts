import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { layers, stage } from '../../canvas/stage/stage';
import { visualNodeRect } from '../../canvas/stage/view/boxes';
import { shownView } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';

const MOST_NODES = 40;

/** Every so many pixels, one is looked at. */
const SAMPLE = 97;

/** What a drawing has at least where something is drawn, of 255. */
const INK = 8;

/** How things stand with what is drawn, for whoever looks for a fault. It changes nothing. */
export function debugState() {
  const all = canvasNodes();
  const { x, y, scale } = shownView();
  const { main } = layers();
  const hint = document.getElementById('canvas-empty');
  return {
    project: !!projectScope()?.project.path,
    nodeCount: all.length,
    nodes: all.slice(0, MOST_NODES).map((node) => {
      const box = visualNodeRect(node);
      return {
        id: node.vdId,
        type: node.vdType,
        x: Math.round(box.x),
        y: Math.round(box.y),
        w: Math.round(box.width),
        h: Math.round(box.height),
        visible: node.visible(),
        opacity: node.opacity(),
        alpha: main.opacity(),
        layerVisible: main.visible(),
      };
    }),
    stage: {
      x: Math.round(x),
      y: Math.round(y),
      scale: Number(scale.toFixed(3)),
      w: stage().width(),
      h: stage().height(),
    },
    canvases: canvases(),
    emptyHintShown: hint ? hint.style.display : 'n/a',
  };
}

function canvases() {
  try {
    return [...document.querySelectorAll('canvas')].map((canvas) => {
      const { display, opacity, visibility } = getComputedStyle(canvas);
      const [w, h] = [canvas.width, canvas.height];
      return { w, h, cls: canvas.className.slice(0, 24), display, opacity, visibility, inkRatio: inkRatio(canvas) };
    });
  } catch (failure) {
    return failureText(failure);
  }
}

/** How much of it is drawn on, from 0 to 1. Null for one that is not drawn on by a pen. */
function inkRatio(canvas: HTMLCanvasElement): number | 'err' | null {
  const { width, height } = canvas;
  const pen = width && height ? canvas.getContext('2d') : null;
  if (!pen) return null;
  try {
    const { data } = pen.getImageData(0, 0, width, height);
    let [inked, seen] = [0, 0];
    for (let at = 3; at < data.length; at += 4 * SAMPLE) {
      seen += 1;
      if ((data[at] ?? 0) > INK) inked += 1;
    }
    return Number((inked / seen).toFixed(3));
  } catch {
    return 'err';
  }
}

import { PLAIN } from '../../canvas/graph/edges/edge-looks';
import { edgesOfNodes } from '../../canvas/graph/edges/edges-on-canvas';
import { drawLines } from '../../canvas/graph/edges/line-drawing';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, unionOf } from '../../canvas/stage/view/boxes';
import { failureText } from '../../contract/plain';
import { drawRegion } from '../../storage/export/draw-region';
import { blankPreview, drawNode, PREVIEW_SIZE } from './drawn-preview';
import { PREVIEW_QUALITY } from './small-picture';

/** Around the nodes, in pixels of the picture. */
const MARGIN = 24;

/**
 * A picture of the selected nodes and the lines between them, as the canvas shows them. So small, a panel would be a grey
 * spot: it is a box in the colours of its kind. The view stays as it is, and nothing that floats over the canvas is seen.
 * Empty when nothing is selected, or when it cannot be drawn.
 */
export async function captureWorkflowCompositePreview(): Promise<string> {
  const nodes = selection();
  const bounds = unionOf(nodes.map(fastVisualNodeRect));
  if (!bounds) return '';
  const showing = projectScope()?.showing;
  const { width, height } = PREVIEW_SIZE;
  // No larger than life: a single note would fill the picture with three words.
  const scale = Math.min(1, (width - 2 * MARGIN) / bounds.width, (height - 2 * MARGIN) / bounds.height);
  const onPicture = { width: width / scale, height: height / scale };
  const region = {
    ...onPicture,
    x: bounds.x + (bounds.width - onPicture.width) / 2,
    y: bounds.y + (bounds.height - onPicture.height) / 2,
  };
  const [panels, cards] = [nodes.filter(hasPanel), new Set(nodes.filter((node) => !hasPanel(node)))];
  const members = new Set(nodes);
  const routes = edgesOfNodes(nodes)
    .filter(({ from, to }) => members.has(from) && members.has(to))
    .map(({ route }) => route);
  const boxes = panels.map((node) => ({ type: node.vdType, label: node.vdLabel, box: fastVisualNodeRect(node) }));
  try {
    const drawing = await drawRegion(region, {
      size: 1,
      scale,
      quality: () => width,
      only: cards,
      goOn: () => !showing?.aborted,
    });
    if (!drawing) return '';
    const { canvas, pen } = blankPreview();
    pen.setTransform(scale, 0, 0, scale, -region.x * scale, -region.y * scale);
    drawLines(pen, routes, PLAIN, scale);
    pen.resetTransform();
    pen.globalAlpha = 1;
    for (const { box, ...node } of boxes) {
      const at = { x: (box.x - region.x) * scale, y: (box.y - region.y) * scale };
      drawNode(pen, node, { ...at, width: box.width * scale, height: box.height * scale });
    }
    pen.drawImage(drawing.canvas, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', PREVIEW_QUALITY);
  } catch (failure) {
    console.warn('[workflow preview]', failureText(failure));
    return '';
  }
}

function hasPanel({ vdType }: { vdType: string }): boolean {
  return !!nodeKind(vdType)?.panel;
}

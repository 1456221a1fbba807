import { PLAIN } from '../../canvas/graph/edges/edge-looks';
import { edgesOfNodes } from '../../canvas/graph/edges/edges-on-canvas';
import { drawLines } from '../../canvas/graph/edges/line-drawing';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { cssVar } from '../../canvas/stage/theme-colors';
import { boundsOf, grownBox } from '../../canvas/stage/view/boxes';
import { zoom } from '../../canvas/stage/view/view';
import { failureText } from '../../contract/plain';
import { drawRegion } from '../../storage/export/draw-region';
import { PREVIEW_EDGE, PREVIEW_QUALITY } from './small-picture';

/** Around the nodes, in pixels of the picture. */
const MARGIN = 12;

/**
 * A picture of the selected nodes and the lines between them, as the canvas shows them and without anything that floats over
 * it. The view stays as it is. Empty when nothing is selected, or when it cannot be drawn.
 */
export async function captureWorkflowCompositePreview(): Promise<string> {
  const only = new Set(selection());
  const bounds = boundsOf([...only]);
  if (!bounds) return '';
  const showing = projectScope()?.showing;
  try {
    // No larger than life: a single note would fill the picture with three words.
    const scale = Math.min(1, (PREVIEW_EDGE - 2 * MARGIN) / Math.max(bounds.width, bounds.height, 1));
    const region = grownBox(bounds, MARGIN / scale);
    const lines = edgesOfNodes(only).filter(({ from, to }) => only.has(from) && only.has(to));
    const drawing = await drawRegion(region, {
      size: scale / zoom(),
      quality: () => PREVIEW_EDGE,
      only,
      goOn: () => !showing?.aborted,
    });
    if (!drawing) return '';
    const { width, height } = drawing.canvas;
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const pen = canvas.getContext('2d');
    if (!pen) return '';
    pen.fillStyle = cssVar('--bg', '#141414');
    pen.fillRect(0, 0, width, height);
    pen.setTransform(scale, 0, 0, scale, -region.x * scale, -region.y * scale);
    drawLines(
      pen,
      lines.map(({ route }) => route),
      PLAIN,
      scale,
    );
    pen.resetTransform();
    pen.globalAlpha = 1;
    pen.drawImage(drawing.canvas, 0, 0);
    return canvas.toDataURL('image/jpeg', PREVIEW_QUALITY);
  } catch (failure) {
    console.warn('[workflow preview]', failureText(failure));
    return '';
  }
}

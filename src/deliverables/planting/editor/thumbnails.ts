import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { chatPreviewDataURL, mediaOutputCacheKey } from '../../../canvas/stage/media/outputs';
import { getSourcePreviewImage } from '../../../canvas/stage/media/runtimes';
import { projectScope } from '../../../canvas/stage/project-scope';
import { cropImageDataURL } from '../../furnishing/crops';

const EDGE = 256;
const MOST_KEPT = 60;

const kept = new Map<string, Promise<string>>();

/** A small copy of a node's picture, as the user sees it there. Empty when there is none. */
export function softPlantNodeThumb(node: CanvasNode): Promise<string> {
  return keep(`${node.vdId}|${mediaOutputCacheKey(node)}`, () => chatPreviewDataURL(node, undefined, EDGE));
}

/** A small copy of a stored picture. Empty when there is none. */
export function softPlantFileThumb(name: string): Promise<string> {
  return keep(name, async () => {
    const picture = await getSourcePreviewImage(name, EDGE);
    return picture ? cropImageDataURL(picture, null, EDGE) : '';
  });
}

function keep(what: string, make: () => Promise<string>): Promise<string> {
  const key = `${projectScope()?.project.path}|${what}`;
  const thumb = kept.get(key) ?? make().catch(() => '');
  kept.set(key, thumb);
  for (const oldest of kept.keys()) if (kept.size > MOST_KEPT) kept.delete(oldest);
  return thumb;
}

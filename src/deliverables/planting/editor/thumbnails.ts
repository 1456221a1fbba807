import { chatPreviewDataURL, mediaOutputCacheKey } from '../../../canvas/stage/media/outputs';
import type { CanvasNode } from '../../../canvas/stage/node-kinds';
import { projectScope } from '../../../canvas/stage/project-scope';

const EDGE = 256;
const MOST_KEPT = 60;

const kept = new Map<string, Promise<string>>();

/** A small copy of a node's picture, as the user sees it there. Empty when there is none. */
export function softPlantNodeThumb(node: CanvasNode): Promise<string> {
  const key = `${projectScope()?.project.path}|${node.vdId}|${mediaOutputCacheKey(node)}`;
  const thumb = kept.get(key) ?? chatPreviewDataURL(node, undefined, EDGE).catch(() => '');
  kept.set(key, thumb);
  for (const oldest of kept.keys()) if (kept.size > MOST_KEPT) kept.delete(oldest);
  return thumb;
}

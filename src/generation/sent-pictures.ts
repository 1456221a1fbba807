import type { CanvasNode } from '../canvas/stage/canvas-node';
import { originalOutputDataURL } from '../canvas/stage/media/outputs';
import { aside } from '../providers/aside/provider-worker';

/** The most pixels on the longer side of what is sent, by the size that is wanted. */
export function referenceEdge(size: string): number {
  return { '4K': 3072, '2K': 2048, auto: 2048 }[size] ?? 1536;
}

/**
 * A node's picture as it leaves the canvas, as a data URL. Read once more where that fails; empty when its original cannot be
 * had: the small copy that the canvas may still show is not worth what a picture costs.
 */
export async function readPicture(node: CanvasNode, maxEdge: number): Promise<string> {
  const read = () => originalOutputDataURL(node, { maxEdge }).catch(() => '');
  return (await read()) || read();
}

/** The structure on the left and the reference on the right, for services that take one picture only. Both are data URLs. */
export function composeRefs(left: string, right: string): Promise<string> {
  return aside('sideBySide', { left, right });
}

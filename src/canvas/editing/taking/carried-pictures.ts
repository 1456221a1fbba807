import type { CanvasNode } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';

/** What the browser is told of pictures of the canvas that are dragged from beside it: their ids. */
const CARRIED = 'application/x-canvas-pictures';

/** Lets the user drag these nodes from a list to whatever takes pictures. */
export function carryPictures({ dataTransfer }: DragEvent, nodes: readonly CanvasNode[]): void {
  if (!dataTransfer) return;
  dataTransfer.effectAllowed = 'copy';
  dataTransfer.setData(CARRIED, JSON.stringify(nodes.map(({ vdId }) => vdId)));
}

export function carriesPictures({ dataTransfer }: DragEvent): boolean {
  return !!dataTransfer?.types.includes(CARRIED);
}

/** The browser tells them only where they are let go. */
export function carriedPictures({ dataTransfer }: DragEvent): CanvasNode[] {
  const ids: string[] = JSON.parse(dataTransfer?.getData(CARRIED) || '[]');
  return ids.flatMap((id) => nodeById(id) ?? []);
}

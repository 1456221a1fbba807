import './carried-pictures.css';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeById } from '../../stage/node-list';

/** What the browser is told of pictures of the canvas that are dragged from beside it: their ids. */
const CARRIED = 'application/x-canvas-pictures';

/** What tells that the drag is over. The browser keeps the last one back when the row has gone meanwhile. */
const ENDS = ['drop', 'dragend', 'pointermove'] as const;

/** Lets the user drag these nodes from a list to whatever takes pictures. */
export function carryPictures({ dataTransfer }: DragEvent, nodes: readonly CanvasNode[]): void {
  if (!dataTransfer) return;
  dataTransfer.effectAllowed = 'copy';
  dataTransfer.setData(CARRIED, JSON.stringify(nodes.map(({ vdId }) => vdId)));
  const { classList } = document.documentElement;
  classList.add('carrying-pictures');
  for (const end of ENDS)
    addEventListener(end, () => classList.remove('carrying-pictures'), { once: true, capture: true });
}

export function carriesPictures({ dataTransfer }: DragEvent): boolean {
  return !!dataTransfer?.types.includes(CARRIED);
}

/** The browser tells them only where they are let go. */
export function carriedPictures({ dataTransfer }: DragEvent): CanvasNode[] {
  const ids: string[] = JSON.parse(dataTransfer?.getData(CARRIED) || '[]');
  return ids.flatMap((id) => nodeById(id) ?? []);
}

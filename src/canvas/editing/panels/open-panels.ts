import type { CanvasNode } from '../../stage/canvas-node';

/** A node's panel on the page. */
export interface OpenPanel {
  /** The node can be made anew under the same id. */
  node: CanvasNode;
  element: HTMLElement;
  ports: readonly HTMLElement[];
  /** The classes that its kind has given it. */
  class?: string;
  /** Where the panel stands on the page by now. */
  place?: string;
  /** How far up it lies among the panels. */
  level?: number;
}

/** By the id of the node. */
export const persistentNodePanels = new Map<string, OpenPanel>();

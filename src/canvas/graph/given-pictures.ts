import type { CanvasNode } from '../stage/canvas-node';
import { presentNode } from '../stage/merged-nodes';
import { nodeKind, picturesOf } from '../stage/node-kinds';

/**
 * The nodes whose pictures a node gives to whatever takes pictures, now: itself; what it has made last; or those that are
 * merged into it. They can be merged themselves. Their file, shape and turn are asked as of any node.
 */
export function picturesGiven(source: CanvasNode | undefined): CanvasNode[] {
  if (!source) return [];
  return [...(nodeKind(source.vdType)?.graph?.gives?.(source) ?? [source])];
}

/** A picture that shows a generator the room. */
export interface GivenCamera {
  picture: CanvasNode;
  /** Whoever hands it on: the tool that it was marked with, or the node itself. */
  by: CanvasNode;
}

/** The pictures that a node gives to a generator to show it the room: whoever has marked pictures gives each of them. */
export function camerasGiven(source: CanvasNode): GivenCamera[] {
  return picturesGiven(source).flatMap((by) => {
    const marked = nodeKind(by.vdType)?.graph?.cameras?.(by);
    return marked
      ? marked.flatMap((id) => presentNode(id) ?? []).map((picture) => ({ picture, by }))
      : [{ picture: by, by }];
  });
}

/** Whether there is a picture to be had of a node, be it one that is made when it is asked for. */
export function hasPicture(node: CanvasNode): boolean {
  const pictures = picturesOf(node);
  return !!pictures?.picture(node) || !!pictures?.handedOn?.(node);
}

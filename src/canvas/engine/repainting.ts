import { failureText } from '../../contract/plain';
import { type CanvasNode, nodeKind } from './node-kinds';

/** Gives nodes the colours of the current theme. One that fails keeps no other from it. */
export function repaint(nodes: Iterable<CanvasNode>): void {
  for (const node of nodes) {
    try {
      nodeKind(node.vdType)?.repaint?.(node);
    } catch (failure) {
      console.error('[theme]', node.vdType, failureText(failure));
    }
  }
}

import Konva from 'konva';
import type { NodeRecord } from '../../../contract/canvas-state';
import { NODE_SHELL_RADIUS } from '../../engine/constants';
import { type CanvasNode, type NodeFields, nodeKind } from '../../engine/node-kinds';
import { nodes } from '../../engine/node-list';
import { AS_PANEL, hide } from '../../engine/scene/hiding';
import { redrawAround } from '../../engine/scene/redrawing-nodes';
import { layers } from '../../engine/stage';
import { amount, number } from '../record-fields';

/**
 * Puts a node on the canvas that is seen as a panel: the scene graph knows where it is and how large, and draws nothing.
 * `fields` are those of its kind.
 */
export function buildPanelNode<Fields extends object>(
  { id, type, x, y, stack }: NodeRecord,
  fields: Fields,
): Konva.Rect & NodeFields & Fields {
  const place = new Konva.Rect({ x: number(x) ?? 0, y: number(y) ?? 0, cornerRadius: NODE_SHELL_RADIUS });
  const node = Object.assign(place, { vdId: id, vdType: type, vdStack: amount(stack) }, fields);
  hide(node, AS_PANEL);
  takePanelSize(node);
  layers().main.add(node);
  nodes.push({ id, type, sceneNode: node });
  return node;
}

/** A panel's size can depend on what it shows. */
export function takePanelSize(node: CanvasNode): void {
  const size = nodeKind(node.vdType)?.panel?.size(node);
  if (!size || (size.width === node.width() && size.height === node.height())) return;
  if (node.getStage()) redrawAround([node], () => node.size(size));
  else node.size(size);
}

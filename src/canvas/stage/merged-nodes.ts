import Konva from 'konva';
import type { EdgeRecord, NodeRecord } from '../../contract/canvas-state';
import type { CanvasNode, NodeFields } from './canvas-node';
import { nodeKind } from './node-kinds';
import { canvasNodes, nodeById } from './node-list';

/** Who has merged nodes into a card tells where they are. */
interface MergedNodes {
  find(id: string): CanvasNode | undefined;
  all(): CanvasNode[];
  /** The edges that end at one of them. */
  inputs(id: string): readonly EdgeRecord[];
}

const merged: MergedNodes[] = [];

/** Records of merged nodes are never changed, only replaced. */
const recalled = new WeakMap<NodeRecord, CanvasNode>();

export function registerMergedNodes(nodes: MergedNodes): void {
  merged.push(nodes);
}

/**
 * The node of this id, whether it is on the canvas by itself or merged into a card. One that is merged answers what others
 * ask of it, its picture above all, but is never seen, selected or changed: `getStage()` tells the two apart.
 */
export function presentNode(id: string | null | undefined): CanvasNode | undefined {
  const live = nodeById(id);
  if (live || !id) return live;
  for (const { find } of merged) {
    const node = find(id);
    if (node) return node;
  }
  return undefined;
}

/** All nodes of the canvas, followed by those that are merged. */
export function presentNodes(): CanvasNode[] {
  return [...canvasNodes(), ...merged.flatMap(({ all }) => all())];
}

/** The edges that end at a merged node, as they are when it comes back. */
export function mergedInputs(id: string): EdgeRecord[] {
  return merged.flatMap(({ inputs }) => inputs(id));
}

/** A node as its record has it, which stands nowhere. `room` is the one that its card has given to it. */
export function recallNode(record: NodeRecord, room?: string): CanvasNode {
  const node = recalled.get(record) ?? nodeKind(record.type)?.recall?.(record) ?? plainNode(record);
  recalled.set(record, node);
  node.vdRoom = room || (typeof record.room === 'string' ? record.room : '');
  return node;
}

/** What a kind's `recall` begins with: turned as the record says, with what every node knows. */
export function plainNode<Fields extends object>(
  record: NodeRecord,
  fields?: Fields,
): Konva.Group & NodeFields & Fields {
  const { id, type, rotation = 0, sx = 1, sy = 1, label, source } = record;
  const [width, height] = [record.w ?? record.vdW, record.h ?? record.vdH].map((length) => Number(length) || 1);
  const shape = new Konva.Group({
    rotation: Number(rotation) || 0,
    scaleX: Number(sx) || 1,
    scaleY: Number(sy) || 1,
    width,
    height,
  });
  const known = {
    vdId: id,
    vdType: type,
    vdLabel: typeof label === 'string' ? label : '',
    vdSourceId: typeof source === 'string' ? source : '',
  };
  return Object.assign(shape, known, fields);
}

import { type CanvasState, type EdgeRecord, SCHEMA_VERSION } from '../../contract/canvas-state';
import { randomBase36 } from '../../contract/ids';
import { copyStored, isRecord } from '../../contract/plain';
import { nodeKind } from '../stage/node-kinds';
import type { InputPort, NodeDef } from '../stage/port-types';
import { NODE_DEFS } from './node-defs';

export { SCHEMA_VERSION } from '../../contract/canvas-state';
export { PORT } from '../stage/port-types';
export { COLLAPSED_PORTS, NODE_DEFS } from './node-defs';

type Name = string | null | undefined;

/** The definition of a node kind; null for a kind that has none. */
export function getNodeDef(type: Name): NodeDef | null {
  if (!type) return null;
  return (Object.hasOwn(NODE_DEFS, type) ? NODE_DEFS[type] : nodeKind(type)?.graph?.ports) ?? null;
}

/** A port of a kind by its id, or the first one of that direction when no id is given. */
export function resolvePort(type: Name, portId: Name, direction: string): InputPort | null {
  const def = getNodeDef(type);
  const ports: readonly InputPort[] = (direction === 'in' ? def?.inputs : def?.outputs) ?? [];
  return (portId ? ports.find((port) => port.id === portId) : ports[0]) ?? null;
}

/** Whether some output of one kind has the type of another kind's input. Only the kinds are looked at. */
export function canConnect(fromType: Name, toType: Name, toPortId?: Name): boolean {
  const input = resolvePort(toType, toPortId, 'in');
  return !!input && !!getNodeDef(fromType)?.outputs.some((output) => output.type === input.type);
}

type Edges = ReadonlyArray<EdgeRecord | null | undefined> | null | undefined;
type MemberIds = Iterable<string> | null | undefined;

/** The edges with exactly one end among the members of a group. */
export function collapsedBoundaryEdges(edges: Edges, memberIds: MemberIds): EdgeRecord[] {
  const members = new Set(memberIds);
  return copies(edges).filter((edge) => members.has(edge.from) !== members.has(edge.to));
}

/** The edges with both ends among the members of a group. */
export function collapsedInternalEdges(edges: Edges, memberIds: MemberIds): EdgeRecord[] {
  const members = new Set(memberIds);
  return copies(edges).filter((edge) => members.has(edge.from) && members.has(edge.to));
}

/** The edges that join a group's card to the outside in place of its members. */
export function collapsedProxyEdges(edges: Edges, memberIds: MemberIds, collapsedId: Name): EdgeRecord[] {
  if (!collapsedId) return [];
  const members = new Set(memberIds);
  return collapsedBoundaryEdges(edges, members).map((edge) => ({
    id: `${edge.id || 'edge'}::collapsed::${collapsedId}`,
    from: members.has(edge.from) ? collapsedId : edge.from,
    to: members.has(edge.to) ? collapsedId : edge.to,
    port: edge.port,
    role: edge.role || 'flow',
  }));
}

/** The edges to put back when a group is expanded, each of them once. */
export function collapsedRestoreEdges(internalEdges: Edges, boundaryEdges: Edges): EdgeRecord[] {
  const kept = new Map<string, EdgeRecord>();
  for (const edge of [...copies(internalEdges), ...copies(boundaryEdges)]) {
    const key = edge.id || `${edge.from}>${edge.to}:${edge.port ?? ''}`;
    if (edge.from && edge.to && !kept.has(key)) kept.set(key, edge);
  }
  return [...kept.values()];
}

/**
 * A copy of a stored canvas state in today's form. Entries of its lists that are no records stay as
 * they are; whoever walks the lists skips them.
 */
export function migrateCanvasState(input: object): CanvasState;
export function migrateCanvasState<Input>(input: Input): Input;
export function migrateCanvasState(input: unknown): unknown {
  if (typeof input !== 'object' || input === null) return input;
  const state: Record<string, unknown> = { ...copyStored(input) };
  state.nodes = Array.isArray(state.nodes) ? state.nodes.map(migrateNode) : [];
  state.edges = Array.isArray(state.edges) ? state.edges : [];
  state.stage = { x: 0, y: 0, scale: 1, ...(isRecord(state.stage) ? state.stage : null) };
  state.rooms = isRecord(state.rooms) ? state.rooms : {};
  state.version = SCHEMA_VERSION;
  return state;
}

function migrateNode(node: unknown): unknown {
  if (!isRecord(node)) return node;
  if (!node.id) node.id = `migrated-${randomBase36(8)}`;
  if (!node.type) node.type = 'image';
  return node;
}

function copies(edges: Edges): EdgeRecord[] {
  return (edges ?? []).flatMap((edge) => (edge ? [{ ...edge }] : []));
}

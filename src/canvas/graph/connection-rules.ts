import type { CanvasNode, NodeFields } from '../stage/canvas-node';
import { MAX_GENERATOR_CAMERAS, MAX_PLAN_FLOORS } from '../stage/constants';
import type { ConnectionRule } from '../stage/node-in-graph';
import { nodeKind } from '../stage/node-kinds';
import { type InputPort, PORT } from '../stage/port-types';
import { sourcesAt } from './connected';
import { getNodeDef } from './core';
import { camerasGiven } from './given-pictures';
import { graphNodePortTypes, isMediaConnectionSource } from './node-ports';
import { graphStore } from './open-graph';

const isParam = isOf('param');
const isMaterial = isOf('material');

/**
 * Where a new edge ends when nobody has named an input: at the first one that takes the source and has room. The order of
 * each list is what the user would fill first, which is not that of the node's inputs.
 */
const CONNECTION_RULES: Readonly<Record<string, readonly ConnectionRule[]>> = Object.freeze({
  generator: [
    { port: 'prompt', accept: answersInWords },
    { port: 'params', accept: isParam },
    { port: 'material', accept: isMaterial },
    { port: 'light', accept: isOf('light') },
    { port: 'structure', accept: isMediaConnectionSource, max: structureInputCount },
    { port: 'style', accept: isMediaConnectionSource },
  ],
  // No tool reads its other inputs. Stored edges to them stay.
  tool: [{ port: 'image', accept: isMediaConnectionSource, max: toolPictures }],
  material: [{ port: 'reference', accept: isMediaConnectionSource }],
  image: [{ port: 'source', accept: isMediaConnectionSource }],
  video: [{ port: 'images', accept: isMediaConnectionSource }],
  panorama: [{ port: 'image', accept: isMediaConnectionSource }],
  soft: [{ port: 'image', accept: isMediaConnectionSource }],
  softplant: [
    { port: 'source', accept: isMediaConnectionSource },
    { port: 'product', accept: isMediaConnectionSource },
    { port: 'params', accept: isParam },
  ],
  layout: [
    { port: 'soft', accept: isOf('soft') },
    { port: 'media', accept: isMediaConnectionSource },
  ],
  compare: [
    { port: 'a', accept: isMediaConnectionSource },
    { port: 'b', accept: isMediaConnectionSource },
  ],
});

/** The inputs of one node that can take a new edge from another one now, the best first. */
export function graphConnectionPorts(from: CanvasNode, to: CanvasNode): string[] {
  const [inputs, graph] = [inputsOf(to), graphStore()];
  const offered = graphNodePortTypes(from, 'out');
  const rules = rulesOf(to) ?? inOrder(inputs);
  const ports = rules.flatMap(({ port, accept, max }) => {
    const input = inputs.find(({ id }) => id === port);
    const fits = input && offered.includes(input.type) && accept(from);
    return fits && hasRoom(to, input, max) ? port : [];
  });
  // What takes long comes last: most pairs do not get there.
  if (!ports.length || graph.wouldCreateCycle(from.vdId, to.vdId)) return [];
  const present = [...(graph.incoming.get(to.vdId) ?? [])].map((id) => graph.edges.get(id));
  const taken = new Set(present.map((edge) => edge?.from === from.vdId && edge.port));
  return ports.filter((port) => !taken.has(port));
}

/** The input at which a new edge between the two would end; null when they cannot be connected. */
export function graphPortForConnection(from: CanvasNode, to: CanvasNode): string | null {
  return graphConnectionPorts(from, to)[0] ?? null;
}

/** The input at which one more picture would come to the node; null when it has all that it takes. */
export function freePicturePort(to: CanvasNode): string | null {
  const inputs = inputsOf(to).filter(({ type }) => type === PORT.MEDIA);
  const free = rulesOf(to)?.find(({ port, max }) =>
    inputs.some((input) => input.id === port && hasRoom(to, input, max, max && arrivingAt(to, port))),
  );
  return free?.port ?? null;
}

function rulesOf({ vdType }: CanvasNode): readonly ConnectionRule[] | undefined {
  const { ports, rules = ports && inOrder(ports.inputs) } = nodeKind(vdType)?.graph ?? {};
  return CONNECTION_RULES[vdType] ?? rules;
}

/** Each input takes all that fits. */
function inOrder(inputs: readonly InputPort[]): ConnectionRule[] {
  return inputs.map(({ id }) => ({ port: id, accept: () => true }));
}

function inputsOf(node: CanvasNode): InputPort[] {
  const types = graphNodePortTypes(node, 'in');
  return getNodeDef(node.vdType)?.inputs.filter(({ type }) => types.includes(type)) ?? [];
}

function hasRoom(
  to: CanvasNode,
  { id, max = 1 }: InputPort,
  most?: ConnectionRule['max'],
  present = graphStore().inputCount(to.vdId, id),
): boolean {
  return present < (most?.(to) ?? max);
}

/**
 * How many pictures come to an input: a single line can bring several, and one that brings none yet has its place. Where `coming`
 * marks some of them, only the lines count.
 */
export function arrivingAt(to: CanvasNode, port: string, coming?: CanvasNode): number {
  const seen = (source: CanvasNode) => camerasGiven(source).map(({ picture }) => picture);
  const pictures = new Set(sourcesAt(to, port).flatMap(seen));
  const isMarking = !!coming && seen(coming).some((picture) => pictures.has(picture));
  return Math.max(isMarking ? 0 : pictures.size, graphStore().inputCount(to.vdId, port));
}

/** How many pictures a tool works on. */
export function toolPictures({ vdToolKind }: Pick<NodeFields, 'vdToolKind'>): number {
  return vdToolKind === 'mark' ? 4 : 1;
}

/** How many pictures show a generator the room: each is a camera or, of a plan, a floor. */
export function structureInputCount(generator: CanvasNode): number {
  return isPlan(generator) ? MAX_PLAN_FLOORS : MAX_GENERATOR_CAMERAS;
}

export function isPlan({ vdParams }: CanvasNode): boolean {
  return vdParams?.designMode === 'plan';
}

function isOf(type: string) {
  return ({ vdType }: CanvasNode) => vdType === type;
}

/** Every tool has an output for words, but most of them make pictures. */
function answersInWords(source: CanvasNode): boolean {
  return source.vdType === 'tool' && !graphNodePortTypes(source, 'out').includes(PORT.MEDIA);
}

import type { EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { randomBase36 } from '../../../contract/ids';
import { clonePlain, failureText } from '../../../contract/plain';
import { amount, number } from '../../cards/record-fields';
import { edgesInto } from '../../graph/connected';
import { collapsedInternalEdges } from '../../graph/core';
import { connectMerged } from '../../graph/edge-changes';
import { graphStore, restoreGraphEdges } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import { arriving } from '../../stage/arrivals';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind, picturesOf } from '../../stage/node-kinds';
import { nodes, rebuildNodeIndex } from '../../stage/node-list';
import { projectScope } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { raise } from '../../stage/stacking';
import { takeTextures } from '../../stage/textures/taking-over';
import { centerWorld, type Point } from '../../stage/view/view';
import { addToCapture, beginCreationCapture, commitCreationCapture, type Undoing } from '../history/creation';
import { discardNodes } from '../history/detached';
import { setSelection } from '../selection/selection';

/**
 * The portable form of a group of nodes: their records, placed from the group's own corner, and the edges among them.
 * Records can hold live objects of the nodes that they were taken from, so nobody changes them.
 */
export interface WorkflowTemplate {
  version: 1;
  nodes: NodeRecord[];
  edges: EdgeRecord[];
}

/** Without a place of its own, a template begins so far left of and above the middle of the view. */
const FROM_CENTRE = 80;

/** The selected nodes as a template; null when nothing is selected. */
export function captureSelectionTemplate(): WorkflowTemplate | null {
  const chosen = new Set(selection().map(({ vdId }) => vdId));
  const template = templateOfNodes(chosen, collapsedInternalEdges(graphStore().serialize(), chosen));
  return template.nodes.length ? forOtherProjects(template) : null;
}

/** A template with all that its nodes need in a project that has nothing of theirs. */
export function forOtherProjects(template: WorkflowTemplate): WorkflowTemplate {
  const nodes = template.nodes.map((record) => ({ ...record, ...nodeKind(record.type)?.carried?.(record) }));
  return { ...template, nodes };
}

/** These nodes of the canvas as a template with these edges. */
export function templateOfNodes(ids: ReadonlySet<string>, edges: EdgeRecord[]): WorkflowTemplate {
  const records = nodes.flatMap(({ id, type, sceneNode }) => {
    const record = ids.has(id) && nodeKind(type)?.write(sceneNode);
    return record ? [record] : [];
  });
  const corner = { x: least(records.map(({ x }) => x)), y: least(records.map(({ y }) => y)) };
  return {
    version: 1,
    nodes: records.map((record) => ({
      ...record,
      x: Math.round((number(record.x) ?? 0) - corner.x),
      y: Math.round((number(record.y) ?? 0) - corner.y),
    })),
    edges,
  };
}

/**
 * Places a template with its corner at a world point, or in the middle of the view, as fresh nodes: one undo step,
 * and the new selection. Answers the nodes that could be made; none when another project has been opened meanwhile.
 */
export async function instantiateTemplate(
  template: WorkflowTemplate | null | undefined,
  at?: Point,
  { label = '已调用工作流模板', ...undoing }: { label?: string } & Undoing = {},
): Promise<CanvasNode[]> {
  if (!template?.nodes.length) throw new Error('工作流模板为空');
  const scope = projectScope();
  const placing = placeTemplate(template, at, label, undoing);
  return scope ? arriving(scope, placing) : placing;
}

async function placeTemplate(
  template: WorkflowTemplate,
  at: Point | undefined,
  label: string,
  undoing: Undoing,
): Promise<CanvasNode[]> {
  const showing = projectScope()?.showing;
  const capture = beginCreationCapture();
  const [centreX, centreY] = centerWorld();
  const { x, y } = at ?? { x: centreX - FROM_CENTRE, y: centreY - FROM_CENTRE };
  const stamp = Date.now().toString(36) + randomBase36(2);
  const present = rebuildNodeIndex();
  const newIds = new Map(
    template.nodes.flatMap((record, place) => {
      const members = nodeKind(record.type)?.members?.(record) ?? [];
      return [record.id, ...members].map((id, at) => [id, `tpl${stamp}${place}${at ? `m${at}` : ''}`]);
    }),
  );
  const newId = (id: unknown) => (typeof id === 'string' && newIds.get(id)) || id;

  const made: { node: CanvasNode; copied: CanvasNode | undefined; height: number }[] = [];
  for (const [place, original] of template.nodes.entries()) {
    const copy = clonePlain(original);
    const record = nodeKind(copy.type)?.remapIds?.(copy, newId) ?? copy;
    record.id = `tpl${stamp}${place}`;
    record.x = Math.round((number(record.x) ?? 0) + x);
    record.y = Math.round((number(record.y) ?? 0) + y);
    const copied = present.get(original.id)?.sceneNode;
    const node = await instantiateNodeRecord(record, copied);
    if (showing !== projectScope()?.showing) return [];
    if (!node) continue;
    addToCapture(capture, node);
    made.push({ node, copied, height: amount(original.stack) ?? 0 });
  }

  const created = made.map(({ node }) => node);
  if (created.length) {
    restoreGraphEdges(copiedEdges(template.edges, newIds, stamp));
    for (const { node, copied } of made) {
      nodeKind(node.vdType)?.graph?.copied?.(node, newId);
      if (copied) connectWithMaker(node, copied, newIds);
    }
    // The copies lie over one another as the originals do.
    raise(made.sort((one, other) => one.height - other.height).map(({ node }) => node));
    setSelection(created, true);
  }
  afterMutation(`${label} · ${created.length} 个节点`);
  commitCreationCapture(capture, '调用工作流模板', undoing);
  return created;
}

/**
 * Makes one node from its record, under the record's own id. While the node that it copies is still there, it shows
 * the same picture at once. Null, and a warning, for what cannot be built; null also when another project has been
 * opened meanwhile.
 */
export async function instantiateNodeRecord(record: NodeRecord, copied?: CanvasNode): Promise<CanvasNode | null> {
  const showing = projectScope()?.showing;
  // New nodes lie before all others, and not at the height of what they copy.
  const { stack, ...fresh } = record;
  try {
    const node = await nodeKind(record.type)?.build(fresh, { deferMedia: !!copied });
    if (!node) return null;
    if (showing !== projectScope()?.showing) {
      discardNodes(new Set([node.vdId]));
      return null;
    }
    if (copied) takeTextures([copied], [node]);
    return node;
  } catch (failure) {
    console.warn('[template] 节点实例化失败', record.type, failureText(failure));
    return null;
  }
}

/** A copied result is still one of its generator, unless that was copied along: it can be made anew, too. */
export function connectWithMaker(copy: CanvasNode, original: CanvasNode, along?: ReadonlyMap<string, string>): void {
  if (!picturesOf(original)?.isMedia) return;
  for (const { from, port, role } of edgesInto(original)) {
    if (role === 'result' && !along?.has(from)) connectMerged({ from, to: copy.vdId, port, role });
  }
}

/** The edges among the template's own nodes, as edges among the new ones. */
function copiedEdges(edges: readonly EdgeRecord[], newIds: ReadonlyMap<string, string>, stamp: string): EdgeRecord[] {
  return edges
    .flatMap((edge) => {
      const from = newIds.get(edge.from);
      const to = newIds.get(edge.to);
      return from && to ? [{ ...edge, from, to }] : [];
    })
    .map((edge, place) => ({ ...edge, id: `tple${stamp}${place}` }));
}

function least(values: readonly unknown[]): number {
  return values.reduce<number>((smallest, value) => Math.min(smallest, number(value) ?? 0), Number.POSITIVE_INFINITY);
}

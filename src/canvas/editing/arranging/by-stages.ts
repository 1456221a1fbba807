import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { fastVisualNodeRect } from '../../stage/view/boxes';
import { fitView, focusCanvasNode } from '../../stage/view/fitting';
import { comingBoxes } from '../../stage/view/free-place';
import { structureCameraAssignments } from '../badges/camera-numbers';
import { allLinks, type Link, linksByNode, networkOf } from './feeding-pairs';
import { moveNodes } from './moving';
import { type Member, type Stage, stageLayout } from './stage-layout';

/** The stages of what tools work on or have made. */
const TOOL_STAGES = new Map<string, Stage>([
  ['layers', 'layers'],
  ['reverse', 'side'],
  ['chat', 'side'],
]);

/** The order of what tools have made better. */
const ENHANCING = new Map(
  [['upscale', 'upscale-local', 'seedvr'], ['inpaint'], ['mark'], ['removebg'], ['panorama'], ['dlss']].flatMap(
    (tools, order) => tools.map((tool) => [tool, order] as const),
  ),
);

const LAST = 9;
const NO_CAMERA = 99;

/** The input of a generator at which the rooms arrive that it is to keep. */
const STRUCTURE = 'structure';

/**
 * Puts all that hangs together with the selected node in the order of the work, from photographs on the left to the
 * proposal on the right. Without a selection, or anything connected to it, only the view moves.
 */
export function arrangePipelineStages(): void {
  const [anchor] = selection();
  if (!anchor) {
    fitView();
    return;
  }
  const links = allLinks();
  const network = networkOf(anchor.vdId, links).flatMap((id) => onStage(id) ?? []);
  if (network.length < 2) {
    focusCanvasNode(anchor);
    return;
  }
  const byNode = linksByNode(links);
  const hub = hubOf(anchor, network, byNode);
  const cameras = structureCameraAssignments();
  const members = network
    .filter((node) => node !== hub)
    .map((node) => memberOf(node, hub, byNode.get(node.vdId) ?? [], cameras.get(node.vdId)));
  const inside = new Set(network);
  const others = canvasNodes().filter((node) => node.getStage() && !inside.has(node));
  const places = stageLayout(fastVisualNodeRect(hub), members, [...others.map(fastVisualNodeRect), ...comingBoxes()]);
  moveNodes(network, places, `已按业务流程整理 ${network.length} 个节点`);
}

function onStage(id: string): CanvasNode | undefined {
  const node = nodeById(id);
  return node?.getStage() ? node : undefined;
}

/** The selected node, if others can stand around it; else the one with the most links. */
function hubOf(
  anchor: CanvasNode,
  network: readonly CanvasNode[],
  links: ReadonlyMap<string, readonly Link[]>,
): CanvasNode {
  const isHub = (node: CanvasNode) => !!nodeKind(node.vdType)?.arranging?.isHub;
  if (isHub(anchor)) return anchor;
  const count = ({ vdId }: CanvasNode) => links.get(vdId)?.length ?? 0;
  return network.filter(isHub).toSorted((one, other) => count(other) - count(one))[0] ?? anchor;
}

/** `links` are the node's own. */
function memberOf(node: CanvasNode, hub: CanvasNode, links: readonly Link[], camera?: number): Member {
  const box = fastVisualNodeRect(node);
  const { stage: own, order = LAST, isHub } = nodeKind(node.vdType)?.arranging ?? {};
  const tool = node.vdToolKind?.toLowerCase() ?? '';
  const intoHub = links.filter(({ from, to }) => from === node.vdId && to === hub.vdId);
  const isResult = links.some(({ from, to }) => from === hub.vdId && to === node.vdId);

  const byConnection = (): Stage => {
    if (tool || (isHub && !own)) return TOOL_STAGES.get(tool) ?? 'enhanced';
    if (camera) return 'structure';
    return isResult ? 'results' : 'references';
  };
  const byInput = intoHub.some(({ port }) => port === STRUCTURE) ? 'structure' : 'references';
  const stage = intoHub.length > 0 ? byInput : (own ?? byConnection());

  const orders: Partial<Record<Stage, number[]>> = {
    structure: [camera ?? NO_CAMERA, box.y],
    references: [order, box.y],
    results: [node.vdBatchIndex ?? 0, box.y, box.x],
    enhanced: [ENHANCING.get(tool) ?? LAST, box.y],
    design: [order, box.y],
  };
  return { id: node.vdId, ...box, stage, order: orders[stage] ?? [box.y] };
}

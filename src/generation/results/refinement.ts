import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { generatorInputs } from '../inputs';
import { seenResultContext } from './generation-context';

/** A tool on which the user marks what is to change. */
export type MarkTool = CanvasNode & {
  /** The result that is refined by it. */
  vdRefinementParentResultId?: string;
  vdToolLabel?: string;
};

const TITLE = '继续标记';

/** How many marks of one chain are looked at. */
const LONGEST_CHAIN = 64;

/** Where a mark stands among those that refine one result after the other. */
interface RefinementDisplay {
  round: number;
  /** Empty as long as no result is refined in two ways. */
  branch: string;
  label: string;
}

/** Whether a node refines a result by marks: it stands between the result and the generator of the next one. */
function isContinuationMarkNode(node: CanvasNode | null | undefined): node is MarkTool {
  if (node?.vdType !== 'tool' || node.vdToolKind !== 'mark') return false;
  const { vdRefinementParentResultId, vdToolLabel = '' }: MarkTool = node;
  return !!vdRefinementParentResultId || vdToolLabel.startsWith(TITLE);
}

/** The result that a mark tool works on. */
function refinementParentResultForNode(mark: CanvasNode): CanvasNode | null {
  if (mark.vdType !== 'tool' || mark.vdToolKind !== 'mark') return null;
  const cameras = generatorInputs().markCameras?.(mark) ?? [];
  const ids = [
    (mark as MarkTool).vdRefinementParentResultId,
    mark.vdSourceId,
    ...cameras.map(({ sourceId }) => sourceId),
  ];
  for (const id of ids) {
    const node = nodeById(id);
    if (node && node !== mark && seenResultContext(node)) return node;
  }
  return null;
}

/** All marks that refine results, in the order in which they were made, with the result of each. */
type Refinements = ReadonlyMap<CanvasNode, CanvasNode | null>;

export function refinementsOnCanvas(): Refinements {
  return new Map(
    canvasNodes()
      .filter(isContinuationMarkNode)
      .map((mark) => [mark, refinementParentResultForNode(mark)]),
  );
}

/** The marks that refine a result. */
function visibleRefinementChildren(result: CanvasNode, refinements: Refinements): CanvasNode[] {
  const marks = [...refinements].flatMap(([mark, parent]) => (parent === result ? mark : []));
  // Their ids tell when they were made: after a merge, the canvas has them in another order.
  return marks.sort((one, other) => (one.vdId < other.vdId ? -1 : 1));
}

/** The mark that a result was made by. */
function previousRefinementMark(result: CanvasNode): MarkTool | null {
  const mark = nodeById(seenResultContext(result)?.markNodeId);
  return isContinuationMarkNode(mark) ? mark : null;
}

/** All marks that have led to this one, the oldest first, and itself. */
function visibleRefinementChain(mark: CanvasNode, refinements: Refinements): MarkTool[] {
  const chain: MarkTool[] = [];
  let at: CanvasNode | null = mark;
  while (isContinuationMarkNode(at) && !chain.includes(at) && chain.length < LONGEST_CHAIN) {
    chain.unshift(at);
    const parent = refinements.get(at);
    at = parent ? previousRefinementMark(parent) : null;
  }
  return chain;
}

export function refinementDisplayForNode(mark: CanvasNode, refinements: Refinements): RefinementDisplay | null {
  const chain = visibleRefinementChain(mark, refinements);
  if (!chain.length) return null;
  let branch = '';
  for (const each of chain) {
    const parent = refinements.get(each);
    const ways = parent ? visibleRefinementChildren(parent, refinements) : [];
    if (ways.length > 1) branch += refinementBranchToken(ways.indexOf(each), branch !== '');
  }
  const round = chain.length;
  return { round, branch, label: `${TITLE} · 精修 ${branch}${round}` };
}

/** A, B, … Z, AA, AB, …: by the place among the ways, counted from 0. Ways that part from another way have small letters. */
export function refinementBranchToken(index: number, isNested = false): string {
  let token = '';
  for (let left = Math.max(0, index) + 1; left > 0; left = Math.floor((left - 1) / 26)) {
    token = String.fromCharCode(65 + ((left - 1) % 26)) + token;
  }
  return isNested ? token.toLowerCase() : token;
}

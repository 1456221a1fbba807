/*
 * Gathers the editing functions that are published on the canvas object, where callers name nodes
 * and edges by id instead of holding them. The wrappers look the ids up, pass the nodes on to the
 * editing code and answer with plain values such as an id or a boolean. Both ways of connecting go
 * through one helper, which also records the undo step.
 */
import type { NodeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import { publishOnCanvas } from '../../shell/publishing';
import { createGraphEdge } from '../graph/edge-changes';
import { afterMutation } from '../stage/after-mutation';
import { nodeById } from '../stage/node-list';
import { say } from '../stage/say';
import { focusCanvasNode } from '../stage/view/fitting';
import { arrangeSelected, autoLayoutGraph } from './arranging/arrange';
import { captureSelectionTemplate, instantiateNodeRecord, instantiateTemplate } from './copies/templates';
import { disconnectSelectedEdges, selectEdges } from './edges/edge-selection';
import { beginCreationCapture, commitCreationCapture } from './history/creation';
import { activeMediaNode, hasSelectedMediaForAsset, selectedMediaId } from './selection/selected-media';
import { selectNodeById, setSelection } from './selection/selection';

const CANVAS_MEMBERS = {
  captureSelectionTemplate,
  instantiateTemplate,
  instantiateNodeRecord: (record: NodeRecord) => instantiateNodeRecord(record),
  selectEdgeById: (id: string) => selectEdges([id]),
  disconnectSelectedEdge: disconnectSelectedEdges,
  arrangeSelected,
  autoLayoutGraph,
  selectNodeById,
  __debugSelectNode: selectNodeById,
  // Ids without a node are left out. When none is known, the selection is set to nothing.
  selectByIds: (ids: readonly string[]) => setSelection(ids.flatMap((id) => nodeById(id) ?? [])),
  // The view moves only once the node is found and could be selected; otherwise the answer is
  // false.
  focusNodeById(id: string): boolean {
    const node = nodeById(id);
    if (!node || !selectNodeById(id)) return false;
    focusCanvasNode(node);
    return true;
  },
  focusSelection(): void {
    const node = activeMediaNode();
    if (node) focusCanvasNode(node);
  },
  /** The id of the new edge; null when there is none, of which the user is told why. */
  connectByIds(from: string, to: string, role?: string): string | null {
    try {
      return connectNodes(from, to, role);
    } catch (refusal) {
      say(failureText(refusal), true);
      return null;
    }
  },
  // Unlike connectByIds, this lets a refusal reach the caller as an exception and shows no
  // message.
  __debugConnect: (from: string, to: string) => connectNodes(from, to) !== null,
  selectedMediaId,
  hasSelectedMediaForAsset,
};

function connectNodes(fromId: string, toId: string, role?: string): string | null {
  const [from, to] = [nodeById(fromId), nodeById(toId)];
  if (!from || !to) return null;
  // The capture has to begin before the edge exists and is committed only when there is one. If
  // createGraphEdge answers nothing, no step is recorded and no mutation is reported.
  const capture = beginCreationCapture();
  const edge = createGraphEdge(from, to, role);
  if (!edge) return null;
  commitCreationCapture(capture, '创建节点连线');
  afterMutation('已连接节点');
  return edge.id;
}

declare global {
  // Takes its type from the object itself, so a member added there is known to typed callers
  // without a second declaration.
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishEditing(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}

import { failureText } from '../../../contract/plain';
import { lasting } from '../../../shell/lasting-work';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../editing/history/creation';
import { select } from '../../editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../editing/selection/untouched';
import type { CanvasNode } from '../../stage/canvas-node';
import { NODE_CARD_H } from '../../stage/constants';
import { beginNodeWork, type OngoingWork } from '../../stage/node-work/node-work';
import { newCount, outcomeOf, type WorkOutcome } from '../../stage/node-work/work-outcome';
import type { ProjectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';
import { findFreeNodePlacement, freePlaceAt } from '../../stage/view/free-place';
import { addImage, type ImageFields, type PictureToPlace } from './add-image';
import { besideNode, roomNow } from './beside-node';
import { cardWidth } from './image-node';

/** A picture that is made from another one on this computer. */
interface ChangedCopy {
  /** What is done, as the user is told that it has failed. */
  act: string;
  /** What the undo step is called, and the work that an exit asks about. */
  step: string;
  /** What whoever else wants to work for the node is told meanwhile. */
  busy: string;
  label: string;
  /** What has made it, as its record names that. */
  toolKind: string;
  /** What the user is told when it has come. */
  made: string;
  /** The picture, where the user has asked for it on a tool's card. */
  picture?: CanvasNode;
  /** Reads the source and answers the new picture, or why there is none. Fails with the reason. */
  change(): Promise<Blob | WorkOutcome>;
}

/** Changes a picture on this computer and puts the new one beside the node on which the user has asked for it, as one undo step. */
export async function putChangedCopy(node: CanvasNode, copy: ChangedCopy): Promise<WorkOutcome> {
  const work = beginNodeWork(node, copy);
  if ('ending' in work) return work;
  try {
    return await lasting({ scope: work.scope, running: 1, job: copy.step }, changeAndAdd(work, node, copy));
  } catch (failure) {
    if (work.signal.aborted) return outcomeOf(newCount(), `已取消${copy.act}`, true);
    const message = `${copy.act}失败：${failureText(failure)}`;
    say(message, true);
    return outcomeOf({ ...newCount(), failed: 1 }, message);
  } finally {
    work.end();
  }
}

async function changeAndAdd(
  { scope, signal }: OngoingWork,
  node: CanvasNode,
  { step, label, toolKind, made: message, picture, change }: ChangedCopy,
): Promise<WorkOutcome> {
  const [capture, begun] = [beginCreationCapture(), selectionMoment()];
  const changed = await change();
  signal.throwIfAborted();
  if (!(changed instanceof Blob)) return changed;
  const file = new File([changed], `${label}.png`, { type: changed.type });
  const added = await addImage(scope, file, (stored) => ({
    label,
    toolKind,
    ...placeBeside(scope, node, picture, stored),
  }));
  if (added.node) {
    addToCapture(capture, added.node);
    commitCreationCapture(capture, step);
    if (picture && isUntouchedSince(begun)) select(added.node);
  }
  say(message);
  return outcomeOf({ ...newCount(), made: [added.id] }, message);
}

/** The copy of a picture is connected with it, and seen where there is room; a card's lies right beside that. */
function placeBeside(
  scope: ProjectScope,
  node: CanvasNode,
  picture: CanvasNode | undefined,
  { w, h }: PictureToPlace,
): ImageFields {
  const beside: ImageFields = {
    workedOn: (picture ?? node).vdId,
    ...besideNode(scope, node, picture ? undefined : 'flow'),
    // Cards of earlier versions are in no room.
    ...(picture && { source: node.vdId, room: roomNow(scope, picture) }),
  };
  const { x, y } = beside;
  // Of a project that is not on the canvas, nobody knows what lies there.
  if (x === undefined || y === undefined || !scope.isOpen()) return beside;
  const [width, height] = [cardWidth(w, h), NODE_CARD_H];
  const free = picture ? freePlaceAt({ x, y, width, height }) : findFreeNodePlacement({ x, y }, width, height);
  return { ...beside, ...free };
}

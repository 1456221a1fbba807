import type { NodeRecord } from '../../../contract/canvas-state';
import { randomBase36 } from '../../../contract/ids';
import { beginCreationCapture, commitCreationCapture } from '../../editing/history/creation';
import { select } from '../../editing/selection/selection';
import { afterMutation } from '../../stage/after-mutation';
import { NODE_CARD_H } from '../../stage/constants';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { requireProject } from '../../stage/project-scope';
import { raise } from '../../stage/stacking';
import { currentRoom } from '../../stage/state-sections';
import { toolNodePlacement } from '../../stage/view/free-place';
import { centerWorld, type Point } from '../../stage/view/view';
import { changeNote } from './note-changes';
import { NOTE_W } from './note-face';
import { buildNoteGroup, resultKey } from './note-kind';
import { isNote, type NoteNode } from './note-node';

/** Puts an empty note on the canvas, its upper left corner at this point of the world. */
export async function addNote(at: Point): Promise<NoteNode | undefined> {
  const scope = requireProject();
  await scope?.loaded;
  if (!scope?.isOpen()) return undefined;
  const capture = beginCreationCapture();
  const note = makeNote({ ...at, title: '工作记录', room: currentRoom() });
  afterMutation('记录节点已创建');
  commitCreationCapture(capture, '创建记录节点');
  return note;
}

export function addNoteAtCenter(): Promise<NoteNode | undefined> {
  const [x, y] = centerWorld();
  return addNote({ x, y });
}

/**
 * Puts a tool's answer in words on the canvas, beside the picture that it is about. A later answer of that tool about the
 * same picture takes the place of the earlier one.
 */
export function addTextResultNode(text: string, label = '', sourceId = '', toolKind = ''): NoteNode | null {
  const answer = text.trim();
  if (!answer || !requireProject()) return null;
  const key = resultKey(toolKind, sourceId);
  const earlier = canvasNodes()
    .filter(isNote)
    .find((note) => note.vdResultKey === key);
  if (earlier) changeNote(earlier, { vdText: answer }, '已更新画布结果节点');
  const note = earlier ?? addAnswer({ text: answer, label, source: sourceId, toolKind, resultKey: key });
  select(note);
  return note;
}

function addAnswer({
  label,
  source: sourceId,
  ...answer
}: Record<'text' | 'label' | 'source' | 'toolKind' | 'resultKey', string>): NoteNode {
  const title = label || '工作台结果';
  const source = nodeById(sourceId);
  const [x, y] = centerWorld();
  const capture = beginCreationCapture();
  const note = makeNote({
    ...(source ? toolNodePlacement(source, NOTE_W, NODE_CARD_H) : { x, y }),
    ...answer,
    title,
    label: title,
    source: sourceId,
    room: source?.vdRoom || currentRoom(),
  });
  afterMutation(`已把结果放到画布：${title}`);
  commitCreationCapture(capture, '创建结果记录');
  return note;
}

function makeNote({ x, y, ...record }: Omit<NodeRecord, 'id' | 'type'> & Point): NoteNode {
  const id = `note${Date.now()}${randomBase36(3)}`;
  // As it will be stored.
  const at = { x: Math.round(x), y: Math.round(y) };
  const note = buildNoteGroup({ id, type: 'note', createdAt: Date.now(), ...at, ...record });
  raise([note]);
  return note;
}

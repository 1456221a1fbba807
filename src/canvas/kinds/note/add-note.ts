import { isEditableActiveElement } from '../../../shell/keys/focus';
import { makeNode } from '../../editing/making/make-node';
import { select } from '../../editing/selection/selection';
import { NODE_CARD_H } from '../../stage/constants';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { requireProject } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { clampGraphNodeWorld } from '../../stage/view/on-screen';
import { centerWorld, type Point } from '../../stage/view/view';
import { changeNote } from './note-changes';
import { NOTE_W } from './note-face';
import { noteKind, resultKey } from './note-kind';
import { isNote, type NoteNode } from './note-node';

/** Puts an empty note on the canvas where the user wants its upper left corner, or near that where it would be cut off. */
export function addNote(at: Point): Promise<NoteNode | undefined> {
  return addEmpty({ at });
}

/** Puts an empty note into the middle of the view or, where something lies there, near it. */
export function addNoteAtCenter(): Promise<NoteNode | undefined> {
  return addEmpty({ near: inTheMiddle() });
}

async function addEmpty(place: { at: Point } | { near: Point }): Promise<NoteNode | undefined> {
  const scope = requireProject();
  await scope?.loaded;
  if (!scope?.isOpen()) return undefined;
  return makeNode(noteKind, {
    ...place,
    record: { createdAt: Date.now(), title: '工作记录' },
    message: '便签已创建',
    step: '创建便签',
    isLeft: true,
  });
}

/**
 * Puts a tool's answer in words on the canvas, beside the picture that it is about. A later answer of that tool about the
 * same picture takes the place of the earlier one. What the user has undone since it was `asked` for can still be redone.
 */
export function addTextResultNode(
  text: string,
  label = '',
  sourceId = '',
  toolKind = '',
  asked?: number,
): NoteNode | null {
  const answer = text.trim();
  if (!answer || !requireProject()) return null;
  const key = resultKey(toolKind, sourceId);
  const earlier = canvasNodes()
    .filter(isNote)
    .find((note) => note.vdResultKey === key);
  if (earlier) changeNote(earlier, { vdText: answer }, '已更新画布结果节点', asked);
  const note = earlier ?? addAnswer({ text: answer, label, source: sourceId, toolKind, resultKey: key }, asked);
  // It can come late, while the user has something else in hand: the next key could be Delete.
  const isElsewhere = selection().some(({ vdId }) => vdId !== sourceId) || isEditableActiveElement();
  if (!isElsewhere) select(note);
  return note;
}

function addAnswer(
  { label, source: sourceId, ...answer }: Record<'text' | 'label' | 'source' | 'toolKind' | 'resultKey', string>,
  asked?: number,
): NoteNode {
  const title = label || '工作台结果';
  const source = nodeById(sourceId);
  return makeNode(noteKind, {
    ...(source ? { beside: source } : { near: inTheMiddle() }),
    record: {
      createdAt: Date.now(),
      ...answer,
      title,
      label: title,
      source: sourceId,
    },
    message: `已把结果放到画布：${title}`,
    step: '创建结果记录',
    asked,
    isLeft: true,
  });
}

/** Where a note begins in the middle of the view, seen whole. */
function inTheMiddle(): Point {
  const [x, y] = centerWorld();
  return clampGraphNodeWorld({ x, y }, NOTE_W, NODE_CARD_H);
}

import type { NodeRecord } from '../../../contract/canvas-state';
import { buildCard, cardRecord } from '../../cards/card';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { amount, filled, text } from '../../cards/record-fields';
import { keepStored, storedUnlessChanged } from '../../cards/stored-record';
import { select } from '../../editing/selection/selection';
import type { NodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { withTicks } from './note-changes';
import { editNote } from './note-editor';
import { NOTE_W, noteFace } from './note-face';
import { contentRecord, isNoteKindName, type NoteFields, type NoteNode } from './note-node';

export const noteKind: NodeKind<NoteNode> = {
  ...KIND_TRAITS.note,
  type: 'note',
  build: buildNoteGroup,
  write: (note) => storedUnlessChanged(note, recordOf(note)),
  remapIds(record, newId) {
    const source = newId(record.source);
    const isAnswer = text(record.resultKey) && typeof source === 'string';
    return { ...record, source, ...(isAnswer && { resultKey: resultKey(record.toolKind, source) }) };
  },
  open: openNote,
  words: {
    describe({ vdText }) {
      const words = vdText.replace(/\s+/g, ' ').trim();
      return {
        // A whole contract can be pasted into a note: its letters are not taken apart for the first few.
        short: words ? `便签：${[...words.slice(0, 80)].slice(0, 40).join('')}` : '便签',
        full: `便签：${words || '（空）'}`,
        status: '便签 · 双击编辑内容',
      };
    },
  },
};

/** Opens the tool whose answers notes hold; without one, an answer is a note like any other. */
let openTool: ((answer: NoteNode) => unknown) | undefined;

/** Whoever has the tools that answer in words opens them here, for the picture that the answer is about. */
export function registerAnsweringTools(open: (answer: NoteNode) => unknown): void {
  openTool = open;
}

function openNote(note: NoteNode): void {
  if (!note.vdToolKind || !openTool) {
    editNote(note);
    return;
  }
  select(nodeById(note.vdSourceId) ?? note);
  openTool(note);
}

/** Makes the card of a note, and puts it on the canvas. */
export function buildNoteGroup(record: NodeRecord): NoteNode {
  const note = buildCard(record, { width: NOTE_W, fields: fieldsOf(record), face: noteFace });
  keepStored(note, record, recordOf(note));
  return note;
}

/** What tells the answers of a tool about one picture from all others. */
export function resultKey(toolKind: unknown, sourceId: string): string {
  return `${toolKind || 'result'}:${sourceId}`;
}

function fieldsOf(record: NodeRecord): NoteFields {
  const { kind, noteKind, status, todoDone } = record;
  const label = text(record.label) ?? '';
  return withTicks({
    vdText: text(record.text) ?? '',
    vdNoteTitle: text(record.title) || text(record.noteTitle) || label || '工作记录',
    vdNoteKind: [kind, noteKind].find(isNoteKindName) ?? 'record',
    vdNoteStatus: status === 'done' ? 'done' : 'open',
    vdNoteTodoDone: Array.isArray(todoDone) ? todoDone.map(Boolean) : [],
    vdNoteCreatedAt: amount(record.createdAt) || Date.now(),
    vdRoom: text(record.room) ?? '',
    vdLabel: label,
    vdToolKind: text(record.toolKind) ?? '',
    vdResultKey: text(record.resultKey) ?? '',
    vdSourceId: text(record.source) ?? '',
  });
}

function recordOf(note: NoteNode): NodeRecord {
  return {
    ...cardRecord(note),
    ...contentRecord(note),
    ...filled({
      label: note.vdLabel,
      createdAt: note.vdNoteCreatedAt,
      toolKind: note.vdToolKind,
      source: note.vdSourceId,
      resultKey: note.vdResultKey,
      room: note.vdRoom,
    }),
  };
}

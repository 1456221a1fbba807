import { changeFields } from '../../editing/history/fields';
import { NOTE_KINDS, type NoteContent, type NoteKindName, type NoteNode, noteTaskLines } from './note-node';

/** Writes on a note as one undo step. */
export function changeNote(note: NoteNode, change: Partial<NoteContent>, message: string): void {
  const { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone } = note;
  const content = { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone };
  changeFields(note, withTicks({ ...content, ...change }), message);
}

/** As many ticks as a list of things to do shows lines; other notes keep theirs for when they become a list again. */
export function withTicks<Content extends NoteContent>(content: Content): Content {
  if (content.vdNoteKind !== 'todo') return content;
  return { ...content, vdNoteTodoDone: noteTaskLines(content).map((_, line) => !!content.vdNoteTodoDone[line]) };
}

export function switchNoteKind(note: NoteNode, kind: NoteKindName): void {
  if (kind !== note.vdNoteKind) changeNote(note, { vdNoteKind: kind }, `记录类型已切换为${NOTE_KINDS[kind]}`);
}

export function switchNoteStatus(note: NoteNode): void {
  const isDone = note.vdNoteStatus === 'done';
  changeNote(note, { vdNoteStatus: isDone ? 'open' : 'done' }, isDone ? '客户反馈恢复待处理' : '客户反馈已处理');
}

/** Ticks one of the things to do, or takes its tick back. */
export function tickTask(note: NoteNode, line: number): void {
  const isDone = !!note.vdNoteTodoDone[line];
  const ticks = noteTaskLines(note).map((_, place) => (place === line ? !isDone : !!note.vdNoteTodoDone[place]));
  changeNote(note, { vdNoteTodoDone: ticks }, isDone ? '待办已恢复' : '待办已完成');
}

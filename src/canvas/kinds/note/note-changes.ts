import { changeFields } from '../../editing/history/fields';
import { NOTE_KINDS, type NoteContent, type NoteKindName, type NoteNode, noteTaskLines } from './note-node';

/** Writes on a note as one undo step. */
export function changeNote(note: NoteNode, change: Partial<NoteContent>, message: string): void {
  const { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone } = note;
  const content = { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone };
  const ticks = change.vdText === undefined ? {} : { vdNoteTodoDone: movedTicks(content, change.vdText) };
  changeFields(note, withTicks({ ...content, ...ticks, ...change }), message);
}

/** The ticks stay with their lines, wherever these have gone; a line that was only corrected keeps its own, too. */
function movedTicks(before: NoteContent, vdText: string): boolean[] {
  const [old, now] = [noteTaskLines(before), noteTaskLines({ vdText })];
  const left = new Map(old.entries());
  const found = now.map((line) => {
    const place = [...left].find(([, text]) => text === line)?.[0];
    if (place !== undefined) left.delete(place);
    return place;
  });
  return found.map((place, line) => !!before.vdNoteTodoDone[place ?? (left.has(line) ? line : -1)]);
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

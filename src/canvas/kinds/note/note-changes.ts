import { changeFields } from '../../editing/history/fields';
import { NOTE_KINDS, type NoteContent, type NoteKindName, type NoteNode, noteTaskLines } from './note-node';

/** Writes on a note as one undo step, as `changeFields` does. */
export function changeNote(note: NoteNode, change: Partial<NoteContent>, message: string, begun?: number): void {
  changeFields(note, changedContent(note, change), message, begun);
}

/** What a note has on it after a change. */
export function changedContent(note: NoteContent, change: Partial<NoteContent>): NoteContent {
  const { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone } = note;
  const content = { vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone };
  const ticks = change.vdText === undefined ? {} : { vdNoteTodoDone: movedTicks(content, change.vdText) };
  return withTicks({ ...content, ...ticks, ...change });
}

/** The ticks stay with their lines, wherever these have gone; a line that was only corrected keeps its own, too. */
function movedTicks(before: NoteContent, vdText: string): boolean[] {
  const [old, now] = [noteTaskLines(before), noteTaskLines({ vdText })];
  const places = new Map<string, number[]>();
  for (const line of old) places.set(line, []);
  for (const [place, line] of old.entries()) places.get(line)?.push(place);
  const found = now.map((line) => places.get(line)?.shift());
  const left = new Set([...places.values()].flat());
  return found.map((place, line) => !!before.vdNoteTodoDone[place ?? (left.has(line) ? line : -1)]);
}

/** As many ticks as a list has things to do; other notes keep theirs for when they become a list again. */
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
  changeNote(note, { vdNoteTodoDone: note.vdNoteTodoDone.with(line, !isDone) }, isDone ? '待办已恢复' : '待办已完成');
}

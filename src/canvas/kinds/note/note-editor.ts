/*
 * Opens a form on a note and turns what was typed into a change of that note. Draft and save both
 * look the note up again by its id and pass through `changeBy`, so a note that is gone is left
 * alone and an unchanged one gets no undo step. The key handlers move from title to text and
 * submit the form.
 */
import { html } from 'lit-html';
import { openNodeEditor } from '../../editing/writing/node-editor';
import { nodeById } from '../../stage/node-list';
import { changedContent, changeNote } from './note-changes';
import {
  contentRecord,
  isNote,
  isNoteKindName,
  NOTE_KIND_NAMES,
  NOTE_KINDS,
  type NoteContent,
  type NoteNode,
} from './note-node';

/** Opens the panel in which a note is written. */
export function editNote(note: NoteNode): void {
  const { vdId: id, vdNoteKind, vdNoteTitle, vdText } = note;
  openNodeEditor(note, {
    label: '编辑记录',
    fields: html`
      <header>
        <b>编辑记录</b>
        <select class="field" name="kind" aria-label="类型">
          ${NOTE_KIND_NAMES.map((kind) => html`<option value=${kind} ?selected=${kind === vdNoteKind}>${NOTE_KINDS[kind]}</option>`)}
        </select>
      </header>
      <input
        class="field note-title-input"
        name="title"
        .value=${vdNoteTitle}
        placeholder="记录标题"
        aria-label="记录标题"
        autocomplete="off"
        @keydown=${goOnToText}
      />
      <textarea
        class="field"
        name="text"
        .value=${vdText}
        placeholder="输入内容；待办类型每行写一项"
        aria-label="内容"
        autofocus
        @keydown=${saveByKey}
      ></textarea>
    `,
    hint: 'Ctrl + Enter 保存',
    saveLabel: '保存',
    draft(record, written) {
      const now = nodeById(id);
      const change = isNote(now) && changeBy(now, written);
      return change ? { ...record, todoDone: [], ...contentRecord(changedContent(now, change)) } : record;
    },
    // What the user has left alone may have been written anew meanwhile: by a tool's later answer, or by undo.
    save(written, before) {
      const now = nodeById(id);
      // Only fields that differ from their value at opening count. If just the title was edited,
      // `text` is missing here and the note keeps the text it has by now.
      const own = Object.fromEntries(Object.entries(written).filter(([name, value]) => value !== before[name]));
      const change = isNote(now) && changeBy(now, own);
      if (change) changeNote(now, change, '便签已更新');
    },
  });
}

/** What the fields make of a note; nothing where it says that already. */
function changeBy(note: NoteNode, { kind, title, text }: Partial<Record<string, string>>): Partial<NoteContent> | null {
  const vdNoteKind = isNoteKindName(kind) ? kind : note.vdNoteKind;
  // A missing title keeps the present one; a blank one becomes the name of the kind, the newly
  // chosen one if that changed.
  const vdNoteTitle = title === undefined ? note.vdNoteTitle : title.trim() || NOTE_KINDS[vdNoteKind];
  const vdText = text ?? note.vdText;
  const isOtherKind = vdNoteKind !== note.vdNoteKind;
  if (!isOtherKind && vdText === note.vdText && vdNoteTitle === note.vdNoteTitle) return null;
  // A new kind starts without ticks. The empty list overrides those that `changedContent` would
  // carry over, and a list of two tasks then gets two unticked ones.
  return { vdText, vdNoteTitle, vdNoteKind, ...(isOtherKind && { vdNoteTodoDone: [] }) };
}

/** From the title. */
function goOnToText(event: KeyboardEvent): void {
  if (event.ctrlKey || event.metaKey) saveByKey(event);
  else if (isEnter(event)) formOf(event)?.querySelector('textarea')?.focus();
}

function saveByKey(event: KeyboardEvent): void {
  // The modifier is tested first, so a plain Enter in the text never reaches `isEnter` and still
  // breaks the line.
  if ((event.ctrlKey || event.metaKey) && isEnter(event)) formOf(event)?.requestSubmit();
}

/** Not the Enter that ends the composition of Chinese characters. */
function isEnter(event: KeyboardEvent): boolean {
  const isMeant = event.key === 'Enter' && !event.isComposing;
  // Without this, Enter in the title would submit the form instead of going on to the text.
  if (isMeant) event.preventDefault();
  return isMeant;
}

function formOf({ currentTarget }: Event): HTMLFormElement | null {
  return currentTarget instanceof Element ? currentTarget.closest('form') : null;
}

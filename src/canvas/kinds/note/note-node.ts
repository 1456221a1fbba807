import type { Card } from '../../cards/card';
import { filled } from '../../cards/record-fields';
import type { CanvasNode } from '../../stage/canvas-node';

/** What a note can be, in the order of the tabs on its card. */
export const NOTE_KINDS = { record: '记录', todo: '待办', feedback: '客户反馈' } as const;

export type NoteKindName = keyof typeof NOTE_KINDS;

export const NOTE_KIND_NAMES = Object.keys(NOTE_KINDS).filter(isNoteKindName);

/** A card shows so many things to do. */
const MOST_TASKS = 8;

/** What a user writes on a note, and ticks there. */
export interface NoteContent {
  vdText: string;
  vdNoteTitle: string;
  vdNoteKind: NoteKindName;
  /** Whether a client's feedback is dealt with. */
  vdNoteStatus: 'open' | 'done';
  /** Which of the things to do are done, by their lines. */
  vdNoteTodoDone: readonly boolean[];
}

export interface NoteFields extends NoteContent {
  /** In milliseconds. */
  vdNoteCreatedAt: number;
  vdRoom: string;
  vdLabel: string;
  /** The tool whose answer the note holds. */
  vdToolKind: string;
  /** Shared by all answers of that tool about one picture. */
  vdResultKey: string;
  vdSourceId: string;
}

export type NoteNode = Card<NoteFields>;

export function isNote(node: CanvasNode | undefined): node is NoteNode {
  return node?.vdType === 'note' && 'vdNoteKind' in node;
}

export function isNoteKindName(name: unknown): name is NoteKindName {
  return typeof name === 'string' && Object.hasOwn(NOTE_KINDS, name);
}

/** As it is stored. */
export function contentRecord({ vdText, vdNoteTitle, vdNoteKind, vdNoteStatus, vdNoteTodoDone }: NoteContent): object {
  return {
    text: vdText,
    ...filled({
      title: vdNoteTitle,
      noteKind: vdNoteKind,
      status: vdNoteStatus,
      todoDone: vdNoteTodoDone.length && vdNoteTodoDone,
    }),
  };
}

/** The things to do that a card shows. */
export function shownTasks(note: Pick<NoteContent, 'vdText'>): string[] {
  return noteTaskLines(note).slice(0, MOST_TASKS);
}

/** All things to do. */
export function noteTaskLines({ vdText }: Pick<NoteContent, 'vdText'>): string[] {
  return vdText
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
}

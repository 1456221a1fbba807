/*
 * Turns a note's fields into the flat list of pieces that its card is made of: head, tabs, list or
 * text, and footer. Nothing is kept here between calls. A press changes the note through
 * note-changes or opens the editor, and the look follows from the note's fields when the face is
 * made again. Places are plain numbers in the card's own units, so parts that stand under each
 * other must be moved together.
 */
import { cardFooter, cardHead, type Piece, type Plate, SMALL_TEXT } from '../../cards/pieces';
import type { Tone } from '../../cards/tones';
import { NODE_CARD_H, nodeFooterTextY, SELECT_BLUE } from '../../stage/constants';
import { switchNoteKind, switchNoteStatus, tickTask } from './note-changes';
import { editNote } from './note-editor';
import { NOTE_KIND_NAMES, NOTE_KINDS, type NoteKindName, type NoteNode, noteTaskLines, shownTasks } from './note-node';

export const NOTE_W = 320;

/** Between the card's edges and what is written on it. */
const MARGIN = 16;
/**
 * The tabs end at 55 + 24 = 79, so the text or the first task starts 12 below them.
 */
const BODY_Y = 91;
const FOOTER_RULE_Y = nodeFooterTextY(NODE_CARD_H, 16) - 24;

const HINTS: Record<NoteKindName, string> = {
  record: '双击编辑标题与内容',
  todo: '点击方框完成任务 · 双击编辑',
  feedback: '点击右上状态标记处理结果 · 双击编辑',
};

const STATUS = {
  open: { text: '待处理', fill: 'rgba(131, 160, 178, 0.14)', stroke: SELECT_BLUE },
  done: { text: '已处理', fill: 'rgba(115, 145, 123, 0.18)', stroke: '#73917B' },
} as const satisfies Record<string, { text: string; fill: Tone; stroke: Tone }>;

/** All that stands on a note's card. */
export function noteFace(note: NoteNode): readonly Piece[] {
  const { vdNoteTitle, vdLabel, vdRoom, vdNoteKind, vdNoteCreatedAt } = note;
  const isList = vdNoteKind === 'todo' && note.vdText.trim() !== '';
  return [
    ...cardHead({
      title: vdNoteTitle || vdLabel || NOTE_KINDS[vdNoteKind],
      detail: vdRoom || '未关联空间',
      width: 194,
    }),
    ...(vdNoteKind === 'feedback' ? statusChip(note) : []),
    { x: 1, y: 48, width: NOTE_W - 2, height: 1, fill: 'line' },
    ...NOTE_KIND_NAMES.flatMap((kind, place) => tab(note, kind, MARGIN + 70 * place)),
    ...(isList ? tasks(note) : [body(note)]),
    { x: 12, y: FOOTER_RULE_Y, width: NOTE_W - 24, height: 1, fill: 'line' },
    cardFooter(HINTS[vdNoteKind], 214),
    { ...cardFooter(noteTimeLabel(vdNoteCreatedAt), 80), x: 228, align: 'right' },
  ];
}

/**
 * With 70 from one tab to the next and a width of 64, the three stand at 16, 86 and 156.
 */
function tab(note: NoteNode, kind: NoteKindName, x: number): Piece[] {
  const isActive = kind === note.vdNoteKind;
  return button(
    { x, y: 55, width: 64, height: 24, radius: 7, press: () => switchNoteKind(note, kind) },
    NOTE_KINDS[kind],
    isActive ? SELECT_BLUE : 'faint',
    isActive ? { fill: 'rgba(131, 160, 178, 0.16)', stroke: SELECT_BLUE } : {},
  );
}

function statusChip(note: NoteNode): Piece[] {
  const { text, ...look } = STATUS[note.vdNoteStatus];
  // Ends at 236 + 68 = 304, the same margin of 16 from the card's right edge as the text has.
  const place = { x: 236, y: 13, width: 68, height: 22, radius: 11, press: () => switchNoteStatus(note) };
  return button(place, text, SELECT_BLUE, look);
}

function button(place: Plate & Piece, text: string, tone: Tone, look: Partial<Plate>): Piece[] {
  const { x, y, width, height } = place;
  const middle = (height - SMALL_TEXT) / 2;
  return [
    { ...place, ...look },
    { x, y: y + middle, width, height: SMALL_TEXT, text, tone, isBold: true, align: 'center' },
  ];
}

function body({ vdText, vdNoteKind }: NoteNode): Piece {
  const text = vdText.trim();
  return {
    x: MARGIN,
    y: BODY_Y,
    width: NOTE_W - 2 * MARGIN,
    height: FOOTER_RULE_Y - BODY_Y - 8,
    text: text || (vdNoteKind === 'todo' ? '双击添加待办事项，每行一项' : '双击编辑内容'),
    tone: text ? 'text' : 'faint',
    size: 11,
    lineHeight: 1.62,
  };
}

function tasks(note: NoteNode): Piece[] {
  const shown = shownTasks(note);
  const rows = shown.flatMap((text, place) => taskRow(note, text, place));
  const more = '还有更多待办，双击查看全部';
  // The eighth row ends at 91 + 7 * 25 + 24 = 290 and this line starts at 293, so a card that
  // shows more tasks needs it lower.
  const below = { x: 42, y: BODY_Y + 202, width: 246, height: 14, text: more, tone: 'faint' } as const;
  return noteTaskLines(note).length > shown.length ? [...rows, below] : rows;
}

function taskRow(note: NoteNode, text: string, place: number): Piece[] {
  const y = BODY_Y + 25 * place;
  // shownTasks cuts the list only at its end, so a row's place is also the index of its tick. A
  // place beyond the stored ticks counts as not done.
  const isDone = !!note.vdNoteTodoDone[place];
  // A double click is meant for the text: the tick is again what it was.
  const press = (isSecond: boolean) => {
    tickTask(note, place);
    if (isSecond) editNote(note);
  };
  const box = { x: MARGIN, y: y + 4, width: 16, height: 16, radius: 4, strokeWidth: 1.3 };
  // The first piece has no look of its own: it carries the press for the whole row, not just for
  // the box.
  return [
    { x: MARGIN, y, width: NOTE_W - 2 * MARGIN, height: 24, press },
    { ...box, ...(isDone ? { fill: SELECT_BLUE, stroke: SELECT_BLUE } : { stroke: 'faint' as const }) },
    ...(isDone ? [{ x: MARGIN + 2, y: y + 6, width: 12, height: 12, icon: 'check', tone: '#ffffff' } as const] : []),
    { x: 42, y: y + 6, width: 246, height: 14, text, size: 11, tone: isDone ? 'faint' : 'text', isStruck: isDone },
  ];
}

const timeFormat = new Intl.DateTimeFormat('zh-CN', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});

/** 05/07 14:05; empty for what is no time. */
function noteTimeLabel(time: number): string {
  // Formatting an invalid date throws a RangeError, so the time is tested first.
  return Number.isNaN(new Date(time).getTime()) ? '' : timeFormat.format(time);
}

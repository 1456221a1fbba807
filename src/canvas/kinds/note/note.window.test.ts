/*
 * Drives notes in a real browser window, by pointer, keys, menu and editor, and checks them mostly
 * by the record that would be stored and the texts on the card. Each test starts in a fresh
 * project with the view at scale 1. A note from put is built directly and leaves no step in the
 * history, while write goes through the editor and saves. Many expected places follow from a
 * window of 800 by 600, so a test that resizes it must set it back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import type { NodeRecord } from '../../../contract/canvas-state';
import { saveAllWork, unsavedProjects } from '../../../shell/lasting-work';
import { clickOn, pointOf, textsOn } from '../../cards/test-cards';
import { select } from '../../editing/selection/selection';
import { withDrafts } from '../../editing/writing/node-editor';
import { afterMutation } from '../../stage/after-mutation';
import { historyDepth, redo, undo } from '../../stage/history/history';
import { canvasNodes } from '../../stage/node-list';
import { changeProject } from '../../stage/project-scope';
import { selection } from '../../stage/selection';
import { layers, mount } from '../../stage/stage';
import { fastVisualNodeRect, isWithin } from '../../stage/view/boxes';
import { isTaken } from '../../stage/view/free-place';
import { seenWorld } from '../../stage/view/on-screen';
import { setView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { createImageNode } from '../image/image-node';
import { addNote, addNoteAtCenter, addTextResultNode } from './add-note';
import { editNote } from './note-editor';
import { buildNoteGroup, noteKind, registerAnsweringTools } from './note-kind';
import { isNote, type NoteNode } from './note-node';

await page.viewport(800, 600);
openTestNodes();
beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * Fields given here override the defaults, so a test can store anything, also a place outside the
 * window.
 */
function put(fields: object = {}): NoteNode {
  const note = buildNoteGroup({ id: 'note', type: 'note', x: 100, y: 100, ...fields });
  afterMutation();
  return note;
}

const notes = () => canvasNodes().filter(isNote);
const editor = () => document.querySelector<HTMLFormElement>('.note-edit');
const written = (note: NoteNode) => {
  const { text = '', title, noteKind: kind, status, todoDone = [] } = noteKind.write(note);
  return { text, title, kind, status, todoDone };
};

/**
 * Only the fields that are given are touched; the others are saved as the editor offers them.
 */
async function write(note: NoteNode, { kind, title, text }: { kind?: string; title?: string; text?: string }) {
  editNote(note);
  if (kind) await userEvent.selectOptions(page.getByLabelText('类型'), kind);
  if (title !== undefined) await page.getByLabelText('记录标题').fill(title);
  if (text !== undefined) await page.getByLabelText('内容').fill(text);
  await page.getByRole('button', { name: '保存' }).click();
}

test('a designer writes a note, and every step of it can be undone and redone', async () => {
  await addNoteAtCenter();
  const [note] = notes();
  if (!note) throw new Error('no note');
  // From the middle of the window, at y 300, the card would reach down to 708. It is moved up to
  // 176, which leaves 16 below it; its x of 400 needs no change, since it ends at 720.
  expect([note.position(), selection(), textsOn(note)[0]]).toEqual([{ x: 400, y: 600 - 408 - 16 }, [], '工作记录']);
  expect(noteKind.write(note)).toMatchObject({ text: '', noteKind: 'record', status: 'open' });
  // The blank line is no task: the curtain line is the second one, so its tick is expected at
  // index 1, not 2. The emoji and the blanks around it check that the row is found by its trimmed
  // text.
  const text = '量窗洞\n\n 选窗帘 💡 \n补拍玄关';
  const steps = [
    () => write(note, { kind: 'todo', title: ' ', text }),
    () => clickOn(note, '选窗帘 💡'),
    () => write(note, { text: `${text}\n打样` }),
    () => clickOn(note, '记录'),
    () => clickOn(note, '客户反馈'),
    () => clickOn(note, '待处理'),
    () => write(note, { kind: 'todo' }),
  ];
  const states = [written(note)];
  for (const step of steps) {
    await step();
    states.push(written(note));
  }
  expect(states.slice(1)).toEqual([
    { text, title: '待办', kind: 'todo', status: 'open', todoDone: [false, false, false] },
    { text, title: '待办', kind: 'todo', status: 'open', todoDone: [false, true, false] },
    { text: `${text}\n打样`, title: '待办', kind: 'todo', status: 'open', todoDone: [false, true, false, false] },
    { text: `${text}\n打样`, title: '待办', kind: 'record', status: 'open', todoDone: [false, true, false, false] },
    { text: `${text}\n打样`, title: '待办', kind: 'feedback', status: 'open', todoDone: [false, true, false, false] },
    { text: `${text}\n打样`, title: '待办', kind: 'feedback', status: 'done', todoDone: [false, true, false, false] },
    { text: `${text}\n打样`, title: '待办', kind: 'todo', status: 'done', todoDone: [false, false, false, false] },
  ]);
  // Each step must be exactly one entry in the history: seven undos lead back through the states
  // to the first. toReversed makes a copy, so the redos below still find the states in order.
  for (const state of states.toReversed().slice(1)) {
    await undo();
    expect(written(note)).toEqual(state);
  }
  for (const state of states.slice(1)) {
    await redo();
    expect(written(note)).toEqual(state);
  }
});

// The first note is pushed left to 464 to fit into the window. With a picture there, the second
// keeps its place at 700, where it would end at 1020, so the view has to move for it to be seen
// whole.
test('a new note is seen whole, but covers no picture for that', async () => {
  const at = { x: 700, y: 100 };
  const places = [await addNote(at)];
  await undo();
  await createImageNode({ id: 'photo', type: 'image', x: 60, y: 0 }, pictureURL(612, 408));
  afterMutation();
  places.push(await addNote(at));
  expect(places.map((note) => note?.position())).toEqual([{ x: 800 - 320 - 16, y: 100 }, at]);
  const [, beyond] = places;
  expect(beyond && isWithin(fastVisualNodeRect(beyond), seenWorld())).toBe(true);
});

test('what is pressed on a card neither selects nor drags it, and works only where it can be read', () => {
  const note = put({ noteKind: 'todo', text: '量窗洞' });
  clickOn(note, '待办');
  // A press on the tab that is already active must not leave an empty step to undo.
  expect([historyDepth().undo, toasts()]).toEqual([0, []]);
  const box = pointOf(note, '量窗洞');
  hands.drag(box, { x: box.x + 80, y: box.y });
  // The drag ticks the task once, as a tap would, and the card keeps its x of 100.
  expect([written(note).todoDone, note.x(), selection()]).toEqual([[true], 100, []]);
  hands.tap(box);
  expect([written(note).todoDone, selection()]).toEqual([[], []]);
  hands.tap(box);
  setView({ x: 0, y: 0, scale: 0.3 });
  clickOn(note, '量窗洞');
  // The tick is the one set by the last tap. At scale 0.3 the click on the row changes nothing on
  // the note and selects the card instead.
  expect([written(note).todoDone, selection()]).toEqual([[true], [note]]);
});

test('a double click on a thing to do is meant for its text', async () => {
  const note = put({ noteKind: 'todo', text: '量窗洞' });
  const { x, y } = pointOf(note, '量窗洞');
  await userEvent.dblClick(mount(), { position: { x, y } });
  // Both clicks reach the row, so the task is ticked and unticked again before the editor opens.
  expect([written(note).todoDone, editor()]).toEqual([[], expect.any(HTMLFormElement)]);
  // What is taken back while the user types is what he has typed.
  await userEvent.keyboard('！{Control>}z{/Control}');
  // The two steps are those of the double click. Ctrl+Z in the editor took back a typed letter and
  // left the canvas history as it was.
  expect([page.getByLabelText('内容').element(), historyDepth().undo]).toMatchObject([{ value: '量窗洞' }, 2]);
  await userEvent.keyboard('{Escape}');
});

test('by keyboard, a note is made and written, and its menu does what a press on its card does', async () => {
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  page.getByRole('menuitem', { name: '新建便签' }).element().focus();
  await userEvent.keyboard('{Enter}');
  // The note is made asynchronously, so the next Enter, which opens its editor, has to wait until
  // it is selected.
  await expect.poll(selection).toHaveLength(1);
  await userEvent.keyboard('{Enter}量房{Control>}{Enter}{/Control}');
  expect(notes().map(({ vdText }) => vdText)).toEqual(['量房']);

  const note = put({ noteKind: 'todo', text: '量窗洞\n打样' });
  select(note);
  // The menu opens on the entry of the first task, so one arrow down leads to the second. On a
  // feedback card, the first entry is the status.
  await userEvent.keyboard('{Shift>}{F10}{/Shift}{ArrowDown}{Enter}');
  expect(written(note).todoDone).toEqual([false, true]);
  clickOn(note, '客户反馈');
  await userEvent.keyboard('{Shift>}{F10}{/Shift}{Enter}');
  expect(written(note).status).toBe('done');
});

test.each([
  ['ten lines', Array.from({ length: 10 }, (_, line) => `第 ${line}`).join('\n'), 8, true],
  ['eight with blanks between them', Array.from({ length: 8 }, (_, line) => `第 ${line}`).join('\n \n'), 8, false],
])('of %s, a list shows what it has room for', (_what, text, rows, hasMore) => {
  // Ten tasks give eight rows and the line that there are more. Eight tasks with blank lines
  // between them fill the card exactly, so that line must be missing.
  const shown = textsOn(put({ noteKind: 'todo', text }));
  expect(shown.filter((each) => each.startsWith('第'))).toHaveLength(rows);
  expect(shown.includes('还有更多待办，双击查看全部')).toBe(hasMore);
});

test('ticks stay with their lines, also with those that a card does not show, and while they are written', async () => {
  const lines = Array.from({ length: 9 }, (_, line) => `第 ${line}`);
  const note = put({
    noteKind: 'todo',
    text: lines.join('\n'),
    todoDone: [true, false, false, false, false, false, false, true],
  });
  // Gives the ticked lines by their text, so that an expectation holds wherever a line has moved.
  // It counts raw lines, which is right only as long as the text has no blank ones.
  const done = (content: NodeRecord) => {
    const { text = '', todoDone = [] } = content as { text?: string; todoDone?: boolean[] };
    return text.split('\n').filter((_, line) => todoDone[line]);
  };
  // A new first line moves the ticked last shown task from index 7 to 8, beyond the eight rows of
  // the card; its tick has to go along, and come back in the next step.
  await write(note, { text: ['新的', ...lines].join('\n') });
  expect(done(noteKind.write(note))).toEqual(['第 0', '第 7']);
  await write(note, { text: lines.join('\n') });
  expect(done(noteKind.write(note))).toEqual(['第 0', '第 7']);
  editNote(note);
  await page.getByLabelText('内容').fill(['新的', ...lines].join('\n'));
  // withDrafts puts what is in the open editor into the record, so the ticks must follow the lines
  // before anything is saved.
  expect(withDrafts([noteKind.write(note)]).map(done)).toEqual([['第 0', '第 7']]);
  await page.getByRole('button', { name: '取消' }).click();
});

// The text has 1,100,000 letters. Measuring it in one piece would be slow, so the longest string
// that is measured is what counts here.
test('of a whole file that was pasted into a note, only what can be seen is set', () => {
  const measured = vi.spyOn(CanvasRenderingContext2D.prototype, 'measureText');
  put({ text: 'iVBORw0KGgo'.repeat(100_000) });
  layers().main.draw();
  expect(Math.max(...measured.mock.calls.map(([text]) => text.length))).toBeLessThan(20_000);
  measured.mockRestore();
});

test('the editor opens in the window with the keys, and is left without a change', async () => {
  const note = put({ x: 700, y: -900, text: '原文' });
  hands.click({ x: 720, y: -20 });
  editNote(note);
  const { left, top } = editor()?.getBoundingClientRect() ?? new DOMRect();
  expect([left, top]).toEqual([444, 12]);
  await page.viewport(500, 600);
  // The panel follows the window: its right edge is 16 from that of the narrower one.
  expect(editor()?.getBoundingClientRect().right).toBe(484);
  await page.viewport(800, 600);
  await userEvent.keyboard('改了{Escape}');
  expect([editor(), written(note).text, historyDepth().undo]).toEqual([null, '原文', 0]);

  // On the canvas, Escape is for what is selected there.
  editNote(note);
  await userEvent.keyboard('，还没写完');
  // The click takes the keys away from the editor. Escape then clears the selection, and the draft
  // stays open.
  await userEvent.click(mount(), { position: { x: 300, y: 500 } });
  select(note);
  await userEvent.keyboard('{Escape}');
  expect([selection(), page.getByLabelText('内容').element()]).toMatchObject([[], { value: '原文，还没写完' }]);
  await page.getByRole('button', { name: '取消' }).click();

  // A long text has the window's height, within which the panel stays while it is written.
  editNote(note);
  const height = () => page.getByLabelText('内容').element().clientHeight;
  expect(height()).toBe(138);
  await page.getByLabelText('内容').fill('第一行\n'.repeat(60));
  expect([height() > 300, editor()?.getBoundingClientRect()]).toMatchObject([true, { top: 12, bottom: 600 - 78 }]);
  await page.getByRole('button', { name: '取消' }).click();

  editNote(note);
  await page.getByLabelText('记录标题').click();
  // Enter in the title leads on to the text, where Ctrl+End goes to its end; Ctrl+Enter saves from
  // either field.
  await userEvent.keyboard('{End}二{Enter}{Control>}{End}{/Control}，再改{Control>}{Enter}{/Control}');
  expect([editor(), written(note)]).toMatchObject([null, { title: '工作记录二', text: '原文，再改' }]);

  editNote(note);
  await page.getByLabelText('记录标题').fill('三');
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect([editor(), written(note)]).toMatchObject([null, { title: '三', text: '原文，再改' }]);
});

test('what is being written is kept when the project is saved to be left, and comes back with its note', async () => {
  const note = put();
  editNote(note);
  // An open editor alone is no unsaved work; the first typed letters make it so.
  expect(unsavedProjects()).toEqual([]);
  await userEvent.keyboard('想法');
  expect(unsavedProjects()).toEqual(['别墅']);
  await saveAllWork();
  expect([editor(), written(note).text, unsavedProjects()]).toEqual([null, '想法', []]);

  editNote(note);
  select(note);
  // Takes the keys from the editor but keeps the note selected, so that Delete removes the note
  // and not a letter. Nothing was typed, so the editor goes with it for good.
  hands.click({ x: 700, y: 500 }, { ctrlKey: true });
  hands.press('Delete');
  expect(editor()).toBeNull();
  await undo();
  editNote(note);
  await userEvent.keyboard('，还没写完');
  select(note);
  editor()?.querySelector('textarea')?.blur();
  hands.press('Delete');
  // With a draft in it, the editor is only hidden while its note is deleted, and the undo brings
  // back both.
  expect([editor()?.checkVisibility(), unsavedProjects()]).toEqual([false, []]);
  await undo();
  expect([editor()?.checkVisibility(), unsavedProjects()]).toEqual([true, ['别墅']]);
  await page.getByRole('button', { name: '保存' }).click();
  expect(notes().map((each) => each.vdText)).toEqual(['想法，还没写完']);

  editNote(note);
  changeProject(null);
  expect(editor()).toBeNull();
});

test("a tool's answer comes beside its picture, and a later one takes its place", async () => {
  setView({ x: 0, y: 0, scale: 0.5 });
  const source = await createImageNode({ id: 'photo', type: 'image', room: '客厅' }, pictureURL(6, 6));
  afterMutation();
  expect(addTextResultNode(' \n', '反推提示词', 'photo', 'reverse')).toBeNull();
  const first = addTextResultNode(' 暖光 ', '反推提示词', 'photo', 'reverse');
  if (!source || !first) throw new Error('no answer');
  expect(first.x()).toBeGreaterThan(source.x() + source.width());
  expect(noteKind.write(first)).toMatchObject({ text: '暖光', title: '反推提示词', room: '客厅', source: 'photo' });
  // Same tool and same picture give the same resultKey, so the answer replaces the text of the
  // first note. Another tool makes a note of its own.
  expect(addTextResultNode('冷光', '反推提示词', 'photo', 'reverse')).toBe(first);
  expect(addTextResultNode('冷光', '', 'photo', 'chat')).not.toBe(first);
  expect([first.vdText, notes().length]).toEqual(['冷光', 2]);
  // The first undo takes away the note of the other tool, the second restores the text that was
  // replaced.
  await undo();
  await undo();
  expect([first.vdText, notes().length]).toEqual(['暖光', 1]);
  // Also while the user gives it another title.
  editNote(first);
  await page.getByLabelText('记录标题').fill('灯光');
  addTextResultNode('中性光', '反推提示词', 'photo', 'reverse');
  await page.getByRole('button', { name: '保存' }).click();
  // The title comes from the editor and the text from the answer that arrived meanwhile: saving
  // must not put the old text back.
  expect(written(first)).toMatchObject({ title: '灯光', text: '中性光' });
  select(first);
  const openTool = vi.fn();
  registerAnsweringTools(openTool);
  await userEvent.keyboard('{Enter}');
  expect([openTool.mock.lastCall?.[0] === first, selection()]).toEqual([true, [source]]);

  // What comes late leaves the user what he has in hand.
  addTextResultNode('暖光', '', 'photo', 'chat');
  // One thing is selected, and it is no longer the picture: a new answer takes over the selection
  // from its source, but not from another note, as the next lines check.
  expect(selection().map((each) => each === source)).toEqual([false]);
  select(first);
  addTextResultNode('冷光', '', 'photo', 'chat');
  expect(selection()).toEqual([first]);

  // Without a picture on the canvas to stand beside, an answer needs a free place; isTaken gets
  // the note itself too, so that it does not count as its own obstacle.
  const [one, other] = [addTextResultNode('暖光'), addTextResultNode('冷光', '', 'gone')];
  expect([one, other].map((note) => note && isTaken(fastVisualNodeRect(note), note))).toEqual([false, false]);

  changeProject(null);
  await addNoteAtCenter();
  expect(toasts().at(-1)).toBe('请先打开项目');
});

test('a note that is stored strangely is shown, and stays as it is stored', () => {
  // The record has no createdAt, so the card shows the current time, which must stand still.
  // Months count from zero: 4 is May, shown as 05.
  vi.setSystemTime(new Date(2026, 4, 7, 14, 5));
  const record = { id: 'old', type: 'note', x: 1, y: 2, kind: 'memo', status: 7, todoDone: 'x', label: '旧', text: 5 };
  const note = buildNoteGroup(record);
  // The very same object comes back, with its odd values, although the card shows defaults for
  // them: no known kind reads as a record, and a text of 5 as empty.
  expect(noteKind.write(note)).toBe(record);
  expect(textsOn(note)).toEqual([
    '旧',
    '未关联空间',
    '记录',
    '待办',
    '客户反馈',
    '双击编辑内容',
    '双击编辑标题与内容',
    '05/07 14:05',
  ]);
  vi.useRealTimers();
});

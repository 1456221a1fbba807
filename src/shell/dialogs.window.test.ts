/*
 * Tests the dialogs with real focus and keys in a browser, since much of their behaviour lies in
 * who receives an event. The keyboard is started once for the file, because Escape reaches a
 * dialog through it and not through the card. Each test begins with a page holding a single
 * button, which serves as the opener where focus has to return. Closed dialogs are recognised by
 * their masks being gone from the document.
 */
import { html } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { askAppConfirm, askAppText, openDialog } from './dialogs';
import { startKeyboard } from './keys/keyboard';
import { isCanvasCovered } from './keys/layers';

startKeyboard();

beforeEach(() => {
  document.body.innerHTML = '<main id="main"><button>打开</button></main>';
});

const masks = () => [...document.querySelectorAll('.modal-mask')];
const field = () => document.querySelector('input') as HTMLInputElement;

function press(label: string): void {
  // Dialogs are appended to the end of the body, so the last match belongs to the dialog opened
  // latest. Trimming removes the template's whitespace.
  [...document.querySelectorAll('button')].findLast((button) => button.textContent?.trim() === label)?.click();
}

function pressMouse(on: Element | null | undefined): void {
  // It has to bubble, so that a press inside the card reaches the mask's listener as well. Its
  // click count is 0, so it does not pass for the second half of a double click.
  on?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
}

test.each<[way: string, settle: () => unknown, answer: string | null]>([
  ['the button', () => press('确认'), '客厅'],
  ['Enter in the field', () => userEvent.keyboard('{Enter}'), '客厅'],
  ['the cancel button', () => press('取消'), null],
  ['Escape in the field', () => userEvent.keyboard('{Escape}'), null],
  ['Escape on a button', () => userEvent.keyboard('{Tab}{Escape}'), null],
  ['a press beside the card', () => pressMouse(masks()[0]), null],
])('a text prompt ends with %s', async (_way, settle, answer) => {
  const answered = askAppText({ defaultValue: '  客厅 ' });
  // The field is selected only in the next animation frame; keys sent earlier would go elsewhere.
  await vi.waitFor(() => expect(document.activeElement).toBe(field()));
  // The selection reaches over all five characters, spaces included; trimming happens only in the
  // answer.
  expect(field().selectionEnd).toBe(field().value.length);
  // This press arrives at the mask with the heading as its target, so the prompt must stay open
  // for the step that follows.
  pressMouse(masks()[0]?.querySelector('h2'));
  await settle();
  expect(await answered).toBe(answer);
  expect(masks()).toEqual([]);
});

test('an emptied prompt answers the empty text, not nothing', async () => {
  const answered = askAppText();
  press('确认');
  expect(await answered).toBe('');
});

test('a confirmation shows its texts as typed and answers yes or no', async () => {
  const yes = askAppConfirm({ title: '<i>恢复</i>', message: '“A & B”', confirmLabel: '恢复' });
  // The tags appear as characters, which shows that the title is inserted as text and not as
  // markup.
  expect(document.querySelector('.dialog-card')?.textContent).toContain('<i>恢复</i>');
  press('恢复');
  expect(await yes).toBe(true);

  const escaped = askAppConfirm();
  // The focus goes to the first button that is not dangerous, so here a plain Enter would cancel.
  expect(document.activeElement?.textContent).toBe('取消');
  await userEvent.keyboard('{Escape}');
  expect(await escaped).toBe(false);
  const no = askAppConfirm();
  pressMouse(masks()[0]);
  expect(await no).toBe(false);
});

test('Enter in a dialog does not press the button that opened it once more', async () => {
  const opener = document.querySelector('button') as HTMLButtonElement;
  opener.onclick = () => askAppConfirm();
  opener.focus();
  await userEvent.keyboard('{Enter}');
  expect(masks()).toHaveLength(1);
  // This Enter presses the focused cancel button. A mask left over would mean that the same key
  // had opened the question again.
  await userEvent.keyboard('{Enter}');
  expect(masks()).toHaveLength(0);
  expect(document.activeElement).toBe(opener);

  opener.onclick = () => askAppText();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(document.activeElement).toBe(field()));
  // The field handles this key on keydown and closes the prompt. Without stopping the key there,
  // it would go on to the opener and bring up a second prompt.
  await userEvent.keyboard('{Enter}');
  expect(masks()).toHaveLength(0);
  expect(document.activeElement).toBe(opener);
});

test('after a click the focus does not come back, where Space would press the button unseen', async () => {
  const opener = document.querySelector('button') as HTMLButtonElement;
  opener.onclick = () => askAppText();
  await userEvent.click(opener);
  await userEvent.keyboard('客厅{Enter}');
  // Space presses a focused button, so a new mask would appear if the focus had returned to the
  // opener.
  await userEvent.keyboard(' ');
  expect(masks()).toHaveLength(0);
});

test('of two dialogs the one in front takes the input, and each ends by itself', () => {
  const asked = openDialog({ level: 'top', onEscape: () => asked.close(), content: html`<h2>退出？</h2>` });
  const later = openDialog({ onEscape: () => later.close(), content: html`<h2>项目</h2>` });
  // The top level wins over the order of opening: the later, ordinary dialog is the inert one.
  expect([asked.element.inert, later.element.inert]).toEqual([false, true]);
  // The first Escape closes the top dialog and leaves the later one; the second closes that too.
  for (const left of [[later.element], []]) {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    expect(masks()).toEqual(left);
  }
  expect(isCanvasCovered()).toBe(false);
});

test('a press beside the card closes an open list first, and the dialog only after that', async () => {
  const leave = vi.fn();
  const dialog = openDialog({ onBackdrop: leave, content: html`<h2>商品</h2><div popover="auto">沙发</div>` });
  const list = dialog.element.querySelector<HTMLElement>('[popover]');
  list?.showPopover();
  // A dispatched event does not make the browser close the popover, so the list is still open when
  // the mask looks for one. That is why it is hidden by hand before the second press.
  pressMouse(dialog.element);
  expect(leave).not.toHaveBeenCalled();
  list?.hidePopover();
  pressMouse(dialog.element);
  expect(leave).toHaveBeenCalledOnce();
});

/*
 * Draws the picker into a real page and checks what its select element holds, what it reports as
 * chosen and where the keyboard focus goes. Each test draws through `show`, which empties the
 * shared `chosen` and returns the live element, so `chosen` holds what has been picked since the
 * last draw.
 */
import { render } from 'lit-html';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { letGoAfterMouse } from '../../shell/keys/after-mouse';
import { startKeyboard } from '../../shell/keys/keyboard';
import { openLayer } from '../../shell/keys/layers';
import { list } from '../test-panels';
import { modelPicker } from './model-picker';

let chosen: string[] = [];

/**
 * Drawing into the body again updates the earlier picker instead of adding a second one, so the
 * search by name finds a single list.
 */
function show(models: string[], current = ''): HTMLSelectElement {
  chosen = [];
  const onSelect = (model: string) => chosen.push(model);
  render(modelPicker({ engineId: 'dazevi', models, current, onSelect }), document.body);
  return list('模型').element() as HTMLSelectElement;
}

const words = (element?: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim();

test('models stand under those who make them, and one that nobody knows is marked', () => {
  const picker = show(['nano-banana-pro', 'home-made', 'gpt-image-2', 'nano-banana-2']);
  const groups = [...picker.querySelectorAll('optgroup')].map(({ label, children }) => [
    label,
    [...children].map(words),
  ]);
  // Groups come in the order in which their first model is listed: the fourth model still joins
  // the first group and raises its count to 2.
  expect(groups).toEqual([
    ['Google · 2', ['NanoBanana Pro约 34 秒', 'NanoBanana 2']],
    ['其他 · 1', ['home-made ⚠未登记']],
    ['OpenAI · 1', ['GPT Image 2']],
  ]);
  expect(words(picker.firstElementChild)).toBe('NanoBanana Pro');
  // A stored list without the Pro model makes that one missing, and the note about it takes the
  // place of its seconds.
  localStorage.setItem('vd_models_dazevi', '["nano-banana-2"]');
  onTestFinished(() => localStorage.clear());
  const google = show(['nano-banana-pro', 'nano-banana-2']).querySelector('optgroup')?.children ?? [];
  expect([...google].map(words)).toEqual(['NanoBanana Pro不在模型目录中', 'NanoBanana 2']);
});

test.each([
  [[], '', '选择模型 ⚠', ''],
  [['nano-banana-2'], 'home-made', 'home-made ⚠', 'home-made'],
])('of %o, %s is shown as %s', async (models, current, shown, value) => {
  const picker = show(models, current);
  expect([words(picker.firstElementChild), picker.value]).toEqual([shown, value]);
  if (!models.length) return;
  // Also the first one counts as a choice then.
  await userEvent.selectOptions(picker, 'nano-banana-2');
  expect(chosen).toEqual(['nano-banana-2']);
});

test('while the list is open it has all keys, and what lies below it none', async () => {
  startKeyboard();
  const canvas = document.createElement('div');
  canvas.id = 'canvas-wrap';
  canvas.textContent = '画布';
  document.body.append(canvas);
  let closed = 0;
  const letGo = openLayer({ element: canvas, kind: 'panel', close: () => (closed += 1) });
  show(['nano-banana-pro', 'nano-banana-2']).focus();
  // Escape drops the move to the second model and must not reach the layer below, whose `close`
  // would count it.
  await userEvent.keyboard('{Enter}{ArrowDown}{Escape}');
  expect([closed, chosen]).toEqual([0, []]);
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  expect([closed, chosen]).toEqual([0, ['nano-banana-2']]);
  await userEvent.keyboard('{Escape}');
  expect(closed).toBe(1);
  letGo();
  canvas.remove();
});

test('a list that the mouse has opened gives the keys back as it closes, whatever has been chosen', async () => {
  letGoAfterMouse(document.body);
  const picker = show(['nano-banana-2', 'nano-banana-pro'], 'nano-banana-2');
  // Another option, the one already selected, and none at all: the focus must leave the list even
  // where no new value comes of it.
  const ways = [
    () => userEvent.click(page.getByRole('option', { name: 'Pro' })),
    () => userEvent.click(page.getByRole('option', { selected: true })),
    () => userEvent.keyboard('{Escape}'),
  ];
  for (const close of ways) {
    await userEvent.click(picker);
    await close();
    await expect.poll(() => document.activeElement).toBe(document.body);
  }
  // Opened by key, the list keeps the focus after it closes.
  picker.focus();
  await userEvent.keyboard('{Enter}{Escape}');
  expect(document.activeElement).toBe(picker);
});

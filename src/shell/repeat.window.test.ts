/*
 * Renders one list through a run of key strings, one item per character, and checks that an item's
 * text node survives being moved and that gone items leave no nodes.
 */
import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { repeat } from './repeat';

test('items keep their elements wherever they go, and leave nothing behind', () => {
  const list = document.createElement('ul');
  const show = (keys: string) => {
    render(
      repeat(
        keys,
        (key) => key,
        (key) => key,
      ),
      list,
    );
    return list.childNodes.length;
  };
  // These counts include lit's own marker comments, so they are baselines to return to, not 0 and
  // 2.
  const [none, two] = [show(''), show('ab')];
  const text = (key: string) => [...list.childNodes].find(({ nodeValue }) => nodeValue === key);
  const b = text('b');
  for (const keys of ['bcd', 'db', 'xyzb', 'b']) {
    show(keys);
    expect([list.textContent, text('b')]).toEqual([keys, b]);
  }
  expect([show('ab'), show('')]).toEqual([two, none]);
});

/*
 * Checks that a change of theme reaches everything on the canvas, including a picture that was
 * deleted while the theme changed and comes back by undo. It draws the main layer, reads its
 * pixels at 800 × 600, and compares them and the cards' border colours between dark and light. The
 * last drawing must equal the first dark one byte for byte, so both are made after the same steps:
 * select, delete, set the theme.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { setTheme } from '../../shell/theme';
import { select } from '../editing/selection/selection';
import { buildImageNode } from '../kinds/image/image-node';
import { buildNoteGroup } from '../kinds/note/note-kind';
import { afterMutation } from '../stage/after-mutation';
import type { CanvasNode } from '../stage/canvas-node';
import { undo } from '../stage/history/history';
import { layers } from '../stage/stage';
import { setView } from '../stage/view/view';
import { hands } from '../test-hands';
import { openFreshProject, openTestNodes } from '../test-nodes';

await page.viewport(800, 600);
openTestNodes();
setTheme('dark');
openFreshProject();
setView({ x: 0, y: 0, scale: 1 });

function drawn(): Uint8ClampedArray {
  layers().main.draw();
  return layers().main.getContext().getImageData(0, 0, 800, 600).data;
}

/**
 * Red, green and blue of one pixel; alpha is left out. For (100, 300) these are the bytes 960400
 * to 960402.
 */
const colorAt = (x: number, y: number) => [...drawn().slice(4 * (y * 800 + x), 4 * (y * 800 + x) + 3)];
const border = (node: CanvasNode) => node.attrs.stroke;

test('with the theme everything on the canvas changes its colours, and back again', async () => {
  buildNoteGroup({ id: 'note', type: 'note', x: 20, y: 20, text: '量窗洞', createdAt: 1 });
  const canvas = Object.assign(document.createElement('canvas'), { width: 20, height: 40 });
  // Both pictures stand at the same place. One stays to show its border, the other is deleted.
  const [here, away] = ['here', 'away'].map((id) => buildImageNode({ id, type: 'image', x: 400 }, canvas));
  if (!here || !away) throw new Error('no pictures');
  afterMutation();
  select(away);
  hands.press('Delete');
  setTheme('dark');
  const dark = drawn();
  expect([colorAt(100, 300), border(here)]).toEqual([[28, 28, 28], '#2b2b29']);

  setTheme('light');
  // The unmarked card has the light value of the tone `line`; a colour remembered from the dark
  // theme would show up here.
  expect([colorAt(100, 300), border(here)]).toEqual([[255, 255, 255], '#e4e0da']);
  // The picture was built in the dark and was off the canvas when the light theme came, so its
  // border must be brought up to date on its return.
  await undo();
  expect(border(away)).toBe('#e4e0da');
  select(away);
  hands.press('Delete');
  setTheme('dark');
  expect(drawn().every((byte, place) => byte === dark[place])).toBe(true);
});

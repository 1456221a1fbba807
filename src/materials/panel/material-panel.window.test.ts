/*
 * Tests material nodes in a real browser, from typing and dropping pictures to undo, storage and
 * copies between projects. Each test starts with fresh rooms and an unmoved view, puts nodes on
 * the canvas and works through the visible controls or the store. Results are read from both
 * sides: the store for what is kept, the page for what is shown. What is made asynchronously is
 * polled for, while steps are counted as the difference between two depths of the history.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { captureSelectionTemplate, instantiateTemplate } from '../../canvas/editing/copies/templates';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { select, setSelection } from '../../canvas/editing/selection/selection';
import { givePictures } from '../../canvas/editing/taking/picture-targets';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { historyDepth, redo, undo } from '../../canvas/stage/history/history';
import { readSections, writeSections } from '../../canvas/stage/state-sections';
import { setView } from '../../canvas/stage/view/view';
import { openProject, pictureURL, toasts } from '../../canvas/test-nodes';
import { changeMaterials, materialsForRoom } from '../store/store';
import { openRooms, openTestMaterials, putMaterials } from '../test-materials';
import { materialKind } from './material-kind';
import type { MaterialNode } from './material-node';

await page.viewport(1100, 700);
openTestMaterials();
beforeEach(() => {
  openRooms();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * Its one colour matters: it comes back below as the colour of the surface that is given this
 * picture.
 */
const OAK = pictureURL(40, 60, '#a08060');
const names = (label: string) => page.getByRole('combobox', { name: `${label}材质类别` });
const row = (slot: string) => document.querySelector(`[data-mat-row="${slot}"]`);
/**
 * The zone is the key of a surface, so the picture is meant for that row and not for the node as a
 * whole.
 */
const give = (node: MaterialNode, zone: string, picture = OAK) =>
  givePictures({ node, zone }, { nodes: [], incoming: [{ picture, fileName: '橡木.png' }] });
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('what is written of a surface is one step, on the panels of all nodes of the room', async () => {
  putMaterials();
  putMaterials('客厅', 500);
  changeMaterials('主卧', { rug: { name: '米白羊毛地毯' } }, '');
  // Both nodes show the same room, so each label is found twice: once per panel.
  const [first, second] = [names('地面').first(), names('地面').last()];
  await first.click();
  const before = historyDepth().undo;
  await userEvent.keyboard('oak floor ');
  // The other panel follows while the field still has the focus, and the blank at the end isn't
  // trimmed away.
  await expect.element(second).toHaveValue('oak floor ');
  // Leaving the field ends the typing, so ten typed characters make one step and not ten.
  await userEvent.tab();
  expect([historyDepth().undo - before, materialsForRoom('客厅')?.floor?.name]).toEqual([1, 'oak floor ']);

  // Another room has changed meanwhile, and keeps that.
  await undo();
  // The whole entry of the living room goes, not just its floor, because nothing else was set
  // there.
  expect(writeSections().materials).toEqual({ 主卧: { rug: { name: '米白羊毛地毯' } } });
  await expect.element(second).toHaveValue('');
  await redo();
  expect(materialsForRoom('客厅')?.floor?.name).toBe('oak floor ');
});

test('a reference that is looked at larger goes with its panel', async () => {
  const node = putMaterials();
  await give(node, 'wall');
  await button('更换墙面参考图').hover();
  await expect.poll(() => document.querySelector('.mat-ref-popover')).not.toBeNull();
  // The pointer never leaves the button, so it is the deletion that has to close the larger
  // picture.
  deleteNodes(new Set([node.vdId]));
  afterMutation();
  await expect.poll(() => document.querySelector('.mat-ref-popover')).toBeNull();
});

test('a picture that is let go on a row shows the surface; its tone is one step, and the row can be cleared', async () => {
  const node = putMaterials();
  changeMaterials('客厅', { wall: { name: '木饰面' } }, '');
  await give(node, 'wall');
  // The name was written by hand and therefore survives the new picture, while the colour is taken
  // from the picture and the tint starts switched off.
  expect(materialsForRoom('客厅')?.wall).toMatchObject({
    name: '木饰面',
    color: '#a08060',
    tintFollow: false,
    ref: { src: OAK, name: '橡木.png' },
  });
  // The row shows a JPEG made for it and not the given picture itself, and it arrives some time
  // later.
  await expect.poll(() => row('wall')?.querySelector('img')?.src).toMatch(/^data:image\/jpeg/);

  // Counted before the tone is opened, so switching the tint on, both sliders and the closing
  // button must add up to one step.
  const before = historyDepth().undo;
  await button('使用原色材质图，点击启用色调联动').click();
  await page.getByRole('slider', { name: '色相' }).fill('90');
  await page.getByRole('slider', { name: '饱和度' }).fill('50');
  // The slider for saturation runs in percent, but the store holds a fraction: 50 becomes 0.5.
  expect(materialsForRoom('客厅')?.wall).toMatchObject({ tintFollow: true, tintHue: 90, tintSaturation: 0.5 });
  await button('完成').click();
  expect([historyDepth().undo - before, document.querySelector('.mat-tone-popover')]).toEqual([1, null]);
  await undo();
  expect(materialsForRoom('客厅')?.wall).toMatchObject({ tintFollow: false, tintHue: 0, color: '#a08060' });

  // Despite its label, this empties the whole row, name included. The wall was the only surface
  // set, so the room has no materials left and gives null.
  await button('清除墙面参考图').click();
  expect(materialsForRoom('客厅')).toBeNull();
  await undo();
  expect(materialsForRoom('客厅')?.wall).toMatchObject({ name: '木饰面', ref: { src: OAK } });
  await button('清空全部材质（可撤销）').click();
  expect([materialsForRoom('客厅'), toasts().at(-1)]).toEqual([null, '已清空全部材质']);
});

test('a tone is seen while its slider moves: not every step on the way is made', async () => {
  await give(putMaterials(), 'wall');
  await button('使用原色材质图，点击启用色调联动').click();
  const seen = () => document.querySelector<HTMLImageElement>('.tone-preview')?.src;
  await expect.poll(seen).toMatch(/^data:/);
  const before = seen();
  // The spy lets messages through to the workers and counts them, which shows how often work was
  // asked for.
  const asked = vi.spyOn(Worker.prototype, 'postMessage');
  const slider = page.getByRole('slider', { name: '色相' }).element() as HTMLInputElement;
  // All sixty events are sent without a pause, so no picture can be finished in between and the
  // values on the way can be skipped.
  for (let hue = 1; hue <= 60; hue += 1) {
    slider.value = String(hue);
    slider.dispatchEvent(new Event('input', { bubbles: true }));
  }
  await expect.poll(seen).not.toBe(before);
  // Far fewer than sixty, yet not an exact number, since how many are made depends on timing.
  expect(asked.mock.calls.length).toBeLessThan(8);
  asked.mockRestore();
  await button('完成').click();
  // Skipping pictures must not skip values: the last position of the slider is what is stored.
  expect(materialsForRoom('客厅')?.wall?.tintHue).toBe(60);
});

test('a recognised name goes with its picture, and what was written stays', async () => {
  const node = putMaterials();
  // Four cases follow: a found name beside a picture, a found name without one, a name that the
  // picture itself carries in shows, and a name that was only written.
  const seen = { src: OAK, name: '', w: 40, h: 60, at: 1 };
  const found = { name: '浅色木地板', found: '浅色木地板' };
  const earlier = { name: '胡桃木门', ref: { ...seen, shows: '胡桃木门' } };
  changeMaterials('客厅', { floor: { ...found, ref: seen }, wall: found, door: earlier, sofa: { name: '亚麻' } }, '');
  for (const slot of ['floor', 'wall', 'door', 'sofa']) await give(node, slot, pictureURL(30, 30, '#eeeeee'));
  const { floor, wall, door, sofa } = materialsForRoom('客厅') ?? {};
  // The first three names came from recognition and are emptied by the new picture; the last was
  // written by hand and stays.
  expect([floor, wall, door, sofa].map((entry) => entry?.name)).toEqual(['', '', '', '亚麻']);
  // Each gift is a step of its own, so the first undo takes back the sofa and the second the door.
  await undo();
  await undo();
  expect(materialsForRoom('客厅')?.door?.name).toBe('胡桃木门');
});

test('what other versions have stored of a room stays, whatever it is', () => {
  // Holds a number as a name, a number as an address, an unknown field, an unknown surface, an
  // empty reference and a room that is a list.
  const stored = {
    客厅: { floor: { name: 7, ref: { src: 3 }, grain: 'wide' }, facade: { name: '砖' }, reference: null },
    __proto__x: [],
  };
  readSections({ materials: stored });
  expect(writeSections().materials).toEqual(stored);
  // Values of the wrong type are left out on reading, although writing has just given them back
  // untouched.
  expect(materialsForRoom('客厅')).toMatchObject({ floor: { name: undefined, ref: undefined } });
  // Every plain object inherits a constructor, so a careless lookup by room name would find a
  // function here.
  expect([materialsForRoom('constructor'), materialsForRoom('__proto__x')]).toEqual([null, null]);
  // A change to the name must leave the unknown field beside it and the unknown surface in place.
  changeMaterials('客厅', { floor: { name: '水磨石' } }, '');
  expect(writeSections().materials?.客厅).toMatchObject({
    floor: { name: '水磨石', grain: 'wide' },
    facade: { name: '砖' },
  });
});

test('a copy brings its materials into another project, where the room has none yet', async () => {
  const node = putMaterials();
  changeMaterials('客厅', { floor: { name: '水磨石' } }, '');
  // The record names the room only; the materials stay out of it even though the room has some.
  expect(materialKind.write(node)).toEqual({ id: node.vdId, type: 'material', x: 100, y: 40, room: '客厅' });
  select(node);
  const template = captureSelectionTemplate();
  // Clears the rooms before the other project opens, so the terrazzo found there can only come
  // from the template.
  openRooms();
  openProject('公寓');
  await instantiateTemplate(template);
  expect(materialsForRoom('客厅')?.floor?.name).toBe('水磨石');
  changeMaterials('客厅', { floor: { name: '大理石' } }, '');
  // The same template is used again, now that the room has a floor of its own, which must win.
  const [copy] = await instantiateTemplate(template);
  expect(materialsForRoom('客厅')?.floor?.name).toBe('大理石');
  // The template did carry materials, but the node built from it must not store them a second
  // time.
  expect(copy && materialKind.write(copy as MaterialNode)).not.toHaveProperty('materials');
});

test('merged into a card, too, they bring their materials along', async () => {
  const both = [putMaterials(), putMaterials('主卧', 500)];
  changeMaterials('主卧', { floor: { name: '橡木地板' } }, '');
  setSelection(both);
  // Collapsing replaces both nodes by one card, so the template holds the materials of nodes that
  // lie inside it.
  toggleCollapseSelection();
  const template = captureSelectionTemplate();
  openRooms();
  openProject('公寓');
  const [group] = await instantiateTemplate(template);
  // The materials are looked for after the card is opened again and its nodes are back on the
  // canvas.
  if (isGroupNode(group)) await expandCollapsedCard(group);
  expect(materialsForRoom('主卧')?.floor?.name).toBe('橡木地板');
});

/*
 * Checks on a real browser page what the status line writes while nodes are selected, changed,
 * loaded or scaled. A span with the id that the status line looks for is put on the page once. The
 * tests build real nodes, select them and read the span straight away, so updates have to come
 * synchronously. One test asks describeNode directly and needs no selection.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { imageKind } from '../../kinds/image/image-kind';
import { buildImageNode } from '../../kinds/image/image-node';
import { buildNoteGroup } from '../../kinds/note/note-kind';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { showTexture } from '../../stage/textures/applying';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes } from '../../test-nodes';
import { describeNode } from './descriptions';
import { select, setSelection } from './selection';

await page.viewport(800, 600);
openTestNodes();
const field = document.createElement('span');
field.id = 'st-sel';
document.body.append(field);

beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * The bitmap is 60×40, while ow and oh claim 4096×3072. The texts name the claimed size; the size
 * on the canvas, 612×408, keeps the 3:2 of the bitmap.
 */
function picture(label: string, more: object = {}): CanvasNode {
  const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 40 });
  return buildImageNode({ id: label, type: 'image', label, ow: 4096, oh: 3072, ...more }, canvas);
}

const note = (text: string) => buildNoteGroup({ id: `note ${text}`, type: 'note', text });
const upscale = { provider: 'runninghub', resolution: '2k', requestedScale: '2×', actualScale: 1.96, sharpened: true };

test('the status bar says what is selected, and its tip all that is known of it', () => {
  const said = (...nodes: CanvasNode[]) => {
    setSelection(nodes, true);
    return [field.textContent, field.title];
  };
  const [hall, room] = [picture('客厅', { src: 'a.b.png' }), picture('主卧')];
  expect(said()).toEqual(['就绪', '']);
  expect(said(hall)).toEqual(['客厅 · 4096×3072', '图片：客厅 · 4096×3072 PNG · 画布 612×408']);
  // Two pictures make a pair in the order of selecting: room was built last but is named first, as
  // the reference.
  expect(said(room, hall)[0]).toBe('参考 ↔ 生成 · 主卧 · 4096×3072 / 客厅 · 4096×3072');
  expect(said(room, hall)[1]?.split('\n')).toHaveLength(3);
  expect(said(note('量窗洞'))).toEqual(['便签 · 双击编辑内容', '便签：量窗洞']);
  expect(said(hall, note('量'))[0]).toBe('已选 2 项 · 客厅 · 4096×3072');
  // Of 30 nodes the tip describes the first 20 and adds a line with an ellipsis, which makes 21;
  // the text still counts them all.
  const many = said(...Array.from({ length: 30 }, (_, place) => putCard(`card ${place}`)));
  expect([many[0], many[1]?.split('\n').length]).toEqual(['已选 30 项 · 对象 · 100×100', 21]);

  select(hall);
  hall.vdLabel = '门厅';
  afterMutation();
  expect(field.textContent).toBe('门厅 · 4096×3072');
  // As it is seen, and as it leaves the canvas.
  hall.rotation(90);
  afterMutation();
  expect(field.textContent).toBe('门厅 · 3072×4096');
});

// A label of 30 characters is cut to 23 and an ellipsis, 24 in all, before the size is added.
test.each([
  [
    'an enlarged picture',
    () => picture('高清放大 2× · 短边2048 · 客厅', { upscale }),
    '客厅 · 4096×3072 · AI放大 2K 锐',
  ],
  ['a Hebrew label, which turns no numbers around,', () => picture('סלון'), 'סלון\u200e · 4096×3072'],
  ['a long label', () => picture('长'.repeat(30)), `${'长'.repeat(23)}… · 4096×3072`],
])('%s is named in short', (_what, make, label) => {
  select(make());
  expect(field.textContent).toBe(label);
});

test('a picture that comes late tells how large it is', async () => {
  const late = await imageKind.build({ id: 'late', type: 'image', src: 'content-1.png' }, { deferMedia: true });
  afterMutation();
  select(late);
  const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 30 });
  // No mutation is reported after this, so the field has to follow the learned size. The natural
  // 4000×3000 counts, not the 40×30 of the canvas.
  showTexture(late, Object.assign(canvas, { _vdNaturalWidth: 4000, _vdNaturalHeight: 3000 }), 256);
  expect(field.textContent).toBe('图片 · 4000×3000');
});

test('a full description tells how a picture has been made', () => {
  const enlarged = picture('客厅', { upscale: { ...upscale, inputWidth: 2048, inputHeight: 1536, chain: [{}, {}] } });
  Object.assign(enlarged, { vdRecipe: { model: 'some-model' } });
  expect(describeNode(enlarged)).toBe('客厅 · 4096×3072 · some-model · AI放大 2K · 锐');
  expect(describeNode(enlarged, true)).toBe(
    '图片：客厅 · 4096×3072 · some-model · AI放大 2K · 锐 · 画布 612×408 · AI放大 | 2K | 4096×3072 | 锐 · 输入 2048×1536 · 实际 1.96× · RunningHub · 连续处理 2 次',
  );
  expect([describeNode(note(' 一\n\n二 ')), describeNode(note(' '), true)]).toEqual(['便签：一 二', '便签：（空）']);
});

test('while a picture is scaled, the status bar says how large it is', async () => {
  setView({ x: 0, y: 0, scale: 0.5 });
  select(picture('客厅'));
  afterMutation();
  // At scale 0.5 the picture of 612×408 covers 306×204 pixels, so the press lands 2 beyond its
  // lower right corner, where it can be scaled. Moving by -153 and -102 halves both sides, to
  // about 306×204 in canvas units.
  await mouse.press(306 + 2, 204 + 2);
  await mouse.move(155, 104);
  expect(field.textContent).toMatch(/^旋转 0° · 30\d×20\d$/);
  // Letting go ends the transforming: describeScaling falls silent and the usual text returns.
  await mouse.release(155, 104);
  expect(field.textContent).toBe('客厅 · 4096×3072');
});

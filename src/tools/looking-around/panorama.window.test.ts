/*
 * Runs the panorama viewer in a real browser page with plain blue pictures of chosen sizes. Each
 * test puts a picture on a fresh project, opens it, then reads the viewer's canvas, its text and
 * the toasts.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFreshProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { openPanorama } from './open-panorama';

openTestNodes();
beforeEach(openFreshProject);

const put = (ow: number, oh: number) =>
  putNode({ id: '全景', type: 'image', x: 0, y: 0, ow, oh, src: pictureURL(ow, oh, '#0000c0'), label: '客厅全景' });
const shown = () => document.querySelector<HTMLCanvasElement>('.editor-stage canvas');
const text = () => document.querySelector('.editor-shell')?.textContent ?? '';

test('a panorama is looked at from within, goes on after the graphics card has lost it, and leaves nothing', async () => {
  await openPanorama(await put(400, 200));
  await expect.poll(shown).toBeTruthy();
  expect([text().includes('客厅全景 · 400×200'), text().includes('不是标准')]).toEqual([true, false]);
  const before = shown();
  // Loses the WebGL context on purpose. The poll then wants another canvas element with a live
  // context, so reviving the old canvas would not pass.
  before?.getContext('webgl')?.getExtension('WEBGL_lose_context')?.loseContext();
  await expect.poll(() => shown() !== before && !shown()?.getContext('webgl')?.isContextLost()).toBe(true);
  document.querySelector('.editor-shell')?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  await expect.poll(() => document.querySelector('.editor-shell')).toBeNull();
  expect(toasts()).toEqual([]);
});

test('a picture that is no whole panorama is shown, with a hint', async () => {
  await openPanorama(await put(300, 100));
  expect(text()).toContain('这张图不是标准 2:1 全景比例');
  document.querySelector<HTMLElement>('.editor-shell [title="关闭"]')?.click();
  await openPanorama(null);
  // 300×100 is 3:1, which gives a hint inside the viewer; the one toast comes from opening null.
  expect(toasts()).toEqual(['请先选中一张全景图片']);
});

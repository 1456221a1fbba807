/*
 * Tests the one stage in a real page: its size, the drawing it puts off, its empty layers, and the
 * toasts for uncaught failures. All tests share the canvas opened here, so a test that resizes or
 * hides the mount has to put it back.
 */
import Konva from 'konva';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ensureStageSize, layers, mount, stage } from './stage';
import { openTestCanvas, putCard } from './test-canvas';

openTestCanvas();

/**
 * Calls `ensureStageSize` itself, so that a test need not wait for the resize observer.
 */
function resize(width: number, height = 600): void {
  Object.assign(mount().style, { width: `${width}px`, height: `${height}px` });
  ensureStageSize();
}

/** How many pixels of the canvas bitmap are not transparent. */
function drawn(canvas: HTMLCanvasElement | null | undefined): number {
  // Each pixel takes four bytes with alpha as the last, hence the start at 3 and the steps of 4.
  const pixels = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data ?? [];
  let count = 0;
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha]) count += 1;
  return count;
}

test('the stage has one bitmap pixel to a CSS pixel and follows the size of its container', () => {
  const bitmap = layers().main.getNativeCanvasElement();
  expect([bitmap.width, bitmap.height, bitmap.style.width]).toEqual([800, 600, '800px']);
  resize(900);
  expect([stage().width(), bitmap.width]).toEqual([900, 900]);
  expect(document.getElementById('st-diag')?.textContent).toBe('画布 900×600');
  // Below the limit of 10 the stage keeps its last size, here 900.
  resize(9);
  expect(stage().width()).toBe(900);
  resize(800);
});

test('the stage ends with a whole pixel of the screen', () => {
  vi.stubGlobal('devicePixelRatio', 1.5);
  // Runs after a failed expectation too, so later tests find 800 × 600 again.
  onTestFinished(() => {
    vi.unstubAllGlobals();
    resize(800);
  });
  // 801 × 1.5 is 1201.5, no whole pixel, but 802 × 1.5 is 1203; likewise 599 goes to 600.
  resize(801, 599);
  expect(stage().size()).toEqual({ width: 802, height: 600 });
  vi.stubGlobal('devicePixelRatio', 1.25);
  // The container is still 801 wide: at 1.25, the first length to end on a whole pixel is 804,
  // which gives 1005.
  ensureStageSize();
  expect(stage().size()).toEqual({ width: 804, height: 600 });
});

test('nothing is drawn while the canvas is hidden, and all of it once the canvas shows again', () => {
  const { main } = layers();
  const bitmap = main.getNativeCanvasElement();
  mount().style.display = 'none';
  ensureStageSize();
  putCard('card', 100, 100, 10, 10);
  main.draw();
  expect(drawn(bitmap)).toBe(0);
  mount().style.display = '';
  // The size is the old one, so this draws the waiting layers at once, and the pixels can be
  // counted without waiting for a frame.
  ensureStageSize();
  expect(drawn(bitmap)).toBe(100);
});

test('a layer without anything on it is no part of the page, until something is drawn there', () => {
  const { marquee } = layers();
  const isShown = () => getComputedStyle(marquee.getNativeCanvasElement()).display !== 'none';
  marquee.draw();
  expect(isShown()).toBe(false);
  const rect = new Konva.Rect({ width: 10, height: 10, fill: 'red' });
  marquee.add(rect).draw();
  expect(isShown()).toBe(true);
  rect.destroy();
  marquee.draw();
  expect(isShown()).toBe(false);
});

test('uncaught failures reach the user as toasts', () => {
  const toasts = () => document.getElementById('toasts')?.textContent;
  dispatchEvent(new ErrorEvent('error', { message: 'x is not a function' }));
  expect(toasts()).toContain('脚本错误：x is not a function');
  const promise = Promise.resolve();
  // The promise is a resolved one: a rejected one would raise an event of its own.
  dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise, reason: new Error('网络断开') }));
  dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise, reason: undefined }));
  expect(toasts()).toContain('异步错误：网络断开');
  expect(toasts()).toContain('异步错误：未知');
});

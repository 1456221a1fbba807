/*
 * Checks pictures on their way into the page: how far they are scaled down, how a stored one is
 * addressed, and what a failed load says. Sizes are compared on blank canvases, loading on a
 * generated photograph.
 */
import { expect, test } from 'vitest';
import { loadReduced } from './decoding/decode-aside';
import { displayCopy, loadDataURLImage, loadImageElement, pictureAddress, pictureSize } from './pictures';
import { dataURLOf, photographFile } from './test-photographs';

function canvasOf(width: number, height: number): HTMLCanvasElement {
  return Object.assign(document.createElement('canvas'), { width, height });
}

test('a display copy keeps the proportions, is never enlarged and never without a pixel', () => {
  // The last row would be 2 × 1600 / 8000 = 0.4 pixels high, and a canvas needs at least one.
  for (const [width, height, copyWidth, copyHeight] of [
    [4000, 3000, 1600, 1200],
    [1000, 4000, 400, 1600],
    [1600, 900, 1600, 900],
    [8000, 2, 1600, 1],
  ] as const) {
    expect(pictureSize(displayCopy(canvasOf(width, height), 1600))).toEqual({ width: copyWidth, height: copyHeight });
  }
});

test('a stored picture is found whatever its project is called, and an address stays as it is', () => {
  // Unencoded, the slashes would split the path and the # would cut it off. Encoded, the project
  // and the file stay one part each, behind the leading empty part and the folder that slice
  // skips.
  const address = new URL(pictureAddress('/家/样板间 #1?/a%20b', 'content-1.jpg'), 'http://page/');
  expect(address.pathname.split('/').slice(2).map(decodeURIComponent)).toEqual([
    '/家/样板间 #1?/a%20b',
    'content-1.jpg',
  ]);
  expect(pictureAddress('/家', 'data:image/png;base64,AA==')).toBe('data:image/png;base64,AA==');
});

test('any address is loaded small, with the size that its picture really has; a broken one says so', async () => {
  const file = await photographFile(300, 200);
  for (const address of [URL.createObjectURL(file), await dataURLOf(file)]) {
    const { picture, full } = await loadReduced(address, 150);
    expect([pictureSize(picture), full]).toEqual([
      { width: 150, height: 100 },
      { width: 300, height: 200 },
    ]);
  }
  // This one can be fetched but not decoded, the missing one not even loaded; both end in the same
  // message.
  const broken = URL.createObjectURL(new Blob(['no picture']));
  await expect(loadReduced(broken, 150)).rejects.toThrow('图片加载失败');
  await expect(loadReduced('missing/picture.jpg', 150)).rejects.toThrow('图片加载失败');
  await expect(loadImageElement(broken)).rejects.toThrow('图片加载失败');
  await expect(loadDataURLImage('data:image/png;base64,AAAA')).rejects.toThrow('图片解码失败');
});

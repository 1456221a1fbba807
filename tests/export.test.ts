/*
 * Exports the visible part of the canvas to a JPG and checks its size and two of its pixels, one
 * near the corner and one in the middle. Afterwards it asks the desktop side directly for a small
 * piece of the page and checks that picture's format and size.
 */
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('the canvas is exported as the designer sees it, at double size', async () => {
  const { studio, folder } = await openFirstProject('样板间', { theme: 'light' });
  await studio.dropPictures([await photograph(folder, '客厅.jpg', { width: 2400, height: 1600, color: '#a0603c' })]);
  await studio.page.getByText('1 个对象').waitFor();
  await studio.page.keyboard.press('Shift+F');

  const file = join(folder, '客厅 2x.jpg');
  await studio.exportCanvas(file, '当前视口', '×2', 'JPG');
  const { width, height } = await studio.page.locator('#canvas-mount').evaluate(({ clientWidth, clientHeight }) => ({
    width: clientWidth,
    height: clientHeight,
  }));
  const { data, info } = await sharp(file).raw().toBuffer({ resolveWithObject: true });
  expect(info).toMatchObject({ width: 2 * width, height: 2 * height, channels: 3 });
  // The raw data holds three bytes for each pixel, row after row. In a picture 2000 wide, the
  // pixel at 4, 4 starts at byte 3 * (4 * 2000 + 4) = 24012.
  const at = (x: number, y: number) => [...data.subarray(3 * (y * info.width + x)).subarray(0, 3)];
  // A precision of -1 allows a difference of less than 5, so 246 accepts 242 to 250.
  expect(at(4, 4)).toEqual([246, 244, 241].map((light) => expect.closeTo(light, -1)));
  // At double size, the point at width, height is the middle. The photograph's #a0603c has red 160
  // and blue 60, a difference of 100, while the light background differs by only 5.
  const [red = 0, , blue = 0] = at(width, height);
  expect(red - blue).toBeGreaterThan(50);

  const captured = await studio.page.evaluate(() =>
    window.desktop.request('page:capture', { rect: { x: 600, y: 300, width: 90, height: 60 } }),
  );
  const { dataURL } = (captured as { answer: { dataURL: string } }).answer;
  const picture = sharp(Buffer.from(dataURL.slice(dataURL.indexOf(',') + 1), 'base64'));
  expect(await picture.metadata()).toMatchObject({ format: 'png', width: 90, height: 60 });
});

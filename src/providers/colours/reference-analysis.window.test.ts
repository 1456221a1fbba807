/*
 * These tests send flat-coloured PNGs through the real analysis and conditioning, so the colours
 * expected back can be worked out by hand. A conditioned picture is measured by `analyze` again,
 * which ties the two functions together.
 */
import { expect, test } from 'vitest';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { imageSizeFromDataURLHeader } from '../pictures/image-size';
import { analyze, conditionImage } from './reference-analysis';

async function flat(colour: string, width: number, height: number): Promise<string> {
  const { canvas, context } = emptyCanvas({ width, height });
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  return asDataURL(await canvas.convertToBlob({ type: 'image/png' }));
}

test('a reference is measured, and told in the words that suit its light', async () => {
  const cold = await analyze(await flat('#506080', 300, 200));
  // #506080 has red 80 and blue 128: a coldness of 48, above the 10 for the tone and the 7 for
  // `cooling`.
  expect(cold).toMatchObject({ dominant: ['#506080'], tone: '偏冷蓝', cooling: true });
  expect(cold?.prompt).toMatch(/^参考图外观量化.*：主色#506080.*冷色环境光/);
  const warm = await analyze(await flat('#c89664', 300, 200));
  expect(warm?.atmospherePrompt).toMatch(/^参考图光影量化.*：主色#c89664.*自身颜色/);
  expect(await analyze('')).toBeNull();
  await expect(analyze('data:image/png;base64,iVBORw0KGgo=')).rejects.toThrow('参考图加载失败');
  // Alpha 0 is below `VISIBLE`, so no pixel is counted and the summary fails.
  await expect(analyze(await flat('transparent', 9, 9))).rejects.toThrow('参考图没有有效像素');
});

test('a picture takes over the colours of a reference, and keeps its size up to the limit', async () => {
  const [source, reference] = [await flat('#808080', 900, 600), await flat('#c89664', 90, 60)];
  const full = await conditionImage(source, reference, { maxEdge: 100, strength: 1 });
  // The limit of 100 is raised to 512. The height follows: 600 * 512 / 900 = 341.3, so 341.
  expect(imageSizeFromDataURLHeader(full)).toEqual({ w: 512, h: 341 });
  expect((await analyze(full))?.average).toBe('#c89664');
  expect((await analyze(await conditionImage(source, reference, { strength: 0 })))?.average).toBe('#808080');
  expect(await conditionImage(source)).toBe(source);
  expect(await conditionImage(undefined, reference)).toBe('');
  await expect(conditionImage('data:image/png;base64,iVBORw0KGgo=', reference)).rejects.toThrow('原图加载失败');
});

import { expect, test } from 'vitest';
import { openFirstProject, photograph } from './driver';

test('a designer connects photographs with a generator, cuts the lines and takes it back', async () => {
  const { studio, page, folder } = await openFirstProject('别墅');
  await page.mouse.move(740, 460);
  for (let step = 0; step < 8; step += 1) await page.mouse.wheel(0, 100);
  const places = [
    { x: 300, y: 250 },
    { x: 300, y: 550 },
  ];
  for (const [place, at] of places.entries()) {
    await studio.dropPictures([await photograph(folder, `IMG_${place}.jpg`, { color: '#8a7a6a' })], at);
    await page.getByText(`${place + 1} 个对象`, { exact: true }).waitFor();
  }

  // Its ports are at the sides of the card, which is three by two and 408 high.
  const zoom = Number.parseInt((await page.locator('#st-zoom').textContent()) ?? '', 10) / 100;
  const port = ({ x, y }: { x: number; y: number }) => ({ x: x + (612 * zoom) / 2, y });
  const [first, second] = places.map(port);
  if (!first || !second) throw new Error('no places');
  await studio.drag(first, { x: 800, y: 400 });
  await page.getByRole('menuitem', { name: '空间渲染' }).click();
  const input = page.locator('.vd-node-panel .vdn-port.in');
  await input.waitFor();
  await studio.screenshot('generator-at-edge');
  const end = await input.boundingBox();
  if (!end) throw new Error('no port');
  await studio.drag(second, { x: end.x + end.width / 2, y: end.y + end.height / 2 });
  await studio.told('已连接');

  await page.keyboard.down('Alt');
  await page.mouse.move(550, 150);
  await page.mouse.down({ button: 'right' });
  await page.mouse.move(550, 750, { steps: 3 });
  await studio.screenshot('cutting');
  await page.mouse.up({ button: 'right' });
  await page.keyboard.up('Alt');
  await studio.told('已用切割工具断开 2 条连线');
  await expect.poll(() => input.getAttribute('class')).not.toContain('connected');
  await page.keyboard.press('Control+z');
  await expect.poll(() => input.getAttribute('class')).toContain('connected');
});

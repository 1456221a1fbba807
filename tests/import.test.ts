/*
 * Drops a mixed folder of good photographs and unusable files on the canvas and expects one
 * message for each bad file, while the good ones are imported. After that, pictures arrive by the
 * file dialog and the clipboard, and all of them are copied into a second project. Object counts
 * on the page and file counts on disk are checked side by side.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { photograph, startStudio } from './driver';

test('a designer brings the photographs of a visit, with what else lay in the folder, and copies them on', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'visit-'));
  // The folder goes away after a failure too, which matters with photographs of this size.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const wide = { width: 6000, height: 4000 };
  const tall = { width: 3024, height: 4032 };
  const photographs = await Promise.all([
    photograph(folder, 'IMG_1.jpg', wide),
    photograph(folder, 'IMG_2.jpg', tall),
    photograph(folder, 'IMG_3.jpg', { ...wide, color: '#8a6f5a' }),
    photograph(folder, 'IMG_4.jpg', { ...tall, color: '#5a6f8a' }),
  ]);
  const [first = '', ...others] = photographs;
  const cut = join(folder, '断.jpg');
  // The file begins like a real photograph and then breaks off. The next one has the name of a
  // picture but only text inside; both lead to the same message.
  writeFileSync(cut, readFileSync(first).subarray(0, 200_000));
  const text = join(folder, '说明.jpg');
  writeFileSync(text, '客户要求：暖色');
  const panorama = join(folder, '全景.png');
  // The width is one pixel above the limit of 30000. With a height of 2 the picture has only 60002
  // pixels, so it is the edge and not the area that is refused.
  await sharp({ create: { width: 30_001, height: 2, channels: 3, background: '#888888' } }).toFile(panorama);
  const offer = join(folder, '报价.pdf');
  writeFileSync(offer, '%PDF-1.4');
  const empty = join(folder, '空.jpg');
  writeFileSync(empty, '');
  const locked = join(folder, '无权限.jpg');
  // Nobody may read what this leads to, not even an administrator. Other systems have no such file.
  const isLocked = process.platform === 'linux';
  if (isLocked) symlinkSync('/sys/bus/cpu/drivers_probe', locked);

  const studio = await startStudio();
  const { page } = studio;
  const objects = (count: number) => page.getByText(`${count} 个对象`).waitFor();
  await studio.acceptAgreement();
  await studio.register();
  await studio.createProject('别墅', folder);
  // The bad files lie between the good ones, so one that fails must not stop those behind it.
  await studio.dropPictures([cut, first, text, panorama, offer, empty, ...(isLocked ? [locked] : []), ...others]);
  // The messages may have vanished again by the time they are looked for, which the helper allows
  // for.
  for (const message of [
    '断.jpg：图片无法解码，可能没有保存完整，或格式不支持',
    '说明.jpg：图片无法解码，可能没有保存完整，或格式不支持',
    '全景.png：图片过大（30001×2），边长不能超过 30000 像素',
    '报价.pdf：不是图片文件',
    '空.jpg：文件无法读取',
    ...(isLocked ? ['无权限.jpg：文件无法读取'] : []),
    '已导入 4 张并排开展开',
  ]) {
    await studio.told(message);
  }
  await objects(4);
  // The refused files leave nothing in the project folder.
  expect(readdirSync(join(folder, '别墅', 'Content'))).toHaveLength(4);
  await studio.screenshot('import-dropped');
  // The four pictures form a single step: one undo removes them all and one redo brings them back.
  await page.keyboard.press('Control+z');
  await objects(0);
  await page.keyboard.press('Control+y');
  await objects(4);

  // The same photograph a second time becomes a fifth object. The answer has to be ready before
  // the dialog opens.
  studio.answerDialogs([first]);
  await studio.importPictures();
  await objects(5);
  // The screenshot lands in the clipboard as a PNG, and pasting it gives the sixth object.
  await studio.takeScreenshot();
  const content = await page.evaluate(() => window.desktop.request('clipboard:read', ''));
  expect(content).toMatchObject({
    answer: { formats: ['image/png'], dataURL: expect.stringMatching(/^data:image\/png/) },
  });
  await studio.paste();
  await objects(6);

  await page.keyboard.press('Control+a');
  await studio.copy();
  await studio.told('已复制 6 张图');
  mkdirSync(join(folder, '二期'));
  await studio.createProject('公寓', join(folder, '二期'));
  await studio.paste();
  await studio.told('已粘贴 6 张');
  await studio.saved();
  // The second project holds files of its own for all six pictures.
  expect(readdirSync(join(folder, '二期', '公寓', 'Content'))).toHaveLength(6);

  // The photographs are found by the names that the camera gave them.
  await page.keyboard.press('Control+k');
  // The search ignores case: img_3 finds IMG_3.jpg, one of six.
  await page.keyboard.type('img_3');
  await page.getByText('1/6').waitFor();
  await studio.screenshot('import-copied');
});

import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { app, dialog } from 'electron';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { removeUnfinishedCopies } from '../../storage/main/backups/unfinished-copies';
import { exportPicture } from '../../storage/main/export/picture-file';
import { newUserData } from '../../storage/main/test-user-data';
import { exportPDF, takePage } from './pdf';
import { exportWebPage, takePart } from './web-page';

vi.mock('node:fs/promises', { spy: true });

const picture = sharp({ create: { width: 64, height: 36, channels: 3, background: '#7a8f6a' } });
const png = dataURL('png', await picture.clone().png().toBuffer());
const jpg = dataURL('jpeg', await picture.clone().jpeg().toBuffer());
const webp = dataURL('webp', await picture.clone().webp().toBuffer());

let folder: string;
let boxes: ReturnType<typeof vi.spyOn>;

beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  boxes = vi.spyOn(dialog, 'showMessageBox').mockResolvedValue({ response: 0, checkboxChecked: false });
  return userData.remove;
});

interface Picture {
  type: string;
  bytes: Buffer;
}

function pageOf(url: string): Picture {
  return { type: /image\/(\w+)/.exec(url)?.[1] ?? '', bytes: Buffer.from(url.slice(url.indexOf(',') + 1), 'base64') };
}

/** As the window does. */
async function printBook(pages: Picture[], paper: { aspect: string; title?: string }): Promise<string | null> {
  const book = JSON.stringify(paper);
  const send = (to: string, { type, bytes }: Picture) => takePage(to, `image/${type}`, bytes);
  await send('given up', pageOf(png));
  for (const page of pages) await send(book, page);
  return exportPDF({ book, ...paper });
}

function dataURL(type: string, bytes: Buffer): string {
  return `data:image/${type};base64,${bytes.toString('base64')}`;
}

/** The user saves under the offered name, or the given one. Answers the questions that were asked. */
function userSaves(name?: string | null) {
  return vi.spyOn(dialog, 'showSaveDialog').mockImplementation(async (...call: unknown[]) => {
    const { defaultPath = '' } = call.at(-1) as Electron.SaveDialogOptions;
    return { canceled: name === null, filePath: name === null ? '' : join(folder, name ?? basename(defaultPath)) };
  });
}

test.each([
  ['a PNG', png, '岚筑导出.png', 'png'],
  ['a JPEG', { dataURL: jpg, name: ' 客厅/主卧 ' }, '客厅-主卧.jpg', 'jpeg'],
  ['a WebP, as the PNG that its name promises', { dataURL: webp, name: '效果图' }, '效果图.png', 'png'],
  ['a long name', { dataURL: png, name: '长'.repeat(90) }, `${'长'.repeat(80)}.png`, 'png'],
])('a picture is saved under its name: %s', async (_case, exported, name, format) => {
  const dialogs = userSaves();
  expect(await exportPicture(exported)).toBe(join(folder, name));
  expect((await sharp(join(folder, name)).metadata()).format).toBe(format);
  const extension = name.slice(-3);
  const filters = [{ name: extension.toUpperCase(), extensions: [extension] }];
  expect(dialogs).toHaveBeenCalledExactlyOnceWith({
    title: '导出图片',
    defaultPath: join(app.getPath('documents'), name),
    filters,
  });
});

test('what is no picture, a cancelled dialog and a folder that has gone leave no file, and the user knows why', async () => {
  for (const exported of ['pictures/a/b.png', 'data:text/html;base64,AAAA', dataURL('webp', Buffer.from('no'))]) {
    expect(await exportPicture(exported)).toBeNull();
    expect(boxes).toHaveBeenLastCalledWith(
      expect.objectContaining({ title: '导出图片失败', message: '这张图还没有读取成可保存的格式' }),
    );
  }
  userSaves(null);
  expect(await exportPicture(png)).toBeNull();
  expect(boxes).toHaveBeenCalledTimes(3);
  userSaves('gone/picture.png');
  expect(await exportPicture(png)).toBeNull();
  expect(boxes).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: '写入文件失败', detail: '文件或文件夹不存在，可能已被移动或删除' }),
  );
  // As Windows answers programs that it does not know.
  vi.mocked(open).mockImplementationOnce(async (path) => {
    throw Object.assign(new Error('ENOENT'), { code: 'ENOENT', path });
  });
  userSaves('kept-out.png');
  expect(await exportPicture(png)).toBeNull();
  expect(boxes).toHaveBeenLastCalledWith(expect.objectContaining({ detail: expect.stringMatching('安全软件') }));
  // A folder in the file's place.
  mkdirSync(join(folder, 'taken.png', 'inside'), { recursive: true });
  userSaves('taken.png');
  expect(await exportPicture(png)).toBeNull();
  expect(readdirSync(folder).filter((name) => name !== 'user-data')).toEqual(['taken.png']);
});

test('what the end of the application has cut off is gone from the folder of the user after the next start', async () => {
  const moving = new Promise<void>((resolve) => {
    vi.mocked(rename).mockImplementationOnce(() => {
      resolve();
      return new Promise(() => {});
    });
  });
  userSaves('客厅.png');
  void exportPicture(png);
  await moving;
  const files = () => readdirSync(folder).filter((name) => name !== 'user-data');
  expect(files()).toEqual([expect.stringMatching(/\.tmp$/)]);
  await removeUnfinishedCopies();
  await vi.waitFor(() => expect(files()).toEqual([]));
});

test('a web page is written with its parts in their places; one without content is refused', async () => {
  const temporary = join(folder, 'temporary');
  mkdirSync(temporary);
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, temporary);
  userSaves();
  await takePart('given up', 0, Buffer.from('other'));
  for (const [number, content] of ['卧室', png].entries()) await takePart('a-page', number, Buffer.from(content));
  const text = (one: string, two: string) => `<title>方案</title>${two}1${one}${'<p>客厅</p>'.repeat(30)}${two}`;
  const path = join(folder, `王宅-一期${'长'.repeat(75)}-网页版.html`);
  expect(
    await exportWebPage({ parts: 'a-page', html: text('a-page/0', 'a-page/1"'), title: `王宅/一期${'长'.repeat(90)}` }),
  ).toBe(path);
  expect(readFileSync(path, 'utf8')).toBe(text('卧室', `${png}"`));
  expect(readdirSync(temporary)).toEqual([]);
  vi.unstubAllEnvs();
  await expect(exportWebPage({ parts: 'a-page', html: '<p>' })).rejects.toThrow('没有可导出的网页内容');
});

test.each([
  ['A4', 210, 297],
  ['16:9', 338.67, 190.5],
  ['1:1', 254, 254],
])('a book of the format %s has a page of that format for each picture', async (aspect, width, height) => {
  const temporary = join(folder, 'temporary');
  mkdirSync(temporary);
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, temporary);
  userSaves();
  const path = await printBook([pageOf(png), pageOf(webp), pageOf(jpg)], { aspect, title: '方案 & 册' });
  const boxes = readFileSync(path ?? '', 'latin1').matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g);
  const inMM = (points?: string) => Number(points) / (72 / 25.4);
  const pages = Array.from(boxes, ([, right, top]) => [inMM(right), inMM(top)]);
  expect(pages).toHaveLength(2);
  for (const page of pages) {
    expect(Math.abs((page[0] ?? 0) - width)).toBeLessThan(0.5);
    expect(Math.abs((page[1] ?? 0) - height)).toBeLessThan(0.5);
  }
  expect(readdirSync(temporary)).toEqual([]);
  vi.unstubAllEnvs();
});

test('a book is there though its temporary folder cannot be removed', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.mocked(rm).mockRejectedValueOnce(new Error('held'));
  const temporary = join(folder, 'temporary');
  mkdirSync(temporary);
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, temporary);
  userSaves();
  const path = await printBook([pageOf(png)], { aspect: 'A4' });
  expect(readFileSync(path ?? '', 'latin1')).toMatch(/^%PDF/);
  expect(readdirSync(temporary)).toEqual([expect.stringMatching(/^virda-export-/)]);
  vi.unstubAllEnvs();
});

test('readers of a book find each part of it, and its pages in their order', async () => {
  userSaves();
  const colours = ['#ff0000', '#00ff00', '#0000ff'];
  const pages = colours.map((background) => sharp({ create: { width: 160, height: 90, channels: 3, background } }));
  const jpegs = await Promise.all(pages.map(async (page) => ({ type: 'jpeg', bytes: await page.jpeg().toBuffer() })));
  const path = await printBook(jpegs, { aspect: '16:9', title: '王宅' });
  const file = readFileSync(path ?? '', 'latin1');
  const table = file.slice(Number(/startxref\n(\d+)/.exec(file)?.[1]));
  const places = Array.from(table.matchAll(/^(\d{10}) 00000 n/gm), ([, place]) => Number(place));
  const part = (number: unknown) => {
    const text = file.slice(places[Number(number) - 1]);
    expect(text.startsWith(`${number} 0 obj`)).toBe(true);
    return text.slice(0, text.indexOf('endobj'));
  };
  const kids = /Kids \[(.*?)]/.exec(part(2))?.[1]?.match(/\d+(?= 0 R)/g) ?? [];
  const shown = kids.map(async (kid) => {
    const picture = part(/\/Page (\d+) 0 R/.exec(part(kid))?.[1]);
    const length = Number(/\/Length (\d+)/.exec(picture)?.[1]);
    const start = picture.indexOf('stream\n') + 7;
    const { dominant } = await sharp(Buffer.from(picture.slice(start, start + length), 'latin1')).stats();
    return Object.entries(dominant).find(([, value]) => value > 128)?.[0];
  });
  expect(await Promise.all(shown)).toEqual(['r', 'g', 'b']);
});

test('a book without pages is refused, and a cancelled dialog prints nothing', async () => {
  await expect(printBook([pageOf(webp)], { aspect: 'A4' })).rejects.toThrow('没有可导出的方案页');
  userSaves(null);
  expect(await printBook([pageOf(png)], { aspect: 'A4' })).toBeNull();
  expect(existsSync(join(folder, '室内设计方案.pdf'))).toBe(false);
});

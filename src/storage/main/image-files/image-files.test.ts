/*
 * Tries out what the user does with pictures outside of the canvas: exporting them, showing them
 * in the file manager and copying them to the clipboard. Exports work on real files in a fresh
 * project folder, which store fills, and are judged by the names and bytes that come out.
 * Electron's shell and clipboard are spied on instead, so that no window opens and the tests can
 * say what the system answers.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ClipboardItem, clipboard, shell } from 'electron';
import sharp from 'sharp';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { newUserData } from '../test-user-data';
import { pasteIntoPage, readClipboard, writeClipboardImage } from './clipboard';
import { exportImages } from './copy-out';
import { openProjectFolder, revealImage } from './file-manager';

let project: string;

beforeEach(() => {
  const userData = newUserData();
  project = join(userData.folder, '样板间');
  mkdirSync(join(project, 'Content'), { recursive: true });
  return userData.remove;
});

/**
 * The default starts with the three bytes that mark a JPEG, since the type is told from the
 * content. The name follows, so that two stored files differ. latin1 writes each character as one
 * byte, where UTF-8 would make two of `\xff`.
 */
function store(name: string, content: string | Buffer = `\xff\xd8\xff${name}`): void {
  writeFileSync(join(project, 'Content', name), content, 'latin1');
}

describe('copying pictures out', () => {
  const out = () => join(project, '导出图片');
  const copied = () => readdirSync(out()).sort();

  // An empty label falls back to the stored name, but a single space counts as a label and ends up
  // as 图片 once nothing is left of it. CON is a device on Windows. In the last row the emoji takes
  // two units, 69 + 2 = 71, so it goes as a whole rather than being cut in half at 70.
  test.each([
    ['客厅', '客厅.jpg'],
    ['客厅: 南/北?', '客厅- 南-北-.jpg'],
    ['  一\n二  ', '一 二.jpg'],
    ['', 'content-a.jpg'],
    [' ', '图片.jpg'],
    ['CON', 'CON_.jpg'],
    ['长'.repeat(200), `${'长'.repeat(70)}.jpg`],
    [`${'长'.repeat(69)}🛋`, `${'长'.repeat(69)}.jpg`],
  ])('a picture called %j becomes %j', async (label, name) => {
    store('content-a.jpg');
    await exportImages(project, [{ name: 'content-a.jpg', label }]);
    expect(copied()).toEqual([name]);
  });

  // In the first run `a.jpg` takes 客厅 A.jpg and `c.jpg` the number 2. `bare` gets its number
  // although it is written with a small a, because some disks would take both names for one.
  test('pictures of one name are numbered, what is missing is counted, and a second time leaves what the user has retouched', async () => {
    store('a.jpg');
    store('b.png', '\x89PNGb.png');
    store('c.jpg');
    store('bare', '\x89PNGbare');
    const items = ['a.jpg', 'gone.jpg', 'b.png', 'c.jpg', '../project.vd'].map((name) => ({ name, label: '客厅 A' }));
    items.push({ name: 'bare', label: '客厅 a' });
    // The missing file and the path out of the folder are the two that are skipped.
    const answer = { ok: true, dir: out(), copied: 4, skipped: 2 };
    expect(await exportImages(project, items)).toEqual(answer);
    writeFileSync(join(out(), '客厅 A.jpg'), 'RETOUCHED');
    // After the retouching, `a.jpg` fits neither the first name nor number 2, which holds `c.jpg`,
    // and is written as number 3. The third run finds it there with the same bytes and adds
    // nothing. `copied` stays 4, as it counts pictures that have their copy, not files written.
    for (let time = 2; time <= 3; time += 1) expect(await exportImages(project, items)).toEqual(answer);
    // The last five characters tell which picture a copy came from.
    expect(copied().map((name) => [name, readFileSync(join(out(), name), 'latin1').slice(-5)])).toEqual([
      ['客厅 A-2.jpg', 'c.jpg'],
      ['客厅 A-3.jpg', 'a.jpg'],
      ['客厅 A.jpg', 'UCHED'],
      ['客厅 A.png', 'b.png'],
      ['客厅 a-2.png', 'Gbare'],
    ]);
  });

  test('a copy is called what its bytes are: a picture with a script behind it is no program, and a program stays', async () => {
    store('x.hta', '\xff\xd8\xff<script>');
    store('y.jpg', 'MZ');
    const items = ['x.hta', 'y.jpg'].map((name) => ({ name, label: '客厅效果图' }));
    expect(await exportImages(project, items)).toMatchObject({ ok: true, copied: 1, skipped: 1 });
    expect(copied()).toEqual(['客厅效果图.jpg']);
  });

  // Orientation 3 means half a turn, so the stored rows 0 90 180 and 30 120 210 are seen as 210
  // 120 30 and 180 90 0. Flipped from left to right they are 30 120 210 and 0 90 180, and a
  // quarter turn clockwise gives 0 30, 90 120 and 180 210. Turning before flipping would give
  // another picture.
  test('a picture is turned as the canvas shows it, once', async () => {
    const pixels = Buffer.from([0, 90, 180, 30, 120, 210].flatMap((grey) => [grey, grey, grey]));
    const picture = sharp(pixels, { raw: { width: 3, height: 2, channels: 3 } });
    store('a.png', await picture.withMetadata({ orientation: 3 }).png().toBuffer());
    const turned = { rotation: 90, flipX: true, flipY: false };
    store('b.gif', await picture.gif().toBuffer());
    const items = ['a.png', 'b.gif'].map((name) => ({ name, label: `客厅 ${name}`, turned }));
    // The second run must make the same bytes again, or a numbered copy would lie beside the
    // first.
    for (let time = 1; time <= 2; time += 1) expect(await exportImages(project, items)).toMatchObject({ copied: 2 });
    // As what it is now.
    expect(copied()).toEqual(['客厅 a.png.png', '客厅 b.gif.png']);
    // As grey, each pixel is one number, so the data can be compared with the values above.
    const seen = await sharp(join(out(), '客厅 a.png.png'))
      .toColourspace('b-w')
      .raw()
      .toBuffer({ resolveWithObject: true });
    expect([seen.info.width, seen.info.height, ...seen.data]).toEqual([2, 3, 0, 30, 90, 120, 180, 210]);
  });

  // Making the export folder must not bring back the project folder above it, or an empty project
  // would appear at the old place. An empty list is answered before the disk is touched.
  test('a project that has been moved is not made again', async () => {
    renameSync(project, `${project}-旧`);
    const msg = '导出失败：文件或文件夹不存在，可能已被移动或删除';
    expect(await exportImages(project, [{ name: 'a.jpg', label: '' }])).toEqual({ ok: false, msg });
    expect(await exportImages(project, [])).toEqual({ ok: false, msg: '没有可导出的图片' });
  });
});

test('the file manager opens folders and shows stored pictures, and nothing else', async () => {
  const open = vi.spyOn(shell, 'openPath').mockResolvedValue('');
  const show = vi.spyOn(shell, 'showItemInFolder').mockReturnValue();
  store('a.jpg');
  const [content, picture] = [join(project, 'Content'), join(project, 'Content', 'a.jpg')];

  expect(await openProjectFolder(project, 'Content')).toEqual({ ok: true, path: content });
  // A stored picture is named as if it were a folder. It must be refused before openPath is
  // called, which would start the program for it.
  expect(await openProjectFolder(content, 'a.jpg')).toEqual({ ok: false, msg: `文件夹不存在：${picture}` });
  expect(open.mock.calls).toEqual([[content]]);
  // Electron's openPath does not reject: it resolves to an empty text on success and to the reason
  // otherwise.
  open.mockResolvedValue('没有可用的程序');
  expect(await openProjectFolder(project)).toEqual({ ok: false, msg: '没有可用的程序' });

  expect(await revealImage(project, 'a.jpg')).toEqual({ ok: true, path: picture });
  expect(await revealImage(project, 'b.jpg')).toEqual({ ok: false, msg: '这张图还没保存到项目文件夹：b.jpg' });
  for (const name of ['', '..', '../a.jpg']) expect(await revealImage(project, name)).toMatchObject({ ok: false });
  expect(show.mock.calls).toEqual([[picture]]);
});

test('a folder that macOS takes for a program is shown, and not started', async () => {
  // The platform is asked at the time of the call, so the spy reaches it on any system.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  const open = vi.spyOn(shell, 'openPath').mockResolvedValue('');
  const show = vi.spyOn(shell, 'showItemInFolder').mockReturnValue();
  // The first is known by its extension, the second only by the `Contents` folder in it.
  const programs = [join(project, '客厅.app'), join(project, '客厅')];
  for (const program of programs) {
    mkdirSync(join(program, 'Contents'), { recursive: true });
    expect(await openProjectFolder(program)).toEqual({ ok: true, path: program });
  }
  expect(show.mock.calls).toEqual(programs.map((program) => [program]));
  expect(open).not.toHaveBeenCalled();
});

test('photographs of every format reach the clipboard upright', async () => {
  const write = vi.spyOn(clipboard, 'write').mockResolvedValue();
  const sideways = { create: { width: 400, height: 200, channels: 3, background: '#456' } } as const;
  // Orientation 6 asks for a quarter turn, so 400 by 200 has to arrive as 200 by 400.
  const photo = await sharp(sideways).withMetadata({ orientation: 6 }).webp().toBuffer();

  expect(await writeClipboardImage(`data:image/webp;base64,${photo.toString('base64')}`)).toMatchObject({ ok: true });
  const copy = await write.mock.calls[0]?.[0][0]?.getType('image/png');
  expect(await sharp(await copy?.arrayBuffer()).metadata()).toMatchObject({ format: 'png', width: 200, height: 400 });
  const refused = { ok: false, msg: '图片格式无法复制' };
  expect(await writeClipboardImage('data:image/png;base64,bm8gcGljdHVyZQ==')).toEqual(refused);
  expect(pasteIntoPage()).toBe(false);
});

test('a picture on its way to the clipboard gives way to what is copied meanwhile', async () => {
  const write = vi.spyOn(clipboard, 'write').mockResolvedValue();
  // The spy may still hold the calls of an earlier test, which would spoil the count.
  write.mockClear();
  const background = { create: { width: 40, height: 20, channels: 3, background: '#456' } } as const;
  const picture = `data:image/png;base64,${(await sharp(background).png().toBuffer()).toString('base64')}`;
  // Both calls raise the counter before either picture is ready. The first then finds that it is
  // no longer the last and leaves the clipboard alone, so only the second writes.
  await Promise.all([writeClipboardImage(picture), writeClipboardImage(picture)]);
  expect(write).toHaveBeenCalledTimes(1);
  const elsewhere = [new ClipboardItem({ 'text/plain': 'elsewhere' })];
  // The first reading, right after the clearing, finds nothing; the next finds a text. This
  // difference is how a copy made in another program is noticed.
  vi.spyOn(clipboard, 'read').mockResolvedValueOnce([]).mockResolvedValue(elsewhere);
  expect(await writeClipboardImage(picture)).toEqual({ ok: true, mark: '' });
  expect(write).toHaveBeenCalledTimes(1);
});

test('a copied picture is known by what lies beside it, and is not read again', async () => {
  // Holds the types last written, which the spy on `has` looks up.
  let there: string[] = [];
  vi.spyOn(clipboard, 'write').mockImplementation(async ([item]) => {
    there = [...(item?.types ?? [])];
  });
  vi.spyOn(clipboard, 'has').mockImplementation(async (type) => there.includes(type));
  const read = vi.spyOn(clipboard, 'read').mockResolvedValue([]);
  const background = { create: { width: 40, height: 20, channels: 3, background: '#456' } } as const;
  const copy = async () =>
    writeClipboardImage(`data:image/png;base64,${(await sharp(background).png().toBuffer()).toString('base64')}`);
  const [first, second] = [await copy(), await copy()];
  const marks = [first, second].map((answer) => (answer.ok ? answer.mark : ''));
  read.mockClear();
  expect(await readClipboard(marks[1])).toMatchObject({ mark: marks[1], dataURL: '' });
  expect(read).not.toHaveBeenCalled();
  expect(await readClipboard(marks[0])).toMatchObject({ mark: '' });
});

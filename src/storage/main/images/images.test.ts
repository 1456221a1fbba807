/*
 * Tests the way of a picture into a project or the asset library and back out, with real files in
 * a fresh user data folder for each test. The pictures are made once with sharp and shared, so
 * helpers that damage or extend one work on a copy. Storing is tried from data URLs, held results,
 * web addresses, chosen files, uploads and other projects, and the stored bytes, sizes, thumbnails
 * and messages are compared. The later tests turn to names that lead elsewhere, to large files and
 * to the asset library.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { type ImageFormat, imageSizeFromHeader } from '../../../contract/image-header';
import { holdReceived } from '../../../providers/main/received-pictures';
import { isNearby } from '../../../shell/main/network/nearby';
import { rememberFolders } from '../projects/known-folders';
import { newUserData, userChooses } from '../test-user-data';
import { thumbnailRoute } from '../thumbnails/thumbnail-route';
import { deleteAssetImage, readAssetImage, saveAssetImage } from './asset-images';
import { copyImage, deleteImage, listImages, readImage } from './image-store';
import { chooseImages, importImages, writeChosenImage } from './import-dialog';
import { copyImageFile, writeImage, writeImageFile } from './new-images';
import { pictureRoute } from './picture-route';
import { uploadRoute } from './upload-route';

// A spy keeps the real functions working, so the network tests get true answers except where one
// call is overridden.
vi.mock('../../../shell/main/network/nearby', { spy: true });

/** A photograph with enough in it that no format makes it trivial. */
const photo = sharp({
  create: { width: 90, height: 61, channels: 3, background: '#456', noise: { type: 'gaussian', mean: 120, sigma: 40 } },
});
const png = await photo.clone().png().toBuffer();
const jpg = await photo.clone().jpeg().toBuffer();
/**
 * At 30 pixels wide, a preview that is taken for the picture itself shows up as a wrong size.
 */
const small = {
  png: await photo.clone().resize(30).png().toBuffer(),
  jpg: await photo.clone().resize(30).jpeg().toBuffer(),
};
/**
 * The variants are there for their headers: a progressive JPEG states its size under another
 * marker than a plain one, and lossy, lossless and extended WebP each keep it in a different
 * place.
 */
const pictures: Record<string, [ImageFormat, Buffer]> = {
  png: ['png', png],
  jpg: ['jpg', jpg],
  'progressive jpg': [
    'jpg',
    await photo
      .clone()
      .jpeg({ progressive: true })
      .withExif({ IFD0: { Artist: 'A' } })
      .toBuffer(),
  ],
  gif: ['gif', await photo.clone().gif().toBuffer()],
  'lossy webp': ['webp', await photo.clone().webp().toBuffer()],
  'lossless webp': ['webp', await photo.clone().webp({ lossless: true }).toBuffer()],
  'webp with metadata': [
    'webp',
    await photo
      .clone()
      .webp()
      .withExif({ IFD0: { Artist: 'A' } })
      .toBuffer(),
  ],
  avif: ['avif', await photo.clone().avif().toBuffer()],
};

/** What phones put behind a photograph. */
const film = Buffer.concat([Buffer.from('\0\0\0\x18ftypmp42'), Buffer.alloc(300_000, 'film')]);

let folder: string;
let project: string;

// The returned function is run by vitest after the test and removes the folder.
beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  project = newProject('project');
  return userData.remove;
});

/**
 * A folder counts as a project here once it holds a project file and has been remembered; the
 * tests use a folder without either to be turned away.
 */
function newProject(name: string): string {
  const path = join(folder, name);
  mkdirSync(path);
  writeFileSync(join(path, 'project.vd'), `{"id":"${name}"}`);
  rememberFolders([path]);
  return path;
}

/**
 * The type is png unless given, even for other bytes: a project's store goes by the content, so
 * most tests can leave it wrong.
 */
const dataURL = (bytes: Buffer, type = 'png') => `data:image/${type};base64,${bytes.toString('base64')}`;
const storedFiles = () => listImages(project).then(({ names }) => names);

/** Puts a width into a PNG's header. */
function withWidth(width: number): Buffer {
  const changed = Buffer.from(png);
  // The width lies behind 8 bytes of signature, 4 of length and 4 of chunk name. The checksum of
  // the chunk is left as it was.
  changed.writeUInt32BE(width, 16);
  return changed;
}

/** A JPEG with a preview in a segment of its own, as cameras write it. */
function withPreview(preview: Buffer, picture = jpg): Buffer {
  const head = Buffer.from([0xff, 0xe2, 0, 0]);
  // The length counts its own two bytes but not the marker. It has 16 bits, so a preview can have
  // 65,533 bytes at most.
  head.writeUInt16BE(preview.length + 2, 2);
  return Buffer.concat([picture.subarray(0, 2), head, preview, picture.subarray(2)]);
}

/** A JPEG that would be measured as 16 × 16 by whoever takes its filling for a segment with a length. */
function withFalseSize(picture: Buffer): Buffer {
  const filling = Buffer.from([0xff, 0xd8, 0xff, 0, 0, 0]);
  // With a picture of L bytes, the false length at 4 leads to 4 + L. The 6 bytes here and the L -
  // 2 of the picture end at that same place, where the false size begins.
  filling.writeUInt16BE(picture.length, 4);
  const falseSize = Buffer.from([0xff, 0xc0, 0, 11, 8, 0, 16, 0, 16, 1, 1, 0x11, 0, 0xff, 0xd9]);
  return Buffer.concat([filling, picture.subarray(2), falseSize]);
}

/** A WebP with a preview in its camera data, as a converted photograph has it. */
function webpWithPreview(preview: Buffer): Buffer {
  const chunk = Buffer.from('EXIF\0\0\0\0');
  chunk.writeUInt32LE(preview.length, 4);
  const picture = Buffer.concat([pictures['lossy webp']?.[1] ?? png, chunk, preview]);
  // The container's length leaves out its first 8 bytes. It must be written anew, or the added
  // chunk would lie outside the picture.
  picture.writeUInt32LE(picture.length - 8, 4);
  return picture;
}

describe('storing a picture', () => {
  test.each(Object.entries(pictures))(
    '%s: found behind foreign bytes, measured, and read back as it was',
    async (_, [format, bytes]) => {
      // The header reader gives no size for an AVIF, so the 90 × 61 expected below must come from
      // decoding it.
      expect(imageSizeFromHeader(bytes, format)).toEqual(format === 'avif' ? null : { w: 90, h: 61 });
      const answer = await writeImage(project, dataURL(Buffer.concat([Buffer.from('wrapped:'), bytes])));
      expect(answer).toMatchObject({
        ok: true,
        w: 90,
        h: 61,
        name: expect.stringMatching(`^content-[0-9a-f-]{36}\\.${format}$`),
      });
      const name = answer.ok ? answer.name : '';
      // Equal bytes show that the 8 foreign ones in front were cut off and that nothing was
      // encoded again.
      expect(readFileSync(join(project, 'Content', name)).equals(bytes)).toBe(true);
      expect(await readImage(project, name)).toEqual({
        ok: true,
        dataURL: dataURL(bytes, format === 'jpg' ? 'jpeg' : format),
      });
    },
  );

  const afterEnd = (bytes: Buffer, length: number) => Buffer.concat([bytes, Buffer.alloc(length)]);
  // 300 bytes keep the mark by which an AVIF is known but not its whole content, so it is found
  // and then cannot be decoded.
  const cutAVIF = pictures.avif?.[1].subarray(0, 300) ?? png;
  // A row without a size expects that of the photograph. The film is longer than the 65,536 bytes
  // searched for an end mark, so that JPEG is accepted by walking its segments. In the WebP, the
  // preview is found first, but the WebP begins at 0 and wins.
  test.each([
    [
      'digits of the URL-safe kind, with blanks, without filling',
      `data:image/png;base64, ${jpg.toString('base64url')}`,
    ],
    ['a few bytes after a JPEG, which must be decoded then', dataURL(afterEnd(jpg, 100))],
    ['a photograph with the film that phones put behind it', dataURL(Buffer.concat([jpg, film]))],
    ['a JPEG, not the preview in it', dataURL(withPreview(small.png))],
    ['a JPEG by its own size, not by one that no decoder heeds', dataURL(withFalseSize(jpg))],
    ['a WebP, not the preview in it', dataURL(webpWithPreview(small.jpg))],
    ['an AVIF that cannot be decoded', dataURL(cutAVIF), { w: 0, h: 0 }],
  ])('takes %s', async (_, source, size = { w: 90, h: 61 }) => {
    expect(await writeImage(project, source)).toMatchObject({ ok: true, ...size });
  });

  // The messages tell how far a picture came. Where no whole one is found, the answer gives the
  // number of bytes. The JPEG with a smaller one inside gets further, because the end mark of the
  // inner one is taken for its own, and fails at decoding.
  test.each([
    ['another type', 'data:image/svg+xml;base64,PHN2Zy8+', '图片格式不支持（前缀 data:image/svg+xml;base64,PHN2Zy8+）'],
    ['a line break', `${dataURL(png)}\n`, `图片格式不支持（前缀 ${dataURL(png).slice(0, 40)}）`],
    [
      'an error page',
      dataURL(Buffer.from('<html>\n  502 Bad Gateway</html>')),
      '生成结果不完整或格式不支持（31 字节，内容：<html> 502 Bad Gateway</html>）',
    ],
    ['a PNG cut short', dataURL(png.subarray(0, 900)), /^生成结果不完整或格式不支持（900 字节/],
    ['a JPEG cut short', dataURL(jpg.subarray(0, 900)), /^生成结果不完整或格式不支持（900 字节/],
    [
      'a JPEG cut short that holds a whole smaller one',
      dataURL(withPreview(jpg, jpg.subarray(0, 900))),
      /^图片无法解码，可能没有保存完整（格式 jpg，/,
    ],
    ['a JPEG cut short before a film', dataURL(Buffer.concat([jpg.subarray(0, 900), film])), /^生成结果不完整/],
    ['a picture too wide to be shown', dataURL(withWidth(30_001)), '图片过大（30001×61），边长不能超过 30000 像素'],
  ])('refuses %s and leaves no file', async (_, source, msg) => {
    const answer = await writeImage(project, source);
    expect(answer).toEqual({ ok: false, msg: typeof msg === 'string' ? msg : expect.stringMatching(msg) });
    expect(await storedFiles()).toEqual([]);
  });

  test('a project folder that has gone is not made again', async () => {
    expect(await writeImage(join(folder, 'gone'), dataURL(png))).toEqual({
      ok: false,
      msg: '保存失败：文件或文件夹不存在，可能已被移动或删除',
    });
    // The message alone would not tell whether a folder had been made on the way.
    expect(readdirSync(folder)).not.toContain('gone');
  });

  test('as it has come from a service', async () => {
    const { address } = holdReceived(png);
    expect(await writeImage(project, address)).toMatchObject({ ok: true, w: 90, h: 61 });
    // One more digit makes an address under which nothing is held.
    expect(await writeImage(project, `${address}0`)).toMatchObject({ ok: false });
  });

  test('from a web address', async () => {
    const server = createServer((request, response) => {
      if (request.url?.endsWith('/photo')) response.end(png);
      else if (request.url?.endsWith('/cut')) response.end(png.subarray(0, 900));
      else response.writeHead(404).end();
    });
    // Port 0 lets the system pick a free one.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    // While this is set, requests to the made-up host below are answered by the local server.
    vi.stubEnv('STAND_IN_WEB', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
    const address = 'https://pictures.example';
    expect(await writeImage(project, `${address}/photo`)).toMatchObject({ ok: true, w: 90, h: 61 });
    // The server answers this with success, so the fault is found in the bytes and not in the
    // status.
    expect(await writeImage(project, `${address}/cut`)).toEqual({
      ok: false,
      msg: '下载的图片不完整或格式不支持，请重试',
    });
    expect(await writeImage(project, `${address}/none`)).toEqual({
      ok: false,
      msg: `下载图片失败：404 ${address}/none`,
    });
    // The address begins with http, but its protocol is httpfile: a look at the first letters
    // alone would let it through.
    expect(await writeImage(project, 'httpfile:///etc/passwd')).toMatchObject({ ok: false, msg: /^保存失败：/ });
    expect(await writeImage(project, 'http://127.0.0.1/photo')).toMatchObject({
      msg: expect.stringContaining('内部网络'),
    });
    vi.unstubAllEnvs();
    server.close();
  });

  test('from no name that leads home as soon as it is asked', async () => {
    // Counts connections, not requests: the server must not even be reached.
    const reached = vi.fn();
    const server = createServer((_request, response) => response.end(png)).on('connection', reached);
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    // When it was looked at, it led elsewhere.
    vi.mocked(isNearby).mockResolvedValueOnce(false);
    // The overridden look says that the address is not nearby, so the refusal has to come from a
    // later check, when the connection is made.
    expect(await writeImage(project, `http://127.0.0.1:${port}/photo`)).toMatchObject({ ok: false });
    expect(reached).not.toHaveBeenCalled();
    server.close();
  });
});

test('wherever a new picture comes from, it has its thumbnails at once, upright', async () => {
  // Orientation 6 asks for a quarter turn, so 1800 × 1200 is seen as 1200 × 1800.
  const sideways = await photo.clone().resize(1800, 1200).jpeg().withMetadata({ orientation: 6 }).toBuffer();
  writeFileSync(join(folder, 'a.jpg'), sideways);
  userChooses(join(folder, 'a.jpg'));
  const [chosen] = await chooseImages();
  const request = new Request('virda://studio/', { method: 'POST', body: new Uint8Array(sideways) });
  const written = await writeImage(project, dataURL(sideways, 'jpeg'));
  // In order: a data URL, a chosen file, an upload and a copy from another project. The copy needs
  // the name that the first one got.
  const answers = [
    written,
    await writeChosenImage(project, chosen?.place ?? -1),
    await (await uploadRoute([project], request)).json(),
    await copyImage(project, written.ok ? written.name : '', newProject('other')),
  ];
  // Each entry gives the size of the full picture, not its own, so the same numbers stand under
  // 32, 256 and 1024.
  const thumb = { ok: true, width: 1200, height: 1800 };
  for (const answer of answers) {
    expect(answer).toMatchObject({ ok: true, thumbs: { 32: thumb, 256: thumb, 1024: thumb } });
    const { thumbs } = answer as { thumbs: Record<number, { url: string }> };
    // The parts are decoded after the split, so that an encoded slash in a project's path does not
    // divide it.
    const shown = await thumbnailRoute(
      thumbs[1024]?.url.split('/').slice(1).map(decodeURIComponent) ?? [],
      new Request('virda://studio/'),
    );
    // The longer side becomes 1024, and 1200 × 1024 / 1800 = 682.7 is rounded to 683.
    expect(await sharp(await shown.arrayBuffer()).metadata()).toMatchObject({ width: 683, height: 1024 });
  }
});

test('a picture that browsers show in another way than other programs is stored so that all show the same', async () => {
  // This red half covers the left of a board 400 wide; the right stays cream.
  const half = { create: { width: 200, height: 150, channels: 3, background: '#d02020' } } as const;
  const wide = sharp({ create: { width: 400, height: 150, channels: 3, background: '#e8dcc8' } }).composite([
    { input: await sharp(half).png().toBuffer(), left: 0, top: 0 },
  ]);
  const board = sharp(await wide.png().toBuffer());
  // A quarter turn clockwise makes 400 × 150 into 150 × 400 and brings the red left half to the
  // top. The print has no orientation and stays 400 wide.
  const held = { orientation: 6 };
  for (const [name, file, width] of [
    ['held.webp', await board.clone().webp().withMetadata(held).toBuffer(), 150],
    ['held.png', await board.clone().png().withMetadata(held).toBuffer(), 150],
    ['print.jpg', await board.clone().toColourspace('cmyk').jpeg().withIccProfile('cmyk').toBuffer(), 400],
  ] as const) {
    writeFileSync(join(folder, name), file);
    const answer = await copyImageFile(project, join(folder, name));
    // The name stands on both sides so that a failure tells which picture it was.
    expect([name, answer]).toMatchObject([name, { ok: true, w: width, thumbs: { 1024: { width } } }]);
    const stored = sharp(readFileSync(join(project, 'Content', answer.ok ? answer.name : '')));
    // A file without an orientation counts as upright, which is 1.
    const { orientation = 1, space, ...size } = await stored.metadata();
    expect([name, orientation, space, size.width]).toEqual([name, 1, 'srgb', width]);
    // Where the camera was held upright, the first half is above.
    const corners = [...(await stored.removeAlpha().resize(2, 2, { fit: 'fill', kernel: 'nearest' }).raw().toBuffer())];
    // Of the 2 × 2 pixels, the first three values are the corner above left and the last three the
    // one below right. These are red and cream whether the halves lie side by side or one above
    // the other, so one expectation serves all three files.
    const seen = [...corners.slice(0, 3), ...corners.slice(-3)];
    const off = [0xd0, 0x20, 0x20, 0xe8, 0xdc, 0xc8].map((value, place) => Math.abs(value - (seen[place] ?? 0)));
    // Lossy formats and the way through CMYK shift colours a little; a picture turned wrongly or
    // with false colours is much further off.
    expect(Math.max(...off), name).toBeLessThan(16);
  }
});

test('no name leads out of the folder of stored pictures', async () => {
  const answer = await writeImage(project, dataURL(png));
  const name = answer.ok ? answer.name : '';
  const other = newProject('other');
  // Empty and dotted names, both kinds of slash, a full path and a drive letter: each could lead
  // to another place on some system.
  for (const bad of ['', '.', '..', '../project.vd', '..\\project.vd', `${project}/project.vd`, 'C:project.vd']) {
    expect(await readImage(project, bad)).toEqual({ ok: false });
    expect(await deleteImage(project, bad)).toEqual({ ok: false });
    expect(await copyImage(project, bad, other)).toEqual({ ok: false, msg: '图片复制参数无效' });
    expect((await pictureRoute([project, bad], new Request('virda://studio/'))).status).toBe(404);
  }
  // The refused deletions have left the project file as it was.
  expect(readFileSync(join(project, 'project.vd'), 'utf8')).toContain('project');

  const copies = [await copyImage(project, name, other), await copyImage(project, name, other)];
  expect(new Set(copies.map((copy) => copy.ok && copy.name)).size).toBe(2);
  expect(await deleteImage(project, name)).toEqual({ ok: true });
  // Deleting once more succeeds too, as the file is gone either way.
  expect(await deleteImage(project, name)).toEqual({ ok: true });
  expect(await copyImage(project, name, other)).toEqual({ ok: false, msg: '源项目图片不存在' });
});

test('the page gets stored pictures of projects, and nothing else', async () => {
  const answer = await writeImage(project, dataURL(jpg));
  const name = answer.ok ? answer.name : '';
  const ask = (...parts: string[]) => pictureRoute(parts, new Request('virda://studio/'));
  const picture = await ask(project, name);
  // The picture is served byte for byte, not encoded again.
  expect(Buffer.from(await picture.arrayBuffer()).equals(jpg)).toBe(true);
  expect(picture.headers.get('content-type')).toBe('image/jpeg');
  // A stored name is made for one picture, so the page may keep what it got.
  expect(picture.headers.get('cache-control')).toContain('immutable');

  writeFileSync(join(project, 'Content', 'foreign.js'), 'alert(1)');
  // The type is image/ with the file's ending behind it, so a script is not handed out under a
  // script's type.
  expect((await ask(project, 'foreign.js')).headers.get('content-type')).toBe('image/js');
  const noProject = join(folder, 'private');
  mkdirSync(join(noProject, 'Content'), { recursive: true });
  // The photograph is really there, so the 404 below is owed to the folder, which is no known
  // project.
  writeFileSync(join(noProject, 'Content', 'photo.jpg'), jpg);
  expect((await ask(noProject, 'photo.jpg')).status).toBe(404);
  expect((await ask(project, name, 'more')).status).toBe(404);
});

test('chosen files travel as they are, whatever their extension looks like', async () => {
  writeFileSync(join(folder, 'A.JPG'), jpg);
  // Choosing nothing stands for a dialog that was closed.
  userChooses();
  expect(await importImages()).toEqual([]);
  userChooses(join(folder, 'A.JPG'));
  expect(await importImages()).toEqual([{ name: 'A.JPG', dataURL: dataURL(jpg, 'jpeg') }]);
  userChooses(join(folder, 'gone.png'));
  // This request throws instead of answering with ok: false, and the message names the file.
  await expect(importImages()).rejects.toThrow('无法读取 gone.png：文件或文件夹不存在，可能已被移动或删除');
});

test('a file of the user’s is stored as it is, or refused with a reason that helps', async () => {
  const send = async (file: Buffer, folder = project, method = 'POST') => {
    // A GET request must not have a body, or its constructor throws.
    const body = method === 'POST' ? new Uint8Array(file) : null;
    return uploadRoute([folder], new Request('virda://studio/', { method, body }));
  };
  const stored = (await (await send(jpg)).json()) as { name: string };
  expect(stored).toMatchObject({ ok: true, name: expect.stringMatching(/^content-.*\.jpg$/), w: 90, h: 61 });
  expect(readFileSync(join(project, 'Content', stored.name)).equals(jpg)).toBe(true);

  const unreadable = '图片无法解码，可能没有保存完整，或格式不支持';
  // Really this wide, unlike the PNG with a changed header: it decodes and is refused for its size
  // alone.
  const wide = await sharp({ create: { width: 30_001, height: 1, channels: 3, background: '#888' } })
    .png()
    .toBuffer();
  // Half of each format, AVIF included. From an engine, an AVIF that cannot be decoded is kept; a
  // user's file can be sent again and is refused.
  const cut = Object.values(pictures).map(([, whole]) => whole.subarray(0, whole.length / 2));
  for (const [file, msg] of [
    [Buffer.from('客户要求：暖色'), unreadable],
    [Buffer.concat([Buffer.from('\0\0\0 ftypheic'), jpg]), '这是 HEIC 照片，请先转换为 JPG 或 PNG'],
    ...cut.map((file) => [file, unreadable] as const),
    [wide, '图片过大（30001×1），边长不能超过 30000 像素'],
  ] as const) {
    expect(await (await send(file)).json()).toEqual({ ok: false, msg });
  }
  for (const [, whole] of Object.values(pictures)) expect(await (await send(whole)).json()).toMatchObject({ ok: true });
  // Another method is refused, and so is a bare folder name that is no remembered path.
  expect([(await send(jpg, project, 'GET')).status, (await send(jpg, 'project')).status]).toEqual([404, 404]);
});

test('a large file, of which only the ends are looked at, is stored or refused like any other', async () => {
  // Strong noise compresses badly, which keeps the files as large as the check in the loop
  // demands.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  const large = sharp({ create: { width: 1200, height: 900, channels: 3, background: '#456', noise } });
  const [largeJPG, largePNG] = [await large.clone().jpeg().toBuffer(), await large.png().toBuffer()];
  const tooWide = Buffer.from(largePNG);
  // Only the header claims 30,001 pixels, so the refusal must come from reading it.
  tooWide.writeUInt32BE(30_001, 16);
  for (const [name, file, isStored] of [
    ['whole.jpg', largeJPG, true],
    ['whole.png', largePNG, true],
    ['preview.jpg', withPreview(small.jpg, largeJPG), true],
    ['film.jpg', Buffer.concat([largeJPG, film]), true],
    ['wrapped.jpg', Buffer.concat([Buffer.from('wrapped:'), largeJPG]), true],
    ['cut.jpg', largeJPG.subarray(0, -5000), false],
    ['wide.png', tooWide, false],
  ] as const) {
    expect(file.length).toBeGreaterThan(400_000);
    const path = join(folder, name);
    // The source is read-only, and a copy must succeed all the same.
    writeFileSync(path, file, { mode: 0o444 });
    // The same file goes in once by its path and once as bytes; both ways must agree on storing or
    // refusing it.
    const answers = [await copyImageFile(project, path), await writeImageFile(project, file)];
    // Names are random and thumbnail addresses differ between the two, so the stored length and
    // the thumbnail sizes are compared instead. Read as latin1, each byte is one character.
    const [copied, written] = answers.map((answer) => ({
      ...answer,
      name: answer.ok && readFileSync(join(project, 'Content', answer.name), 'latin1').length,
      thumbs: answer.ok && Object.keys(answer.thumbs ?? {}),
    }));
    expect([name, copied]).toEqual([name, written]);
    expect(copied?.ok).toBe(isStored);
  }
});

test('chosen files are stored by their places, also after the next choice', async () => {
  const sideways = await photo.clone().jpeg().withMetadata({ orientation: 6 }).toBuffer();
  for (const name of ['a.jpg', 'b.jpg', 'c.jpg']) writeFileSync(join(folder, name), sideways);
  userChooses(join(folder, 'a.jpg'), join(folder, 'b.jpg'));
  const [first, second] = await chooseImages();
  userChooses(join(folder, 'c.jpg'));
  expect(await chooseImages()).toMatchObject([{ name: 'c.jpg' }]);
  // Goes after the choice was made, so the failure shows up when the file is stored.
  rmSync(join(folder, 'b.jpg'));
  expect(first).toMatchObject({ name: 'a.jpg', size: { width: 61, height: 90 } });
  // The second choice has not taken the places of the first away.
  expect(await writeChosenImage(project, first?.place ?? -1)).toMatchObject({ ok: true });
  expect(await writeChosenImage(project, second?.place ?? -1)).toEqual({
    ok: false,
    msg: '文件无法读取：文件或文件夹不存在，可能已被移动或删除',
  });
});

test('the asset library stores a picture with a small copy, upright', async () => {
  const sideways = await photo.clone().jpeg().withMetadata({ orientation: 6 }).toBuffer();
  // The capital letters are on purpose: the type is matched in any case, and the ending becomes
  // .jpg.
  const saved = await saveAssetImage(dataURL(sideways, 'JPEG'));
  if (!saved.ok) throw new Error(saved.msg);
  expect(saved).toMatchObject({ name: /^asset-.*\.jpg$/, width: 61, height: 90, label: '图片素材' });
  const thumb = Buffer.from(saved.thumb.replace('data:image/webp;base64,', ''), 'base64');
  // The small copy is limited to 360 pixels, so a picture of 61 × 90 is turned upright but not
  // enlarged.
  expect(await sharp(thumb).metadata()).toMatchObject({ width: 61, height: 90 });
  // The stored file keeps its bytes and its orientation mark; the turning is done in the small
  // copy.
  expect(await readAssetImage(saved.name)).toEqual({ ok: true, dataURL: dataURL(sideways, 'jpeg') });

  // The library goes by the declared type. Bytes that do not decode are stored too, with a size of
  // 0 and no small copy.
  expect(await saveAssetImage(dataURL(Buffer.from('no picture')), '木纹')).toMatchObject({
    ok: true,
    width: 0,
    thumb: '',
    label: '木纹',
  });
  // GIF is an ending that the library knows, but not a type that it takes from a data URL.
  expect(await saveAssetImage(dataURL(png, 'gif'))).toEqual({ ok: false, msg: '缺少可保存的图片数据' });
  // What remains without the folder is accounts.json, which does not look like a name of the
  // library.
  expect(await readAssetImage('../accounts.json')).toEqual({ ok: false, msg: '资产图片名称无效' });
  expect(await deleteAssetImage('accounts.json')).toEqual({ ok: false });
  expect(await deleteAssetImage(saved.name)).toEqual({ ok: true });
  expect(await readAssetImage(saved.name)).toMatchObject({ ok: false });
});

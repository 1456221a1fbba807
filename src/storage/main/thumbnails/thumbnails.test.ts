/*
 * Tests the thumbnails from writing to the answer that the page gets, on real files in a temporary
 * folder. Most tests write through `writeThumbnail`, then look through `readThumbnail`, the index
 * or the route, which must agree about what is there. Damage, older files and foreign files are
 * put on the disk by hand. Times of files matter throughout, since both the names of thumbnails
 * and the reuse of an index depend on them.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import * as promises from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import { rememberFolders } from '../projects/known-folders';
import { newUserData } from '../test-user-data';
import { readThumbnail } from './read-thumbnail';
import { thumbCacheInfo } from './thumbnail-files';
import { buildThumbIndex, forgetThumbIndex } from './thumbnail-index';
import { thumbnailRoute } from './thumbnail-route';
import { writeThumbnail } from './write-thumbnail';

// With `spy`, the real functions still run, but their calls are counted and a single one can be
// made to fail.
vi.mock('node:fs/promises', { spy: true });

const PHOTO = 'content-1.jpg';
let project: string;
let thumbs: string;

beforeEach(() => {
  const userData = newUserData();
  // The space, the ampersand and the Chinese letters make sure that addresses work only when the
  // folder is encoded and decoded rightly.
  project = join(userData.folder, '客厅 A&B');
  thumbs = join(project, 'cache', 'thumbs');
  mkdirSync(join(project, 'Content'), { recursive: true });
  writeFileSync(join(project, 'project.vd'), '{"id":"p"}');
  rememberFolders([project]);
  // No real picture is needed here: the fingerprint is made from the name, size and time of the
  // file, and its content is not decoded in these tests.
  writeFileSync(join(project, 'Content', PHOTO), 'a photograph');
  // Vitest runs the function returned here after each test, which removes the folder and restores
  // the mocks.
  return userData.remove;
});

/** A picture of this size as the window sends it, made from one of 4000 × 3000 unless told otherwise. */
async function payload(longSide: number, type: 'webp' | 'jpeg' | 'png' = 'webp', full = { width: 4000, height: 3000 }) {
  // The sides keep the 4:3 of the default original: a long side of 256 gives 256 × 192.
  const size = { width: longSide, height: Math.round((longSide * 3) / 4) };
  const bytes = await sharp({ create: { ...size, channels: 3, background: '#a86' } })
    .toFormat(type)
    .toBuffer();
  return { dataURL: `data:image/${type};base64,${bytes.toString('base64')}`, ...full };
}

/**
 * Cuts off the fingerprint of 20 digits and the hyphen after it, which leaves names such as
 * `32.webp`.
 */
const files = () => readdirSync(thumbs).map((name) => name.slice(21));

/** What the page gets at an address of its own. */
async function load(url = ''): Promise<Response> {
  // The first part, `thumbnails`, is dropped, as the route expects only folder and file. Splitting
  // comes before decoding, or the slashes within the project's path would be taken for separators.
  return thumbnailRoute(url.split('/').slice(1).map(decodeURIComponent), new Request('virda://studio/'));
}

// The pairs stand on both sides of each limit: 64 is the last edge for 32, and 256 the last for
// 256. Zero counts as no edge given, so both get 256.
test.each([
  [1, 32],
  [64, 32],
  [65, 256],
  [256, 256],
  [257, 1024],
  [2000, 1024],
  [0, 256],
  [undefined, 256],
])('an edge of %s is served by the tier %i', async (edge, tier) => {
  expect(await thumbCacheInfo(project, PHOTO, edge)).toMatchObject({ size: tier });
});

test('a stored thumbnail is found again and reaches the page, until its picture changes', async () => {
  const sent = await payload(256);
  expect(await readThumbnail(project, PHOTO, 256)).toEqual({ ok: false });
  const written = await writeThumbnail(project, PHOTO, 256, sent);
  // An edge of 200 falls into the same tier as the 256 that was written.
  const found = await readThumbnail(project, PHOTO, 200);
  expect(found).toEqual({ ...written, mime: 'image/webp', width: 4000, height: 3000 });
  const answer = await load(found.ok ? found.url : '');
  expect(answer.headers.get('content-type')).toBe('image/webp');
  expect(Buffer.from(await answer.arrayBuffer()).toString('base64')).toBe(sent.dataURL.split(',')[1]);

  // A new time alone changes the fingerprint, so the stored files no longer belong to the picture.
  utimesSync(join(project, 'Content', PHOTO), 1, 1);
  expect(await readThumbnail(project, PHOTO, 256)).toEqual({ ok: false });
  await writeThumbnail(project, PHOTO, 256, sent);
  // Each thumbnail is a picture and its metadata. Those of the former state stay, so two states
  // make four files.
  expect(files()).toHaveLength(4);
});

test('a thumbnail in another format takes the place of the old one', async () => {
  await writeThumbnail(project, PHOTO, 32, await payload(32, 'png'));
  // Both writes run at once for the same tier, so they compete for the same metadata file.
  await Promise.all([
    writeThumbnail(project, PHOTO, 32, await payload(32, 'jpeg')),
    writeThumbnail(project, PHOTO, 32, await payload(32)),
  ]);
  // Whichever of the two came last.
  const [meta, picture, ...others] = files().sort((one, other) => other.length - one.length);
  // Sorted by length, `32.meta.json` comes first and the one picture second. A png left behind, or
  // the loser of the two writes, would show up in `others`.
  expect([meta, others]).toEqual(['32.meta.json', []]);
  expect(await readThumbnail(project, PHOTO, 32)).toMatchObject({ url: expect.stringMatching(`-${picture}$`) });
});

// Edges of 512 and 768 belong to the tier 1024 as well. From an original of 4000 × 3000, at least
// 1023 pixels are needed, one less than the tier because of rounding. From one of 500 × 375 the
// limit is 499, so 500 are enough.
test('no smaller picture is stored for the largest tier, unless the original has no more', async () => {
  const small = { width: 500, height: 375 };
  for (const [edge, sent, ok] of [
    [512, await payload(512), false],
    [768, await payload(768, 'jpeg'), false],
    [1024, await payload(512), false],
    [512, await payload(500, 'png', small), true],
    [1024, await payload(1024), true],
    [1024, await payload(1023, 'jpeg'), true],
  ] as const) {
    expect(await writeThumbnail(project, PHOTO, edge, sent)).toMatchObject({ ok });
  }
});

test('a small picture that an earlier version stored for the largest tier is not shown, so that it is made anew', async () => {
  await writeThumbnail(project, PHOTO, 1024, await payload(1024));
  const found = await readThumbnail(project, PHOTO, 1024);
  const url = found.ok ? found.url : '';
  expect((await load(url)).status).toBe(200);
  const file = join(thumbs, url?.split('/').at(-1) ?? '');
  // Only the picture is replaced. The metadata still tells of 4000 × 3000, by which the route sees
  // that 512 pixels are too few.
  writeFileSync(file, Buffer.from((await payload(512)).dataURL.split(',')[1] ?? '', 'base64'));
  expect((await load(url)).status).toBe(404);
});

test('nothing but thumbnails of projects reaches the page', async () => {
  await writeThumbnail(project, PHOTO, 32, await payload(32));
  const [meta = ''] = readdirSync(thumbs).filter((name) => name.endsWith('.json'));
  const thumbnail = meta.replace('.meta.json', '.webp');
  // This folder gets a true thumbnail under a valid name, so that nothing but the folder itself
  // can be the reason for refusing it.
  const noProject = join(project, '..', 'other');
  mkdirSync(join(noProject, 'cache', 'thumbs'), { recursive: true });
  copyFileSync(join(thumbs, thumbnail), join(noProject, 'cache', 'thumbs', thumbnail));
  // In turn: metadata, a path leading out of the folder, one part too many, no file at all, and a
  // folder that is no project.
  for (const parts of [
    [project, meta],
    [project, '../../project.vd'],
    [project, thumbnail, 'more'],
    [project],
    [noProject, thumbnail],
  ]) {
    expect((await thumbnailRoute(parts, new Request('virda://studio/'))).status).toBe(404);
  }
});

test('what cannot be stored or found is no error', async () => {
  const sent = await payload(32);
  expect(await writeThumbnail(project, '../project.vd', 32, sent)).toEqual({ ok: false });
  expect(await readThumbnail(project, '../project.vd', 32)).toEqual({ ok: false });
  // GIF is not among the formats that a thumbnail may be sent in.
  expect(await writeThumbnail(project, PHOTO, 32, { ...sent, dataURL: 'data:image/gif;base64,AAAA' })).toEqual({
    ok: false,
  });
  expect(await writeThumbnail(project, 'gone.jpg', 32, sent)).toMatchObject({ ok: false, msg: expect.any(String) });
  // Only the next write fails, as on a full disk; after that the real function is back.
  vi.mocked(promises.writeFile).mockRejectedValueOnce(Object.assign(new Error(), { code: 'ENOSPC' }));
  expect(await writeThumbnail(project, PHOTO, 32, sent)).toEqual({ ok: false, msg: '磁盘空间不足' });
  // Neither a picture nor metadata may remain from the failed attempts.
  expect(readdirSync(thumbs)).toEqual([]);
});

test('the index names what is there for the pictures as they are now', async () => {
  expect(await buildThumbIndex(project)).toEqual({});
  const other = join(project, 'Content', 'content-2.PNG');
  writeFileSync(other, 'another');
  const sent = await payload(32);
  for (const name of [PHOTO, 'content-2.PNG']) await writeThumbnail(project, name, 32, sent);
  await writeThumbnail(project, PHOTO, 1024, await payload(1024));
  // Of a thumbnail that has lost a file, and of a picture that has changed, nothing is left.
  await writeThumbnail(project, PHOTO, 256, await payload(256));
  // The metadata stays behind without its picture, and the index must not name such a thumbnail.
  rmSync(join(thumbs, readdirSync(thumbs).find((name) => name.endsWith('256.webp')) ?? ''));
  // The new time gives this picture another fingerprint, under which no thumbnail lies.
  utimesSync(other, 1, 1);

  const index = await buildThumbIndex(project);
  // The index does not open the metadata of today's thumbnails, so their full size is given as 0,
  // not known.
  const large = { ok: true, url: expect.stringMatching(/^thumbnails\/.*-1024\.webp$/), width: 0, height: 0 };
  const tiny = { ...large, url: expect.stringMatching(/-32\.webp$/), dataURL: sent.dataURL };
  expect(index).toEqual({
    32: { [PHOTO]: tiny },
    256: {},
    512: {},
    768: {},
    1024: { [PHOTO]: large },
  });
  expect((await load(index[1024]?.[PHOTO]?.url)).status).toBe(200);
});

test('a thumbnail that a power cut has emptied is made anew, once', async () => {
  const sent = await payload(32);
  await writeThumbnail(project, PHOTO, 32, sent);
  const file = join(thumbs, readdirSync(thumbs).find((name) => name.endsWith('.webp')) ?? '');
  // The file keeps its name and length but has no image header any more, so listing the folder is
  // not enough to notice it.
  writeFileSync(file, Buffer.alloc(readFileSync(file).length));
  // Long ago: what is written next must not fall into the same moment.
  utimesSync(thumbs, 1, 1);
  expect((await buildThumbIndex(project))[32]).toEqual({});
  await writeThumbnail(project, PHOTO, 32, sent);
  // The write has changed the time of the folder, and with it the signature, so the index from
  // before is not used again.
  expect((await buildThumbIndex(project))[32]?.[PHOTO]?.dataURL).toBe(sent.dataURL);
});

test('a foreign project names no address that the page would ask, and no picture that fills its memory', async () => {
  const [sent, huge] = [await payload(32), await payload(5000)];
  await writeThumbnail(project, PHOTO, 32, sent);
  const name = readdirSync(thumbs).find((file) => file.endsWith('.webp')) ?? '';
  for (const brought of ['//stranger/share/a.png', huge.dataURL]) {
    // `thumbs-32.json` lies beside the `thumbs` folder, not in it. Writing it may leave the
    // signature as it was, and the kept index would then hide what is tested here.
    forgetThumbIndex(project);
    writeFileSync(join(project, 'cache', 'thumbs-32.json'), JSON.stringify({ [name]: brought }));
    // Whatever the brought file claims for this name, the data URL must be that of the stored
    // thumbnail.
    expect((await buildThumbIndex(project))[32]?.[PHOTO]?.dataURL).toBe(sent.dataURL);
  }
  await writeThumbnail(project, PHOTO, 256, huge);
  // The index still names this file, as it opens no pictures above the smallest tier. The route
  // refuses it: 5000 pixels are more than twice 256.
  expect((await load((await buildThumbIndex(project))[256]?.[PHOTO]?.url)).status).toBe(404);
});

test('the index is built once for all who ask, and again when a folder has changed or it was let go', async () => {
  await writeThumbnail(project, PHOTO, 32, await payload(32));
  const listings = () => vi.mocked(promises.readdir).mock.calls.length;
  const before = listings();
  await Promise.all([buildThumbIndex(project), buildThumbIndex(project)]);
  await buildThumbIndex(project);
  // One build lists two folders, that of the thumbnails and that of the pictures. The two calls at
  // once share a build and the third finds its index kept, so there are two listings and not six.
  expect(listings()).toBe(before + 2);
  forgetThumbIndex(project);
  await buildThumbIndex(project);
  expect(listings()).toBe(before + 4);
  // The new files change the folder's time, so this index is built again without being let go.
  await writeThumbnail(project, PHOTO, 256, await payload(256));
  expect((await buildThumbIndex(project))[256]).toHaveProperty([PHOTO]);
});

test('thumbnails of the older form are read, and converted when the index is built', async () => {
  const older = await payload(256, 'jpeg');
  const spoilt = await payload(512, 'jpeg');
  mkdirSync(thumbs, { recursive: true });
  for (const [edge, content] of [
    [256, older],
    [1024, spoilt],
  ] as const) {
    // The older form has the same base name, with `.json` straight after the tier and the payload
    // as its content.
    writeFileSync(`${(await thumbCacheInfo(project, PHOTO, edge))?.base}.json`, JSON.stringify(content));
  }
  // Reading gives the data URL itself, without an address, and leaves the file for the index to
  // convert.
  expect(await readThumbnail(project, PHOTO, 256)).toEqual({ ok: true, ...older });
  expect(await readThumbnail(project, PHOTO, 1024)).toEqual({ ok: false });

  const entry = { ok: true, url: expect.stringMatching(/-256\.jpg$/), width: 4000, height: 3000 };
  expect(await buildThumbIndex(project)).toMatchObject({ 256: { [PHOTO]: entry }, 1024: {} });
  // The file for 1024 was too small to be converted and is removed all the same, so only the two
  // files of the tier 256 are left.
  expect(files().sort()).toEqual(['256.jpg', '256.meta.json']);
  const meta = readdirSync(thumbs).find((name) => name.endsWith('.meta.json')) ?? '';
  expect(JSON.parse(readFileSync(join(thumbs, meta), 'utf8'))).toMatchObject({ source: PHOTO, edge: 256, width: 4000 });
  expect(existsSync(join(thumbs, meta.replace('meta.json', 'json')))).toBe(false);
});

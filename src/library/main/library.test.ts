/*
 * Sends the library's requests as the page would and then looks at both the answers and the files
 * on disk. Each test starts with a new user data folder and a project that holds one picture.
 * `keepPicture` copies that picture into the library before any entry names it; `entry`, `image`
 * and `workflow` make what is then saved around it. Damaged entries, exchange files and traces of
 * a crash are written by hand, past the requests, because saving would not produce them.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { dialog } from 'electron';
import sharp from 'sharp';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Asset, IncomingAsset, ListedAsset, StoredAsset } from '../../contract/library';
import { effortOf } from '../../contract/test-effort';
import { registerStorageRequests } from '../../storage/main';
import { rememberFolders } from '../../storage/main/projects/known-folders';
import { newUserData, pageRequests, userChooses } from '../../storage/main/test-user-data';
import { writeLibrary } from './export-assets';
import { assetPreviewRoute, registerLibraryRequests } from './index';

/** Larger than what is written, or read, at a time. */
const photograph = await sharp({
  create: {
    width: 900,
    height: 600,
    channels: 3,
    background: '#456',
    noise: { type: 'gaussian', mean: 99, sigma: 50 },
  },
})
  .png()
  .toBuffer();

let folder: string;
let project: string;
let ask: (name: string, payload?: unknown) => Promise<unknown>;

beforeEach(async () => {
  const userData = newUserData();
  folder = userData.folder;
  project = join(folder, '别墅');
  mkdirSync(join(project, 'Content'), { recursive: true });
  writeFileSync(join(project, 'Content', 'content-a.png'), photograph);
  await rememberFolders([project]);
  // The storage requests are needed as well: `asset:copyImage`, which brings pictures into the
  // library, is not among the library's own.
  const request = pageRequests(() => {
    registerStorageRequests();
    registerLibraryRequests();
  });
  ask = async (name, payload) => {
    const reply = (await request(name as never, payload)) as { answer: unknown; failure?: string };
    // A failure comes back as part of the reply; thrown here, it lets tests use `rejects`.
    if (reply.failure !== undefined) throw new Error(reply.failure);
    return reply.answer;
  };
  // Vitest runs a function that `beforeEach` returns after the test.
  return userData.remove;
});

const inLibrary = (...path: string[]) => join(folder, 'user-data', 'asset-library', ...path);
const pictures = () => readdirSync(inLibrary('images'));
const names = async () => ((await ask('library:list')) as { assets: Asset[] }).assets.map(({ name }) => name);

async function keepPicture(): Promise<string> {
  const { name } = (await ask('asset:copyImage', { projectPath: project, name: 'content-a.png' })) as { name: string };
  return name;
}

/**
 * The name is the id unless `fields` says otherwise, so `names` answers ids in most tests.
 */
function entry(id: string, createdAt: number, fields: Partial<Asset>): Partial<Asset> {
  return { id, createdAt, name: id, category: '', description: '', version: 1, preview: '', ...fields };
}

const image = (file: string) => ({ file, label: '客厅', room: '客厅', width: 900, height: 600, preview: '' });

/**
 * The graph knows its picture by the name it had in the project; `pictures` says which library
 * file that is.
 */
function workflow(file: string): Partial<Asset> {
  const graph = { version: 1, nodes: [{ id: 'n', type: 'image', src: 'content-a.png' }], edges: [] } as const;
  return { graph: { ...graph, nodes: [...graph.nodes], edges: [] }, pictures: [{ name: 'content-a.png', file }] };
}

// `shared` is named by both entries, `own` by the first alone, so deleting the first takes only
// `own` along.
test('a picture goes with the last entry that names it, and stays while any entry cannot be read', async () => {
  const [shared, own] = [await keepPicture(), await keepPicture()];
  await ask('library:save', entry('one', 1, { kind: 'images', images: [image(shared), image(own)] }));
  await ask('library:save', entry('two', 2, workflow(shared)));
  expect(await names()).toEqual(['two', 'one']);

  await ask('library:delete', 'one');
  expect(pictures()).toEqual([shared]);
  await ask('library:release', [shared, '../../accounts.json']);
  expect(pictures()).toEqual([shared]);

  // Cut off in the middle, this counts as damaged. From here on no picture may go, since the file
  // might name it: `shared` stays although the new version of `two` no longer has it.
  writeFileSync(inLibrary('entries', 'three.json'), '{"name":"三","ima');
  const next = await keepPicture();
  await ask('library:save', entry('two', 3, workflow(next)));
  expect(pictures().sort()).toEqual([shared, next].sort());
  expect(await ask('library:list')).toMatchObject({
    assets: [{ id: 'two', kind: 'workflow', nodes: 1 }],
    damaged: ['three'],
  });

  // Still damaged, but with the whole name of `shared` in it. Deleting the entry finds that name
  // in the raw text, and with no damaged file left the picture can go. `next` stays because `two`
  // names it.
  writeFileSync(inLibrary('entries', 'three.json'), `{"images":[{"file":"${shared}"},{"file":"ass`);
  await ask('library:delete', 'three');
  expect([await names(), pictures()]).toEqual([['two'], [next]]);
});

test('the library goes into a file and comes back from it with every picture, on another computer, too', async () => {
  const [first, second] = [await keepPicture(), await keepPicture()];
  await ask('library:save', entry('b', 2, workflow(first)));
  // No file lies behind `asset-gone.png`: the export writes that image without its data, and the
  // import counts it as missing.
  await ask('library:save', entry('a', 1, { kind: 'images', images: [image(second), image('asset-gone.png')] }));
  const path = join(folder, '资产.json');
  const save = vi.spyOn(dialog, 'showSaveDialog').mockResolvedValue({ canceled: false, filePath: path });
  expect(await ask('library:export')).toBe(2);
  expect(save.mock.lastCall?.[0]).toMatchObject({
    defaultPath: expect.stringMatching(/[\\/]岚筑资产库-\d{4}-\d\d-\d\d\.json$/),
  });
  const written = readFileSync(path, 'utf8');
  expect(written.startsWith('{\n  "version": 2,\n  "exportedAt": ')).toBe(true);
  // The file is put together from pieces, yet must look as if it had been written in one go with
  // an indent of two.
  expect(JSON.stringify(JSON.parse(written), null, 2)).toBe(written);

  userChooses(path);
  // The newest entry is written first, so the workflow comes before the set of images.
  const [flow, set] = (await ask('library:import')) as IncomingAsset[];
  expect(flow).toMatchObject({ name: 'b', missing: 0, pictures: [{ name: 'content-a.png' }] });
  expect(set).toMatchObject({ kind: 'images', missing: 1, images: [{ width: 900 }, { label: '客厅', missing: true }] });
  const brought = [flow?.pictures?.[0]?.file, set?.images?.[0]?.file];
  for (const file of brought) expect(readFileSync(inLibrary('images', file ?? '')).equals(photograph)).toBe(true);
  // Pictures that come in get new names, even when the same bytes are already here.
  expect(new Set([...brought, first, second]).size).toBe(4);
});

test('the page gets the small copy of a picture as the entry’s preview, and no other file', async () => {
  const { name, thumb } = (await ask('asset:copyImage', {
    projectPath: project,
    name: 'content-a.png',
  })) as StoredAsset;
  await ask('library:save', entry('set', 7, { kind: 'images', images: [image(name)], preview: thumb }));
  const { assets } = (await ask('library:list')) as { assets: ListedAsset[] };
  // The route is given the path without its first part.
  const serve = (path: string) => assetPreviewRoute(path.split('/').slice(1), new Request('virda://studio/'));
  const answer = await serve(assets[0]?.preview ?? '');
  expect(await sharp(await answer.arrayBuffer()).metadata()).toMatchObject({ format: 'webp', width: 360 });
  // The encoded slashes keep this one part of the path, as an id that tries to lead to an entry's
  // file.
  expect((await serve('library-previews/..%2Fentries%2Fset')).status).toBe(404);
});

test('a library that no program could read as one text goes into several files, and replaces no other file', async () => {
  // An empty recipe is enough to make an entry.
  for (const [place, id] of ['a', 'b', 'c'].entries()) await ask('library:save', entry(id, place, { recipe: {} }));
  const path = join(folder, '资产.json');
  writeFileSync(join(folder, '资产-2.json'), 'mine');
  vi.spyOn(dialog, 'showSaveDialog').mockResolvedValue({ canceled: false, filePath: path });
  // With so low a limit, no two entries fit into one file. As the name with 2 is taken, the
  // further files get 3 and 4.
  expect(await writeLibrary(300)).toBe(3);
  const files = readdirSync(folder).filter((name) => name.startsWith('资产'));
  expect(files.sort()).toEqual(['资产-2.json', '资产-3.json', '资产-4.json', '资产.json']);
  expect(readFileSync(join(folder, '资产-2.json'), 'utf8')).toBe('mine');
  userChooses(...files.filter((name) => name !== '资产-2.json').map((name) => join(folder, name)));
  expect(await ask('library:import')).toHaveLength(3);
});

test('nothing that a file from a stranger says leads to a file here', async () => {
  const own = await keepPicture();
  await ask('library:save', entry('mine', 1, { kind: 'images', images: [image(own)] }));
  const dataURL = `data:image/png;base64,${photograph.toString('base64')}`;
  // The first entry has three images without usable data; the null among them is not counted. Its
  // last one gives a file name as `dataURL`, which has no comma and so yields no bytes. In the
  // third entry the first image is real, and its `file` is ignored. The last two are no entries
  // and drop out. Slashes are written with a backslash, as some programs do.
  const escaped = JSON.stringify([
    { name: '他人', kind: 'images', images: [image(own), image('../../accounts.json'), null, { dataURL: own }] },
    {
      name: '流程 "一"\\',
      graph: { nodes: 'none' },
      pictures: [{ name: 'x', file: own }],
      preview: 'https://elsewhere/',
    },
    { name: '木纹', kind: 'images', images: [{ dataURL, file: own }, { dataURL: 'data:image/png;base64,bm8=' }] },
    { name: '空' },
    7,
  ]).replaceAll('image/png', 'image\\/png');
  const path = join(folder, 'foreign.json');
  // The byte order mark has to go before parsing; `TextDecoder` drops it.
  writeFileSync(path, `\uFEFF${escaped}`);
  userChooses(path);
  const [foreign, flow, wood, ...others] = (await ask('library:import')) as IncomingAsset[];
  expect(others).toEqual([]);
  expect([foreign?.missing, foreign?.images?.some((each) => each.file)]).toEqual([3, false]);
  expect(flow).toMatchObject({
    name: '流程 "一"\\',
    graph: { nodes: [], edges: [] },
    pictures: [],
    preview: '',
    missing: 1,
  });
  expect([wood?.missing, wood?.images?.[0]?.file === own]).toEqual([1, false]);
  // The user's own picture and the one real picture from the file.
  expect(pictures()).toHaveLength(2);

  // These fail the check of the id, before any file is looked for.
  for (const id of ['../../accounts', 'a/b', '']) await expect(ask('library:read', id)).rejects.toThrow('参数无效');
});

test('a workflow from a stranger keeps the canvas in sight, and its name the dialogs', async () => {
  // The node at 1e300 is left out, the one at 5 stays.
  const graph = { nodes: [1e300, 5].map((x) => ({ id: `n${x}`, type: 'note', x })), edges: [] };
  const path = join(folder, 'far.json');
  writeFileSync(path, JSON.stringify([{ name: `客厅\n\u202egnp${'长'.repeat(9000)}`, graph }]));
  userChooses(path);
  const [flow] = (await ask('library:import')) as IncomingAsset[];
  expect(flow?.graph?.nodes).toMatchObject([{ id: 'n5' }]);
  // The line break and the turning mark become one space together. The six letters up to `gnp` and
  // 114 more make the 120 that a name may have.
  expect(flow?.name).toMatch(/^客厅 gnp长{114}$/);
});

test('a text that only begins like a picture’s is none, however long it goes on', async () => {
  // The comma comes after about a million letters, far beyond the 100 within which it must stand.
  // The real picture behind it is therefore not taken.
  const dataURL = `data:image/png;${'a'.repeat(2 ** 20)},${photograph.toString('base64')}`;
  const path = join(folder, 'endless.json');
  writeFileSync(path, JSON.stringify([{ kind: 'images', images: [{ dataURL }] }]));
  userChooses(path);
  expect(await ask('library:import')).toMatchObject([{ missing: 1 }]);
});

test('a file of millions of texts is read in parts of its own size, not in as many pieces', async () => {
  const path = join(folder, 'texts.json');
  // Each empty text has two quotes to stop at, but what lies between pictures must be kept as one
  // piece.
  writeFileSync(path, JSON.stringify([{ recipe: { notes: Array(2_000_000).fill('') } }]));
  userChooses(path);
  const reading = async () => expect(await ask('library:import')).toHaveLength(1);
  expect(await effortOf(reading)).toBeLessThan(5000);
});

test('a file of millions of records is refused before it holds up everything else', async () => {
  const path = join(folder, 'records.json');
  // About nine million bytes, well below the longest text allowed, so it is the number of records
  // that has to be refused.
  writeFileSync(path, `[${'{},'.repeat(3_000_000)}{}]`);
  userChooses(path);
  await expect(ask('library:import')).rejects.toThrow('文件内容过大');
});

test('what a crash has left of a save or an import goes at the next start', async () => {
  const own = await keepPicture();
  for (const name of ['asset-left.png', 'asset-kept.png', 'asset-older.png']) {
    writeFileSync(inLibrary('images', name), photograph);
  }
  // The list of arrivals names two files. One is named by no entry and goes, the other by `set`
  // and stays. `asset-older.png` stays although no entry names it, because it is not on the list.
  writeFileSync(inLibrary('arrivals.txt'), 'asset-left.png\nasset-kept.png\n');
  await ask('library:save', entry('set', 1, { kind: 'images', images: [image('asset-kept.png')] }));
  const here = ['asset-kept.png', 'asset-older.png', own].sort();
  await ask('library:list');
  // The clearing up is not awaited by the request, so the files may still be there when the list
  // arrives.
  await vi.waitFor(() => expect(pictures().sort()).toEqual(here));
});

test('a file that is cut off leaves nothing behind', async () => {
  const dataURL = `data:image/png;base64,${photograph.toString('base64')}`;
  const path = join(folder, 'cut.json');
  // Without its last three letters the JSON is broken, but the picture is complete and already
  // stored when parsing fails. The import has to release it again.
  writeFileSync(path, JSON.stringify([{ kind: 'images', images: [{ dataURL }] }]).slice(0, -3));
  userChooses(path);
  await expect(ask('library:import')).rejects.toThrow('JSON');
  expect(pictures()).toEqual([]);
});

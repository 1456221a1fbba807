/*
 * Checks how long a project's pictures stay in memory and which requests a thumbnail costs. All
 * tests share one test desktop: its list of requests is emptied before each, while its answers
 * carry over unless deleted. Each test opens a project first, since pictures are looked up in the
 * open one.
 */
import { beforeEach, expect, test } from 'vitest';
import { openTestDesktop } from '../../../shell/test-desktop';
import { changeProject } from '../project-scope';
import { pictureSize } from './pictures';
import { getDisplayImage, getImageRuntime, heldDisplayImage, registerThumbIndex } from './runtimes';
import { dataURLOf, photographFile } from './test-photographs';

const desktop = openTestDesktop({ 'thumb:read': { ok: false } });

function open(name: string): void {
  changeProject({ id: name, name, path: `/projects/${name}`, createdAt: 1, lastOpened: 1 });
}

beforeEach(() => {
  desktop.heard.length = 0;
});

test('a project that comes back soon has its pictures in memory; of the three latest ones, none is forgotten', () => {
  const seen = ['一', '二', '三', '一', '四', '一', '二'].map((name) => {
    open(name);
    return getImageRuntime();
  });
  expect(seen[3]).toBe(seen[0]);
  expect(seen[5]).toBe(seen[0]);
  // Opening 四 leaves 四, 一 and 三 as the three latest, because 一 was opened again after 二. So 一
  // keeps its runtime and 二 gets a new one.
  expect(seen[6]).not.toBe(seen[1]);
  changeProject(null);
  expect(getImageRuntime()).toBeNull();
});

test('thumbnails that are missing are made in the main process, all in one go', async () => {
  const url = await dataURLOf(await photographFile(1024, 768));
  const thumb = { ok: true, url, width: 4000, height: 3000 } as const;
  desktop.answers['thumb:make'] = { 32: thumb, 256: thumb, 1024: thumb };
  const index = { 32: {}, 256: {}, 512: {}, 768: {}, 1024: {} };
  registerThumbIndex(() => index);
  open('公寓');
  const pictures = await Promise.all([200, 500, 1024].map((edge) => getDisplayImage('b.jpg', edge)));
  // The answer brings no 512, yet asking for 500 must still give a picture 512 wide.
  expect(pictures.map((picture) => pictureSize(picture).width)).toEqual([256, 512, 1024]);
  await getDisplayImage('b.jpg', 700);
  const made = desktop.heard.filter(([name]) => name === 'thumb:make');
  expect(made).toEqual([['thumb:make', { projectPath: '/projects/公寓', name: 'b.jpg' }]]);
  // The next test counts on making to fail.
  delete desktop.answers['thumb:make'];
});

test('a thumbnail that the project was loaded with is shown without a request', async () => {
  const dataURL = await dataURLOf(await photographFile(1024, 768));
  const thumb = { ok: true, url: dataURL, width: 4000, height: 3000 } as const;
  registerThumbIndex((path) => (path === '/projects/别墅' ? { 512: { 'a.jpg': thumb } } : undefined));
  open('别墅');
  const picture = await getDisplayImage('a.jpg', 400);
  // An edge of 400 goes up to 512, so 1024 × 768 shrinks to 512 × 384; the natural width comes
  // from the thumbnail's record, not from its pixels.
  expect([pictureSize(picture), picture._vdNaturalWidth]).toEqual([{ width: 512, height: 384 }, 4000]);
  expect(heldDisplayImage('a.jpg', 512)).toBe(picture);
  expect(desktop.heard).toEqual([]);

  // Plain objects inherit `constructor`, so a bare lookup in the index would find a function where
  // there is no thumbnail.
  await expect(getDisplayImage('constructor', 400)).rejects.toThrow('无法读取图片 constructor');
  const missing = { projectPath: '/projects/别墅', name: 'constructor' };
  expect(desktop.heard).toEqual([
    ['thumb:read', { ...missing, edge: 512 }],
    ['thumb:make', missing],
  ]);
  changeProject(null);
  await expect(getDisplayImage('a.jpg', 400)).rejects.toThrow('还没有打开项目');
});

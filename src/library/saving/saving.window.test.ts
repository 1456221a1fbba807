/*
 * Saves pictures, workflows and recipes through their dialogs in a browser page, against a library
 * that openTestLibrary keeps in memory. A save stays open until its dialog is answered, so the
 * tests start it first, answer through call and then await the outcome. What was stored is read
 * from library.entries, while names goes through the page's own list. The last block checks the
 * naming rule alone, without a dialog.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect } from '../../canvas/graph/open-graph';
import { isStoredPicture } from '../../canvas/stage/media/pictures';
import { canvasNodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { libraryAssets } from '../store/assets';
import { emptyLibrary, openTestLibrary } from '../test-library';
import { uniqueAssetName } from './names';
import { saveSelectedImagesAsset } from './save-images';
import { saveCurrentAsset } from './save-recipe';
import { saveCurrentWorkflow } from './save-workflow';

const library = openTestLibrary();
// Entries and pictures go, but library.answers stays as the last test left it, so a replaced
// answer has to be put back or still behave as before.
beforeEach(() => emptyLibrary(library));

/** Answers the dialog's questions. */
async function call(name: string, save = /^保存到/): Promise<void> {
  await page.getByLabelText('名称', { exact: true }).fill(name);
  await page.getByRole('button', { name: save }).click();
}

const names = async () => (await libraryAssets()).map(({ name, version }) => `${name} ${version}`);

async function putPictures(count: number): Promise<void> {
  for (let place = 0; place < count; place += 1) {
    await putNode({
      id: `p${place}`,
      type: 'image',
      src: `content-${place}.png`,
      label: `图 ${place}`,
      ow: 30,
      oh: 20,
    });
  }
  setSelection(canvasNodes(), true);
}

test('all selected pictures are kept as they are seen, and none of them when the disk is full', async () => {
  await putPictures(11);
  // Turned by 90 degrees, so a plain copy of its file would lose how it is seen. It goes through
  // asset:saveImage instead.
  const turned = await putNode({ id: 'turned', type: 'image', src: pictureURL(30, 20), rotation: 90, ow: 30, oh: 20 });
  // A file cannot be read here, and this one must not be copied as it is.
  const file = await putNode({ id: 'file', type: 'image', src: 'content-turned.png', rotation: 90, ow: 30, oh: 20 });
  setSelection([...canvasNodes().slice(0, 11), turned, file], true);
  const asked = vi.fn(library.answers['asset:saveImage']);
  library.answers['asset:saveImage'] = asked;
  const saving = saveSelectedImagesAsset();
  await call('参考');
  expect(await saving).toBe(true);
  const [entry] = library.entries.values();
  expect(entry?.images?.map(({ label }) => label).slice(0, 2)).toEqual(['图 0', '图 1']);
  // Of 13 selected pictures, 11 are copied, the turned one is saved as new image data and the
  // unreadable one is left out: 12 pictures, with one call of asset:saveImage.
  expect([entry?.images?.length, library.pictures.size, asked.mock.calls.length]).toEqual([12, 12, 1]);
  expect(toasts()).toContain('1 张图片无法读取，没有保存');

  const { 'asset:copyImage': copy } = library.answers;
  let room = 3;
  library.answers['asset:copyImage'] = (picture) => {
    room -= 1;
    if (room < 0) throw new Error('磁盘空间不足');
    return copy?.(picture);
  };
  const failing = saveSelectedImagesAsset();
  await page.getByLabelText('说明（可选）').fill('四个机位');
  await call('更多');
  expect(await failing).toBe(false);
  library.answers['asset:copyImage'] = copy as never;
  // What was written of it is offered again.
  const again = saveSelectedImagesAsset();
  await expect.element(page.getByLabelText('名称', { exact: true })).toHaveValue('更多');
  await expect.element(page.getByLabelText('说明（可选）')).toHaveValue('四个机位');
  await page.getByRole('button', { name: '取消' }).click();
  await again;
  const other = await putNode({ id: 'other', type: 'image', src: pictureURL(30, 20), ow: 30, oh: 20 });
  // One picture goes and another comes, so the count stays 13 but the selection differs. The
  // dialog then offers a name made from the count, not 更多.
  setSelection([...selection().slice(1), other], true);
  const others = saveSelectedImagesAsset();
  await expect.element(page.getByLabelText('名称', { exact: true })).toHaveValue('图片素材 · 13 张');
  await page.getByRole('button', { name: '取消' }).click();
  await others;
  expect(toasts()).toContain('保存图片素材失败：磁盘空间不足');
  // The failed save leaves no entry, and what it had copied is released: the count is back at the
  // 12 pictures of 参考.
  expect([await names(), library.pictures.size]).toEqual([['参考 1'], 12]);
});

test('a workflow takes along the pictures of its nodes, what lies behind the windows, and the materials of its rooms', async () => {
  await putPictures(1);
  await putNode({ id: 'gen', type: 'generator', x: 900 });
  connect({ from: 'p0', to: 'gen', port: 'structure', role: 'flow' });
  await putNode({
    id: 'm',
    type: 'material',
    room: '客厅',
    x: 1800,
    materials: { floor: { name: '橡木', ref: { src: 'content-floor.png' } } },
  });
  await putNode({ id: 'l', type: 'light', x: 2600, light: { exterior: { src: 'content-lake.png', name: '湖景' } } });
  setSelection(canvasNodes(), true);
  const saving = saveCurrentWorkflow();
  await expect.element(page.getByText('将保存 4 个节点、1 条内部连线')).toBeVisible();
  await call('客厅流程');
  await saving;
  const [entry] = library.entries.values();
  // The names stand in a node's src, a material's ref and a light's exterior, so the search has to
  // reach into nested records.
  expect(entry?.pictures?.map(({ name }) => name).filter(isStoredPicture)).toEqual([
    'content-0.png',
    'content-floor.png',
    'content-lake.png',
  ]);
  expect(entry?.preview).toMatch(/^data:image\/jpeg/);
});

test('a name that is taken asks what gives way, and kinds do not get in each other’s way', async () => {
  // Settles when the save has ended. Where the name is taken, it must not be awaited before choose
  // has answered the second dialog.
  const save = async (name: string) => {
    const saving = saveCurrentAsset();
    await call(name);
    return saving;
  };
  await save('奶油风');
  const choose = (choice: string) =>
    page.getByRole('dialog', { name: '资产名称已存在' }).getByRole('button', { name: choice }).click();
  const again = save('奶油风');
  await choose('另存版本');
  await again;
  const over = save('奶油风');
  await choose('覆盖');
  await over;
  // 另存版本 added a second entry in version 1; 覆盖 then raised the first entry to version 2 and moved
  // it to the front.
  expect(await names()).toEqual(['奶油风 2', '奶油风 · v2 1']);
  const cancelled = save('奶油风');
  await choose('取消');
  expect(await cancelled).toBe(false);

  await putPictures(1);
  const pictures = saveSelectedImagesAsset();
  await call('奶油风');
  await pictures;
  expect(await names()).toEqual(['奶油风 1', '奶油风 2', '奶油风 · v2 1']);
});

test('the recipe that is kept is what the selected generator works by', async () => {
  const node = await putNode({
    id: 'gen',
    type: 'generator',
    params: { styleName: '侘寂', aspect: '1:1' },
    prompt: '窗外有雪',
  });
  await putNode({ id: 'shared', type: 'param', x: -900, params: { aspect: '3:2' } });
  // The connected param node wins over the generator's own params: aspect becomes 3:2 instead of
  // 1:1, while styleName, which it does not set, stays.
  connect({ from: 'shared', to: 'gen', port: 'params' });
  setSelection([node]);
  const saving = saveCurrentAsset();
  await call('冬天');
  await saving;
  const [entry] = library.entries.values();
  expect(isGeneratorNode(node)).toBe(true);
  expect(entry?.recipe).toMatchObject({ styleName: '侘寂', aspect: '3:2', prompt: '窗外有雪' });
});

// The columns are the wanted name, the names already taken, and the result. The lowest free number
// from 2 is used, so X beside X and X · v3 becomes X · v2. A suffix in the wanted name is kept as
// part of it, not counted up.
test.each([
  ['X', ['X'], 'X · v2'],
  ['X', ['X', 'X · v2'], 'X · v3'],
  ['X', ['X', 'X · v3'], 'X · v2'],
  ['X · v2', ['X · v2'], 'X · v2 · v2'],
  [' ', [], '未命名资产 · v2'],
])('%j beside %j is called %s', (name, taken, next) => {
  const assets = taken.map((each) => ({ name: each, kind: 'asset' as const }));
  // A workflow holds the expected name as well, which must not push the asset on to the next
  // number.
  expect(uniqueAssetName(name, [...assets, { name: next, kind: 'workflow' }], 'asset')).toBe(next);
});

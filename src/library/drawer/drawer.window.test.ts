/*
 * Runs the library drawer in a real browser page against a test library whose answers can be
 * replaced by name. The setup fills the page's storage, wraps two of the answers and starts the
 * drawer once, so the tests share one page and one library. The first test has to see what the
 * setup left; before each later one the library is emptied, the scope set to common and the drawer
 * opened. Most checks store entries through the store and then read the rows that the drawer has
 * drawn from them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import '../../shell/chrome/chrome.css';
import { setSelection } from '../../canvas/editing/selection/selection';
import { wrap } from '../../canvas/stage/stage';
import { mouse } from '../../canvas/stage/test-mouse';
import { pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import type { IncomingAsset } from '../../contract/library';
import { createLightNode } from '../../materials/light/create-light';
import { setCanvasDrawer } from '../../shell/chrome/drawers';
import { libraryAssets, removeAsset, storeAsset } from '../store/assets';
import { setAssetScope } from '../store/scope';
import { emptyLibrary, openTestLibrary } from '../test-library';
import { startLibraryDrawer } from './library-drawer';

await page.viewport(1000, 700);
const ASSET_KEY = 'vd_workflow_assets_v1';
const recipe = { styleName: '侘寂', model: 'gpt-image-1' };
/** As an earlier version has left it: the newest first, and anything among it. */
localStorage.setItem(
  ASSET_KEY,
  JSON.stringify([
    { id: 'wfnew', name: '新流程', createdAt: 20, recipe, graph: { nodes: [], edges: [] }, preview: '' },
    { name: '无日期', recipe },
    'damaged',
    { id: '../up', name: '旧图', kind: 'images', images: [{ file: 'asset-a.png', label: '' }], createdAt: 1 },
  ]),
);
const library = openTestLibrary();
/**
 * Both answers are taken out before they are replaced below, as the replacements call them; looked
 * up later, each would find itself.
 */
const { 'library:list': listing, 'library:delete': remove } = library.answers;
// Each listing names one damaged file, so the note about it can appear in any test until it is
// removed.
library.answers['library:list'] = () => ({ ...(listing as () => object)(), damaged: ['cut'] });
const removed: string[] = [];
// Only the damaged file's id is noted; every id still goes on to the test library, so that entries
// really disappear.
library.answers['library:delete'] = (id: string) => {
  if (id === 'cut') removed.push(id);
  return remove?.(id as never);
};
// The drawer's element has to be in the page before the start, which puts its own elements into
// it.
wrap().append(document.getElementById('side-left') ?? '');
document.getElementById('side-left')?.classList.add('canvas-drawer');
startLibraryDrawer();

/**
 * The names in the order they are shown. Only the list itself is searched, so that no other bold
 * text of the page is counted.
 */
const rows = () => [...document.querySelectorAll('#studio-assets b')].map((name) => name.textContent);

test('what an earlier version has kept is taken over, and leaves the page’s own storage', async () => {
  // Three of the four stored items are objects and become entries, even the one without an id or a
  // date. The bare string cannot become one and stays behind in the storage.
  const assets = await libraryAssets();
  expect(assets.map(({ name }) => name)).toEqual(expect.arrayContaining(['新流程', '无日期', '旧图']));
  expect([assets.length, localStorage.getItem(ASSET_KEY)]).toEqual([3, '["damaged"]']);
});

beforeEach(async (context) => {
  // The test is known by a word in its name: emptying the library first would leave it nothing to
  // find. Renaming that test, or using the word in another name, changes what is prepared.
  if (context.task.name.includes('earlier')) return;
  await emptyLibrary(library);
  setAssetScope('common');
  setCanvasDrawer('left', true);
});

const fields = { category: '', description: '', version: 1, preview: '' };
const image = { label: '木纹', room: '', width: 30, height: 20, preview: '', file: 'asset-a.png' };

test('entries are found by their names and recipes, and say when there is none', async () => {
  await storeAsset({ ...fields, id: 'a', name: '客厅', recipe });
  await storeAsset({ ...fields, id: 'b', name: '木纹', kind: 'images', images: [image, image] });
  await storeAsset({ ...fields, id: 'c', name: '流程', graph: { version: 1, nodes: [], edges: [] } });
  // The newest stands first, and the entry with a graph is missing here because it belongs to the
  // workflow scope.
  expect(rows()).toEqual(['木纹', '客厅']);
  // Only the recipe's model contains these words, so the match cannot come from a name.
  await page.getByPlaceholder('搜索当前资产').fill('gpt-image');
  expect(rows()).toEqual(['客厅']);
  await page.getByPlaceholder('搜索当前资产').fill('没有');
  await expect.element(page.getByText('没有找到匹配的资产。')).toBeVisible();
  await page.getByPlaceholder('搜索当前资产').fill('');
  await page.getByRole('button', { name: '工作流', exact: true }).click();
  expect(rows()).toEqual(['流程']);
});

test('an entry whose recipe says nothing that can be read hides no other, and can be removed', async () => {
  // Turning this object into a string throws, since neither method can be called. One such field
  // must not stop the whole list from being drawn.
  const unreadable = { toString: null, valueOf: null };
  await storeAsset({ ...fields, id: 'a', name: '客厅', recipe });
  await storeAsset({ ...fields, id: 'b', name: '他人', recipe: { styleName: unreadable, model: 7, size: unreadable } });
  expect(rows()).toEqual(['他人', '客厅']);
  await page.getByPlaceholder('搜索当前资产').fill('侘寂');
  expect(rows()).toEqual(['客厅']);
  // The entry to be removed was hidden by the search and has to be back before its button can be
  // clicked.
  await page.getByPlaceholder('搜索当前资产').fill('');
  await page.getByRole('button', { name: '删除 他人' }).click();
  // Looked for within the dialog, because the rows have buttons with the same word in their names.
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
  await vi.waitFor(() => expect(rows()).toEqual(['客厅']));
});

test('a file brings its entries beside those that are here; when they do not fit, the user decides', async () => {
  // One below the limit of 80: two more entries make 81, so a single old one has to go.
  for (let place = 0; place < 79; place += 1)
    await storeAsset({ ...fields, id: `a${place}`, name: `旧 ${place}`, recipe });
  const brought = (name: string): IncomingAsset => ({ ...fields, name, recipe, missing: 0, images: [image] });
  library.answers['library:import'] = () => [brought('旧 78'), { ...brought('新'), missing: 2 }];
  library.pictures.add('asset-a.png');
  const bring = () => page.getByRole('button', { name: '导入' }).click();
  await bring();
  await page.getByRole('button', { name: '取消' }).click();
  // When the user declines, the pictures that came with the file go too, and the 79 entries stay
  // as they were.
  await vi.waitFor(() => expect(library.pictures.size).toBe(0));
  expect((await libraryAssets()).length).toBe(79);

  await bring();
  await page.getByRole('button', { name: '删除并继续' }).click();
  await vi.waitFor(() => expect(toasts()).toContain('已导入 2 个资产，2 张旧素材缺少原图，请重新保存'));
  const names = (await libraryAssets()).map(({ name }) => name);
  // The last of the file's entries stands first. '旧 0' was the oldest and has made room, so the
  // list ends with '旧 1'. The suffix is added even to '新', which had no namesake.
  expect([names.length, names.slice(0, 3), names.at(-1)]).toEqual([80, ['新 · v2', '旧 78 · v2', '旧 78'], '旧 1']);

  // More than the library can hold at all: every old entry goes, and of 82 new ones the first two,
  // '多 0' and '多 1', are left out.
  library.answers['library:import'] = () => Array.from({ length: 82 }, (_, place) => brought(`多 ${place}`));
  await bring();
  await page.getByRole('button', { name: '删除并继续' }).click();
  await vi.waitFor(() => expect(toasts().at(-1)).toBe('资产库最多保存 80 个资产，2 个没有导入'));
  expect((await libraryAssets()).at(-1)?.name).toBe('多 2 · v2');
});

test('an entry from a file has no picture of the open canvas', async () => {
  library.answers['library:import'] = () => [{ ...fields, name: '配方', recipe, missing: 0 }];
  const previews = [];
  // The same entry is brought twice, first with nothing selected and then with a coloured picture
  // selected. Equal previews show that the selection has no part in them.
  for (const color of ['', '#c04030']) {
    if (color) {
      const src = pictureURL(60, 40, color);
      setSelection([await putNode({ id: 'photo', type: 'image', src, x: 0, y: 0 })]);
    }
    await page.getByRole('button', { name: '导入' }).click();
    await vi.waitFor(() => expect(rows()).toEqual(['配方 · v2']));
    const [asset] = await libraryAssets();
    previews.push(asset?.preview);
    // Removed before the next round, so that the list again holds this one entry alone.
    await removeAsset(asset?.id ?? '');
  }
  expect(previews[0]).toMatch(/^data:image\/jpeg/);
  expect(previews[1]).toBe(previews[0]);
});

test('a damaged file is shown beside the entries until the user removes it', async () => {
  await storeAsset({ ...fields, id: 'a', name: '客厅', recipe });
  expect(page.getByText('1 个资产文件已损坏').elements()).toHaveLength(1);
  await page.getByRole('button', { name: '移除' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '移除' }).click();
  await vi.waitFor(() => expect(page.getByText('个资产文件已损坏').elements()).toEqual([]));
  expect([rows(), removed]).toEqual([['客厅'], ['cut']]);
});

test('pictures are dragged to a part of a panel; a short pull, or one that ends beside the canvas, does nothing', async () => {
  await storeAsset({ ...fields, id: 'b', name: '木纹', kind: 'images', images: [image] });
  // A picture of one pixel is enough, as only its arrival at the panel is checked.
  library.answers['asset:readImage'] = () => ({ ok: true, dataURL: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' });
  createLightNode({ x: 1600, y: 100 });
  const zone = await vi.waitUntil(() => document.querySelector('[data-light-exterior-drop]'));
  const thumb = document.querySelector('.asset-thumb')?.getBoundingClientRect() ?? new DOMRect();
  const [x, y] = [thumb.x + 20, thumb.y + 20];
  const pull = async (toX: number, toY: number) => {
    await mouse.press(x, y);
    await mouse.move(toX, toY);
    await mouse.release(toX, toY);
  };
  // Three pixels are too short a pull to count as a drag. The next one is long enough but ends 60
  // pixels further down, still beside the canvas.
  await pull(x + 3, y);
  await pull(x, y + 60);
  // The only message is the one from making the light node, and no dragged picture is left hanging
  // on the page.
  expect([toasts(), document.querySelector('.asset-drag-ghost')]).toEqual([['已创建光影参数节点'], null]);
  const box = zone.getBoundingClientRect();
  await pull(box.x + box.width / 2, box.y + box.height / 2);
  await vi.waitFor(() => expect(toasts()).toContain('已把资产图片设为窗外外景'));
});

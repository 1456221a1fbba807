/*
 * Stores entries in a test library, puts them on the canvas through the calls the library uses,
 * and reads the result from the nodes, the materials of rooms, the messages and the current
 * recipe. The answers of `library` are shared by the tests: the write of a picture is set afresh
 * before each one, and several tests replace it to make a write slow or let it fail. Undo and redo
 * run between the steps, to see that a placement goes and returns as a whole.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setSelection } from '../../canvas/editing/selection/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { isImageNode } from '../../canvas/kinds/image/image-node';
import { redo, undo } from '../../canvas/stage/history/history';
import { mediaNodeSource } from '../../canvas/stage/media/sources';
import { canvasNodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, sharedBox } from '../../canvas/stage/view/boxes';
import { pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import type { Asset } from '../../contract/library';
import { createGeneratorNode, createTextToImageNode } from '../../generation/generator/create-generator';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { getRecipeSnapshot } from '../../generation/recipes/current-recipe';
import { isLightNode } from '../../materials/light/light-node';
import { materialsForRoom } from '../../materials/store/store';
import { removeAsset, storeAsset } from '../store/assets';
import { emptyLibrary, openTestLibrary } from '../test-library';
import { insertAssetImageGroup } from './place-images';
import { applyRecipeAsset, applyRecipeSnapshot } from './recipes';
import { applyAsset, dropAsset } from './use-asset';

/**
 * The name a write answers with becomes the source of the node. For `library/asset-a.png` it is a
 * small picture address with `;from=library/asset-a.png;` put in at its first semicolon, so it
 * stays readable as a picture while a test can look for the origin. Other addresses come back
 * unchanged.
 */
const library = openTestLibrary();
beforeEach(async () => {
  await emptyLibrary(library);
  // A copy of a picture of the library can be seen under its new name, which says where it comes from.
  library.answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({
    ok: true,
    name: dataURL.startsWith('library/') ? pictureURL(30, 20).replace(';', `;from=${dataURL};`) : dataURL,
    w: 30,
    h: 20,
  });
});

/**
 * The id is `x` unless a test names another, so storing a second entry in the same test needs an
 * id of its own if both are to be placed.
 */
const asset = (fields: Partial<Asset>): Omit<Asset, 'createdAt'> => ({
  id: 'x',
  name: 'x',
  category: '',
  description: '',
  version: 1,
  preview: '',
  ...fields,
});

test('a workflow comes into another project with its pictures, and says which it has not', async () => {
  // The names of pictures stand at different depths here: on the image node itself, inside the
  // materials of a room, and in the exterior of a light. Four files are named and three are
  // carried along, so `content-gone.png` is the one that the message counts.
  const nodes = [
    { id: 'a', type: 'image', src: 'content-a.png', x: 0, y: 0 },
    { id: 'g', type: 'generator', x: 900, y: 0, status: '已生成 4/4' },
    { id: 'm', type: 'material', x: 1800, room: '主卧', materials: { floor: { ref: { src: 'content-b.png' } } } },
    { id: 'old', type: 'material', x: 2600, room: '书房', materials: { wall: { ref: { src: 'content-gone.png' } } } },
    { id: 'l', type: 'light', x: 3400, light: { exterior: { src: 'content-c.png', name: '湖景' } } },
  ];
  const edges = [{ id: 'e', from: 'a', to: 'g', port: 'structure', role: 'flow' }];
  const pictures = ['a', 'b', 'c'].map((name) => ({ name: `content-${name}.png`, file: `asset-${name}.png` }));
  await storeAsset(asset({ graph: { version: 1, nodes, edges }, pictures }));
  // Just the id and the kind are handed over, so the graph and the pictures have to come from the
  // stored entry.
  await applyAsset({ id: 'x', kind: 'workflow' } as never);
  expect(canvasNodes().map(({ vdType }) => vdType)).toEqual(['image', 'generator', 'material', 'material', 'light']);
  expect(graphStore().edges.size).toBe(1);
  // Here, nothing has been made yet.
  expect(canvasNodes().find(isGeneratorNode)?.vdStatusText).toBe('点击节点编辑参数');
  const image = canvasNodes().find(isImageNode);
  expect(mediaNodeSource(image)).toContain('from=library/asset-a.png');
  expect(materialsForRoom('主卧')?.floor?.ref?.src).toContain('from=library/asset-b.png');
  const light = canvasNodes().find(isLightNode);
  expect(light?.vdLight.exterior?.src).toContain('from=library/asset-c.png');
  expect(toasts()).toContain('1 张图片没有随这个工作流保存，请在原项目中重新保存');
  // One undo has to take all five nodes, though the pictures were stored one after another before
  // them.
  await undo();
  expect(canvasNodes()).toEqual([]);

  // A full disk takes none of them, and so none of the workflow.
  library.answers['img:write'] = () => ({ ok: false, msg: '保存失败：磁盘空间不足' });
  // After a failed write, placing decodes the library picture to tell a broken picture from a
  // project that takes none. Resolving here says the picture is sound, so the message of the write
  // is thrown instead of the picture being counted as missing. Once is enough, as the first throw
  // ends the loop.
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockResolvedValueOnce();
  await expect(applyAsset({ id: 'x', kind: 'workflow' } as never)).rejects.toThrow('磁盘空间不足');
  expect(canvasNodes()).toEqual([]);
});

test('each workflow is rendered with its own materials, and an undo takes them back', async () => {
  // Both workflows name the same room and differ in the floor alone, which is what makes their
  // materials collide.
  const workflow = (name: string) => ({
    version: 1 as const,
    nodes: [{ id: 'm', type: 'material', x: 0, y: 0, room: '客厅', materials: { floor: { name } } }],
    edges: [],
  });
  await storeAsset(asset({ id: 'wood', graph: workflow('橡木') }));
  await storeAsset(asset({ id: 'stone', graph: workflow('大理石') }));
  const place = (id: string) => applyAsset({ id, kind: 'workflow' } as never);
  // Reads the floor through the room a node has now, not from the record it came with, so a node
  // that was left pointing at the wrong room would show the wrong material.
  const floors = () => canvasNodes().map(({ vdRoom = '' }) => `${vdRoom}：${materialsForRoom(vdRoom)?.floor?.name}`);
  await place('wood');
  await undo();
  expect(materialsForRoom('客厅')).toBeNull();
  // The undo has freed the room, so the marble takes 客厅 itself. The oak then finds other materials
  // there and goes to 客厅 2, and the second marble finds its own in 客厅 and shares them.
  await place('stone');
  await place('wood');
  await place('stone');
  expect(floors()).toEqual(['客厅：大理石', '客厅 2：橡木', '客厅：大理石']);
  expect(toasts()).toContain('「客厅」已有其他材质，工作流带来的材质放在「客厅 2」');
  // The second one had them already.
  await undo();
  // The first undo removes the second marble, and the room keeps its floor because the first
  // marble still uses it. This one removes the oak, and 客厅 2 goes with it.
  await undo();
  expect([floors(), materialsForRoom('客厅 2')]).toEqual([['客厅：大理石'], null]);
  await redo();
  expect(floors()).toEqual(['客厅：大理石', '客厅 2：橡木']);
});

test('pictures come side by side from the point on, with what is known of them, as one undo step', async () => {
  const upscale = { provider: 'topaz302', resolution: '4k' };
  // Place 0 is the one picture with a room and an upscale; the others have an empty room, which is
  // left out of their records.
  const images = Array.from({ length: 14 }, (_, place) => ({
    file: `asset-${place}.png`,
    label: `图 ${place}`,
    room: place ? '' : '客厅',
    width: 30,
    height: 20,
    preview: '',
    ...(place ? {} : { upscale }),
  }));
  // The first picture is laid out around the point, and the shift that brings its corner there is
  // used for the rest. Were its corner at 85, 40, the shift would be 15, 10 for all 14, which
  // keeps their distances.
  const made = await insertAssetImageGroup(images, { x: 100, y: 50 });
  expect([made.length, selection().length, made[0]?.position()]).toEqual([14, 14, { x: 100, y: 50 }]);
  expect(Math.min(...made.map((node) => node.x()))).toBe(100);
  expect(made[0]).toMatchObject({ vdLabel: '图 0', vdRoom: '客厅', vdUpscale: { resolution: '4k' } });
  // The whole list is compared, so a message for each picture would fail here.
  expect(toasts()).toEqual(['已从通用资产放置 14 张图片']);
  await undo();
  expect(canvasNodes()).toEqual([]);

  // When no picture arrives and the project is still open, the call rejects instead of answering
  // with an empty list.
  library.answers['img:write'] = () => ({ ok: false, msg: '文件或文件夹不存在' });
  await expect(insertAssetImageGroup(images.slice(0, 1))).rejects.toThrow('资产图片读取失败');
});

test('what is called up without a place covers nothing that is there', async () => {
  // The generator names no size, so it counts as 430 by 560. With the picture of 612 by 408 beside
  // it, the workflow asks for a free place of 700 + 430 = 1130 by 560.
  const image = { file: 'asset-a.png', label: 'a', room: '', width: 30, height: 20, preview: '' };
  const nodes = [
    { id: 'a', type: 'image', src: pictureURL(30, 20), x: 0, y: 0, w: 612, h: 408 },
    { id: 'g', type: 'generator', x: 700, y: 0 },
  ];
  await storeAsset(asset({ id: 'pictures', kind: 'images', images: Array(5).fill(image) }));
  await storeAsset(asset({ id: 'workflow', graph: { version: 1, nodes, edges: [] } }));
  for (const [id, kind] of [
    ['pictures', 'images'],
    ['workflow', 'workflow'],
    ['pictures', 'images'],
    ['workflow', 'workflow'],
  ] as const) {
    // Waiting for each placement matters: the next one can avoid just what is on the canvas
    // already. Two rounds of five pictures and two nodes make the 14 boxes.
    await applyAsset({ id, kind } as never);
  }
  const boxes = canvasNodes().map(fastVisualNodeRect);
  expect(boxes).toHaveLength(14);
  // Boxes are told apart by identity, not by their numbers, so two nodes exactly on top of each
  // other still count as overlapping.
  expect(boxes.filter((box) => boxes.some((other) => other !== box && sharedBox(box, other)))).toEqual([]);
});

test('an entry that is deleted while it is placed still arrives whole', async () => {
  const images = ['a', 'b', 'c'].map((name) => {
    library.pictures.add(`asset-${name}.png`);
    return { file: `asset-${name}.png`, label: name, room: '', width: 30, height: 20, preview: '' };
  });
  await storeAsset(asset({ kind: 'images', images }));
  // Keeps the answer set before the test, which the slower one below calls in turn.
  const { 'img:write': write } = library.answers;
  library.answers['img:write'] = async (picture) => {
    await new Promise((resolve) => setTimeout(resolve, 30));
    return library.entries.has('x') ? write?.(picture) : { ok: false, msg: '文件或文件夹不存在' };
  };
  // Both start together, and each write takes 30 ms and fails once the entry is gone. Three nodes
  // can arrive only if the removal waits for the placing; an empty library afterwards shows that
  // it was still carried out.
  await Promise.all([applyAsset({ id: 'x', kind: 'images' } as never), removeAsset('x')]);
  expect([canvasNodes().length, library.entries.size]).toEqual([3, 0]);
});

test('a recipe changes the selected generator in one undo step, and makes a new one where that is wanted', async () => {
  const style = { styleId: 'visual-editorial', styleName: '杂志编辑' };
  const recipe = { ...style, engineId: 'openai', batch: 2, prompt: '窗外有雪', designMode: 'visual' };
  const node = await putNode({
    id: 'gen',
    type: 'generator',
    params: { styleName: '奶油风', batch: 1 },
    prompt: '晴天',
  });
  if (!isGeneratorNode(node)) throw new Error('no generator');
  setSelection([node]);
  expect(applyRecipeAsset(recipe)?.mode).toBe('updated');
  expect([node.vdParams, node.vdPrompt, node.vdLabel]).toMatchObject([
    { styleName: '杂志编辑', batch: 2 },
    '窗外有雪',
    '视觉平面',
  ]);
  // Parameters, words and title were changed together, so a single undo has to bring back all
  // three.
  await undo();
  expect([node.vdParams, node.vdPrompt, node.vdLabel]).toMatchObject([
    { styleName: '奶油风', batch: 1 },
    '晴天',
    '空间渲染',
  ]);
  // A recipe without words leaves those of the generator as they are.
  applyRecipeAsset({ styleName: '侘寂' });
  expect(node.vdPrompt).toBe('晴天');

  setSelection([]);
  const created = applyRecipeAsset(recipe, { x: 0, y: 0 }, { forceCreate: true });
  expect(created).toMatchObject({ mode: 'created', node: { vdTextOnly: true, vdPrompt: '窗外有雪' } });
  // Let go on the canvas, it is for a new one, whatever is selected.
  setSelection([node]);
  await storeAsset(asset({ kind: 'asset', recipe: { styleName: '意式轻奢' } }));
  await dropAsset({ id: 'x', kind: 'asset' } as never, { x: 4000, y: 0 });
  const styles = canvasNodes().map((each) => isGeneratorNode(each) && each.vdParams.styleName);
  expect(styles).toEqual(['侘寂', '杂志编辑', '意式轻奢']);

  const picture = await putNode({ id: 'p', type: 'image', src: pictureURL(30, 20), x: -2000, ow: 30, oh: 20 });
  setSelection([picture]);
  // With a picture selected and no generator, the new generator is connected to the picture.
  expect(applyRecipeAsset(recipe)).toMatchObject({ mode: 'connected', node: { vdParams: { styleName: '杂志编辑' } } });
  expect(() => applyRecipeAsset(null)).toThrow('通用资产没有可用参数');
});

test('a recipe of graphic design says nothing of the rooms that are made later', async () => {
  applyRecipeSnapshot({ styleId: 'wabi', styleName: '侘寂', constraint: '保留壁炉', batch: 2 });
  const poster = { designMode: 'visual', styleId: 'visual-brand', spaceStyleId: 'cream', constraint: '留出价格位置' };
  // Of the poster, the engine alone is expected in the recipe of rooms: the batch stays 2 and not
  // 4, and the style and the constraint stay those set before.
  applyRecipeAsset({ ...poster, styleName: '品牌广告', engineId: 'custom', batch: 4 });
  const rooms = { designMode: 'space', styleId: 'wabi', styleName: '侘寂', engineId: 'custom', batch: 2 };
  expect(getRecipeSnapshot()).toMatchObject({ ...rooms, constraint: '保留壁炉' });
});

// The second value is the style that a generator made from words has afterwards: that of a concept
// passes on to rooms, that of a plan does not.
test.each([
  ['plan', '奶油风'],
  ['concept', '侘寂'],
])(
  'a recipe of a %s makes such a generator, and leaves those of rooms and of words alone',
  async (designMode, styleName) => {
    const ofMode = { strength: 25, referenceMode: 'atmosphere', batch: 1 };
    const recipe = { designMode, styleId: 'wabi', styleName: '侘寂', ...ofMode };
    // Values unlike those of the recipe, so that a strength of 25 or a batch of 1 showing up later
    // would give away a leak.
    applyRecipeSnapshot({ designMode: 'space', strength: 70, batch: 2 });
    const made = applyRecipeAsset(recipe)?.node;
    expect(made).toMatchObject({ vdTextOnly: false, vdParams: recipe });

    const words = createTextToImageNode();
    expect(words?.vdParams).toMatchObject({ designMode: 'space', styleName, batch: 2 });
    // A generator of words keeps its mode and its batch of 2 even when the recipe is applied to it
    // directly.
    setSelection(words ? [words] : []);
    const vdParams = { designMode: 'space', batch: 2 };
    expect(applyRecipeAsset(recipe)).toMatchObject({ mode: 'updated', node: { vdParams } });

    const picture = await putNode({ id: 'p', type: 'image', src: pictureURL(30, 20), x: -2000, ow: 30, oh: 20 });
    // A generator made from a picture starts from the recipe of rooms, so it has the strength of
    // 70 from above.
    const { vdParams: ofRoom } = createGeneratorNode(picture);
    expect(ofRoom).toMatchObject({ designMode: 'space', strength: 70, referenceMode: 'material', batch: 2 });
  },
);

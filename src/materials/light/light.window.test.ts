import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { givePictures } from '../../canvas/editing/taking/picture-targets';
import { connect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { redo, undo } from '../../canvas/stage/history/history';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes } from '../../canvas/stage/node-list';
import { nextFrame } from '../../canvas/stage/test-canvas';
import { setView } from '../../canvas/stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, putNode, storePicture, toasts } from '../../canvas/test-nodes';
import { rerollGeneratedImage } from '../../generation/reroll/reroll';
import { runGeneratorNode } from '../../generation/runs/run-generator';
import { startGeneration } from '../../generation/start-generation';
import { button, list } from '../../generation/test-panels';
import { putGenerator, putPhotograph } from '../../generation/test-photographs';
import { openTestEngine } from '../../orders/test-engine';
import { assignAssetImagesToLightExterior } from './asset-pictures';
import { createLightNode } from './create-light';
import { setIntensity } from './edits';
import type { LightNode } from './light-node';
import { defaultLightConfig, type LightSettings, lightSummary } from './light-settings';
import { startLight } from './start-light';
import { applyLightExteriorDataURL, lightLike } from './window-picture';

await page.viewport(1000, 800);
const answers = openTestNodes();
const engine = openTestEngine(answers);
// Generation and light are started once for the page, as they register node kinds, inputs and
// menus; the tests then need only fresh nodes.
startGeneration();
startLight();

let light: LightNode;

beforeEach(async () => {
  // One test below replaces this answer with a failing one, so it is put back before each test.
  answers['img:write'] = storePicture;
  openFreshProject();
  newGraphStore();
  // At this view the panel, 320 by 592 from the point 20, 20, lies wholly within the 1000 by 800
  // page and can be clicked.
  setView({ x: 0, y: 0, scale: 1 });
  const made = createLightNode({ x: 20, y: 20 });
  if (!made) throw new Error('no light has been made');
  light = made;
  // The panel has to be drawn before a test looks for its buttons.
  await nextFrame();
});

/**
 * Intensity 56 tells where the light came from: the ready-made dusk has 58 and the dusk weather
 * 62, so only the view's own profile gives these numbers.
 */
const DUSK = { intensity: 56, temperature: 3600, softness: 38, weather: '黄昏', name: '黄昏氛围', presetId: 'dusk' };
const BY_DAY = { intensity: 65, weather: '晴天', presetId: 'day' };

// Each row names a choice, the click that makes it and the fields it must set. Fields that matter
// for being left alone are listed too, such as the view under a ready-made light.
test.each<[what: string, choose: () => Promise<unknown>, set: Partial<LightSettings>]>([
  [
    'a ready-made light brings its weather, and leaves the view',
    () => button(/夜景灯光/).click(),
    { presetId: 'night', weather: '夜晚', temperature: 3000, exteriorPreset: 'original' },
  ],
  [
    'a weather brings its daylight',
    () => list('天气').selectOptions('雪天'),
    { presetId: 'weather', name: '冷白漫射', weather: '雪天', softness: 86 },
  ],
  [
    'a view lights the room',
    () => list('外景预设').selectOptions('city-dusk'),
    { ...DUSK, exteriorPreset: 'city-dusk', exteriorPrompt: expect.stringContaining('城市天际线') },
  ],
  ['the lamps', () => button('关闭').click(), { lightingMode: 'off' }],
])('%s, as one undo step', async (_, choose, set) => {
  await choose();
  expect(light.vdLight).toMatchObject(set);
  await undo();
  // Compares the whole settings, so a field that a choice changed but one undo did not bring back
  // would fail here.
  expect(light.vdLight).toEqual(defaultLightConfig());
  await redo();
  expect(light.vdLight).toMatchObject(set);
});

test('an undo takes back its own change only, and a view need not light the room', async () => {
  await page.getByLabelText('室内光影联动').click();
  await list('外景预设').selectOptions('city-dusk');
  // With the link switched off, the view is stored but the daylight stays that of the default.
  expect(light.vdLight).toMatchObject({ ...BY_DAY, exteriorPreset: 'city-dusk' });
  await userEvent.fill(page.getByPlaceholder(/^例如/), '窗帘半掩');
  await page.getByLabelText('室内光影联动').click();
  // Switching the link on again applies the light of the view already chosen, without choosing it
  // anew.
  expect(light.vdLight).toMatchObject(DUSK);
  await undo();
  // The undo takes back the link and the light it brought, but not the note written just before
  // it.
  expect(light.vdLight).toMatchObject({ ...BY_DAY, note: '窗帘半掩', exteriorPreset: 'city-dusk' });
});

test('groups of lamps are chosen while the lamps are on, and one stays lit', async () => {
  // The lamps are still on automatic and the button is marked as disabled, so the click has to be
  // forced; it changes nothing but the toast.
  await button('灯带').click({ force: true });
  await button('开启').click();
  await button('灯带').click();
  await button('顶面').click();
  // 灯带 and 顶面 are out by now, so this would put out the last group and is refused.
  await button('装饰灯').click();
  expect(light.vdLight.lightingGroups).toEqual(['decor']);
  await button('顶面').click();
  // 顶面 was lit last yet stands first: the groups keep the order of the table, not of the clicks.
  expect(light.vdLight.lightingGroups).toEqual(['ceiling', 'decor']);
  expect(toasts()).toEqual(
    expect.arrayContaining(['先选择“开启”，再指定需要点亮的灯型', '开启状态下至少保留一组灯光']),
  );
});

test('a picture of the user’s own is the view, and lights the room until it is taken away', async () => {
  const garden = await putPhotograph({ id: 'garden', label: '庭院' }, '#ffffff');
  await givePictures({ node: light, zone: 'exterior' }, { nodes: [garden], incoming: [] });
  // The light read from a picture counts as `custom`; pure white gives the intensity of 78.
  expect(light.vdLight).toMatchObject({ intensity: 78, presetId: 'custom', exterior: { name: '庭院' } });
  expect(lightSummary(light)).toBe('晴天 · 外景联动光影 · 灯光自动 · 5000K · 强度 78% · 外景 庭院');
  await nextFrame();
  // The preview is read asynchronously, so its source may not be there in the first frame.
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLImageElement>('.light-panel img')?.src).toMatch(/^data:image/),
  );
  await page.getByRole('button', { name: '移除外景图' }).click();
  // Removing the picture takes away the view only; the intensity it brought stays.
  expect(light.vdLight).toMatchObject({ intensity: 78, exteriorPreset: 'original', exterior: null });
  await undo();
  expect(light.vdLight.exterior?.name).toBe('庭院');

  const text = new File(['不是图片'], '说明.txt', { type: 'text/plain' });
  await givePictures({ node: light, zone: 'exterior' }, { nodes: [], incoming: [{ picture: text }] });
  // From here on storing fails, which must leave the earlier view in place just as the text file
  // did.
  answers['img:write'] = () => ({ ok: false, msg: '磁盘已满' });
  await givePictures({ node: light, zone: 'exterior' }, { nodes: [], incoming: [{ picture: pictureURL(3, 2) }] });
  expect(toasts().slice(-2)).toEqual(['请拖入 PNG、JPG 或 WEBP 外景图片', '外景图片上传失败：磁盘已满']);
  expect(light.vdLight.exterior?.name).toBe('庭院');
});

// Black and white mark the two ends of intensity, 28 and 78, while the tone decides the
// temperature: 5000 for neutral, 5800 for cool blue and 4100 for warm.
test.each([
  [
    { average: '#000000', cooling: false, tone: '中性' as const },
    { intensity: 28, temperature: 5000, softness: 54 },
  ],
  [
    { average: '#ffffff', cooling: true, tone: '偏冷蓝' as const },
    { intensity: 78, temperature: 5800, softness: 64 },
  ],
  [
    { average: '#604030', cooling: false, tone: '偏暖' as const },
    { intensity: 64, temperature: 4100 },
  ],
])('what looks like %o lights the room like %o', (look, lit) => {
  expect(lightLike(look)).toMatchObject(lit);
});

test('an asset’s first picture that can be had is the view', async () => {
  answers['asset:readImage'] = (name) =>
    name === 'kept.png' ? { ok: true, dataURL: pictureURL(4, 3) } : { ok: false };
  // An empty entry ahead of the usable one is passed over instead of ending the search.
  await assignAssetImagesToLightExterior([null, { file: 'kept.png', name: '江景' }], light.vdId);
  expect(light.vdLight.exterior?.name).toBe('江景');
  await expect(assignAssetImagesToLightExterior([{ file: 'gone.png' }], light.vdId)).rejects.toThrow(
    '资产图片原文件不可用',
  );
  // An unknown light is reported as such, even though the asset here has no file either.
  await expect(assignAssetImagesToLightExterior([{}], 'nobody')).rejects.toThrow('找不到目标光影节点');
});

test('stored lights open as they are, whatever stands in them, and stay so on the disk', async () => {
  const record = {
    id: 'old',
    type: 'light',
    x: 400,
    y: 20,
    light: {
      name: '晨光',
      intensity: '很亮',
      temperature: 0,
      lightingGroups: 'all',
      exterior: { src: 7 },
      future: [1],
    },
  };
  const node = (await putNode(record)) as LightNode;
  // Fields of the wrong type fall back: the intensity in words to 65, the lamps to all groups, the
  // view without a usable source to null. The 0 is a number and stays, and so does the unknown
  // field.
  expect(node.vdLight).toEqual({ ...defaultLightConfig(), name: '晨光', temperature: 0, future: [1] });
  expect(lightSummary(node)).toBe('晴天 · 晨光 · 灯光自动 · 5600K · 强度 65%');
  // Asks for the very same object, not an equal one: a light that was only opened must not be
  // rewritten with the defaults filled in.
  expect(nodeKind('light')?.write(node)).toBe(record);
});

/** What an engine is asked for a photograph that is lit like this. */
async function asked(params: object = {}): Promise<string> {
  // Reads the first call, so it holds only for the first run within a test.
  const generator = await putGenerator(1, params);
  connect({ from: light.vdId, to: generator.vdId, port: 'light' });
  await runGeneratorNode(generator);
  return JSON.stringify(engine.calls[0]);
}

test('an engine is told of one weather, one view and one time of day', async () => {
  // The order matters: the light chosen second changes the weather away from that of the noon
  // view, and the request must then name the scenery without its noon sky.
  await list('外景预设').selectOptions('ocean-noon');
  await button(/夜景灯光/).click();
  const request = await asked();
  expect(request).toContain('窗外为海岸与海平线，天空、光线和时段与夜晚一致');
  expect(request).toContain('夜晚 · 灯光');
  for (const other of ['中午', '晴', '阳光', '小区园景', '自然柔光']) expect(request).not.toContain(other);
});

test('an afternoon that is made a little brighter stays an afternoon', async () => {
  await button(/午后暖阳/).click();
  // Moves 72 to 73. givenLight still finds the time of day, because a matching id or name is
  // enough as long as the weather is the same.
  setIntensity(light, 73);
  expect(await asked({ model: 'nano-banana-pro' })).toContain('午后 · 慵懒');
});

test('the user’s own view goes along, and nothing else is said of what it shows', async () => {
  const view = pictureURL(9, 6, '#123456');
  await applyLightExteriorDataURL(light, view, '江景');
  const request = await asked();
  expect(request).toContain('严格参考用户提供的外景图');
  expect(request).toContain(view);
  for (const other of ['外景：', '时段：', '小区园景']) expect(request).not.toContain(other);

  const result = canvasNodes().find(({ vdSourceId }) => vdSourceId === 'generator');
  if (!result) throw new Error('no result');
  await rerollGeneratedImage(result);
  // The second request must carry the picture as well, so a reroll does not lose the view.
  expect([engine.calls.length, JSON.stringify(engine.calls[1]).includes(view)]).toEqual([2, true]);
});

test('a view of the user’s own leaves the room its night, and a ready-made one takes the place of a picture', async () => {
  await button(/夜景灯光/).click();
  const view = pictureURL(9, 6, '#123456');
  await applyLightExteriorDataURL(light, view, '江景');
  // The picture sets the temperature, 5800 instead of the night's 3000, but neither weather nor
  // direction.
  const night = { weather: '夜晚', direction: '重点照明', temperature: 5800, exterior: { name: '江景' } };
  expect(light.vdLight).toMatchObject(night);
  // Off and on again: relinking applies the picture's stored light once more and must come to the
  // same result.
  for (let times = 0; times < 2; times += 1) await page.getByLabelText('室内光影联动').click();
  expect(light.vdLight).toMatchObject(night);
  await list('外景预设').selectOptions('city-dusk');
  const request = await asked();
  expect(request).toContain('城市天际线');
  expect(request).not.toContain(view);
});

test('a view that cannot be read is not asked for, and the user hears of it', async () => {
  await applyLightExteriorDataURL(light, pictureURL(9, 6));
  const { exterior } = light.vdLight;
  // Replaces the settings directly, past the edits, so that the record points to a picture that
  // cannot be read.
  light.vdLight = { ...light.vdLight, exterior: exterior && { ...exterior, src: 'content-gone.jpg' } };
  expect(await asked()).not.toContain('外景图');
  expect(toasts()).toContain('窗外外景图读取失败，本次生成没有参照它');
});

test('a light that is made for a generator is connected with it, as one step', async () => {
  const generator = await putGenerator(0);
  const made = createLightNode({ x: 500, y: 20 }, generator);
  expect(graphStore().serialize()).toMatchObject([{ from: made?.vdId, to: 'generator', port: 'light' }]);
  // A single undo must remove both the edge and the node; a node that is off the canvas has no
  // stage.
  await undo();
  expect([graphStore().edges.size, made?.getStage() ?? null]).toEqual([0, null]);
});

/*
 * Checks what a room's materials become in a request, from the store through generator runs and
 * redraws to the recorded calls of a test engine. Most cases set materials for 客厅, run a generator
 * and read the last call through asked. They look at the words, the names of the sent pictures and
 * the toasts, and so cover the sheet, the prompt and the wiring between them together.
 */
import { beforeEach, expect, test } from 'vitest';
import { connect } from '../../canvas/graph/open-graph';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { canvasNodes } from '../../canvas/stage/node-list';
import { pictureURL, toasts } from '../../canvas/test-nodes';
import { buildGeneratorGroup } from '../../generation/generator/generator-node';
import { rerollGeneratedImage } from '../../generation/reroll/reroll';
import { runGeneratorNode } from '../../generation/runs/run-generator';
import { putGenerator, putPhotograph } from '../../generation/test-photographs';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import type { ImageRef, MaterialSet } from '../store/entries';
import { changeMaterials } from '../store/store';
import { openRooms, openTestMaterials, putMaterials } from '../test-materials';
import { composeMaterialReferenceSheet } from './sent-materials';

const answers = openTestMaterials();
const engine = openTestEngine(answers);
saveConfig('dazevi', { apiKey: 'any', baseURL: 'https://relay.example' });

beforeEach(openRooms);

/**
 * A picture of the given size and colour, so that a test can foretell which colour is read from
 * it.
 */
const ref = (color: string, width = 60, height = 40): ImageRef => ({
  src: pictureURL(width, height, color),
  name: '',
  w: width,
  h: height,
  at: 1,
});

/**
 * Each surface stands for one case. The floor has a colour that differs from its picture but does
 * not follow it, the wall is tinted at full strength, and the sofa has blanks around its name.
 * custom stands before sofa here to show that the order of the slots decides, not that of the
 * keys.
 */
const SET: MaterialSet = {
  floor: { name: '灰色大理石', ref: ref('#888888'), color: '#ff0000' },
  wall: { name: '木饰面', ref: ref('#a08060', 30, 90), color: '#00aa00', tintFollow: true, tintStrength: 1 },
  // Which surface it is says nothing of what it is made of.
  skirting: { name: '踢脚线' },
  // Nobody has said where.
  custom: { name: '拉丝黄铜' },
  sofa: { name: ' 亚麻 ' },
};

/** What was asked last: its words, and the names of its pictures. */
function asked() {
  // A call has either form fields or a body. With a form, the words are in its prompt field and
  // pictures are known by file name without the ending; otherwise the whole body serves as text
  // and pictures stays empty.
  const { body, form = [] } = engine.calls.at(-1) ?? {};
  const prompt = form.find((field) => field.name === 'prompt');
  const text = prompt && 'value' in prompt ? prompt.value : JSON.stringify(body);
  return { text, pictures: form.flatMap((field) => ('fileName' in field ? field.fileName.replace(/\..*/, '') : [])) };
}

async function run(params: object = {}, style?: string) {
  const generator = await putGenerator(1, { engineId: 'dazevi', model: 'gpt-image-1', ...params });
  connect({ from: putMaterials().vdId, to: 'generator', port: 'material' });
  // The photograph must exist before it can be connected to the style port.
  if (style) {
    await putPhotograph({ id: 'style', y: 2000 }, style);
    connect({ from: 'style', to: 'generator', port: 'style' });
  }
  await runGeneratorNode(generator);
  return asked();
}

test('the sheet has every picture whole, by its number among all, in the colour that the words name', async () => {
  changeMaterials('客厅', SET, '');
  const sheet = await loadImageElement(await composeMaterialReferenceSheet('客厅'));
  expect([sheet.naturalWidth, sheet.naturalHeight]).toEqual([750, 314]);
  const { text, pictures } = await run();
  expect(pictures).toEqual(['structure', 'material']);
  // The grey of the picture and not the stored #ff0000, because the floor does not follow its
  // tone.
  expect(text).toContain('地面=灰色大理石(#888888)');
  const [, wall = ''] = /墙面=木饰面\((#[\da-f]{6})，参考图已按此色调调色\)/.exec(text) ?? [];
  // Green has to exceed red. Untinted, the wall's #a08060 has red 160 and green 128 and would
  // fail, so this shows that the words name the tinted colour.
  expect(Number.parseInt(wall.slice(3, 5), 16)).toBeGreaterThan(Number.parseInt(wall.slice(1, 3), 16));
  // The skirting is missing from this list because its name equals its label, and the sofa's name
  // has lost its blanks.
  expect(text).toContain('沙发=亚麻；局部点缀=拉丝黄铜；材质参考图按顺序对应：1.地面=灰色大理石，2.墙面=木饰面');
});

// isKept expects the sentence that unnamed surfaces stay as in 图1, isFixed the one that puts the
// structure first. Just the mood reference asks for the former, and just the free view drops the
// latter.
test.each<[string, object, string | undefined, { isKept: boolean; isFixed?: boolean }]>([
  ['a style', {}, undefined, { isKept: false }],
  ['a reference for everything', { referenceMode: 'material' }, '#225588', { isKept: false }],
  ['a reference for the mood', { referenceMode: 'atmosphere' }, '#225588', { isKept: true }],
  ['a free view', { designMode: 'concept' }, undefined, { isKept: false, isFixed: false }],
])('what is not named is decided by %s', async (_, params, style, { isKept, isFixed = true }) => {
  changeMaterials('客厅', SET, '');
  const { text } = await run(params, style);
  expect(text.includes('必须完全沿用图1原材质')).toBe(isKept);
  expect(text.includes('柜体分缝')).toBe(isFixed);
  // Some prohibition is there in all four cases, whichever branch of limits wrote it.
  expect(text).toMatch(/不得将/);
});

test('a picture that cannot be read is told, left out of the words, and leaves the numbers of the others', async () => {
  const gone = { ...ref('#888888'), src: 'data:image/png;base64,iVBORw0KGgo=' };
  changeMaterials('客厅', { ...SET, floor: { name: '灰色大理石', ref: gone } }, '');
  const { text } = await run();
  expect(toasts()).toContain('材质参考图读取失败（地面），本次生成没有参照它');
  // The floor keeps its name but has no colour in brackets, since it has no cell on the sheet.
  expect(text).toContain('地面=灰色大理石；墙面');
  expect(text).toMatch(/按顺序对应：2\.墙面=木饰面/);
});

test('a picture from words alone gets the names, and nothing of pictures', async () => {
  const params = { engineId: 'custom', model: 'flux-pro', batch: 1 };
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator', params, textOnly: true, prompt: '客厅' });
  connect({ from: putMaterials().vdId, to: 'generator', port: 'material' });
  await runGeneratorNode(generator);
  // The first run is made with the materials as the helper put them, and must not complain of
  // unsent pictures.
  expect(toasts().join()).not.toContain('没有发送');
  // One entry with a picture and no name serves both floor and rug, so both must be told as not
  // sent, in slot order, while the named wall is not.
  const rug = { ref: ref('#888888') };
  changeMaterials('客厅', { wall: { name: '木饰面' }, floor: rug, rug }, '');
  await runGeneratorNode(generator);
  expect(toasts()).toContain('文生图只发送文字，只有图片的材质没有发送：地面、地毯');
  changeMaterials('客厅', SET, '');
  await runGeneratorNode(generator);
  expect(asked().text).toContain('地面=灰色大理石；墙面=木饰面；沙发=亚麻');
  // Nothing may point to a picture that does not go along.
  expect(asked().text).not.toMatch(/图1|参考图/);
});

test('a redraw speaks of the room by its number once a sample goes along', async () => {
  changeMaterials('客厅', { floor: { name: '人字拼木地板' } }, '');
  // Without a sheet the room is the sole picture and is called 参考图 in the words; with a sheet it
  // needs a number.
  expect((await run()).text).toContain('将参考图');
  const result = canvasNodes().find((node): node is ImageNode => isImageNode(node) && node.vdSourceId === 'generator');
  changeMaterials('客厅', { floor: { name: '人字拼木地板', ref: ref('#888888') } }, '');
  // If no result were found, asked would still return the first run, and the last expectation
  // would fail.
  if (result) await rerollGeneratedImage(result);
  expect(asked().text).toContain('将图1');
  expect(asked().text).not.toContain('将参考图');
});

test('a redraw goes by the materials of today', async () => {
  changeMaterials('客厅', SET, '');
  await run();
  const isResult = (node: object): node is ImageNode => isImageNode(node as never) && 'vdSourceId' in node;
  const result = canvasNodes().find((node): node is ImageNode => isResult(node) && node.vdSourceId === 'generator');
  // The floor loses its picture and the wall its whole entry. The sofa is not mentioned and is
  // still expected below, so a change leaves other surfaces alone.
  changeMaterials('客厅', { floor: { name: '人字拼木地板', ref: undefined }, wall: undefined }, '');
  if (result) await rerollGeneratedImage(result);
  const { text, pictures } = asked();
  expect(text).toContain('地面=人字拼木地板；沙发=亚麻');
  expect(text).not.toMatch(/大理石|木饰面|参考图标签/);
  // The rest of the words stays; no sheet goes along.
  expect(text).toContain('奶油风风格');
  // Counts pictures in either form of request: data URLs inside the text, or else the file names.
  // One is left, that of the room.
  expect(text.match(/data:image/g) ?? pictures).toHaveLength(1);
});

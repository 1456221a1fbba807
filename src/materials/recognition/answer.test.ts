/*
 * Checks how foundMaterials reads a model's answer: what it saves from text that is not clean
 * JSON, which items it drops, and how boxes in different scales end up as the same shares of a
 * picture.
 */
import { expect, test } from 'vitest';
import { foundMaterials } from './answer';

const found = (items: unknown[], pictures = 2) => foundMaterials(JSON.stringify(items), pictures);
const box = [0.1, 0.65, 0.6, 0.95];

test('an answer is read whatever stands around it; each surface counts once', () => {
  // The blank name does not use up its surface, so the second wall counts and the third is
  // dropped. The rug is below the least confidence of 0.35. "constructor" is inherited by every
  // plain object, which is why the aliases are looked up with Object.hasOwn.
  const items = [
    { key: 'wall', name: ' ' },
    { key: '墙面', name: '浅灰艺术漆', color: '#B9B4AD', confidence: 0.9 },
    { key: 'wall', name: '木格栅' },
    { key: '抱枕', name: '米白布艺靠枕', color: 'beige' },
    { key: 'rug', name: '羊毛地毯', confidence: 0.3 },
    { key: 'custom', name: '岩板' },
    { key: 'constructor', name: '岩板' },
    'floor',
  ];
  expect(foundMaterials(`好的：\n\`\`\`json\n${JSON.stringify(items)}\n\`\`\`\n以上。`, 1)).toEqual([
    { slot: 'wall', name: '浅灰艺术漆', color: '#b9b4ad' },
    { slot: 'cushion', name: '米白布艺靠枕', color: '' },
  ]);
  // An empty list is a valid answer, unlike words without any list, which throw.
  expect(foundMaterials('看不清：[]', 1)).toEqual([]);
  // One comma too many, a quotation mark within a text, and an end that has not come.
  const careless = '[{"key":"wall","name":"仿"旧"木板",},{"key":"floor","name":"大理石"},{"key":"rug","na';
  expect(foundMaterials(careless, 1).map(({ name }) => name)).toEqual(['仿"旧"木板', '大理石']);
  for (const answer of ['', '没有', ']不是[', '[{"key":']) {
    expect(() => foundMaterials(answer, 1)).toThrow('模型没有返回可解析的材质 JSON');
  }
});

// The last value is the expected picture, counted from 0. "Nearly all of it" covers 0.95, above
// the limit of 0.92; the dot covers 0.0001, below 0.002.
test.each<[string, object, number | undefined]>([
  ['the second picture', { image: 2, box }, 1],
  ['percent', { image: 1, box: [10, 65, 60, 95] }, 0],
  ['a picture that was not sent', { image: 3, box }, undefined],
  ['the first one, counted from 0', { image: 0, box }, 0],
  ['nearly all of it', { image: 1, box: [0, 0, 1, 0.95] }, undefined],
  ['a dot', { image: 1, box: [0.1, 0.1, 0.11, 0.11] }, undefined],
  ['thousandths', { image: 1, box: [100, 650, 600, 950] }, 0],
  ['pixels', { image: 1, box: [200, 1300, 1200, 1900] }, undefined],
])('where a material is seen: %s', (_, spot, picture) => {
  const [floor] = found([{ key: 'floor', name: '大理石', ...spot }]);
  expect(floor?.spot?.picture).toBe(picture);
  if (floor?.spot) expect(floor.spot.box).toEqual({ left: 0.1, top: 0.65, right: 0.6, bottom: 0.95 });
});

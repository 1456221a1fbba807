/*
 * Checks how a model's answer becomes pieces, and how these join a list, without canvas or
 * network. The first half feeds answer texts to parseSoftExtraction with two pictures at hand; the
 * second builds pieces with `at` and `chair` and passes them to mergeSoftItems.
 */
import { expect, test } from 'vitest';
import { newSoftItem, type SoftBox, type SoftItem } from '../items';
import { type LookedAt, parseSoftExtraction } from './answer';
import { mergeSoftItems } from './merging';

const turned = { rotation: 0, flipX: false, flipY: false };
/**
 * Two pictures, since with a single one the parser ignores `image`. The sides differ so that a
 * mix-up of width and height would show in the pixel row: 120 / 1200 is 0.1, 480 / 2400 is 0.2.
 */
const rooms: LookedAt[] = ['客厅', '餐厅'].map((nodeId) => ({ nodeId, turned, width: 1200, height: 2400 }));
const SOFA = '{"name":"沙发","image":2,"box":[0.1,0.2,0.5,0.6]}';
/**
 * The cup has braces and escaped quotes within its name, which must not be taken for the end of
 * the object.
 */
const [CUP, BED] = ['{"name":"杯 {\\"a\\"}"}', '{"name":"床","image":1,"box":[0,0,1,1]}'];
const found = (answer: string) => parseSoftExtraction(answer, rooms).map(({ name }) => name);

test.each([
  ['with words and a fence around it', `好的，"清单"：\n\`\`\`json\n[${SOFA}]\n\`\`\` 共 1 项 :}`, ['沙发']],
  ['as an object', `{"items":[${SOFA},${BED}]}`, ['沙发', '床']],
  ['cut off', `[${SOFA},${CUP},{"name":"椅`, ['沙发', '杯 {"a"}']],
  ['cut off within an object', `{"items":[${SOFA},{"name":"椅`, ['沙发']],
  ['by rooms', `[{"name":"客厅","items":[${SOFA}]},{"name":"主卧","list":[${BED}]}]`, ['沙发', '床']],
  [
    'with quotes, line breaks and commas that JSON has not',
    `"客厅"：[{"name":"55"电视","note":"挂\n墙"},${SOFA},]\n"主卧"：[{"name":"床","box":[0,0,1,1,],}]`,
    ['55"电视', '沙发', '床'],
  ],
  ['with nameless pieces', `[{"name":" "},${BED}]`, ['床']],
])('a list is read %s', (_, answer, names) => {
  expect(found(answer)).toEqual(names);
});

test.each([
  ['[]', '没有识别到明确的软装项目'],
  ['图中没有软装', '模型没有返回可识别的软装清单'],
  ['[{"name":"沙', '模型输出被截断'],
])('without any piece, %s says why', (answer, reason) => {
  expect(() => found(answer)).toThrow(reason);
});

// Each row describes the same place on the second picture, so one expectation serves them all.
test.each([
  ['shares', [0.1, 0.2, 0.5, 0.6], 2],
  ['percent', [10, 20, 50, 60], 2],
  ['thousandths', [100, 200, 500, 600], 2],
  ['pixels', [120, 480, 600, 1440], 2],
  ['corners the other way round', [0.5, 0.6, 0.1, 0.2], 2],
  ['pictures counted from 0', [0.1, 0.2, 0.5, 0.6], 1],
])('a place is read in %s', (_, box, image) => {
  // The bed in image 0 shows that this answer counts from 0. Then image 1 is the second picture,
  // as image 2 is in the other rows.
  const first = image === 1 ? [{ name: '床', image: 0 }] : [];
  const [sofa] = parseSoftExtraction(JSON.stringify([{ name: '沙发', image, box }, ...first]), rooms);
  expect(sofa?.sourceNodeId).toBe('餐厅');
  expect(sofa?.box?.map((side) => side.toFixed(2))).toEqual(['0.10', '0.20', '0.50', '0.60']);
});

// The bound is generous: it tells a reading that grows with the square of the depth or worse from
// a usable one, not fast from slow.
test('an answer that opens object within object does not hold up the page', () => {
  const begun = performance.now();
  expect(found(`[{"name":"沙发"},${'{"a":'.repeat(10_000)}1${'}'.repeat(10_000)}]`)).toEqual(['沙发']);
  expect(performance.now() - begun).toBeLessThan(10_000);
});

test('a number is read with what stands around it', () => {
  const [chair] = parseSoftExtraction('[{"name":"餐椅","qty":"4 把","image":"效果图 2"}]', rooms);
  expect(chair).toMatchObject({ qty: 4, sourceNodeId: '餐厅' });
});

// The parser picks the fields it wants by name, so these keep the defaults of newSoftItem.
test('what a model invents of products never reaches the list', () => {
  const invented = {
    name: '沙发',
    brand: '大牌',
    price: 9999,
    link: 'https://x.example',
    confirmed: true,
    cropThumb: 'x',
  };
  const [sofa] = parseSoftExtraction(JSON.stringify([invented]), rooms);
  expect(sofa).toMatchObject({ brand: '', price: 0, link: '', confirmed: false, cropThumb: '' });
});

/**
 * LEFT and NEARLY_LEFT differ by at most 0.02 a side and count as one place; RIGHT has no area in
 * common with either.
 */
const LEFT: SoftBox = [0.1, 0.1, 0.4, 0.4];
const NEARLY_LEFT: SoftBox = [0.12, 0.08, 0.41, 0.38];
const RIGHT: SoftBox = [0.6, 0.1, 0.9, 0.4];
const at = (box: SoftBox, fields: Partial<SoftItem> = {}, sourceNodeId = '客厅') =>
  newSoftItem({ sourceNodeId, box, placements: [{ sourceNodeId, image: 0, box }], ...fields });
const chair = (color: string, box: SoftBox, room?: string) => at(box, { name: '单椅', category: '家具', color }, room);

// The last column holds the quantities expected in list order. Like chairs in two rooms have one
// place in each, so 1; two places in one room make 2. The sheers find their namesake although the
// curtain before them lies in the same place, because place and name together are tried before
// place alone.
test.each<[string, SoftItem[], SoftItem[], number[]]>([
  ['a renamed piece in its place', [at(LEFT, { name: '米白三人沙发' })], [at(NEARLY_LEFT, { name: '沙发' })], [1]],
  [
    'what lies in the same place, but is something else',
    [at(LEFT, { name: '茶几', category: '家具' })],
    [at(NEARLY_LEFT, { name: '地毯', category: '地毯' })],
    [1, 1],
  ],
  ['chairs of two colours', [], [chair('红', LEFT), chair('白', RIGHT)], [1, 1]],
  ['one chair in two rooms', [], [chair('红', LEFT), chair(' 红', LEFT, '餐厅')], [1]],
  ['two chairs that are alike', [], [chair('红', LEFT), chair('红', RIGHT)], [2]],
  [
    'sheers before curtains',
    [at(LEFT, { name: '布帘' }), at(LEFT, { name: '纱帘' })],
    [at(LEFT, { name: '纱帘', qty: 3 }), at(LEFT, { name: '布帘' })],
    [1, 3],
  ],
])('%s: each piece is listed once, with its number', (_, now, pieces, quantities) => {
  const { items, added } = mergeSoftItems(now, pieces);
  expect(items.map(({ qty }) => qty)).toEqual(quantities);
  expect(added).toBe(quantities.length - now.length);
});

test('what the user has written and counted stays; what is missing is filled in', () => {
  // Matched by place despite the other name. The count of 2 stands against 5 because it is marked
  // as counted and confirmed.
  const own = at(LEFT, { name: '沙发', color: '米白', qty: 2, isCounted: true, price: 1200, confirmed: true });
  const { items } = mergeSoftItems([own], [at(NEARLY_LEFT, { name: '灰沙发', color: '灰', material: '棉麻', qty: 5 })]);
  expect(items).toEqual([{ ...own, material: '棉麻' }]);
});

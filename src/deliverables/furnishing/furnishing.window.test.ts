/*
 * Plays the furnishing list through in a browser page, from pictures on the canvas over the editor
 * and the model's answers to undo, storage and the exported table. `answers` holds what the
 * desktop replies to each request, by name, and `engine` what becomes of each question to a model.
 * A reply therefore has to be set up before the press or call that asks for it. The handlers are
 * started once for all tests, while project, graph and key are set anew before each. Nodes are
 * read again through `live` wherever an undo or a cleared scene may have replaced them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../page/styles/index.css';
import { textsOn } from '../../canvas/cards/test-cards';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { clearScene } from '../../canvas/stage/clearing';
import { undo } from '../../canvas/stage/history/history';
import { tellOfSave } from '../../canvas/stage/into-project';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { requireProject } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { openFreshProject, openProject, openTestNodes, pictureURL, putNode, toasts } from '../../canvas/test-nodes';
import type { ProductMeta } from '../../contract/products';
import type { ServiceReply } from '../../contract/services';
import { applyRoomToSelection } from '../../generation/drawer/rooms/assigning';
import { startGeneration } from '../../generation/start-generation';
import { putPhotograph } from '../../generation/test-photographs';
import { readCosts } from '../../orders/log/generation-log';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { createSoftNode } from './create-soft';
import { softItemCropDataURL, takeCrop } from './crops';
import { openSoftEditor } from './editor/open-furnishing-editor';
import { softCSV } from './exporting';
import { newSoftItem, type SoftItem, softMoney, storedSoftConfig } from './items';
import { rewriteList } from './lists';
import { placesOn } from './seen-places';
import { isSoftNode, type SoftNode } from './soft-node';
import { startFurnishing } from './start-furnishing';

await page.viewport(1200, 800);
const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();
startFurnishing();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  // No draft is waiting, so the editor opens on the stored list. The crash test below gives an
  // answer of its own.
  answers['draft:read'] = () => null;
});

/**
 * The order is against that of the pictures: the sofa is in the second, the lamp in the first. The
 * price is there to be dropped, as prices are not taken from a model.
 */
const FOUND = [
  { name: '沙发', category: '家具', image: 2, box: [0.1, 0.2, 0.5, 0.6], price: 9999 },
  { name: '落地灯', category: '灯具', image: 1, box: [0.7, 0.1, 0.8, 0.9] },
];

/**
 * An answer in the shape of a chat completion; the reason 'length' marks one that was cut off by
 * the limit of tokens.
 */
function reply(content: string, reason = 'stop'): ServiceReply {
  const text = JSON.stringify({ choices: [{ message: { content }, finish_reason: reason }] });
  return { status: 200, type: 'application/json', text, pictures: [] };
}

/**
 * Adds the fate of one question to the queue. Text goes out as it is, anything else as JSON, so
 * broken answers can be given, too.
 */
const says = (content: unknown, reason?: string) =>
  engine.fates.push(async () => ({
    ok: true,
    reply: reply(typeof content === 'string' ? content : JSON.stringify(content), reason),
  }));

const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const names = ({ vdSoft }: SoftNode) => vdSoft.items.map(({ name }) => name);
/**
 * Looks the node up by id at each call: a variable from before an undo or clearScene may hold a
 * node that is no longer on the canvas.
 */
const live = (id = 'soft') => {
  const node = nodeById(id);
  if (!isSoftNode(node)) throw new Error('it is not on the canvas');
  return node;
};

async function putList(...items: Partial<SoftItem>[]): Promise<SoftNode> {
  await putNode({ id: 'soft', type: 'soft', x: 0, y: 0, soft: { items: items.map(newSoftItem) } });
  return live();
}

test('renderings that are merged into a card are looked at like any others', async () => {
  const rooms = [await putPhotograph({ id: 'one' }), await putPhotograph({ id: 'two', y: 600 })];
  setSelection(rooms, true);
  const made = createSoftNode(null, { openEditor: false });
  // Selected once more, so that it is the two pictures that are merged, whatever creating the list
  // has done to the selection.
  setSelection(rooms, true);
  toggleCollapseSelection();
  says(FOUND);
  if (made) openSoftEditor(made);
  // The number on the button counts the pictures within the card, not the card as one.
  await press('识图提取 (2 张)');
  await expect.element(page.getByRole('status')).toHaveTextContent('已分析 2 张图，新增 2 项');
  await press('关闭');
});

test('where nobody can be asked what is in a picture, the user is led to where a key is filled in, and goes on from there', async () => {
  saveConfig('openai', {});
  setSelection([await putPhotograph({ id: 'one' })], true);
  createSoftNode();
  await press('识图提取 (1 张)');
  await expect.element(page.getByText('还差一个 API Key')).toBeVisible();
  await press('取消');
  await expect.element(page.getByText('未配置视觉模型')).toBeVisible();
  saveConfig('openai', { apiKey: 'any', model: 'gpt-5' });
  await expect.element(page.getByText('未配置视觉模型')).not.toBeInTheDocument();
  // A missing key is no failure of the list: the run is refused without a word in its status line.
  await expect.element(page.getByRole('status')).toHaveTextContent(/^$/);
  await press('关闭');
});

test('what is found in the selected pictures joins what is being written, and is an undo step of its own', async () => {
  setSelection([await putPhotograph({ id: 'one', room: '客厅' }), await putPhotograph({ id: 'two', y: 600 })], true);
  const made = createSoftNode();
  if (!made) throw new Error('there is a project');
  expect(made.vdSoft.room).toBe('客厅');
  await press('＋ 添加软装');
  await page.getByLabelText('软装名称').fill('茶几');
  says(FOUND);
  await press('识图提取 (2 张)');
  await expect.element(page.getByRole('status')).toHaveTextContent('已分析 2 张图，新增 2 项');
  // The row that is being written is not on the node before it is saved; what was found is there
  // at once.
  expect(names(made)).toEqual(['沙发', '落地灯']);
  // Image 2 leads to the second picture, the price of 9999 is gone, and the thumbnail was cut from
  // the picture that was sent.
  expect(made.vdSoft.items[0]).toMatchObject({
    sourceNodeId: 'two',
    price: 0,
    cropThumb: expect.stringMatching(/^data:/),
  });
  expect(readCosts().at(-1)).toMatchObject({ engine: 'openai', what: '软装识别' });

  await press('保存');
  // Saving joins both: the user's own row stays ahead of what was found while it was written.
  expect(names(made)).toEqual(['茶几', '沙发', '落地灯']);
  expect(textsOn(made)).toContain('客厅 · 3 项 · 已匹配 0 · 已确认 0');
  // The first undo takes back the save, the second the extraction.
  await undo();
  expect(names(made)).toEqual(['沙发', '落地灯']);
  await undo();
  expect(names(made)).toEqual([]);
});

// With one piece left in the editor, the finding is compared with the stored list, which still has
// the deleted sofa; so the sofa is not new and stays deleted. With an empty editor it is compared
// with nothing, and both pieces are new.
test.each([
  [1, ['落地灯']],
  [2, ['沙发', '落地灯']],
])('a piece that was deleted is not found again, but where all were: %i of 2', async (count, left) => {
  setSelection([await putPhotograph({ id: 'one' }), await putPhotograph({ id: 'two', y: 600 })], true);
  const made = createSoftNode(null, { openEditor: false });
  if (!made) throw new Error('there is a project');
  // These have no place on a picture, so they can be known again only by name and category.
  rewriteList(made, { ...made.vdSoft, items: FOUND.map(({ name, category }) => newSoftItem({ name, category })) });
  openSoftEditor(made);
  for (let times = 0; times < count; times += 1)
    await page.getByRole('button', { name: '删除', exact: true }).first().click();
  says(FOUND);
  await press('识图提取 (2 张)');
  // Only the beginning is compared, because the number of new pieces differs between the rows.
  await expect.element(page.getByRole('status')).toHaveTextContent(/^已分析 2 张图/);
  await press('保存');
  expect(names(made)).toEqual(left);
});

test('closing asks only when something would be lost', async () => {
  const node = await putList({ name: '沙发' });
  openSoftEditor(node);
  await press('关闭');
  expect(document.querySelector('.dialog-card')).toBeNull();
  openSoftEditor(node);
  await page.getByLabelText('单价').fill('12.');
  // The point stays while the field is being written in. A field that was rewritten from the
  // number 12 would lose it and make 12.5 impossible to type.
  await expect.element(page.getByLabelText('单价')).toHaveValue('12.');
  await press('关闭');
  // The editor has a button of this name, too; the last one is that of the question.
  await page.getByRole('button', { name: '保存', exact: true }).last().click();
  await expect.poll(() => live().vdSoft.items[0]?.price).toBe(12);
});

test('what is typed after a press on a number takes its place; a further press adds to it', async () => {
  openSoftEditor(await putList({ name: '沙发' }));
  const [count, price] = [page.getByLabelText('数量'), page.getByLabelText('单价')];
  const typed = async (field: typeof price, text: string) => {
    const { width, height } = field.element().getBoundingClientRect();
    // Presses close to the right edge, behind the digits. A press that merely set the caret there
    // would add to the number instead of replacing it.
    await userEvent.click(field, { position: { x: width - 4, y: height / 2 } });
    await userEvent.keyboard(text);
  };
  await typed(count, '2');
  await typed(price, '128');
  // The field has the focus already, so this press leaves the number standing and the 0 makes 128
  // into 1280.
  await typed(price, '0');
  await expect.element(price).toHaveValue('1280');
  await typed(count, '3');
  // The focus comes from another field again, so 1280 is replaced. The unit 万 is ten thousand:
  // 1.2万 is stored as 12,000.
  await typed(price, '1.2万');
  await press('保存');
  expect(live().vdSoft.items).toMatchObject([{ qty: 3, price: 12_000 }]);
});

test('deletions are what Ctrl+Z takes back, unless something has been typed since', async () => {
  openSoftEditor(await putList({ name: '沙发' }, { name: '落地灯' }, { name: '边几' }));
  await page.getByLabelText('单价').first().fill('12');
  // The name is matched whole, since 撤销删除 contains 删除, too.
  for (let times = 0; times < 2; times += 1)
    await page.getByRole('button', { name: '删除', exact: true }).last().click();
  await page.getByTitle('切换确认状态').first().click();
  // The caret is in a text field now, yet Ctrl+Z has to bring back the pieces, as nothing was
  // typed after the deletions.
  await page.getByLabelText('名称').first().click();
  for (let times = 0; times < 2; times += 1) await userEvent.keyboard('{Control>}z{/Control}');
  // The price was typed before the deletions, so two steps back must not reach it.
  await expect.element(page.getByLabelText('单价').first()).toHaveValue('12');
  // A price that was mistyped since goes first; what was deleted before it has its button.
  await page.getByRole('button', { name: '删除', exact: true }).last().click();
  await page.getByLabelText('单价').first().fill('99');
  // Takes the focus out of the price field, so that the keys are not pressed inside it.
  await userEvent.click(page.getByRole('heading'));
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(page.getByLabelText('单价').first()).toHaveValue('12');
  // Still two rows: the undo went to the price and left the deletion alone.
  expect(page.getByLabelText('名称').all()).toHaveLength(2);
  await press('撤销删除');
  await press('保存');
  expect(names(live())).toEqual(['沙发', '落地灯', '边几']);
});

test('after a crash the user goes on with a list that was being edited, and with what has been found since', async () => {
  const disk: { text: string | null } = { text: null };
  // Copies the draft into `disk`, which outlives the scene as a file would.
  answers['draft:write'] = (draft: typeof disk) => void Object.assign(disk, draft);
  answers['draft:read'] = () => disk.text;
  // Long enough to be noticed in a draft, which has to do without pictures.
  const cropThumb = `data:image/jpeg;base64,${'A'.repeat(50_000)}`;
  const node = await putList({ name: '沙发', cropThumb });
  const [sofa] = node.vdSoft.items;
  openSoftEditor(node);
  await page.getByLabelText('品牌').fill('云朵');
  await vi.waitFor(() => expect(disk.text).toContain('云朵'));
  expect(disk.text).not.toContain('AAAA');

  // Kept aside and put back after the scene is cleared, so that nothing written on the way counts.
  // A crash would have left the draft just like this.
  const left = { ...disk };
  clearScene();
  openProject('别墅');
  Object.assign(disk, left);
  // The list as stored in the project: without the brand, which is only in the draft, but with a
  // lamp that was added since.
  openSoftEditor(await putList(sofa ?? {}, { name: '落地灯' }));
  await press('继续编辑');
  await press('保存');
  // Brand from the draft, thumbnail and lamp from the stored list: going on with a draft must lose
  // neither.
  expect(live().vdSoft.items).toMatchObject([{ name: '沙发', brand: '云朵', cropThumb }, { name: '落地灯' }]);
});

test('an answer that was used up in thought is asked for once more, in short; one that comes after a crash is not lost', async () => {
  const node = await putList();
  setSelection([await putPhotograph({ id: 'one' })], true);
  const made = createSoftNode(null, { openEditor: false });
  if (!made) throw new Error('there is a project');
  // No text at all and the limit reached: the whole allowance went into thought. The next reply in
  // the queue answers the second question.
  says('', 'length');
  says(FOUND.slice(1));
  await nodeKind('soft')?.work?.step?.(made);
  // The sentence about 30 pieces stands only in the shorter question, so this tells the two apart.
  const asked = engine.calls.map(({ body }) => JSON.stringify(body).includes('最多输出 30 项'));
  expect([asked, names(made)]).toEqual([[false, true], ['落地灯']]);

  const [{ note = '' } = {}] = engine.kept.values();
  // The note kept with an answer carries, as JSON, the place the pieces belong to. It is taken
  // from a real run, so that it has the form that the program writes.
  const place = JSON.parse(note).answer;
  const record = nodeKind('soft')?.write(node);
  const answer = { ...place, nodeId: 'soft' };
  // An answer for the project 茶室 that no run is waiting for. Its place is restored from text and
  // has one picture, so the image numbers of FOUND are not looked at.
  engine.kept.set('late', { note: JSON.stringify({ projectId: '茶室', answer }), reply: reply(JSON.stringify(FOUND)) });
  clearScene();
  openProject('茶室');
  if (record) await putNode(record);
  // The sign that a project is open, upon which the waiting answer is fetched and put into the
  // list.
  dispatchEvent(new Event('project-ready'));
  await expect.poll(() => names(live())).toEqual(['沙发', '落地灯']);
});

test('what is found while its list is deleted stands in the list when an undo brings that back', async () => {
  setSelection([await putPhotograph({ id: 'one' })], true);
  const made = createSoftNode(null, { openEditor: false });
  if (!made) throw new Error('there is a project');
  let late = () => {};
  engine.fates.push(
    () => new Promise((resolve) => (late = () => resolve({ ok: true, reply: reply(JSON.stringify(FOUND.slice(1))) }))),
  );
  const run = nodeKind('soft')?.work?.step?.(made);
  // `late` does nothing until the question has been asked, since it is set only then; answering
  // earlier would leave the run waiting forever.
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  deleteNodes(new Set([made.vdId]));
  late();
  await run;
  const scope = requireProject();
  if (scope) tellOfSave(scope);
  await undo();
  if (scope) tellOfSave(scope);
  // Found by the old id: the undo brings the list back, and the lamp must be in it although it
  // came while the list was away.
  expect(names(live(made.vdId))).toEqual(['落地灯']);
});

/**
 * The empty brand matters: it has to clear the brand of an earlier product, not leave it.
 */
const PRODUCT: ProductMeta = {
  link: 'https://shop.example/2',
  title: '云朵沙发',
  brand: '',
  image: 'https://img/2',
  price: 3999,
};
const saved = { ok: true, name: 'product.jpg', thumb: 'data:image/jpeg;base64,AAAA', width: 800, height: 800 };

test('a product reaches the piece that it was looked for, wherever that is by then, and brings nothing of an earlier one', async () => {
  let pick = (_: unknown) => {};
  // The search stays open until the test calls `pick`, so the list can change in the meantime.
  answers['product:search'] = () => new Promise((resolve) => (pick = resolve));
  answers['product:saveImage'] = () => saved;
  const thumb = { cropThumb: 'data:image/jpeg;base64,AAAA' };
  const earlier = { link: 'https://shop.example/1', brand: '旧牌', price: 9, productImage: 'old.jpg' };
  openSoftEditor(await putList({ name: '茶几' }, { name: '沙发', ...thumb, ...earlier }));
  await page.getByRole('button', { name: '搜同款' }).nth(1).click();
  // Moves the sofa from the second row to the first while its search is running. A match by row
  // number would miss it.
  await page.getByRole('button', { name: '删除' }).first().click();
  await press('保存');
  // The editor has to be gone before the product arrives, so that it is written to the node
  // itself.
  await vi.waitFor(() => expect(document.querySelector('.soft-editor')).toBeNull());
  pick({ ok: true, product: PRODUCT });
  const matched = { name: '沙发', brand: '', price: 3999, link: PRODUCT.link, productImage: 'product.jpg' };
  await vi.waitFor(() => expect(live().vdSoft.items).toMatchObject([matched]));
  expect(toasts().at(-1)).toBe('已回填淘宝商品 · ¥3,999');
  await undo();
  // The product was an undo step of its own: link, brand, price and picture of the earlier one
  // return together, and the deleted table stays away.
  expect(live().vdSoft.items).toMatchObject([earlier]);
});

test('a link fills in what the user has not written; an answer for an earlier link changes nothing', async () => {
  const waiting: Record<string, (answer: unknown) => void> = {};
  // Answers are kept by address, so that they can be given in another order than they were asked
  // for.
  answers['product:read'] = ({ url }: { url: string }) => new Promise((resolve) => (waiting[url] = resolve));
  answers['product:saveImage'] = () => ({ ok: false, msg: '没有图片' });
  openSoftEditor(await putList({ name: '沙发', price: 3500 }));
  const link = page.getByLabelText('商品链接');
  for (const url of ['https://shop.example/1', 'https://shop.example/2']) {
    await link.fill(url);
    // Leaving the field is what sets off the reading of the link.
    await page.getByLabelText('备注').click();
    await vi.waitFor(() => expect(waiting[url]).toBeTruthy());
  }
  waiting['https://shop.example/2']?.({ ok: true, ...PRODUCT, brand: '新牌' });
  await expect.element(page.getByLabelText('品牌')).toHaveValue('新牌');
  // The first link answers last. Its brand must not replace that of the link which now stands in
  // the field.
  waiting['https://shop.example/1']?.({ ok: true, ...PRODUCT, link: 'https://shop.example/1', brand: '旧牌' });
  await press('保存');
  // The price of 3500 was there before and stands against the 3999 of the product.
  expect(live().vdSoft.items[0]).toMatchObject({ link: PRODUCT.link, brand: '新牌', price: 3500 });
});

// Blanks, Chinese brackets and a full-width exclamation mark end an address, while its query and
// Chinese letters in its path belong to it.
test.each([
  [
    '【淘宝】7天无理由退货 https://e.tb.cn/h.gX2?tk=a1 CZ3452 「云朵沙发」点击链接直接打开',
    'https://e.tb.cn/h.gX2?tk=a1',
  ],
  ['【京东】https://3.cn/2-abc「云朵沙发」点击链接直接打开', 'https://3.cn/2-abc'],
  ['看看这个https://shop.example/1！快来', 'https://shop.example/1'],
  [' https://shop.example/沙发 ', 'https://shop.example/沙发'],
])('the address is taken out of what a shop has copied: %s', async (copied, address) => {
  const asked: string[] = [];
  // push returns the new length, which is at least 1, so the expression goes on to the product.
  // Its empty link shows that the stored address is the one cut out of the text.
  answers['product:read'] = ({ url }: { url: string }) => asked.push(url) && { ok: true, ...PRODUCT, link: '' };
  answers['product:saveImage'] = () => saved;
  openSoftEditor(await putList({ name: '沙发' }));
  await page.getByLabelText('商品链接').fill(copied);
  await page.getByLabelText('备注').click();
  await expect.element(page.getByLabelText('单价')).toHaveValue('3999');
  await press('保存');
  // One request only, and with the bare address.
  expect([asked, live().vdSoft.items[0]?.link]).toEqual([[address], address]);
});

test('a product goes with its link, and what the user has written stays', async () => {
  // `fetched` is what the product brought. The brand is still the same and goes with the link; the
  // price of 88 differs from the 99 fetched, so it is the user's own.
  const product = { link: 'https://shop.example/1', productImage: 'sofa.jpg', fetched: { brand: '云朵', price: 99 } };
  openSoftEditor(await putList({ name: '沙发', brand: '云朵', price: 88, ...product }));
  await page.getByLabelText('商品链接').fill('');
  // Full-width digits, a comma and a unit, as a Chinese keyboard may write them, are read as 1280.
  await page.getByLabelText('单价').fill('１,２８０元');
  await press('保存');
  expect(live().vdSoft.items[0]).toMatchObject({ name: '沙发', brand: '', price: 1280, link: '', productImage: '' });
});

test('the editor cuts out of a rendering what an earlier version has not', async () => {
  await putPhotograph({ id: 'room' });
  // Has a source and a box but no thumbnail, so the picture shown can only come from cutting the
  // rendering.
  openSoftEditor(await putList({ name: '沙发', sourceNodeId: 'room', box: [0.1, 0.2, 0.5, 0.6] }));
  await expect.element(page.getByAltText('效果图裁切')).toBeVisible();
  await press('关闭');
  expect(document.querySelector('.soft-editor')).toBeNull();
});

test('a piece that is found once more is shown as it looks in the newer rendering, in the open editor, too', async () => {
  const [before, after] = [pictureURL(20, 20, '#a0522d'), pictureURL(20, 20, '#4682b4')];
  const node = await putList({ name: '沙发', cropThumb: before });
  openSoftEditor(node);
  // Written to the node from outside while the editor is open, which has to take over the new
  // thumbnail without being opened again.
  rewriteList(live(), { ...live().vdSoft, items: live().vdSoft.items.map((item) => ({ ...item, cropThumb: after })) });
  await expect.element(page.getByAltText('效果图裁切')).toHaveAttribute('src', after);
  await press('关闭');
});

test('a rendering whose file is away says so', async () => {
  await putNode({ id: 'gone', type: 'image', x: 0, y: 0, ow: 30, oh: 20, src: 'content-gone.png' });
  const node = await putList();
  connect({ from: 'gone', to: 'soft', port: 'image' });
  openSoftEditor(node);
  await expect.element(page.getByText('效果图读取失败，请检查图片节点')).toBeVisible();
  await press('关闭');
});

test('a question that was cancelled stands in the log: the service has it', async () => {
  setSelection([await putPhotograph({ id: 'one' })], true);
  createSoftNode();
  // This answer never comes, so the question can end only by being cancelled.
  engine.fates.push(() => new Promise(() => {}));
  await press('识图提取 (1 张)');
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  const before = readCosts().length;
  await new Promise((resolve) => setTimeout(resolve, 600));
  await press('取消识图');
  // One entry more than before the cancelling, though there was no answer.
  await vi.waitFor(() => expect(readCosts()).toHaveLength(before + 1));
});

test.each([
  ['turned', 'rotation', 90, [0.4, 0.1, 0.8, 0.5]],
  ['mirrored', 'scaleX', -1, [0.5, 0.2, 0.9, 0.6]],
])('a piece keeps its place on a picture that is %s later', async (_, attribute, value, place) => {
  const item = { sourceNodeId: 'room', image: 0, box: [0.1, 0.2, 0.5, 0.6], turned: { rotation: 0 } };
  const [stored] = storedSoftConfig({ items: [{ placements: [item] }] }).items;
  const room = await putPhotograph({ id: 'room', ow: 60, oh: 40 });
  room.setAttr(attribute, value);
  const now = stored && placesOn(room, stored)[0];
  expect(now?.map((side) => Number(side.toFixed(3)))).toEqual(place);
});

test('a piece has no place on another picture that its rendering shows by now, and keeps its look', async () => {
  const room = await putPhotograph({ id: 'room' }, '#ff0000');
  // `picture` names the file in which the piece was seen. While the node shows another one, the
  // box would mark something unrelated.
  const place = { sourceNodeId: 'room', image: 0, box: [0.1, 0.2, 0.5, 0.6], picture: 'earlier.jpg' };
  const [sofa] = storedSoftConfig({ items: [{ placements: [place], cropThumb: 'data:image/png;base64,AAAA' }] }).items;
  if (!sofa) throw new Error('there is one');
  expect(placesOn(room, sofa)).toEqual([]);
  // Falls back on the stored thumbnail and does not cut from the red picture.
  expect(await softItemCropDataURL(sofa)).toBe(sofa.cropThumb);
  // With the file back in the node, the same box holds again.
  room.vdSrc = 'earlier.jpg';
  expect(placesOn(room, sofa)).toEqual([place.box]);
});

test('a piece is cut out for its place on a page, also when its project has left the canvas by then', async () => {
  await putPhotograph({ id: 'room' }, '#ff0000', { width: 300, height: 200 });
  // On 300 by 200 pixels this is 30 wide and 120 high, far narrower than either shape asked for
  // below, so the cut has to reach beyond the box.
  const place = { sourceNodeId: 'room', image: 0, box: [0.8, 0.2, 0.9, 0.8] };
  const [lamp] = storedSoftConfig({ items: [{ placements: [place] }] }).items;
  if (!lamp) throw new Error('there is one');
  // Called while the project is still on the canvas; the function it returns must go on working
  // after that is cleared.
  const cut = takeCrop(lamp, 700);
  clearScene();
  openProject('公寓');
  for (const shape of [1, 1.5]) {
    const { naturalWidth, naturalHeight } = await loadImageElement(await cut(shape));
    expect(naturalWidth / naturalHeight).toBeCloseTo(shape, 1);
  }
});

test('a stored list opens whatever stands in it, is written back as it was, and a copy has the copied pictures', async () => {
  // An entry that is no record is dropped, a name that is no text becomes empty, '2' is read as 2
  // and 'x' as 0. Of two equal ids one is replaced, as rows are told apart by them.
  const items = [null, { name: 7, qty: '2', price: 'x', sourceNodeId: 'one', later: 1 }, { id: 'a' }, { id: 'a' }];
  const record = {
    id: 'soft',
    type: 'soft',
    x: 0,
    y: 0,
    w: 400,
    h: 408,
    soft: { title: '软装清单', items, later: true },
  };
  await putNode(record);
  const { title, items: read } = live().vdSoft;
  expect([title, read.length, new Set(read.map(({ id }) => id)).size]).toEqual(['软装提取与选品', 3, 3]);
  expect(read[0]).toMatchObject({ name: '', qty: 2, price: 0, later: 1 });
  // What was read as something else, or is unknown like `later`, must come back unchanged when
  // nothing was edited.
  expect(nodeKind('soft')?.write(live())).toEqual(record);
  // Works on the stored record, not on a node: the source 'one' has to follow the copied picture
  // to its new id.
  const copy = nodeKind('soft')?.remapIds?.(record, (id) => (id === 'one' ? 'copy' : id));
  expect(storedSoftConfig(copy?.soft).items[0]?.sourceNodeId).toBe('copy');
});

test('a list belongs to the room that the user gives it, also merged into a card, and is headed by it', async () => {
  applyRoomToSelection([await putList()], '客厅');
  expect([live().vdSoft.room, textsOn(live())[1]]).toEqual(['客厅', expect.stringContaining('客厅')]);
  await undo();
  expect(live().vdSoft.room).toBe('');
  await putPhotograph({ id: 'one', x: 900 });
  setSelection(['soft', 'one'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  // The room is given to the card alone; the list within must have it once the card is opened
  // again.
  applyRoomToSelection(selection(), '书房');
  toggleCollapseSelection();
  await vi.waitFor(() => expect(live().vdSoft.room).toBe('书房'));
});

test('a table keeps quotes, and holds no formula', () => {
  const item = newSoftItem({ name: '=1+1', brand: '"云"', price: 12.5, link: 'https://a.example', confirmed: true });
  // The name gets an apostrophe so that it is not run as a formula, and quotes within a cell are
  // doubled. A price of 0 leaves its cell empty, while an unset quantity counts as 1.
  expect(softCSV([item, newSoftItem({ name: '沙发' })]).split('\n')).toEqual([
    '\ufeff序号,名称,类别,品牌,数量,单价,材质,颜色,确认状态,链接,商品图',
    '"1","\'=1+1","","""云""","1","12.5","","","已确认","https://a.example",""',
    '"2","沙发","","","1","","","","待完善","",""',
  ]);
  // Anything that is no number counts as 0. Decimals appear only where they are left after
  // rounding to two places: 3.999 becomes 4, 12.5 becomes 12.50.
  expect(['', null, 'x', 2000, 3.999, 12.5].map(softMoney)).toEqual(['¥0', '¥0', '¥0', '¥2,000', '¥4', '¥12.50']);
});

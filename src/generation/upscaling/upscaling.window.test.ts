/*
 * Tries enlargement from the dialog or the runner down to the nodes on the canvas, with services
 * and disk replaced by functions in `answers`. Kinds and commands are registered once for all
 * tests; project, keys and picture storage are set anew before each. A test sets its answers, puts
 * pictures, runs, and then looks at nodes, error cards, toasts and the orders that are still kept.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { clearScene } from '../../canvas/stage/clearing';
import { redo, undo } from '../../canvas/stage/history/history';
import { registerRecordWriter } from '../../canvas/stage/into-project';
import { nodeKind, registerNodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById, nodeIndex, nodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, sharedBox } from '../../canvas/stage/view/boxes';
import {
  openFreshProject,
  openProject,
  openTestNodes,
  pictureURL,
  putNode,
  storePicture,
  toasts,
} from '../../canvas/test-nodes';
import type { NewRecords } from '../../contract/canvas-state';
import { errorKind } from '../../orders/failed/error-kind';
import { isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNode, retryErrorNodes } from '../../orders/retrying/retry';
import { openTestEngine } from '../../orders/test-engine';
import { saveConfig } from '../../providers/engine-configs';
import { runHdUpscale } from './run-upscale';
import { startUpscaling } from './start-upscaling';
import { openHdUpscale } from './upscale-dialog';

const answers = openTestNodes();
const engine = openTestEngine(answers);
registerNodeKind(errorKind);
startUpscaling();
beforeEach(() => {
  openFreshProject();
  // A run without a key is refused, so each test saves the key of the service it uses.
  saveConfig('runninghub', { apiKey: '' });
  saveConfig('topaz302', { apiKey: '' });
  // Some tests replace this answer to report a size or to fail, so it is put back each time.
  answers['img:write'] = storePicture;
});

/**
 * The id is the label as well, which is why the labels expected below end in it.
 */
const put = (id: string, x: number, src = pictureURL(60, 40)) =>
  putNode({ id, type: 'image', x, ow: 60, oh: 40, src, label: id });

const selectAll = () => setSelection(canvasNodes(), true);
const button = (id: string) => document.getElementById(id) as HTMLButtonElement;

test('each picture comes enlarged beside its source, with where it is from; one that fails keeps no other from coming', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  let asked = 0;
  answers['topaz302:upscale'] = () => {
    asked += 1;
    // Pictures are ordered one after another, so the first answer, the failure, belongs to 餐厅 and
    // the second to 客厅.
    return asked === 1 ? { ok: false, message: '余额不足' } : { ok: true, dataURL: pictureURL(120, 80), taskId: '1' };
  };
  await put('餐厅', 0);
  await put('客厅', 2000);
  selectAll();
  openHdUpscale();
  // `detail` 2 marks the second click of a double click. The dialog must ignore it, so the status
  // still tells of the key.
  button('hd-upscale-run').dispatchEvent(new MouseEvent('click', { detail: 2 }));
  expect(document.getElementById('hd-upscale-status')?.textContent).toBe('302.AI Topaz 已配置');
  button('hd-upscale-run').click();
  await vi.waitFor(() => expect(toasts()).toContain('高清放大完成 1 张'));
  expect(toasts().join()).toContain('第 1 张放大失败：账户余额');
  expect(document.getElementById('hd-upscale-mask')).toBeNull();
  const made = nodes.find(({ sceneNode }) => sceneNode.vdToolKind === 'upscale');
  // The output size is the one reported when the picture was stored, here 1, and not that of the
  // 120×80 picture in the answer.
  expect(nodeKind('image')?.write(made?.sceneNode as never)).toMatchObject({
    label: '高清放大 2× · 短边2048 · 客厅',
    source: '客厅',
    upscale: {
      provider: 'topaz302',
      inputWidth: 60,
      outputWidth: 1,
      sourceNodeId: '客厅',
      chain: [{ resolution: '2k', outputWidth: 1, nodeId: made?.id }],
    },
  });
  expect(graphStore().serialize()).toMatchObject([{ from: '客厅', to: made?.id }]);
  // What has failed goes with an undo, too, and comes back.
  const errors = () => canvasNodes().filter(isErrorNode);
  await undo();
  expect([nodeIndex.has(made?.id ?? ''), errors()]).toEqual([false, []]);
  await redo();
  const [card] = errors();
  // This orders nothing yet: it opens the dialog for the one picture that failed, and the run
  // starts with the button.
  if (card) await retryErrorNode(card);
  expect(document.getElementById('hd-upscale-note')?.textContent).toContain('将处理 1 张');
  button('hd-upscale-run').click();
  // Two sources and two enlarged pictures make four; the card of the failure has given way.
  await vi.waitFor(() => expect([nodes.length, errors()]).toEqual([4, []]));
});

test('the place of an enlarged picture has room for it, however small its source is shown', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  answers['topaz302:upscale'] = () => ({ ok: true, dataURL: pictureURL(120, 80), taskId: '1' });
  // The reported 120×80 has the same 3:2 shape as the source's 60×40, so the finished card is as
  // wide as the place looked for.
  answers['img:write'] = (given: { dataURL: string }) => ({ ...(storePicture(given) as object), w: 120, h: 80 });
  await putNode({ id: '客厅', type: 'image', ow: 60, oh: 40, sx: 0.4, sy: 0.4, src: pictureURL(60, 40) });
  // Copied before the neighbour is put, so that only 客厅 is enlarged in the first run.
  const source = [...canvasNodes()];
  await put('餐厅', 600);
  await runHdUpscale(source, '2k', () => {}, { engineId: 'topaz302' });
  const [, neighbour, enlarged] = canvasNodes().map(fastVisualNodeRect);
  // The source is shown at 0.4 of its size, but its enlargement is not. With 612 of width it
  // cannot stand between the source and the neighbour at 600, so a place measured by the small
  // source would overlap.
  expect(enlarged?.width).toBe(612);
  expect(neighbour && enlarged && sharedBox(neighbour, enlarged)).toBeUndefined();

  // Nor do those that come together lie on each other.
  await runHdUpscale([...canvasNodes()], '2k', () => {}, { engineId: 'topaz302' });
  const boxes = canvasNodes().map(fastVisualNodeRect);
  // Each box is compared only with those after it, so no pair comes twice: six boxes make 15
  // pairs.
  const pairs = boxes.flatMap((one, place) => boxes.slice(place + 1).flatMap((other) => sharedBox(one, other) ?? []));
  expect([boxes.length, pairs]).toEqual([6, []]);
});

test('who asks again for what has failed is not offered it once more', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  answers['topaz302:upscale'] = () => ({ ok: false, message: '余额不足' });
  await put('客厅', 0);
  const [source] = canvasNodes();
  // Calls the runner directly, so this way to a second try does not pass through the failed card
  // or the dialog.
  const enlarge = () => runHdUpscale(source ? [source] : [], '4k', () => {}, { engineId: 'topaz302' });
  await enlarge();
  const cards = canvasNodes().filter(isErrorNode);
  expect(cards).toHaveLength(1);
  // The recipe on the card says `4k`, so the dialog opens with that and not with its default `2k`.
  await retryErrorNodes(cards);
  // As large as it was to be.
  expect(document.querySelector('#hd-upscale-mask [aria-label="输出清晰度"] .on')?.textContent).toBe('4×');
  // Its file has gone meanwhile: nothing is noted for the next start, where the card before would come back.
  Object.assign(source ?? {}, { vdSrc: 'gone.png' });
  button('hd-upscale-run').click();
  await vi.waitFor(() => expect(toasts().at(-1)).toContain('没有下单'));
  // The second failure comes in place of the first card, so there is still one, and no order is
  // kept because none was sent.
  await vi.waitFor(() => expect([canvasNodes().filter(isErrorNode).length, engine.kept.size]).toEqual([1, 0]));
  Object.assign(source ?? {}, { vdSrc: pictureURL(60, 40) });
  answers['topaz302:upscale'] = () => ({ ok: true, dataURL: pictureURL(120, 80), taskId: '1' });
  // No card is handed over here. The earlier one is found by its source and goes once the picture
  // is made.
  expect(await enlarge()).toMatchObject({ ending: 'made' });
  expect(canvasNodes().filter(isErrorNode)).toEqual([]);
});

test('what cannot be read has one card, also after a crash in the same run', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  let left: string[] = [];
  answers['topaz302:upscale'] = () => {
    // Looked up while an order is out. The last call is for 主卧, after 餐厅 has failed, so a note
    // that still named 餐厅 then would bring a second card after a crash.
    left = [...engine.kept.values()].flatMap(({ note = '' }) => /餐厅/.exec(note)?.[0] ?? []);
    return { ok: true, dataURL: pictureURL(120, 80), taskId: '1' };
  };
  await put('客厅', 0);
  await put('餐厅', 900, 'gone.png');
  await put('主卧', 1800);
  const outcome = await runHdUpscale([...canvasNodes()], '2k', () => {}, { engineId: 'topaz302' });
  expect([outcome.message, canvasNodes().filter(isErrorNode).length, left]).toEqual(['高清放大完成 2 张', 1, []]);
});

test('what is deleted before its turn is not enlarged, and what is merged is', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  let orders = 0;
  answers['topaz302:upscale'] = () => {
    orders += 1;
    // Happens during the order for 客厅, before 餐厅 has its turn.
    deleteNodes(new Set(['餐厅']));
    setSelection(['主卧', '书房'].flatMap((id) => nodeById(id) ?? []));
    // Only at the first order: the call toggles, so a second one would undo the merging.
    if (orders === 1) toggleCollapseSelection();
    return { ok: true, dataURL: pictureURL(120, 80), taskId: '1' };
  };
  for (const [place, id] of ['客厅', '餐厅', '主卧', '书房'].entries()) await put(id, 900 * place);
  const told: string[] = [];
  await runHdUpscale([...canvasNodes()], '2k', (text) => told.push(text), { engineId: 'topaz302' });
  // The three orders are for 客厅, 主卧 and 书房. The deleted source is told of separately and not
  // counted as a failure.
  expect([orders, told.at(-1)]).toEqual([3, '完成 3 张 · 来源已删除，1 张没有下单']);
});

test('a picture whose turn comes when another project is open is read from its own', async () => {
  saveConfig('topaz302', { apiKey: 'any-key' });
  const sent: string[] = [];
  let answer = () => {};
  answers['topaz302:upscale'] = ({ imageDataURL }: { imageDataURL: string }) => {
    const done = { ok: true, dataURL: pictureURL(120, 80), taskId: '1' };
    // `push` returns the new length: the first order gets 1 and waits until `answer` is called,
    // the second gets 2 and is answered at once.
    return sent.push(imageDataURL) > 1 ? done : new Promise((resolve) => (answer = () => resolve(done)));
  };
  const original = pictureURL(90, 60, '#804020');
  const file = await (await fetch(original)).blob();
  // Only an address with this encoded part gets the file, others an empty body, so a picture
  // looked for in another place would not match the original.
  const read = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async (address) => new Response(String(address).includes('%E5%88%AB%E5%A2%85') ? file : null));
  await put('餐厅', 0);
  await put('客厅', 2000, 'content-1.png');
  selectAll();
  const run = runHdUpscale([...selection()], '2k', () => {}, { engineId: 'topaz302' });
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  const written: NewRecords[] = [];
  // What is made for a project that is no longer open arrives here as records instead of nodes on
  // the canvas.
  registerRecordWriter(async (_, records) => {
    written.push(records());
    return true;
  });
  clearScene();
  // The first answer is let go only after this, so both pictures arrive, and the second is read,
  // while 茶室 is open.
  openProject('茶室');
  answer();
  expect(await run).toMatchObject({ ending: 'made', ids: { length: 2 }, failed: 0 });
  read.mockRestore();
  // The reader was taken from the node when the run began, which is why the change of project does
  // not matter to it.
  expect(sent[1]).toBe(original);
  expect(written).toMatchObject([{ nodes: [{ source: '餐厅' }] }, { nodes: [{ source: '客厅' }] }]);
  expect(toasts()).toContain('「别墅」高清放大完成 2 张');
});

test('a sharpened picture comes along, and is not lost when it cannot be stored at once', async () => {
  saveConfig('runninghub', { apiKey: 'any-key' });
  const [plain, sharp] = [pictureURL(120, 80), pictureURL(120, 80, '#204080')];
  let asked = 0;
  answers['runninghub:upscale'] = () => {
    asked += 1;
    return { ok: true, urls: [plain, sharp], taskId: '1', resolution: '2k' };
  };
  answers['img:write'] = (given: { dataURL: string }) =>
    given.dataURL === sharp ? { ok: false, msg: '磁盘已满' } : storePicture(given);
  await put('客厅', 0);
  selectAll();
  // Not awaited yet, so that the selection can be made again while the run is under way.
  const run = runHdUpscale([...selection()], '2k', () => {}, { engineId: 'runninghub' });
  // Who has selected the same picture again means that one, also by the next key.
  selectAll();
  // The order itself succeeded: the picture that could not be stored has a card, but does not
  // count as failed.
  expect(await run).toMatchObject({ ending: 'made', ids: { length: 1 }, failed: 0 });
  expect(selection().map(({ vdId }) => vdId)).toEqual(['客厅']);
  // Nothing is paid for by a press on a card that has promised to cost nothing.
  const [card] = canvasNodes().filter(isErrorNode);
  expect(card?.vdError).toContain('磁盘已满');
  if (!card) return;
  const order = card.vdOrderId;
  // With an id that no kept order has, the paid pictures cannot be fetched. The retry must then
  // only warn that the next one costs, and `asked` stays 1.
  card.vdOrderId = 'unknown';
  await retryErrorNode(card);
  expect([asked, toasts().at(-1)]).toEqual([1, '图片已经取不回来了，再选「重试生成」会重新生成，并重新计费']);

  card.vdOrderId = order;
  answers['img:write'] = storePicture;
  // Two presses at once must bring the sharpened picture once: three labels in the end, not four.
  await Promise.all([retryErrorNode(card), retryErrorNode(card)]);
  const labels = nodes.map(({ sceneNode }) => sceneNode.vdLabel);
  expect(labels).toEqual(['客厅', '高清放大 2× · 短边2048 · 客厅', '高清放大 2× · 短边2048 · 客厅 · 锐化版']);
});

test.each([
  ['both pictures are brought', false],
  ['both are still to be had when it cannot be read at first', true],
])('of an answer that came while the application was away, %s', async (_, isHeld) => {
  saveConfig('runninghub', { apiKey: 'any-key' });
  const pictures = new Map([
    ['https://cdn.example/1.png', pictureURL(120, 80)],
    ['https://cdn.example/2.png', pictureURL(120, 80, '#204080')],
  ]);
  // The kept answer names its pictures by address, so a known address is exchanged for its picture
  // and anything else is stored as it is.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) =>
    storePicture({ dataURL: pictures.get(dataURL) ?? dataURL });
  answers['service:picture'] = ({ url }: { url: string }) => ({
    ok: true,
    picture: { address: pictures.get(url), size: { w: 120, h: 80 } },
  });
  let ask = (_: unknown) => {};
  const asked = new Promise((resolve) => (ask = resolve));
  answers['runninghub:upscale'] = (order: unknown) => {
    ask(order);
    // Never settles, like a request whose page has gone, so the run is not awaited either.
    return new Promise(() => {});
  };
  await put('客厅', 0);
  selectAll();
  void runHdUpscale([...selection()], '2k', () => {}, { engineId: 'runninghub' });
  await asked;
  // The page that has asked is no more, and its order lies on the disk with the answer.
  const [[id, { note }] = ['', {}]] = [...engine.kept];
  const text = JSON.stringify({ data: [...pictures.keys()].map((url) => ({ url })) });
  engine.kept.delete(id);
  // The note stays the same and gains a reply. The labels expected at the end, with source and
  // size, have to come from it, as the run that knew them never goes on.
  engine.kept.set(`${id} left`, { note, reply: { status: 200, type: 'application/json', text, pictures: [] } });
  const read = answers['delivery:read'];
  if (isHeld) {
    answers['delivery:read'] = () => {
      throw new Error('文件正被其他程序占用');
    };
  }
  // Makes the application collect the answers that were left.
  dispatchEvent(new Event('project-ready'));
  if (isHeld) {
    const card = await vi.waitUntil(() => canvasNodes().find(isErrorNode));
    expect(card.vdError).toContain('文件正被其他程序占用');
    // Reading works again before the retry, which has to find the order still kept after the
    // failed attempt.
    Object.assign(answers, { 'delivery:read': read });
    await retryErrorNode(card);
  }
  await vi.waitFor(() => expect(nodes).toHaveLength(3));
  // Compared as sets, so the order in which the two pictures arrive does not matter.
  expect(new Set(nodes.map(({ sceneNode }) => sceneNode.vdLabel))).toEqual(
    new Set(['客厅', '高清放大 2× · 短边2048 · 客厅', '高清放大 2× · 短边2048 · 客厅 · 锐化版']),
  );
});

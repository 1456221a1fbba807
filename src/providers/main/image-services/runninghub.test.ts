import { beforeEach, expect, test, vi } from 'vitest';
import { hangUp, redirect, refuse, say, send, type Trouble, webPage } from '../../../../dev/services/index.js';
import settings from '../../../contract/service-settings.json';
import { saveEngineConfigs } from '../../../shell/main/engine-settings';
import { pauses } from '../test-pause';
import { openServices, PNG } from '../test-services';
import { checkRunningHub } from './runninghub/check';
import { generateWithRunningHub, pixelSize } from './runninghub/generate';
import { repairWithRunningHub } from './runninghub/panorama';
import { upscaleWithRunningHub } from './runninghub/upscale';
import { openWindow } from './test-window';

// Vitest lifts this above the imports, so the code under test gets the replaced pause and its
// waits can be read from pauses.
vi.mock('../pause', () => import('../test-pause'));

const WEB = 'https://www.runninghub.ai';
const MAINLAND = 'https://www.runninghub.cn';
const KEY = 'key-of-runninghub';

const services = await openServices({ runninghub: { apiKey: KEY } });
beforeEach(() => {
  // Set anew each time, because the test of refused enlargements overwrites it in the shared
  // settings object.
  settings.runninghub.upscaleApp = '1234567890123456789';
});

const asked = () => services.requests.map(({ host, path }) => host + path);

// No address means the international host. An api host in capitals with a path, and a bare domain,
// both lead to the www host of the same domain.
test.each([
  [undefined, WEB],
  ['https://API.runninghub.ai/v1', WEB],
  ['https://runninghub.cn', MAINLAND],
])('with %s, the key is tried at %s', async (baseURL, root) => {
  expect(await checkRunningHub({ baseURL })).toEqual({ ok: true, account: { remainMoney: '88.50', currency: 'CNY' } });
  expect(services.requests).toMatchObject([
    { host: root, path: '/uc/openapi/accountStatus', key: KEY, body: { apikey: KEY } },
  ]);
});

test.each<[what: string, trouble: Trouble, message: string]>([
  ['a wrong key', refuse(401), 'API Key 无效或已过期（401）'],
  ['a key without rights', refuse(403), '此 API Key 没有调用账户接口的权限（403）'],
  ['an error', refuse(500), 'RunningHub 返回 HTTP 500'],
  ['a web page', webPage, '已连到服务器，但服务器返回内容无法识别'],
  ['a code', say({ code: 412, msg: 'TOKEN_INVALID' }), 'TOKEN_INVALID'],
  ['a redirect', redirect('/login'), '服务器转到了别的地址，请检查接口地址'],
  ['a broken connection', hangUp, '无法连接 RunningHub：连接中断'],
])('%s is told in one sentence', async (_what, trouble, message) => {
  services.next(trouble);
  expect(await checkRunningHub({})).toEqual({ ok: false, message: expect.stringContaining(message) });
  // A single request shows that a check is neither repeated after a failure nor sent on after a
  // redirect.
  expect(services.requests).toHaveLength(1);
});

// An empty apiKey is not the same as none: the empty one is refused, while the rows without the
// field use the stored key and get as far as the address.
test.each([
  [{ apiKey: '' }, '请先填写 RunningHub API Key'],
  [{ baseURL: 'runninghub' }, '接口地址格式不正确'],
  [{ baseURL: 'http://www.runninghub.ai' }, 'RunningHub 地址必须使用 https://'],
  [{ baseURL: 'https://relay.example' }, '请使用 RunningHub 官方地址：www.runninghub.ai 或 www.runninghub.cn'],
])('%j is refused before anything is sent', async (request, message) => {
  expect(await checkRunningHub(request)).toEqual({ ok: false, message });
  expect(services.requests).toEqual([]);
});

// In the second row the short side is 2048 × 2 / 3 = 1365, which is 21.3 steps of 64, so 21 × 64 =
// 1344. The 1K rows with an aspect outgrow 1024 because the model wants more pixels. "auto" and
// "0:1" give no usable aspect and end as a square.
test.each([
  ['2K', '16:9', '2048x1152'],
  ['2K', '3:2', '2048x1344'],
  ['2K', '9:16', '1152x2048'],
  ['1K', '4:3', '1216x896'],
  ['1K', '16:9', '1344x768'],
  ['1K', '21:9', '1472x640'],
  ['auto', 'auto', '1024x1024'],
  ['4K', '0:1', '1024x1024'],
])('a picture of %s and %s has %s pixels', (size, aspect, pixels) => {
  // Joins the values in the order of the object's keys, so pixelSize has to put width before
  // height.
  expect(Object.values(pixelSize(size, aspect)).join('x')).toBe(pixels);
});

test('a generation answers the address of its picture, with a reference or without', async () => {
  const url = await generateWithRunningHub(
    { prompt: '客厅', imageDataURL: PNG, size: '2K', aspect: '16:9' },
    openWindow().work,
  );
  expect(url).toMatch(/^https:\/\/pictures\.www\.runninghub\.ai\/pictures\/\d+\.png$/);
  // The first request was the upload of the reference; the order itself is the second.
  expect(services.requests[1]?.body).toEqual({
    prompt: '客厅',
    width: 2048,
    height: 1152,
    resolution: '2k',
    outputFormat: 'png',
    imageUrls: [expect.stringContaining('/files/')],
  });
  // Emptied in place, so that the first address below belongs to the second generation. That one
  // has no picture and therefore starts with the order, at the bare root of the address given.
  services.requests.length = 0;
  await generateWithRunningHub({ baseURL: `${MAINLAND}/page?x=1`, prompt: '客厅' }, openWindow().work);
  expect(asked()[0]).toBe(`${MAINLAND}/openapi/v2/seedream-v5-pro/text-to-image`);
});

test.each<[what: string, trouble: Trouble, message: string]>([
  ['fails', say({ status: 'FAILED', failedReason: { exception_message: '内容违规' } }), '内容违规'],
  ['is cancelled there', say({ status: 'CANCEL' }), 'RunningHub 任务失败'],
  ['takes too long there', say({ status: 'TIMEOUT' }), 'RunningHub 任务失败'],
  ['ends without a picture', say({ status: 'SUCCEEDED' }), '任务已完成，但 RunningHub 没有返回图片链接'],
  ['is refused', refuse(401, 'No such user'), '后，在软件设置中替换。服务商说：No such user'],
])('a generation that %s says so', async (_what, trouble, message) => {
  // The pattern lets the order through untouched and spoils only the question about the task.
  services.next(trouble, /query/);
  await expect(generateWithRunningHub({}, openWindow().work)).rejects.toThrow(message);
});

test('a note that a task has made beside its pictures is none of them', async () => {
  // The note has a query behind its extension, and the third address has no extension at all, yet
  // the latter counts as a picture.
  const [note, first, second] = ['1.txt?sign=1', '2.png', '3'].map((name) => `https://pictures.example/${name}`);
  const results = [{ url: note, outputType: 'txt' }, { url: first, outputType: 'png' }, { url: second }];
  services.next(say({ status: 'SUCCESS', results }), /query/);
  expect(await generateWithRunningHub({}, openWindow().work)).toBe(first);
  // Here the note also comes first without an outputType, so only its name can tell that it is no
  // picture.
  services.next(say({ status: 'SUCCESS', results: [{ url: note }, ...results] }), /query/);
  const enlarged = await upscaleWithRunningHub({ imageDataURL: PNG }, openWindow().work);
  expect(enlarged.urls).toEqual([first, second]);
});

test('all pictures of a request go along, in their order', async () => {
  await generateWithRunningHub({ imageDataURL: PNG, furtherDataURLs: [PNG, PNG] }, openWindow().work);
  // One picture and two further ones make three addresses. The uploads are passed over by looking
  // for the path of the model.
  expect(services.requests.find(({ path }) => path.includes('to-image'))?.body.imageUrls).toHaveLength(3);
});

test('a generation that is not taken on tells why', async () => {
  // No pattern is needed: without a reference the order is the first request.
  services.next(say({ errorCode: '1501', errorMessage: 'Too many requests' }));
  const message = 'RunningHub 未返回任务编号：Too many requests';
  await expect(generateWithRunningHub({}, openWindow().work)).rejects.toThrow(message);
});

// The queue may be reported by a code as text, by a code as number under another name, or by the
// message alone. One such answer already ends a generation, whereas an enlargement tries again.
test.each([
  { errorCode: '421', errorMessage: '请稍后' },
  { code: 421, msg: '请稍后' },
  { errorMessage: 'TASK_QUEUE_MAXED' },
])('a full queue is told by the status for too many requests: %j', async (answer) => {
  services.next(say(answer));
  await expect(generateWithRunningHub({}, openWindow().work)).rejects.toMatchObject({ status: 429 });
});

test('an enlargement waits for a place in the queue, and passes over a question that fails', async () => {
  const full = say({ errorCode: 421, errorMessage: 'busy' });
  services.next(full, /ai-app/);
  services.next(refuse(500), /query/);
  const answer = await upscaleWithRunningHub({ imageDataURL: PNG, resolution: '4K' }, openWindow().work);
  expect(answer).toEqual({
    ok: true,
    urls: [expect.stringContaining('/pictures/')],
    taskId: expect.any(String),
    resolution: '4k',
  });
  // Index 1 is the order that met the full queue, right after the upload. For 4K the second node
  // gets 4096.
  expect(services.requests[1]).toMatchObject({
    path: `/openapi/v2/run/ai-app/${settings.runninghub.upscaleApp}`,
    body: {
      nodeInfoList: [
        { nodeId: '15', fieldName: 'image' },
        { nodeId: '106', fieldName: 'value', fieldValue: '4096' },
      ],
    },
  });
  // The first half has left its own waits behind; they would spoil the list compared below.
  pauses.length = 0;
  // Five full answers use up five tries with four waits between them, each 4 seconds longer than
  // the last. After the fifth there is no wait, only the error.
  for (let i = 0; i < 5; i++) services.next(full, /ai-app/);
  await expect(upscaleWithRunningHub({ imageDataURL: PNG }, openWindow().work)).rejects.toThrow(
    'RunningHub 未返回任务编号',
  );
  expect(pauses).toEqual([6000, 10_000, 14_000, 18_000]);
});

test.each([
  ['a generation', generateWithRunningHub, /to-image/],
  ['an enlargement', upscaleWithRunningHub, /ai-app/],
])('%s is asked for where it was ordered, whatever the user changes meanwhile', async (_what, run, order) => {
  // The settings change while the order is on its way, before it is answered, so the questions
  // that follow could pick up the new key and host.
  services.next(async (exchange) => {
    await saveEngineConfigs({ runninghub: { apiKey: 'another-key', baseURL: MAINLAND } });
    await send(exchange);
  }, order);
  await run({ imageDataURL: PNG }, openWindow().work);
  // The set shrinks to one entry only if upload, order and questions all used the host and key of
  // the beginning.
  expect(new Set(services.requests.map(({ host, key }) => `${host} ${key}`))).toEqual(new Set([`${WEB} ${KEY}`]));
});

// The connection breaks after the order was sent, so the service may have begun; a second order
// could start a second task.
test('an order that may have arrived is not repeated', async () => {
  services.next(hangUp, /ai-app/);
  const failure = { failure: 'broken', worked: 0 };
  await expect(upscaleWithRunningHub({ imageDataURL: PNG }, openWindow().work)).rejects.toMatchObject(failure);
  expect(asked().filter((address) => address.includes('ai-app'))).toHaveLength(1);
});

test.each([
  ['8k', '不支持的分辨率：8k', '1'],
  ['2k', '本版本没有设置 RunningHub 放大应用', ''],
])('an enlargement to %s can be refused: %s', async (resolution, message, app) => {
  settings.runninghub.upscaleApp = app;
  await expect(upscaleWithRunningHub({ imageDataURL: PNG, resolution }, openWindow().work)).rejects.toThrow(message);
  // The api host is good enough for checking a key but not for jobs. The second row still has an
  // empty app here, so the address must be looked at first.
  await expect(
    upscaleWithRunningHub({ imageDataURL: PNG, baseURL: 'https://api.runninghub.ai' }, openWindow().work),
  ).rejects.toThrow(`请使用 ${WEB} 或 ${MAINLAND}`);
});

test("a panorama goes into the nodes of the user's workflow", async () => {
  const workflow = { appId: 'my app', imageNodeId: '3', promptFieldName: 'words', usePersonalQueue: true };
  // A mask and a prompt are given without their nodes, so the first order carries the panorama
  // alone.
  const request = { ...workflow, imageDataURL: PNG, maskDataURL: PNG, prompt: '补全' };
  await repairWithRunningHub(request, openWindow().work);
  const image = { nodeId: '3', fieldName: 'image', fieldValue: expect.any(String), description: 'image' };
  // A function, because it is called after each run and has to find the latest order among uploads
  // and questions.
  const order = () => services.requests.findLast(({ path }) => path === '/openapi/v2/run/ai-app/my%20app')?.body;
  expect(order()).toEqual({ nodeInfoList: [image], instanceType: 'default', usePersonalQueue: 'true' });
  await repairWithRunningHub({ ...request, maskNodeId: '4', promptNodeId: '5' }, openWindow().work);
  expect(order()?.nodeInfoList).toEqual([
    image,
    { ...image, nodeId: '4' },
    { nodeId: '5', fieldName: 'words', fieldValue: '补全', description: 'words' },
  ]);

  // The result is the picture itself as a data URL, so nothing may be downloaded; the list of
  // requests is emptied to leave out the downloads of the earlier runs.
  services.next(say({ status: 'SUCCESS', outputs: [PNG] }), /query/);
  services.requests.length = 0;
  expect(await repairWithRunningHub(request, openWindow().work)).toMatchObject({ dataURL: PNG });
  expect(asked().some((address) => address.includes('/pictures/'))).toBe(false);
});

// Each row gets past the check that stopped the row before. The last one has all its fields, but
// its data URL is of no accepted type, and that too is noticed before an upload.
test.each([
  [{}, '请填写 RunningHub 全景修复工作流 / AI App ID'],
  [{ appId: '1' }, '缺少全景原图'],
  [{ appId: '1', imageDataURL: PNG }, '请填写工作流中的全景图片节点 ID'],
  [{ appId: '1', imageDataURL: 'data:,', imageNodeId: '1' }, 'panorama格式不支持，请使用 PNG、JPG 或 WEBP'],
])('a panorama with %j is refused', async (request, message) => {
  await expect(repairWithRunningHub(request, openWindow().work)).rejects.toThrow(message);
  expect(services.requests).toEqual([]);
});

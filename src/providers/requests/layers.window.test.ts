/*
 * Runs the taking apart of a picture into layers against a pretended desktop, from the order to
 * the finished layers or the error that the user reads. Before each test the shared queue of
 * answers, the record of calls and the stored settings start anew, with two services set up. A
 * test fills the queue, places an order and then looks at the outcome and mostly at what was
 * asked. The order of the queue matters, since each call takes the next answer, whichever service
 * it goes to.
 */
import { beforeEach, expect, test } from 'vitest';
import type { NamedPicture, ServiceCall, ServiceReply } from '../../contract/services';
import { openTestDesktop } from '../../shell/test-desktop';
import { saveConfig } from '../engine-configs';
import { layersIn } from './layer-answer';
import { decomposeLayers } from './layers';

const PICTURE = { size: { w: 1024, h: 768 } };
/**
 * A layer whose `b64_json` is one of these addresses came with the answer and needs no fetching;
 * one with a `url` has to be fetched.
 */
const PICTURES = ['received/1', 'received/2', 'received/3'].map((address) => ({ address, ...PICTURE }));
const imageDataURL = 'data:image/png;base64,iVBORw==';

/** What the services answer, call by call. */
let answers: Array<Partial<ServiceReply> | 'time-out'>;
let calls: ServiceCall[];
/** Which pictures were fetched, and the address of one that cannot be. */
let fetched: NamedPicture[];
let lost: string;

beforeEach(() => {
  // Some tests store a list of models, which would otherwise decide in the next test which service
  // is asked.
  localStorage.clear();
  answers = [];
  calls = [];
  fetched = [];
  lost = '';
  openTestDesktop({
    'service:call': async (call) => {
      calls.push(call);
      // Once the queue is empty a call gets a 404, so a call too many does not hang; it shows in
      // `calls`.
      const answer = answers.shift() ?? { status: 404 };
      if (answer === 'time-out') return { ok: false, msg: '请求超时', failure: answer };
      // The answer is spread last, so a test names only what differs: `{ status: 401 }` keeps the
      // type, the empty text and the three pictures.
      return { ok: true, reply: { status: 200, type: 'application/json', text: '', pictures: PICTURES, ...answer } };
    },
    'service:picture': async (wanted) => {
      // Recorded before it can fail, so the lost picture is among the fetched ones too.
      fetched.push(wanted);
      if (wanted.url === lost) return { ok: false, msg: 'HTTP 503' };
      // Whatever address is wanted, the same picture comes back, so a fetched layer is known by
      // `received/2`.
      return { ok: true, picture: { address: 'received/2', ...PICTURE } };
    },
  });
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://relay.example' });
  saveConfig('volc', { apiKey: 'key' });
});

/**
 * Only the text is set, so the status stays 200 and the three pictures come along.
 */
const layers = (...data: unknown[]) => ({ text: JSON.stringify({ data }) });

test('a picture is taken apart by the first service that can do it', async () => {
  const [background, sofa] = [
    { b64_json: 'received/1' },
    { url: 'https://pictures.example/2.png', size: '640x480', z_index: '7', bounding_box: [1, 2], name: '沙发' },
  ];
  // The first service refuses with status 200 and an error in its text, which lets the order go on
  // to the second.
  answers = [{ text: '{"error":"no such model"}' }, layers(background, sofa, { b64_json: 'received/3' })];
  const apart = await decomposeLayers({ imageDataURL, prompt: ' 沙发 ' });
  expect(calls.map(({ url }) => url)).toEqual([
    'https://relay.example/v1/images/generations',
    'https://ark.cn-beijing.volces.com/api/v3/images/generations',
  ]);
  // `toEqual` also fails on a field too many. The blanks around the wish are gone from the prompt.
  expect(calls[1]?.body).toEqual({
    model: 'doubao-seedream-5-0-pro-260628',
    prompt: '将以下内容进行拆分，沙发',
    image: [imageDataURL],
    size: '2K',
    layer_decomposition: true,
    watermark: false,
    response_format: 'url',
  });
  expect(apart).toMatchObject({ engineId: 'volc', resolution: '2K' });
  // What a layer leaves out is filled in: the third has no name, size or `z_index`, and gets its
  // place 2 in the name and as `zIndex`, and the size of its picture. The second keeps its own
  // 640x480, and its `'7'` becomes a number.
  expect(apart.images).toEqual([
    { dataURL: 'received/1', name: '背景', size: PICTURE.size, zIndex: 0, bbox: null, background: true, place: 0 },
    {
      dataURL: 'received/2',
      name: '沙发',
      size: { w: 640, h: 480 },
      zIndex: 7,
      bbox: [1, 2],
      background: false,
      place: 1,
    },
    { dataURL: 'received/3', name: '图层 2', size: PICTURE.size, zIndex: 2, bbox: null, background: false, place: 2 },
  ]);
});

test('one picture that cannot be fetched costs no other layer; the kept answer still has all', async () => {
  const urls = ['1', '2', '3'].map((name) => `https://pictures.example/${name}.png`);
  // The second address is the one that fails; the default only satisfies the type.
  [, lost = ''] = urls;
  answers = [layers(...urls.map((url) => ({ url })))];
  const apart = await decomposeLayers({ imageDataURL, delivery: '客厅' });
  // The places stay 0 and 2: the gap is not closed, so a layer still tells where it stood in the
  // answer.
  expect(apart).toMatchObject({ missing: 1, images: [{ place: 0 }, { place: 2 }] });
  const named = urls.map((url) => ({ url, delivery: '客厅', isOneOfMany: true }));
  expect([calls[0]?.delivery, fetched]).toMatchObject(['客厅', named]);

  // With no pictures beside it, each layer of the kept answer has to be fetched again by its
  // address.
  const kept = { status: 200, type: 'application/json', pictures: [], ...layers(...urls.map((url) => ({ url }))) };
  lost = '';
  expect(await layersIn(kept, { delivery: '客厅' })).toMatchObject({ missing: 0, images: { length: 3 } });
});

test.each<[string, Partial<ServiceReply> | 'time-out', string]>([
  ['no answer in time', 'time-out', '图层分离失败：请求超时。请求很可能已在服务端执行（可能已计费）'],
  ['a single layer', layers({ b64_json: 'received/1' }), '图层分离接口没有返回背景和元素层'],
  [
    'a task',
    { text: '{"message":"任务已提交","data":{"task_id":"17"}}' },
    '只回答：任务已提交。请求很可能已在服务端执行',
  ],
  ['a refused key that a proxy may have held up', { status: 401, worked: 5000, inProxy: 4000 }, '返回 401'],
])('after %s, no service is asked again', async (_what, answer, message) => {
  answers = [answer];
  await expect(decomposeLayers({ imageDataURL, resolution: '1k' })).rejects.toThrow(message);
  // A second service is set up and would have been called, so one call proves that the order
  // stopped.
  expect(calls).toHaveLength(1);
});

test('after a late refusal no service is asked again, and the next try begins with another one', async () => {
  // Two layers, because a single one is refused as no result.
  const made = layers({ b64_json: 'received/1' }, { b64_json: 'received/2' });
  const cases: Array<[late: Partial<ServiceReply>, next: string]> = [
    // One that breaks down is as good as before.
    [{ status: 502 }, 'dazevi'],
    [{ status: 401 }, 'volc'],
    [{ status: 402 }, 'volc'],
    [{ text: '{"error":"no such model"}' }, 'volc'],
  ];
  for (const [late, engineId] of cases) {
    // So is one whose key the user corrects.
    saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://slow.example' });
    // The second answer is for the second order. If the first order went on to another service, it
    // would use that answer up and succeed.
    answers = [{ ...late, worked: 5000 }, made];
    await expect(decomposeLayers({ imageDataURL })).rejects.toMatchObject({ mayBeBilled: true });
    await expect(decomposeLayers({ imageDataURL })).resolves.toMatchObject({ engineId });
    // One call for each order. `splice(0)` also empties the record, so the next case counts from
    // zero.
    expect(calls.splice(0)).toHaveLength(2);
  }
});

test('layers that cannot be fetched now are told by that alone: no new order is needed', async () => {
  lost = 'https://pictures.example/1.png';
  // Both layers have the lost address, so nothing is left to show, unlike with one lost of three.
  answers = [layers({ url: lost }, { url: lost })];
  const failing = decomposeLayers({ imageDataURL });
  await expect(failing).rejects.toMatchObject({ failure: 'broken', cause: { message: 'HTTP 503' } });
});

test('a busy service is told as that, though the next one does not have the model', async () => {
  answers = [{ status: 429, text: '{"error":{"message":"slow down"}}' }];
  // The second service's list holds another model only, and that lesser reason must not hide the
  // 429.
  localStorage.setItem('vd_models_volc', '["doubao-seedream-4-0-250828"]');
  const message = '图层分离失败：dov（中转站） 图层分离返回 429：slow down。';
  await expect(decomposeLayers({ imageDataURL })).rejects.toMatchObject({ failure: 'busy', message });
});

test('without any service that can do it, the user hears what to do', async () => {
  // The missing picture is told first, while both services are still set up.
  await expect(decomposeLayers({ imageDataURL: '' })).rejects.toThrow('缺少需要分层的图片');
  saveConfig('dazevi', {});
  localStorage.setItem('vd_models_volc', '["doubao-seedream-4-0-250828"]');
  // One service has lost its key and the other lists no fitting model, so the advice is about
  // models; with both keys gone it is about the set-up.
  await expect(decomposeLayers({ imageDataURL })).rejects.toThrow(
    '图层分离失败：当前模型不在最近同步的模型目录中，请同步模型或检查模型名称。请确认dov或火山已开通 Seedream 图层分解模型。',
  );
  saveConfig('volc', {});
  await expect(decomposeLayers({ imageDataURL })).rejects.toThrow('没有配置可用的图层分离平台');
  expect(calls).toEqual([]);
});

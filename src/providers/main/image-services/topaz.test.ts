/*
 * Exercises the enlarging job, the size calculation behind it and the trial of a key, with
 * generated photographs and one shared set of test services. A test lines up special answers with
 * `next` or replaces `usual`, runs the job, and compares its answer and the recorded requests with
 * what is expected. Because `services` is shared by the whole file, a test that changes `usual`
 * has to put it back.
 */
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { say, send, type Trouble } from '../../../../dev/services/index.js';
import type { ImageServiceRequests } from '../../../contract/image-services';
import { openServices, PNG } from '../test-services';
import { openWindow } from './test-window';
import { checkTopaz302, upscaleWithTopaz } from './topaz';
import { topazOutputSize } from './topaz-size';

// Vitest moves this call above the imports, so `./topaz` is loaded with the replaced pause.
vi.mock('../pause', () => import('../test-pause'));

type Upscale = ImageServiceRequests['topaz302:upscale']['payload'];

/**
 * The key has blanks around it; the requests below are expected to carry it without them.
 */
const services = await openServices({ topaz302: { apiKey: ' key-of-302 ' } });

async function photograph(width: number, height: number, orientation = 1) {
  const image = sharp({ create: { width, height, channels: 3, background: '#789' } }).withMetadata({ orientation });
  return `data:image/jpeg;base64,${(await image.jpeg().toBuffer()).toString('base64')}`;
}
const upscale = (more: Partial<Upscale> & { imageDataURL: string }) => upscaleWithTopaz(more, openWindow().work);

// 1500 × 1000 with a short edge of 2048 is scaled by 2.048, which gives 3072 × 2048. An edge of 0
// falls back to `resolution`, and the unknown "16k" to 2048. For the scroll the long side decides:
// 30000 / 8100 is about 3.70, so 1080 becomes 4000 and not 4096.
test.each<[width: number, height: number, wanted: Partial<Upscale>, size: string, orientation?: number]>([
  [1500, 1000, { targetShortEdge: 2048 }, '3072x2048'],
  [1500, 1000, { targetShortEdge: 1024 }, '1536x1024'],
  [5000, 3000, { resolution: '1k' }, '1707x1024'],
  [300, 200, { resolution: '4k', targetShortEdge: 0 }, '6144x4096'],
  [200, 300, { resolution: '16k' }, '2048x3072'],
  // A long scroll, which no project could take.
  [1080, 8100, { resolution: '4k' }, '4000x30000'],
  // A camera that was held upright stores the picture lying.
  [300, 200, { resolution: '2k' }, '2048x3072', 6],
])('%i × %i with %j is asked for at %s', async (width, height, wanted, size, orientation) => {
  const imageDataURL = await photograph(width, height, orientation);
  expect(Object.values(topazOutputSize({ ...wanted, imageDataURL })).join('x')).toBe(size);
});

test('the photograph and all wishes arrive', async () => {
  const imageDataURL = await photograph(300, 200);
  const answer = await upscale({ imageDataURL, targetShortEdge: 400, model: 'Redefine' });
  expect(answer).toMatchObject({ ok: true, taskId: 'task-1' });
  const [upload, order] = services.requests;
  expect(upload).toMatchObject({
    path: '/302/upload-file',
    key: 'key-of-302',
    body: { file: { name: 'upscale.jpg', type: 'image/jpeg' } },
  });
  // The scale is 400 / 200 = 2, hence 600 × 400. `image` is the address answered to the upload,
  // not the data URL.
  expect(order?.body).toMatchObject({
    image: 'https://api.302.ai/files/file-1.png',
    model: 'Redefine',
    output_width: 600,
    output_height: 400,
    face_enhancement: true,
  });
});

/** The service tells no address; what its download answers then. */
const DONE = say({ state: 'done' });
/**
 * The content type does not name a picture, so the job has to recognise it by its bytes.
 */
const PICTURE: Trouble = (exchange) =>
  send({
    ...exchange,
    answer: async () => ({
      status: 200,
      type: 'application/octet-stream',
      body: Buffer.from(PNG.split(',')[1] ?? '', 'base64'),
    }),
  });
const ADDRESS = say({ file_url: 'https://cdn.example/none.png' });

test.each<[what: string, download: Trouble, answer: object]>([
  ['the picture itself', PICTURE, { ok: true, dataURL: expect.stringMatching(/^data:image\/png;base64,iVBO/) }],
  ['its address', ADDRESS, { ok: false, message: '下载 Topaz 结果失败：HTTP 404' }],
  ['nothing', DONE, { ok: false, message: 'Topaz 任务完成但没有返回图片' }],
])('a finished job without an address is asked for its result, which is %s', async (_what, download, answer) => {
  services.next(DONE, /status/);
  services.next(download, /download/);
  expect(await upscale({ imageDataURL: await photograph(30, 20) })).toMatchObject(answer);
});

test('the uploaded picture is not taken for the result, and a job without an end is not called done', async () => {
  // Each state repeats the address of the upload, which is the `image` of the second request, the
  // order. If the search did not leave it out, the first state would already count as a result.
  services.usual = (exchange) =>
    (/status/.test(exchange.request.path)
      ? say({ status: 'Processing', input: { url: services.requests[1]?.body.image } })
      : send)(exchange);
  const answer = await upscale({ imageDataURL: await photograph(30, 20) });
  services.usual = send;
  expect(answer).toMatchObject({ ok: false, about: { failure: 'time-out', worked: Number.POSITIVE_INFINITY } });
  // A look every 1.8 seconds for 5 minutes leaves room for about 166 requests.
  expect(services.requests.filter(({ path }) => path.includes('status')).length).toBeGreaterThan(100);
});

test.each([/upload-file/, /enhance/])(
  "an order that is refused by a sound answer to %s tells the service's reason",
  async (step) => {
    services.next(say({ error: { message: 'Image is too dark' } }), step);
    expect(await upscale({ imageDataURL: await photograph(30, 20) })).toMatchObject({
      ok: false,
      message: '302.AI 返回错误：Image is too dark',
    });
  },
);

// Key and address are checked before the picture is measured: the pictures without content could
// not be measured either, yet the message names the key or the address.
test.each([
  [{ imageDataURL: 'data:image/gif;base64,R0lG' }, '302.AI 放大图片格式不受支持'],
  [{ imageDataURL: 'data:image/png;base64,R0lG' }, '无法读取图片尺寸，图片可能已损坏，没有提交放大'],
  [{ imageDataURL: 'data:image/png;base64,', apiKey: '' }, '请先在设置中填写 302.AI API Key'],
  [{ imageDataURL: 'data:image/png;base64,', baseURL: 'http://api.302.ai' }, '302.AI 必须使用 HTTPS 地址'],
  [{ imageDataURL: 'data:image/png;base64,', baseURL: 'api.302.ai' }, '接口地址格式不正确'],
])('%j is refused before anything is sent', async (request, message) => {
  expect(await upscale(request)).toMatchObject({ ok: false, message });
  expect(services.requests).toMatchObject([]);
});

test.each([
  [undefined, 'https://api.302.ai'],
  ['https://api.302.ai/V1/', 'https://api.302.ai'],
  ['https://typed.example/proxy/v1', 'https://typed.example/proxy'],
])('the key is tried at %s', async (baseURL, root) => {
  // The case without an address types no key either, so the stored one is tried.
  const answer = await checkTopaz302({ baseURL, apiKey: baseURL && 'typed-key-1' });
  expect(answer).toEqual({ ok: true, models: services.models.length });
  expect(services.requests.map(({ host, path }) => host + path)).toEqual([`${root}/v1/models`]);
});

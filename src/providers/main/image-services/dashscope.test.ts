/*
 * Runs panorama repairs through `repairWithDashScope` against the services from `openServices`,
 * and checks both the requests noted there and the result that comes back. A test queues unusual
 * replies with `services.next` for requests that match a pattern; once they are used up, the usual
 * ones follow. `services.requests` and `pauses` have to be empty when a test starts, since some
 * tests count what is in them. `services.tasks.patience` is shared as well, so a test that changes
 * it sets it back to 1.
 */
import { expect, test, vi } from 'vitest';
import { say } from '../../../../dev/services/index.js';
import type { ImageServiceRequests } from '../../../contract/image-services';
import { pauses } from '../test-pause';
import { openServices, SQUARE } from '../test-services';
import { repairWithDashScope } from './dashscope';
import { openWindow } from './test-window';

// Vitest moves this above the imports, so the code under test gets the noted pauses too, in the
// same `pauses` array that is read here.
vi.mock('../pause', () => import('../test-pause'));

const ERASE = 'image-erase-completion';
/**
 * The mask has to be a PNG, so `SQUARE` must stay one to serve as both.
 */
const SOUND = { imageDataURL: SQUARE, maskDataURL: SQUARE };

const services = await openServices({ bailian: { apiKey: 'key-of-bailian' } });

const repair = (request: ImageServiceRequests['bailian:panorama-repair']['payload']) =>
  repairWithDashScope(request, openWindow().work);

test('each model gets its own request', async () => {
  // 1000 characters go in and 800 are expected below: a long prompt is cut, not refused.
  expect(
    await repair({ ...SOUND, foregroundDataURL: SQUARE, model: 'wanx', prompt: '吊顶'.repeat(500) }),
  ).toMatchObject({
    ok: true,
  });
  expect(await repair({ ...SOUND, foregroundDataURL: SQUARE, model: ERASE })).toMatchObject({ ok: true });
  expect(await repair(SOUND)).toMatchObject({ ok: true });
  // Asking after a task is no POST, so one request is left for each repair, in the order of the
  // calls.
  const [edit, erasure, unprompted] = services.requests.filter(({ method }) => method === 'POST');
  expect(edit).toMatchObject({
    host: 'https://dashscope.aliyuncs.com',
    path: '/api/v1/services/aigc/image2image/image-synthesis',
    headers: { 'x-dashscope-async': 'enable' },
  });
  expect(edit?.body).toEqual({
    model: 'wanx2.1-imageedit',
    input: {
      function: 'description_edit_with_mask',
      prompt: '吊顶'.repeat(400),
      base_image_url: SQUARE,
      mask_image_url: SQUARE,
    },
    parameters: { n: 1, watermark: false, prompt_extend: false },
  });
  expect(erasure?.body).toEqual({
    model: ERASE,
    input: { image_url: SQUARE, mask_url: SQUARE, foreground_url: SQUARE },
    parameters: { dilate_flag: true },
  });
  expect(unprompted?.body.input.prompt).toMatch(/^自然补全全景图上下极点/);
});

// A blank key does not fall back on the one set above. 14,000,000 base64 characters make
// 10,500,000 bytes, just over 10 MB even at 10,485,760.
test.each([
  [{ ...SOUND, apiKey: ' ' }, '请先在设置中填写阿里云百炼 API Key'],
  [{ ...SOUND, imageDataURL: 'data:image/gif;base64,' }, '全景极点图片必须是 PNG、JPEG 或 WebP data URL'],
  [{ ...SOUND, maskDataURL: 'data:image/jpeg;base64,' }, '全景极点遮罩必须是 PNG data URL'],
  [{ ...SOUND, model: ERASE }, '图像擦除补全需要 PNG 前景保留遮罩'],
  [{ ...SOUND, imageDataURL: SQUARE + 'A'.repeat(14_000_000) }, '全景极点图片或遮罩超过阿里云 10 MB 限制'],
  [{ ...SOUND, baseURL: 'http://dashscope.aliyuncs.com' }, '阿里云百炼必须使用 HTTPS 地址'],
])('a request that cannot succeed is not sent (%#)', async (request, message) => {
  expect(await repair(request)).toMatchObject({ ok: false, message });
  expect(services.requests).toEqual([]);
});

// The API path is added only where it is not there yet, and is recognised in capitals too.
test.each([
  ['https://typed.example', 'https://typed.example/api/v1/'],
  ['https://typed.example/proxy/API/v1/', 'https://typed.example/proxy/API/v1/'],
])('below %s, the service is asked at %s', async (baseURL, root) => {
  await repair({ ...SOUND, baseURL, apiKey: 'typed-key-1' });
  expect(services.requests[0]?.host + String(services.requests[0]?.path)).toBe(
    `${root}services/aigc/image2image/image-synthesis`,
  );
});

test('a result that comes a moment after the end is waited for', async () => {
  const done = say({ output: { task_status: 'SUCCEEDED', submit_time: 'now' } });
  services.tasks.patience = 0;
  for (let i = 0; i < 3; i++) services.next(done, /tasks/);
  expect(await repair(SOUND)).toMatchObject({ ok: true });
  for (let i = 0; i < 4; i++) services.next(done, /tasks/);
  expect(await repair(SOUND)).toMatchObject({
    message: '阿里云任务已完成，但结果中没有图片链接（返回字段：task_status, submit_time）',
  });
  // Three pauses for each repair: the first finds its picture at the fourth look, the second gives
  // up there.
  expect(pauses.filter((pause) => pause === 700)).toHaveLength(6);
  services.tasks.patience = 1;
});

test('a task that fails says why', async () => {
  // The status counts in small letters too.
  services.next(say({ output: { task_status: 'failed', message: '图片不合规' } }), /tasks/);
  expect(await repair(SOUND)).toMatchObject({ ok: false, message: '图片不合规' });
});

test.each<[what: string, answer: object, message: string]>([
  ['is unknown', { output: { task_status: 'UNKNOWN' } }, 'UNKNOWN'],
  ['is refused with a code', { code: 'Throttling', message: '请求过快' }, '请求过快'],
  ['is refused with nothing else', { code: 'Throttling' }, '阿里云百炼错误码 Throttling'],
])('a task that %s for a moment is waited for; one that stays so says why', async (_what, answer, message) => {
  const trouble = (times: number) => {
    for (let i = 0; i < times; i++) services.next(say(answer), /tasks/);
  };
  // Four bad replies in a row are borne, the fifth ends the repair.
  trouble(4);
  expect(await repair(SOUND)).toMatchObject({ ok: true });
  trouble(5);
  expect(await repair(SOUND)).toMatchObject({ ok: false, message: expect.stringContaining(message) });
});

test('a task that never ends is given up after three minutes', async () => {
  services.tasks.patience = 1000;
  expect(await repair(SOUND)).toMatchObject({ ok: false, message: '阿里云全景智能修复超过 3 分钟' });
  services.tasks.patience = 1;
  // 100 pauses in 3 minutes come to 1.8 seconds each.
  expect(pauses).toHaveLength(100);
});

/*
 * Checks the Replicate repair against a simulated service: which requests go out, who receives the
 * token, and what the user is told. A test queues special answers with `services.next`, some of
 * them for matching paths only, then runs a repair and inspects `services.requests` or the answer.
 * The token is configured once for all tests, with a prefix and stray spaces, so each comparison
 * with `TOKEN` also shows that it was tidied before use.
 */
import { expect, test, vi } from 'vitest';
import { refuse, say, send, silence, type Trouble } from '../../../../dev/services/index.js';
import { pauses } from '../test-pause';
import { openServices, PNG } from '../test-services';
import { checkReplicate, repairWithReplicate } from './replicate';
import { openWindow } from './test-window';

// The tests read `pauses` from the replacement to see whether a repair had to wait between
// questions.
vi.mock('../pause', () => import('../test-pause'));

const SOUND = { imageDataURL: PNG, maskDataURL: PNG };
const TOKEN = 'r8_marked-token';

// As it is copied from an example.
const services = await openServices({ replicate: { apiKey: ` bearer   ${TOKEN}` } });

/**
 * Each call opens a window of its own; `more` overrides single fields of a request that is
 * otherwise valid.
 */
const repair = (more: object = {}) => repairWithReplicate({ ...SOUND, ...more }, openWindow().work);

test('the token is tried on the account and the model', async () => {
  expect(await checkReplicate({})).toEqual({ ok: true, account: 'designer', model: 'latest' });
  // The owner in the model's path is replaced by a fixed word, and the list is sorted, so neither
  // the owner nor the order of the two requests matters.
  expect(
    services.requests.map(({ path, key }) => `${path.replace(/\/[^/]+(?=\/lama)/, '/owner')} ${key}`).sort(),
  ).toEqual([`/v1/account ${TOKEN}`, `/v1/models/owner/lama ${TOKEN}`]);
  services.next(refuse(401, 'Unauthenticated'));
  expect(await checkReplicate({})).toMatchObject({ message: expect.stringContaining('HTTP 401：Unauthenticated') });
  // A prefix with nothing behind it counts as an empty token, and the configured one does not step
  // in for it.
  expect(await checkReplicate({ apiKey: 'Bearer  ' })).toEqual({ ok: false, message: '请填写 Replicate API Token' });
});

test('the prediction is ordered with its pinned version, and may wait for its result', async () => {
  expect(await repair()).toMatchObject({ ok: true, predictionId: 'task-1' });
  // The version must end in 64 hexadecimal digits, so a model name alone would not pass.
  expect(services.requests.find(({ method }) => method === 'POST')).toMatchObject({
    host: 'https://api.replicate.com',
    key: TOKEN,
    headers: { prefer: 'wait=60', 'cancel-after': '2m' },
    body: { version: expect.stringMatching(/^[\w-]+\/lama:[\da-f]{64}$/), input: { image: PNG, mask: PNG } },
  });
});

// The last column is the key expected on the download: empty for a request without the token, null
// where no download may take place because the picture is already in the answer.
test.each<[what: string, output: unknown, key: string | null]>([
  ['a foreign host', 'https://collector.example/1.png', ''],
  ["the service's own files", ['https://api.replicate.com/v1/files/1'], TOKEN],
  ['the answer itself', [PNG, 'https://collector.example/1.png'], null],
])('a result in %s gets the token only at home', async (_what, output, key) => {
  services.next(say({ status: 'succeeded', output }));
  const picture = Buffer.from(PNG.slice(PNG.indexOf(',') + 1), 'base64');
  const sendPicture: Trouble = (exchange) =>
    send({ ...exchange, answer: async () => ({ status: 200, type: '', body: picture }) });
  // Queued only when a download is expected. The data URL comes first in its list, so the address
  // behind it must stay unasked.
  if (key !== null) services.next(sendPicture, /png|files/);
  expect(await repair()).toMatchObject({ ok: true, dataURL: PNG, predictionId: '' });
  // The first request is the order itself; what follows it can only be the download.
  expect(services.requests.slice(1).map((request) => request.key)).toEqual(key === null ? [] : [key]);
  // The first answer already holds the result, so there is nothing to wait for.
  expect(pauses).toEqual([]);
});

test.each([
  ['https://collector.example/1.png', { ok: true, dataURL: 'https://collector.example/1.png' }],
  ['https://api.replicate.com/v1/files/1', { ok: false, message: '下载 Replicate LaMa 结果失败：HTTP 403' }],
])(
  'an answer that is kept names a result that cannot be fetched now, unless it needs the token: %s',
  async (url, answer) => {
    services.next(say({ status: 'succeeded', output: url }));
    services.next(refuse(403), /png|files/);
    // `ordered` is what `keeping` adds for a job whose answer is kept. With it, a foreign address
    // that answers 403 is handed on as the result, while a file of the service, which needs the
    // token, becomes a failure.
    const work = { ...openWindow().work, ordered: async () => {} };
    expect(await repairWithReplicate(SOUND, work)).toMatchObject(answer);
  },
);

test('the service is asked at its own address, whatever host a prediction names', async () => {
  const urls = {
    get: 'https://collector.example/v1/predictions/7',
    cancel: 'https://collector.example/v1/predictions/7/cancel',
  };
  services.next(say({ id: '7', status: 'starting', urls }));
  // Answers the question about prediction 7. Had the repair followed `urls.get`, the foreign host
  // would appear among the hosts below.
  services.next(say({ id: '7', status: 'failed', error: 'out of memory' }), /7$/);
  expect(await repair()).toMatchObject({ ok: false, message: 'Replicate LaMa 修复失败：out of memory' });
  expect(new Set(services.requests.map(({ host }) => host))).toEqual(new Set(['https://api.replicate.com']));
});

test('a page that no longer wants the result has the prediction cancelled, too', async () => {
  const { work, heard, cancel } = openWindow();
  // Meant for the question after the order, so that the repair is still under way when it is
  // cancelled.
  services.next(silence, /predictions\/task/);
  const repairing = repairWithReplicate(SOUND, work);
  await vi.waitFor(() => expect(heard.at(-1)?.phase).toBe('running'));
  cancel.abort();
  await expect(repairing).rejects.toThrow();
  // The cancelling request may go out after the repair has already rejected, so it is waited for.
  await vi.waitFor(() => expect(services.requests.at(-1)?.path).toMatch(/cancel$/));
});

/**
 * The prefix has 22 characters, which makes the whole exactly 1,400,000 long, or about 1.05
 * million bytes once decoded.
 */
const LONG = `data:image/png;base64,${'A'.repeat(1_400_000 - 22)}`;

// The last row is a single character over the limit.
test.each([
  [{ apiKey: 'Bearer' }, '请先在设置中填写 Replicate API Token'],
  [{ imageDataURL: 'data:image/jpg;base64,' }, 'Replicate LaMa 图片必须为 PNG 或 JPEG data URL'],
  [{ maskDataURL: 'data:image/jpeg;base64,' }, 'Replicate LaMa 遮罩必须为 PNG data URL'],
  [{ imageDataURL: `${LONG}A` }, '极点图片或遮罩超过 1 MB，请缩小后重试'],
])('a request that cannot succeed is not sent (%#)', async (request, message) => {
  expect(await repair(request)).toEqual({ ok: false, message });
  expect(services.requests).toEqual([]);
  // The counterpart: at exactly the limit the picture is sent, as the 402 of the service shows.
  services.next(refuse(402));
  expect(await repair({ imageDataURL: LONG })).toMatchObject({ message: expect.stringContaining('402') });
});

// Without an `error` in the answer, the status itself is told as the reason. A success with an
// empty list has a message of its own.
test.each<[answer: object, message: string]>([
  [{ status: 'canceled' }, 'Replicate LaMa 修复失败：canceled'],
  [{ status: 'aborted' }, 'Replicate LaMa 修复失败：aborted'],
  [{ status: 'succeeded', output: [] }, 'Replicate LaMa 没有返回图片'],
])('%j is told', async (answer, message) => {
  services.next(say(answer));
  expect(await repair()).toMatchObject({ ok: false, message });
});

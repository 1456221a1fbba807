/*
 * Checks `chat` in a test window whose `services` decide what each address replies and whose
 * `calls` record what was sent. The tests cover where the words of a reply are found, which
 * failures let the question go on to the second address, and which failure is told in the end.
 */
import { beforeEach, expect, test } from 'vitest';
import { KEPT_KEY } from '../../contract/engines';
import { openTestWindow, type TestWindow } from '../test-window';
import { chat } from './chat';

const ONE = 'https://own.example/v1/chat/completions';
const OTHER = 'https://own.example/chat/completions';
/**
 * The body is expected to carry this model as `gpt-5`. That matches `THINKING_MODEL`, so the 8
 * goes out as `max_completion_tokens`.
 */
const QUESTION = { messages: [{ role: 'user' as const, content: '只回复 OK' }], model: 'GPT-5 Vision', maxTokens: 8 };
let page: TestWindow;

beforeEach(() => {
  page = openTestWindow({ custom: { apiKey: KEPT_KEY, baseURL: 'https://own.example' } });
});

// Spaces around words stay, a part without words is dropped, `null` gives way to the thoughts, and
// a blank to `output_text`. The last reply comes in streamed pieces, which are joined.
test.each([
  [{ choices: [{ message: { content: ' OK ' } }] }, ' OK '],
  [{ choices: [{ message: { content: [{ text: '一' }, {}, { content: '二' }] } }] }, '一\n二'],
  [{ choices: [{ message: { content: null, reasoning_content: '想' } }] }, '想'],
  [{ choices: [{ message: { content: ' ' } }], output_text: 'out' }, 'out'],
  ['data: {"choices":[{"delta":{"content":"O"}}]}\r\n\r\ndata: {"choices":[{"delta":{"content":"K"}}]}', 'OK'],
])('the words of %j', async (body, words) => {
  page.services.set(ONE, { text: typeof body === 'string' ? body : JSON.stringify(body) });
  await expect(chat('custom', { ...QUESTION, delivery: '客厅' })).resolves.toBe(words);
  expect(page.calls).toMatchObject([{ delivery: '客厅' }]);
  expect(page.calls[0]?.body).toEqual({
    model: 'gpt-5',
    messages: QUESTION.messages,
    stream: false,
    max_completion_tokens: 8,
  });
});

// The last column counts the calls: 2 where the second address is asked as well, 1 where the first
// failure ends the order. Of the two rows with a 404, the one with `worked` is not asked again.
test.each([
  ['a refusal', { status: 401, text: '{"error":{"message":"bad key"}}' }, '自定义（OpenAI 兼容） 返回 401：bad key', 2],
  ['a refusal that is called an answer', { text: '{"error":"no credit"}' }, '返回错误：no credit', 2],
  ['a question that is refused at once', { text: '{"error":{"message":"oops"}}' }, '返回错误：oops', 2],
  [
    'a question that has failed at its end',
    { status: 404, text: '{"error":{"message":"unexpected end of JSON input"}}', worked: 10_000 },
    '返回 404：unexpected end of JSON input',
    1,
  ],
  [
    'a model that is not there',
    { status: 404, text: '{"error":{"message":"The model does not exist"}}' },
    '返回 404：The model',
    2,
  ],
  ['a gateway that was tired of waiting', { status: 504, text: '<html>' }, '返回 504：服务暂时不可用', 1],
  ['a page', { text: '<!doctype html>' }, '地址返回的是网页不是接口', 2],
  ['a cut answer', { text: '{"msg":"请求成功","choices":[{"finish_reason":"length"}]}' }, '模型输出被截断', 1],
  ['no words', { text: '{"choices":[{"finish_reason":"stop"}]}' }, '模型没有返回文字内容（finish_reason=stop）', 1],
])('%s is told, and what may have been paid for is not asked again', async (_what, reply, message, calls) => {
  page.services.set(ONE, reply);
  // This 404 does not replace the failure of `ONE`, whose message is the one expected.
  page.services.set(OTHER, { status: 404 });
  await expect(chat('custom', QUESTION)).rejects.toThrow(message);
  expect(page.calls).toHaveLength(calls);
});

test('an address that is not there, or cannot be reached, gives way to the next', async () => {
  page.services.set(OTHER, { text: '{"text":"OK"}' });
  await expect(chat('custom', QUESTION)).resolves.toBe('OK');
  page.services.set(ONE, { status: 404 });
  await expect(chat('custom', QUESTION)).resolves.toBe('OK');
  // `ONE` still answers 404, but the failed connection to `OTHER` says more than a missing
  // address, and replaces it.
  page.services.delete(OTHER);
  await expect(chat('custom', QUESTION)).rejects.toThrow('网络连接失败');
});

/*
 * Checks what a picture request does with the first reply of a service: ask again by itself, or
 * stop with advice. A faked `service:call` hands out the replies queued in `answers` and counts
 * the calls in `asked`. Each case goes through the three `TIMES` in one test, so both are set anew
 * for each of them. What is compared is the last line of the explanation and the number of calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ServiceReply } from '../../contract/services';
import { saveConfig } from '../../providers/engine-configs';
import { generate } from '../../providers/requests/generate';
import { openTestDesktop } from '../../shell/test-desktop';
import { askInTurn } from '../engine-queue';
import { explain } from './explanation';

const MADE = 'received/5f9c2d1e-0000-4000-8000-3f2a1b0c9d8e';
const PICTURE = { text: JSON.stringify({ data: [{ b64_json: MADE }] }) };

/** What the service answers, one after the other, and how often it was asked. */
let answers: Array<Partial<ServiceReply>>;
let asked: number;

beforeEach(() => {
  // Waits set with `setTimeout` end only when the test moves the time on; `Date` stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  localStorage.clear();
  openTestDesktop({
    'service:call': async () => {
      asked += 1;
      const pictures = [{ address: MADE, size: { w: 1024, h: 1024 } }];
      // The queued answer is spread last: `{ status: 429 }` replaces the 200 and leaves the other
      // fields. From an empty queue, `shift` gives undefined, which changes nothing.
      return { ok: true, reply: { status: 200, type: 'application/json', text: '', pictures, ...answers.shift() } };
    },
  });
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://relay.example' });
  return () => void vi.useRealTimers();
});

/** The same answer, by the time at which it comes: at once, after some work, or through a proxy that sends the photograph slowly. */
const TIMES = {
  quick: { worked: 100 },
  late: { worked: 9000 },
  proxied: { worked: 9000, inProxy: 8000 },
} satisfies Record<string, Partial<ServiceReply>>;

const saying = (message: string) => JSON.stringify({ error: { message } });
/**
 * None of these texts has a line break, so `BILL + KEY` is still one line and is compared as a
 * whole.
 */
const BILL = '这次请求可能已计费：先到服务商后台确认，没有出图再重试。';
const KEY = '请检查 API Key 和服务商账号后重试。';
const CREDIT = '请到服务商后台充值后重试，或换用其他引擎。';
const WAIT = '请稍后重试，也可以减少并发。';
const AGAIN = '重试后仍不行，请检查接口地址或换一个模型。';
const CONTENT = '请调整参考图或补充要求后重试。';
const LATER = 'the same order, later';

/** What the user is told to do, or that the picture comes all the same: the service has taken no order before that one. */
test.each<[what: string, answer: Partial<ServiceReply>, told: Record<keyof typeof TIMES, string>]>([
  ['a wrong key', { status: 401, text: saying('no') }, { quick: KEY, late: BILL + KEY, proxied: KEY }],
  ['an account without rights', { status: 403, text: saying('no') }, { quick: KEY, late: BILL + KEY, proxied: KEY }],
  ['an empty account', { status: 402 }, { quick: CREDIT, late: BILL + CREDIT, proxied: CREDIT }],
  ['a quota of nothing', { status: 429, text: saying('limit: 0') }, { quick: CREDIT, late: CREDIT, proxied: CREDIT }],
  ['a full queue', { status: 429 }, { quick: LATER, late: LATER, proxied: LATER }],
  ['a full queue in words', { text: saying('队列已满') }, { quick: LATER, late: BILL + WAIT, proxied: WAIT }],
  ['content', { status: 400, text: saying('审核') }, { quick: CONTENT, late: BILL + CONTENT, proxied: BILL + CONTENT }],
  ['an unknown way', { status: 404 }, { quick: LATER, late: LATER, proxied: LATER }],
  [
    'a task',
    { text: '{"message":"任务已提交","task_id":"1"}' },
    { quick: BILL + AGAIN, late: BILL + AGAIN, proxied: BILL + AGAIN },
  ],
  ['a broken server', { status: 502 }, { quick: BILL, late: BILL, proxied: BILL }],
])(
  '%s, told quickly, late or through a proxy: one order, the truth about the bill, and what to do',
  async (what, answer, told) => {
    for (const [time, expected] of Object.entries(told)) {
      answers = [{ ...answer, ...TIMES[time as keyof typeof TIMES] }, PICTURE];
      asked = 0;
      const order = { prompt: '客厅', model: `${what} ${time}` };
      // Not awaited yet: a wait inside would never end before the time is moved on. A picture
      // becomes `LATER`, and a failure its explanation.
      const asking = askInTurn('dazevi', {}, () => generate('dazevi', order)).then(() => LATER, explain);
      await vi.advanceTimersByTimeAsync(60_000);
      const [step] = (await asking).split('\n').slice(-1);
      // With `LATER`, the refusal was the first reply and `PICTURE` the second, which makes 2
      // calls. Otherwise `PICTURE` stays in the queue, and a second paid order would show as 2
      // instead of 1.
      expect([time, step, asked]).toEqual([time, expected, expected === LATER ? 2 : 1]);
    }
  },
);

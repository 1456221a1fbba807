import { beforeEach } from 'vitest';
import { type Answers, pictureURL } from '../canvas/test-nodes';
import type { Delivery, ServiceCall, ServiceReply } from '../contract/services';
import { saveConfig } from '../providers/engine-configs';
import { startOrders } from './start-orders';

/** How a service treats one request: at once with a picture unless told otherwise. */
type Fate = (call: ServiceCall) => Promise<{ ok: true; reply: ServiceReply } | { ok: false; msg: string }>;

interface TestEngine {
  /** What was asked, in order. */
  calls: ServiceCall[];
  /** For the next requests, one after the other. */
  fates: Fate[];
  /** For those after them. */
  usual: Fate;
  /** The deliveries that nobody has taken yet, by their ids. */
  kept: Map<string, Partial<Delivery> & { reply?: ServiceReply }>;
}

const SHADES = ['#a0522d', '#4682b4', '#6b8e23', '#d2b48c', '#708090', '#cd853f'];

/**
 * For tests: an engine whose services answer as the test says, and a main process that keeps what they have delivered. What is
 * ordered comes onto the canvas. Neither knows anything of the test before.
 */
export function openTestEngine(answers: Answers): TestEngine {
  const engine: TestEngine = { calls: [], fates: [], usual: madePicture, kept: new Map() };
  async function madePicture(): ReturnType<Fate> {
    return picture(engine.calls.length);
  }
  const keep = (id: string, more: Partial<Delivery> & { reply?: ServiceReply }) =>
    engine.kept.set(id, { ...engine.kept.get(id), ...more });
  Object.assign(answers, {
    'service:call': async (call: ServiceCall) => {
      engine.calls.push(call);
      if (call.delivery) keep(call.delivery, { isUnsent: false });
      const answer = await (engine.fates.shift() ?? engine.usual)(call);
      if (call.delivery && 'reply' in answer && answer.reply.status < 300) keep(call.delivery, { reply: answer.reply });
      return answer;
    },
    'delivery:note': async ({ id, note, isUnsent }: Delivery) => void keep(id, { note, ...(isUnsent && { isUnsent }) }),
    'delivery:list': async () =>
      [...engine.kept].map(([id, { note = '', isUnsent = false, isAtService = false, reply }]) => ({
        id,
        note,
        at: 0,
        isUnderWay: false,
        isKept: !!reply,
        isAtService,
        isUnsent,
      })),
    'delivery:read': async (id: string) => {
      const reply = engine.kept.get(id)?.reply;
      return reply ? { ok: true, reply } : { ok: false };
    },
    'delivery:stored': async (id: string) => void engine.kept.delete(id),
  });
  beforeEach(() => {
    engine.calls.length = 0;
    engine.fates.length = 0;
    engine.usual = madePicture;
    engine.kept.clear();
  });
  startOrders();
  saveConfig('custom', { apiKey: 'any', baseURL: 'https://own.example', model: 'flux-pro' });
  return engine;
}

/** A picture that no other answer has. */
export function picture(number = 0): { ok: true; reply: ServiceReply } {
  const address = pictureURL(30 + number, 20, SHADES[number % SHADES.length]);
  const pictures = [{ address, size: { w: 30 + number, h: 20 } }];
  return { ok: true, reply: { status: 200, type: 'image/png', text: '', pictures } };
}

export function refusal(status: number, message: string): { ok: true; reply: ServiceReply } {
  const text = JSON.stringify({ error: { message } });
  return { ok: true, reply: { status, type: 'application/json', text, pictures: [] } };
}

import { vi } from 'vitest';
import type { EngineConfigs, EngineLoadAnswer, EngineSaveAnswer } from '../contract/engines';
import type { ServiceCall, ServiceReply } from '../contract/services';

/** For tests in Node.js: what of a page the engines' settings and lists need, with a main process that keeps them. */
export interface TestWindow {
  stored: Map<string, string>;
  /** What the main process answers. */
  loaded: EngineLoadAnswer;
  saves: EngineSaveAnswer;
  /** The settings that it was sent, in order. */
  saved: EngineConfigs[];
  /** What a service answers, by its address; no connection is made to any other. */
  services: Map<string, Partial<ServiceReply>>;
  /** The calls that went to services, in order. */
  calls: ServiceCall[];
  /** What the main process answers to any other request. */
  answers: Map<string, unknown>;
}

export function openTestWindow(configs: EngineConfigs | null = null): TestWindow {
  const stored = new Map<string, string>();
  const page: TestWindow = {
    stored,
    loaded: { configs, problem: '' },
    saves: { ok: true, mode: 'encrypted' },
    saved: [],
    services: new Map(),
    calls: [],
    answers: new Map(),
  };
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('window', {
    desktop: {
      async request(name: string, call: ServiceCall) {
        if (name !== 'service:call') return { answer: page.answers.get(name) };
        page.calls.push(call);
        const reply = page.services.get(call.url);
        if (!reply) return { answer: { ok: false, msg: '网络连接失败', failure: 'unreachable' } };
        return { answer: { ok: true, reply: { status: 200, type: 'application/json', text: '', ...reply } } };
      },
      requestSync(name: string, payload: EngineConfigs) {
        if (name === 'engines:loadSync') return { answer: page.loaded };
        page.saved.push(payload);
        return { answer: page.saves };
      },
    },
  });
  return page;
}

import { vi } from 'vitest';
import type { EngineConfigs, EngineLoadAnswer, EngineSaveAnswer } from '../contract/engines';

/** For tests in Node.js: what of a page the engines' settings and lists need, with a main process that keeps them. */
export interface TestWindow {
  stored: Map<string, string>;
  /** What the main process answers. */
  loaded: EngineLoadAnswer;
  saves: EngineSaveAnswer;
  /** The settings that it was sent, in order. */
  saved: EngineConfigs[];
}

export function openTestWindow(configs: EngineConfigs | null = null): TestWindow {
  const stored = new Map<string, string>();
  const page: TestWindow = {
    stored,
    loaded: { configs, lasting: true },
    saves: { ok: true, mode: 'encrypted' },
    saved: [],
  };
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('window', {
    desktop: {
      requestSync(name: string, payload: EngineConfigs) {
        if (name === 'engines:loadSync') return { answer: page.loaded };
        page.saved.push(payload);
        return { answer: page.saves };
      },
    },
  });
  return page;
}

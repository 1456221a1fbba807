import type { Events, Messages, Requests, SyncRequests } from '../contract/requests';

type Answers = {
  [Name in keyof Requests]?:
    | Requests[Name]['answer']
    | ((payload: Requests[Name]['payload']) => Promise<Requests[Name]['answer']>);
};

/** For tests: a main process that answers what a test tells it to, and fails everything else. */
export interface TestDesktop {
  answers: Answers;
  /** The requests and messages of the page, in order. */
  heard: Array<[name: string, payload: unknown]>;
  send<Name extends keyof Events>(name: Name, payload?: Events[Name]): void;
}

export function openTestDesktop(answers: Answers = {}): TestDesktop {
  const listeners = new Map<string, Array<(payload: unknown) => void>>();
  const heard: TestDesktop['heard'] = [];
  const desktop: TestDesktop = {
    answers,
    heard,
    send: (name, payload) => {
      for (const run of listeners.get(name) ?? []) run(payload);
    },
  };
  window.desktop = {
    async request(name, payload) {
      heard.push([name, payload]);
      const answer = new Map<string, unknown>(Object.entries(desktop.answers)).get(name);
      if (answer === undefined) return { failure: `${name} 没有回应` };
      return { answer: typeof answer === 'function' ? await answer(payload) : answer };
    },
    requestSync: answerSync,
    tell: (name: keyof Messages, payload) => heard.push([name, payload]),
    listen(name, run) {
      listeners.set(name, [...(listeners.get(name) ?? []), run]);
      return () => {};
    },
  };
  return desktop;
}

/** What the page gets when its script waits: a version, no settings of engines, and that new ones are stored. */
const SYNC_ANSWERS: { [Name in keyof SyncRequests]: SyncRequests[Name]['answer'] } = {
  'app:version': '1.2.3',
  'engines:loadSync': { configs: null, problem: '' },
  'engines:saveSync': { ok: true, mode: 'encrypted' },
};

export function answerSync(name: string): { answer: unknown } {
  return { answer: SYNC_ANSWERS[name as keyof SyncRequests] };
}

/** For tests: what the messages say that the user sees now. */
export function toasts(): (string | null)[] {
  return [...document.querySelectorAll('#toasts > *')].map((toast) => toast.textContent);
}

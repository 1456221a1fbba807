import { isRecord, parseJSON } from '../../contract/plain';

const KEY = 'vd_quickstart_v1';

/** How far the user has come with the first rendering. */
export interface QuickStartState {
  version: 1;
  /** Never shown, being shown, put off, or finished and closed for good. */
  status: 'new' | 'active' | 'paused' | 'done';
  step: number;
  updatedAt: number;
  /** The generator that was made for it. */
  generatorId?: string;
}

let state: QuickStartState | undefined;

export function quickStartState(): QuickStartState {
  state ??= loadState();
  return state;
}

export function saveState(change: Partial<QuickStartState>): void {
  state = { ...quickStartState(), ...change, version: 1, updatedAt: Date.now() };
  try {
    localStorage.setItem(KEY, JSON.stringify(state));
  } catch {
    // It begins anew after the next start.
  }
}

/** Reads anew what is stored. */
function loadState(): QuickStartState {
  const stored = parseJSON(localStorage.getItem(KEY));
  const isKnown = isRecord(stored) && stored.version === 1 && typeof stored.step === 'number';
  return isKnown
    ? (stored as unknown as QuickStartState)
    : { version: 1, status: 'new', step: 0, updatedAt: Date.now() };
}

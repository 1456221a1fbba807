import { followersOf } from '../../contract/followers';
import { isRecord } from '../../contract/plain';
import { readStoredJSON } from '../../providers/stored-json';

const KEY = 'vd_costs';
const MOST = 300;

/** One run that has made pictures, or something else that was paid for. */
export interface GenerationLogEntry {
  /** When it ended. */
  t: number;
  /** The id of its engine. */
  engine: string;
  /** How many pictures it has made. */
  n: number;
  model: string;
  /** What was paid for, where that is no picture. */
  what?: string;
}

const followers = followersOf('the log of runs');

/** `run` is called whenever another run has been added. */
export const followCosts = followers.follow;

/** The runs of all projects in this window, the newest last. */
export function readCosts(): GenerationLogEntry[] {
  const entries = readStoredJSON(KEY);
  return Array.isArray(entries) ? entries.filter(isRecord).map((entry) => entry as unknown as GenerationLogEntry) : [];
}

/** Takes note of a run. Where that is not possible, the run has ended well all the same. */
export function addCost(engine: string, n: number, model = '', what?: string): void {
  const entries = [...readCosts(), { t: Date.now(), engine, n, model, what }];
  try {
    localStorage.setItem(KEY, JSON.stringify(entries.slice(-MOST)));
  } catch (failure) {
    console.warn('[generation] a run is not in the log', failure);
  }
  followers.tell();
}

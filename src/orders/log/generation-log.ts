import { followersOf } from '../../contract/followers';
import { isRecord, parseJSON } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import { request, tell } from '../../desktop/seam';
import { remember, remembered } from '../../shell/remember';

const KEY = 'vd_costs';
const MOST = 300;

/** Pictures that were bought together, or something else that was paid for. */
export interface GenerationLogEntry {
  /** When the last of them came. */
  t: number;
  /** The id of their engine. */
  engine: string;
  n: number;
  model: string;
  run?: string;
  /** What has been counted in `n`. */
  orders?: DeliveryId[];
  /** What was paid for, where that is no picture. */
  what?: string;
}

/** By what an order stands in the log. */
export interface Cost {
  engineId: string;
  model?: string;
  /** Orders of one run stand in one line. */
  run?: string;
}

const followers = followersOf('the log of runs');

/** `run` is called whenever the log has changed. */
export const followCosts = followers.follow;

/** What was bought for all projects in this window, the newest last. */
export function readCosts(): GenerationLogEntry[] {
  return entriesIn(parseJSON(remembered(KEY)));
}

/** Brings back what a crash has taken from the page's storage. */
export async function restoreCosts(): Promise<void> {
  const kept = entriesIn(parseJSON(await request('bought:kept')));
  if (kept.length === 0) return;
  const all = new Map<unknown, GenerationLogEntry>();
  for (const entry of [...readCosts(), ...kept].sort((one, other) => one.t - other.t)) {
    const identity = entry.run ?? entry.orders?.[0] ?? JSON.stringify(entry);
    // Of a run that has gone on, the later entry counts all.
    all.delete(identity);
    all.set(identity, entry);
  }
  write([...all.values()]);
}

function entriesIn(entries: unknown): GenerationLogEntry[] {
  return Array.isArray(entries) ? entries.filter(isRecord).map((entry) => entry as unknown as GenerationLogEntry) : [];
}

/** By what something stands in the log that is no picture. */
export interface WordsCost {
  engineId: string;
  model: string;
  what: string;
}

/**
 * Takes note of what nobody has ordered as a picture. What has an id is counted once, however often it comes. Where that is
 * not possible, it has come all the same.
 */
export function addCost(engine: string, n: number, model = '', what?: string, id?: DeliveryId): void {
  const entries = readCosts();
  if (id && entries.some(({ orders }) => orders?.includes(id))) return;
  write([...entries, { t: Date.now(), engine, n, model, what, ...(id && { orders: [id] }) }]);
}

/** The pictures of an order are there, and paid for. They are counted once, however often they are brought. */
export function logOrder(id: DeliveryId, { engineId, model = '', run = id }: Cost, count: number): void {
  const entries = readCosts();
  if (!count || entries.some(({ orders }) => orders?.includes(id))) return;
  const begun = entries.find((entry) => entry.run === run);
  const { n, orders } = begun ?? { n: 0, orders: [] };
  const entry = { t: Date.now(), engine: engineId, n: n + count, model, run, orders: [...(orders ?? []), id] };
  write([...entries.filter((each) => each !== begun), entry]);
}

/** The page's own storage reaches the disk up to minutes later: the main process keeps the log as well. */
function write(entries: readonly GenerationLogEntry[]): void {
  const text = JSON.stringify(entries.slice(-MOST));
  tell('bought:keep', text);
  remember(KEY, text);
  followers.tell();
}

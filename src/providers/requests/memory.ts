import { asRecord, asText, parseJSON } from '../../contract/plain';
import { remember, remembered } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import type { Route } from './routes';

/**
 * Under it stands the way that has last given a picture, by the engine's id; with the first ending, that of each maker, and with
 * the second one what became of each way: whether it has ever given a picture, or was refused.
 */
const ROUTE_PREFIX = 'vd_route_';
const MAKERS = '_by';
const WAYS = '_ways';

/** So many makers are remembered, the latest. */
const MOST_MAKERS = 20;

/** The model of a service that is asked for a picture. */
export interface Maker {
  /** The engine's. */
  id: string;
  baseURL: string;
  model: string;
}

/** A way of asking for one picture, or for the layers of one. */
type Way = Route | 'layers';

/** Whether a way has worked or was refused, where that is known. */
type Ways = Record<string, unknown>;

/** The ways that lead a maker nowhere, or to answers without a picture, until the application closes. */
const fruitless = new Set<string>();

/** Another service, or another model, may not look at the pictures that come on this way, and draw without them. */
export function rememberedRoute(maker: Maker): string | null {
  return asText(noted(maker, MAKERS)) || null;
}

/** The next call begins where this one has had its picture: on the same way, below the same path. */
export function rememberSuccess(maker: Maker, route: Route, line: string): void {
  const { id, baseURL } = maker;
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  remember(ROUTE_PREFIX + id, route);
  rememberWorking(maker, route);
  note(maker, MAKERS, route);
  if (path) remember(URL_PATH_PREFIX + id, path);
}

export function rememberWorking(maker: Maker, way: Way): void {
  note(maker, WAYS, { ...waysOf(maker), [way]: true });
}

/**
 * A service has refused a way after some seconds, which costs a whole order: from now on it is asked on others first. With the
 * first of `ways` go those beside it, unless one of them has worked. `known` is what was known as the order began: a way that
 * had worked by then is sound, whatever happens once, and only has to prove it again.
 */
export function rememberRefusal(maker: Maker, known: Ways, ways: Way[]): void {
  const [way = ''] = ways;
  const worked = ways.filter((each) => known[each]);
  const refused = worked.length > 0 ? [way] : ways;
  const verdict = known[way] ? worked.map((each) => [each, null]) : refused.map((each) => [each, false]);
  note(maker, WAYS, { ...waysOf(maker), ...Object.fromEntries(verdict) });
}

/** A user who asks again gets another way, and not the same answer. */
export function rememberFruitless(maker: Maker, route: Route): void {
  fruitless.add(`${nameOf(maker)} ${route}`);
}

/** The ways to ask a model's makers, those last that were refused or fruitless. */
export function fruitfulFirst(maker: Maker, routes: Route[]): Route[] {
  const isFruitless = (route: Route) => isRefused(maker, route) || fruitless.has(`${nameOf(maker)} ${route}`);
  return [...routes.filter((route) => !isFruitless(route)), ...routes.filter(isFruitless)];
}

export function isRefused(maker: Maker, way: Way): boolean {
  return waysOf(maker)[way] === false;
}

/** What became of a maker's ways. */
export function waysOf(maker: Maker): Ways {
  const last = rememberedRoute(maker);
  // Earlier versions have noted that one only.
  return asRecord(noted(maker, WAYS) ?? (last && { [last]: true }));
}

function noted(maker: Maker, what: string): unknown {
  return notesOf(maker, what)[nameOf(maker)];
}

function note(maker: Maker, what: string, value: unknown): void {
  const { [nameOf(maker)]: _earlier, ...others } = notesOf(maker, what);
  const latest = [...Object.entries(others), [nameOf(maker), value]].slice(-MOST_MAKERS);
  remember(ROUTE_PREFIX + maker.id + what, JSON.stringify(Object.fromEntries(latest)));
}

function notesOf({ id }: Maker, what: string): Record<string, unknown> {
  return asRecord(parseJSON(remembered(ROUTE_PREFIX + id + what)));
}

function nameOf({ baseURL, model }: Maker): string {
  return `${withoutSlash(baseURL)} ${model}`;
}

import { asRecord, asText, parseJSON } from '../../contract/plain';
import { remember, remembered } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import { type Route, waysBeside } from './routes';

/**
 * Under it stands the way that has last given a picture, by the engine's id; with the first ending, that of each maker, and with
 * the second one what became of each way: whether it has ever given a picture, or was refused where another one gives them.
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

/** The ways that lead a maker nowhere, or to answers without a picture, until the application closes. */
const fruitless = new Set<string>();

/** Those whose paths a service does not have, and was slow to say so: that costs a whole order. */
const refused = new Set<string>();

/** Another service, or another model, may not look at the pictures that come on this way, and draw without them. */
export function rememberedRoute(maker: Maker): string | null {
  return asText(noted(maker, MAKERS)) || null;
}

/**
 * The next call begins where this one has had its picture: on the same way, below the same path. Which of the `ways` for such
 * a picture were refused is kept with that, and never alone: whom no other way leads to a picture, it would leave without one.
 */
export function rememberSuccess(maker: Maker, route: Route, line: string, ways: Route[]): void {
  const { id, baseURL } = maker;
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  remember(ROUTE_PREFIX + id, route);
  for (const each of waysBeside(route)) refused.delete(placeOf(maker, each));
  const without = ways.flatMap(waysBeside).filter((each) => refused.has(placeOf(maker, each)));
  note(maker, WAYS, { ...Object.fromEntries(without.map((each) => [each, false])), ...waysOf(maker), [route]: true });
  note(maker, MAKERS, route);
  if (path) remember(URL_PATH_PREFIX + id, path);
}

/**
 * A service has refused a way after some seconds. One that has worked is sound: that was about a picture, or a bad minute.
 * Where a whole path is missing, all ways that lead there are refused, unless one of them has worked.
 */
export function rememberRefusal(maker: Maker, route: Route, isOfPath: boolean): void {
  const known = waysOf(maker);
  if (known[route]) return;
  const ways = waysBeside(route);
  if (!isOfPath || ways.some((each) => known[each])) rememberFruitless(maker, route);
  else for (const each of ways) refused.add(placeOf(maker, each));
}

/** A user who asks again gets another way, and not the same answer. */
export function rememberFruitless(maker: Maker, way: Way): void {
  fruitless.add(placeOf(maker, way));
}

/** The ways to ask a model's makers, those last that were refused or fruitless. */
export function fruitfulFirst(maker: Maker, routes: Route[]): Route[] {
  const known = waysOf(maker);
  const isLast = (route: Route) =>
    known[route] === false || refused.has(placeOf(maker, route)) || isFruitless(maker, route);
  return [...routes.filter((route) => !isLast(route)), ...routes.filter(isLast)];
}

export function isFruitless(maker: Maker, way: Way): boolean {
  return fruitless.has(placeOf(maker, way));
}

/** What became of a maker's ways. */
function waysOf(maker: Maker): Record<string, unknown> {
  const last = rememberedRoute(maker);
  // Earlier versions have noted that one only.
  return asRecord(noted(maker, WAYS) ?? (last && { [last]: true }));
}

function placeOf(maker: Maker, way: Way): string {
  return `${nameOf(maker)} ${way}`;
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

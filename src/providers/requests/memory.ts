import { asRecord, asText, parseJSON } from '../../contract/plain';
import { remember, remembered } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import { type EngineError, type EngineFailure, NO_SUCH_WAY, OF_THE_WAY } from '../engine-error';
import { ROUTES, type Route } from './routes';

/** Under it stands the way that has last given a picture, by the engine's id; with the ending, that of each maker. */
const ROUTE_PREFIX = 'vd_route_';
const MAKERS = '_by';

/** So many makers are remembered, the latest. */
const MOST_MAKERS = 20;

/** The model of a service that is asked for a picture. */
interface Maker {
  /** The engine's. */
  id: string;
  baseURL: string;
  model: string;
}

/**
 * What speaks against a way: so many refusals; that some draw there without looking at the pictures, which is worse than the
 * refusals of a bad minute, also of four orders at once; or that an order has ended there.
 */
const [BLIND, COSTLY] = [4, Number.POSITIVE_INFINITY];

/** It does against these ways and paths of a maker, until the application closes. */
const doubts = new Map<string, number>();

/** These have given a picture since the application began, and no other way has done so in their place since. */
const proven = new Set<string>();

/** Another service, or another model, may not look at the pictures that come on this way, and draw without them. */
export function rememberedRoute(maker: Maker): string | null {
  return asText(makersOf(maker)[nameOf(maker)]) || null;
}

/** The next call begins where this one has had its picture, after these had failed: on the same way, below the same path. */
export function rememberSuccess(maker: Maker, route: Route, line: string, failed: readonly Route[]): void {
  for (const each of failed) proven.delete(placeOf(maker, each));
  const { id, baseURL } = maker;
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  if (path) remember(URL_PATH_PREFIX + id, path);
  for (const each of [route, ROUTES[route].path]) doubts.delete(placeOf(maker, each));
  remember(ROUTE_PREFIX + id, route);
  // It had no photograph, or may have been drawn without looking at it.
  if (route.startsWith('images')) return;
  proven.add(placeOf(maker, route));
  const { [nameOf(maker)]: _earlier, ...others } = makersOf(maker);
  const latest = [...Object.entries(others), [nameOf(maker), route]].slice(-MOST_MAKERS);
  remember(ROUTE_PREFIX + id + MAKERS, JSON.stringify(Object.fromEntries(latest)));
}

/**
 * A user who asks again gets another way, and not the same answer. One that has given pictures is sound: a refusal was about this
 * one, or a bad minute; words in place of a picture come now and then. Answers whether the service has nothing at the whole path.
 */
export function rememberFailures(maker: Maker, route: Route, failures: EngineError[]): boolean {
  const isAllOf = (kinds: EngineFailure[]) => failures.every(({ said }) => kinds.includes(said));
  const isMissing = isAllOf(NO_SUCH_WAY);
  const isSound = route === rememberedRoute(maker) || proven.has(placeOf(maker, route));
  const isPaidForNothing = failures.some(({ failure }) => failure === 'no-picture');
  if (isPaidForNothing || (isAllOf(OF_THE_WAY) && !isSound)) {
    const place = placeOf(maker, isMissing && !isSound ? ROUTES[route].path : route);
    const hasEnded = !isSound && failures.some(({ endsOrder }) => endsOrder);
    doubts.set(place, hasEnded ? COSTLY : (doubts.get(place) ?? 0) + 1);
  }
  return isMissing;
}

/** The ways to ask a model's makers, the surest first. */
export function surestFirst(maker: Maker, routes: Route[]): Route[] {
  const doubtOf = (route: Route) => {
    const known = [route, ROUTES[route].path].map((each) => doubts.get(placeOf(maker, each)) ?? 0);
    return Math.max(...known, route.startsWith('images-ref') ? BLIND : 0);
  };
  return routes.toSorted((one, other) => doubtOf(one) - doubtOf(other));
}

function placeOf(maker: Maker, way: string): string {
  return `${nameOf(maker)} ${way}`;
}

function makersOf({ id }: Maker): Record<string, unknown> {
  return asRecord(parseJSON(remembered(ROUTE_PREFIX + id + MAKERS)));
}

function nameOf({ baseURL, model }: Maker): string {
  return `${withoutSlash(baseURL)} ${model}`;
}

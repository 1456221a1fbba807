import { asRecord, asText, parseJSON } from '../../contract/plain';
import { remember, remembered } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import type { Route } from './routes';

/** Under it stands the way that has last given a picture, by the engine's id; with an ending, that of each maker. */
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

/** The ways that lead a maker nowhere, or to answers without a picture, until the application closes. */
const fruitless = new Set<string>();

/** Another service, or another model, may not look at the pictures that come on this way, and draw without them. */
export function rememberedRoute(maker: Maker): string | null {
  return asText(routesOf(maker)[nameOf(maker)]) || null;
}

/** The next call begins where this one has had its picture: on the same way, below the same path. */
export function rememberSuccess(maker: Maker, route: Route, line: string): void {
  const { id, baseURL } = maker;
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  remember(ROUTE_PREFIX + id, route);
  const { [nameOf(maker)]: _earlier, ...others } = routesOf(maker);
  const latest = [...Object.entries(others), [nameOf(maker), route]].slice(-MOST_MAKERS);
  remember(ROUTE_PREFIX + id + MAKERS, JSON.stringify(Object.fromEntries(latest)));
  if (path) remember(URL_PATH_PREFIX + id, path);
}

/** A user who asks again gets another way, and not the same answer. */
export function rememberFruitless(maker: Maker, route: Route): void {
  fruitless.add(`${nameOf(maker)} ${route}`);
}

/** The ways to ask a model's makers, those last that were fruitless. */
export function fruitfulFirst(maker: Maker, routes: Route[]): Route[] {
  const isFruitless = (route: Route) => fruitless.has(`${nameOf(maker)} ${route}`);
  return [...routes.filter((route) => !isFruitless(route)), ...routes.filter(isFruitless)];
}

function routesOf({ id }: Maker): Record<string, unknown> {
  return asRecord(parseJSON(remembered(ROUTE_PREFIX + id + MAKERS)));
}

function nameOf({ baseURL, model }: Maker): string {
  return `${withoutSlash(baseURL)} ${model}`;
}

import { remember } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import type { Route } from './routes';

/** Under it stands the way that has last given a picture, by the engine's id; with an ending, who has made that. */
const ROUTE_PREFIX = 'vd_route_';
const MAKER = '_by';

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
  const key = ROUTE_PREFIX + maker.id;
  return localStorage.getItem(key + MAKER) === nameOf(maker) ? localStorage.getItem(key) : null;
}

/** The next call begins where this one has had its picture: on the same way, below the same path. */
export function rememberSuccess(maker: Maker, route: Route, line: string): void {
  const { id, baseURL } = maker;
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  remember(ROUTE_PREFIX + id, route);
  remember(ROUTE_PREFIX + id + MAKER, nameOf(maker));
  if (path) remember(URL_PATH_PREFIX + id, path);
}

/** A user who asks again gets another way, and not the same answer. */
export function rememberFruitless(maker: Maker, route: Route): void {
  fruitless.add(`${nameOf(maker)} ${route}`);
}

/** The same ways, those last that were fruitless. */
export function fruitfulFirst(maker: Maker, routes: Route[]): Route[] {
  const isFruitless = (route: Route) => fruitless.has(`${nameOf(maker)} ${route}`);
  return [...routes.filter((route) => !isFruitless(route)), ...routes.filter(isFruitless)];
}

function nameOf({ baseURL, model }: Maker): string {
  return `${withoutSlash(baseURL)} ${model}`;
}

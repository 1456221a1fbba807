import { remember } from '../../shell/remember';
import { isMirrorUrl, URL_PATH_PREFIX, withoutSlash } from '../addresses';
import type { Route } from './routes';

/** Under it stands the way that has last given a picture, by the engine's id. */
const ROUTE_PREFIX = 'vd_route_';

/** The ways that lead a model of an engine nowhere, or to answers without a picture, until the application closes. */
const fruitless = new Set<string>();

export function rememberedRoute(engine: string): string | null {
  return localStorage.getItem(ROUTE_PREFIX + engine);
}

/** The next call begins where this one has had its picture: on the same way, below the same path. */
export function rememberSuccess({ id, baseURL }: { id: string; baseURL: string }, route: Route, line: string): void {
  const base = withoutSlash(baseURL);
  const path = line.startsWith(base) && !isMirrorUrl(line) ? line.slice(base.length) : '';
  remember(ROUTE_PREFIX + id, route);
  if (path) remember(URL_PATH_PREFIX + id, path);
}

/** A user who asks again gets another way, and not the same answer. */
export function rememberFruitless(engine: string, model: string, route: Route): void {
  fruitless.add(`${engine} ${model} ${route}`);
}

/** The same ways, those last that were fruitless. */
export function fruitfulFirst(engine: string, model: string, routes: Route[]): Route[] {
  const isFruitless = (route: Route) => fruitless.has(`${engine} ${model} ${route}`);
  return [...routes.filter((route) => !isFruitless(route)), ...routes.filter(isFruitless)];
}

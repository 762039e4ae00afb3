import { pageRoutes } from './page.js';
import type { Route } from './route.js';

/** Most of the program stands behind the API: the page comes up while that loads. */
export async function loadApiRoutes(): Promise<ReadonlyMap<string, Route>> {
  return (await import('./api.js')).API_ROUTES;
}

export async function findRoute(path: string): Promise<Route | undefined> {
  return Object.hasOwn(pageRoutes, path) ? pageRoutes[path] : (await loadApiRoutes()).get(path);
}

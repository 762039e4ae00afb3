import { desktopRoutes } from './desktop.js';
import { fileOperationRoutes } from './file-operations.js';
import { pageRoutes } from './page.js';
import { repositoryRoutes } from './repository.js';
import type { Route } from './route.js';

export const ROUTES: ReadonlyMap<string, Route> = new Map(
  Object.entries({
    ...pageRoutes,
    ...repositoryRoutes,
    ...fileOperationRoutes,
    ...desktopRoutes,
  }),
);

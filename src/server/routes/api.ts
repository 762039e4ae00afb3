import { desktopRoutes } from './desktop.js';
import { documentRoutes } from './documents.js';
import { fileOperationRoutes } from './file-operations.js';
import { fileRoutes } from './files.js';
import { gitRoutes } from './git.js';
import { repositoryRoutes } from './repository.js';
import type { Route } from './route.js';

export const API_ROUTES: ReadonlyMap<string, Route> = new Map(
  Object.entries({
    ...repositoryRoutes,
    ...documentRoutes,
    ...fileRoutes,
    ...fileOperationRoutes,
    ...gitRoutes,
    ...desktopRoutes,
  }),
);

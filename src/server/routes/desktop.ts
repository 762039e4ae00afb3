import { exactObjectKeys, isRecord, type JsonObject } from '../../../public/json-value.js';
import { normalizeSidebarFavorites } from '../../../public/sidebar-favorites.js';
import type { FavoriteChange, FavoritesPayload, SidebarFavorite } from '../../types/favorites.js';
import type { PreferencesPayload } from '../../types/preferences.js';
import { requireLocalRequest } from '../http/access-checks.js';
import { PlainTextRefusal, sendJson } from '../http/answers.js';
import { readJsonRequest } from '../http/json-request.js';
import { toolStatusPayload } from '../server-context.js';
import { localRequestRepository, requireMethod, type RouteTable } from './route.js';

const MAX_TELEMETRY_ACTIONS = 50;

/** The favorite that a request names, in the form in which it is kept. */
function requestedFavorite(type: unknown, path: unknown): SidebarFavorite | undefined {
  return normalizeSidebarFavorites([{ type, path }])[0];
}

function favoriteRemovals(value: JsonObject): FavoriteChange | null {
  const { entries } = value;
  if (!exactObjectKeys(value, ['action', 'entries']) || !Array.isArray(entries)) return null;
  if (!entries.every((entry) => exactObjectKeys(entry, ['type', 'path']))) return null;
  const favorites = normalizeSidebarFavorites(entries);
  const isWhole = favorites.length > 0 && favorites.length === entries.length;
  return isWhole ? { action: 'remove-many', entries: favorites } : null;
}

/** A change of the favorites as the page may ask for it, or nothing when any part of it is off. */
export function repositoryFavoriteOperation(value: unknown): FavoriteChange | null {
  if (!isRecord(value)) return null;
  const { action } = value;
  if (action === 'remove-many') return favoriteRemovals(value);

  const favorite = requestedFavorite(value['type'], value['path']);
  if (!favorite) return null;
  if (action === 'add' || action === 'remove') {
    return exactObjectKeys(value, ['action', 'type', 'path']) ? { action, ...favorite } : null;
  }
  const moved = requestedFavorite(favorite.type, value['toPath']);
  const isMove =
    action === 'replace' && exactObjectKeys(value, ['action', 'type', 'path', 'toPath']);
  return isMove && moved ? { action, ...favorite, toPath: moved.path } : null;
}

/** The port to come back on; without one it is the port that the server has. */
function requestedPort({ searchParams }: URL): number | undefined {
  const port = Number(searchParams.get('port'));
  return Number.isInteger(port) && port > 0 && port <= 65_535 ? port : undefined;
}

/** What the desktop app keeps for the page, and the care for the program itself. */
export const desktopRoutes: RouteTable = {
  '/api/preferences': async ({ request, response, context }) => {
    requireLocalRequest(request);
    const save = context.hooks.saveDesktopPreferences;
    const send = (status: number, preferences: object | null) => {
      const answer: PreferencesPayload = {
        available: Boolean(save),
        preferences: preferences ?? {},
      };
      sendJson(response, status, answer);
    };
    if (request.method === 'GET') return send(200, context.desktopPreferences);
    if (!save) return send(503, null);
    context.desktopPreferences = await save(await readJsonRequest(request));
    send(200, context.desktopPreferences);
  },

  '/api/favorites': async (exchange) => {
    const { request, response, context } = exchange;
    const { repositoryRoot } = await localRequestRepository(exchange);
    const { getRepositoryFavorites: read, mutateRepositoryFavorite: change } = context.hooks;
    if (!read || !change) {
      const answer: FavoritesPayload = { available: false, favorites: [] };
      return sendJson(response, request.method === 'POST' ? 503 : 200, answer);
    }
    const send = (favorites: unknown) => {
      const answer: FavoritesPayload = {
        available: true,
        favorites: normalizeSidebarFavorites(favorites),
      };
      sendJson(response, 200, answer);
    };
    if (request.method === 'GET') return send(await read(repositoryRoot));
    const operation = repositoryFavoriteOperation(await readJsonRequest(request));
    if (!operation) return sendJson(response, 400, { error: 'Invalid favorite operation' });
    send(await change({ repositoryRoot, operation }));
  },

  '/api/telemetry': async ({ request, response, context }) => {
    requireLocalRequest(request);
    const record = context.hooks.recordTelemetryActions;
    if (request.method !== 'POST' || !record) throw new PlainTextRefusal(404, 'Not Found');
    const body = await readJsonRequest(request);
    const actions = isRecord(body) && exactObjectKeys(body, ['actions']) ? body['actions'] : [];
    const isBatch =
      Array.isArray(actions) && actions.length > 0 && actions.length <= MAX_TELEMETRY_ACTIONS;
    const isRecorded = isBatch && (await record(actions)) === actions.length;
    sendJson(response, isRecorded ? 202 : 400, { accepted: isRecorded ? actions.length : 0 });
  },

  '/api/tool-status': async ({ request, response, url, context }) => {
    requireLocalRequest(request);
    const force = url.searchParams.get('force') === '1';
    sendJson(response, 200, await toolStatusPayload(context, { force }));
  },

  '/api/restart': async (exchange) => {
    const { request, response, url, context } = exchange;
    requireLocalRequest(request);
    requireMethod(exchange, 'POST');
    if (!context.restartSelf) return sendJson(response, 503, { restarting: false });
    await context.restartSelf(requestedPort(url));
    sendJson(response, 200, { restarting: true });
  },
};

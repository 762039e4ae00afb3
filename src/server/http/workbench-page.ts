import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { PUBLIC_ROOT } from './public-files.js';

/** What the page knows before its first request. */
export interface WorkbenchStartValues {
  readonly initialFile: string;
  readonly initialRepo: string;
  readonly worktreeId: string;
  readonly canEdit: boolean;
  readonly desktopPreferences: object | null;
  readonly telemetryEnabled: boolean;
  readonly assetVersion: string;
}

/** A value as a script may hold it: no "<" in it can end or open an element of the page. */
function scriptValue(value: unknown): string {
  return JSON.stringify(value).replaceAll('<', String.raw`\u003c`);
}

export function fillWorkbenchPage(template: string, values: WorkbenchStartValues): string {
  const texts = new Map([
    ['__CORVANE_INITIAL_FILE__', scriptValue(values.initialFile)],
    ['__CORVANE_INITIAL_REPO__', scriptValue(values.initialRepo)],
    ['__CORVANE_WORKTREE_ID__', scriptValue(values.worktreeId)],
    ['__CORVANE_ASSET_VERSION__', encodeURIComponent(values.assetVersion)],
    ['__CORVANE_CAN_EDIT__', scriptValue(values.canEdit)],
    ['__CORVANE_DESKTOP_PREFERENCES__', scriptValue(values.desktopPreferences)],
    ['__CORVANE_TELEMETRY_ENABLED__', scriptValue(values.telemetryEnabled)],
  ]);
  // One pass: a path may itself look like a placeholder, and "$&" in it has no special meaning.
  return template.replace(/__CORVANE_[A-Z_]+__/g, (name) => texts.get(name) ?? name);
}

export async function workbenchPage(values: WorkbenchStartValues): Promise<string> {
  return fillWorkbenchPage(await readFile(path.join(PUBLIC_ROOT, 'index.html'), 'utf8'), values);
}

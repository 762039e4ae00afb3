import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import path from 'node:path';
import { APP_ROOT } from '../../build-info.js';
import { contentTypeOf } from './answers.js';

export const PUBLIC_ROOT = path.join(APP_ROOT, 'public');

const PAGE_SCRIPTS = `
  app image-preview line-selection agent-context layout ui-tooltip tree-item-tooltip tree-file-title
  file-capability ndjson file-actions pointer-resize outline tree-refresh document-refresh
  chart-tooltip dataset-view mermaid-layout mermaid-view mermaid-renderer.bundle source-sync
  source-split mode-preference theme-preference settings-preferences sidebar-favorites
  sidebar-navigation i18n workbench-locales file-tree-visibility document-tabs document-search
  document-changes keyboard-shortcuts repository-panel help-content frontmatter-filters
  frontmatter-edit git-sync-ui update-ui tree-state workbench-session workbench-startup telemetry
  source-editor.bundle
`
  .trim()
  .split(/\s+/);

/** The page's own files that are served; nothing else of its folder can be reached. */
export const PUBLIC_FILES: ReadonlySet<string> = new Set([
  'styles.css',
  ...PAGE_SCRIPTS.map((name) => `${name}.js`),
]);

export async function sendPublicFile(response: ServerResponse, name: string): Promise<void> {
  const content = await readFile(path.join(PUBLIC_ROOT, name));
  response.writeHead(200, {
    'Content-Type': contentTypeOf(path.extname(name)),
    'Cache-Control': 'no-store',
  });
  response.end(content);
}

import { recordTelemetryFeature } from '../../telemetry.js';
import { state } from '../core/state.js';
import { ensureFrontmatterFacets } from '../sidebar/frontmatter-filters.js';
import { resetTreeSearchDirectoryState } from '../sidebar/tree-search.js';
import { renderTree } from '../sidebar/tree.js';

export function searchTree(text: string): void {
  const filter = text.trim().toLowerCase();
  const fromStart = filter !== state.filter;
  if (fromStart) resetTreeSearchDirectoryState();
  state.filter = filter;
  // However many letters are typed, a search counts once.
  if (filter !== '' && !state.fileSearchTelemetryActive) {
    recordTelemetryFeature('navigation.file_search');
  }
  state.fileSearchTelemetryActive = filter !== '';
  renderTree({ fromStart });
  if (filter !== '') ensureFrontmatterFacets().catch(() => undefined);
}

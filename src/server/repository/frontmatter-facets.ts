import path from 'node:path';
import { normalizeFrontmatterValue } from '../../../public/frontmatter-filters.js';
import type {
  FrontmatterFacets,
  FrontmatterFacetValue,
  FrontmatterMetadata,
} from '../../types/frontmatter.js';
import { readHead } from '../read-head.js';
import { listRepositoryFiles } from './file-listing.js';
import { createFileMemory } from './file-memory.js';
import { frontmatterEntries, frontmatterMetadata } from './frontmatter-block.js';
import { frontmatterFilterProfile } from './frontmatter-rules.js';
import { ifAvailable } from './paths.js';

const FRONTMATTER_HEAD_BYTES = 16 * 1024;

const valueOrder = new Intl.Collator('zh-Hans-CN');

const rememberFrontmatter = createFileMemory(async (repoRoot, { path: document }) => {
  const file = path.join(repoRoot, document);
  const head = await ifAvailable(readHead(file, FRONTMATTER_HEAD_BYTES), Buffer.alloc(0));
  return frontmatterEntries(head.toString('utf8'));
});

function countValues(
  key: string,
  documents: readonly FrontmatterMetadata[],
): FrontmatterFacetValue[] {
  const counts = new Map<string, number>();
  for (const metadata of documents) {
    const found = Object.hasOwn(metadata, key) ? metadata[key] : undefined;
    for (const item of [found].flat()) {
      const value = normalizeFrontmatterValue(item);
      if (value !== '') counts.set(value, (counts.get(value) ?? 0) + 1);
    }
  }
  return Array.from(counts, ([value, count]) => ({ value, count })).sort(
    (left, right) => right.count - left.count || valueOrder.compare(left.value, right.value),
  );
}

/** What the documents of a repository can be filtered by, as its rules say. */
export async function frontmatterFacetsPayload(repoRoot: string): Promise<FrontmatterFacets> {
  const { allowedKeys, searchKeys } = await frontmatterFilterProfile(repoRoot);
  const wantedKeys = new Set([...allowedKeys, ...searchKeys]);
  if (wantedKeys.size === 0) return { allowedKeys, files: {}, facets: {} };

  const records = await listRepositoryFiles(repoRoot);
  // Links among them are never read through.
  const markdown = records.filter(({ kind }) => kind === 'markdown');
  const entriesOf = await rememberFrontmatter(repoRoot, markdown);
  const found = markdown.map(
    ({ path: document }) =>
      [document, frontmatterMetadata(entriesOf(document) ?? [], wantedKeys)] as const,
  );
  const files = found.filter(([, metadata]) => Object.keys(metadata).length > 0);
  const documents = files.map(([, metadata]) => metadata);
  return {
    allowedKeys,
    files: Object.fromEntries(files),
    facets: Object.fromEntries(allowedKeys.map((key) => [key, countValues(key, documents)])),
  };
}

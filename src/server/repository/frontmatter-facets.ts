import path from 'node:path';
import { normalizeFrontmatterValue } from '../../../public/frontmatter-filters.js';
import type { FileTreeNode } from '../../types/file-tree.js';
import type {
  FrontmatterFacets,
  FrontmatterFacetValue,
  FrontmatterMetadata,
} from '../../types/frontmatter.js';
import { readAll } from '../read-all.js';
import { readHead } from '../read-head.js';
import { frontmatterMetadata } from './frontmatter-block.js';
import { frontmatterFilterProfile } from './frontmatter-rules.js';
import { ifAvailable } from './paths.js';
import { buildMarkdownTree } from './tree.js';

const FRONTMATTER_HEAD_BYTES = 16 * 1024;

const valueOrder = new Intl.Collator('zh-Hans-CN');

/** The documents of a tree; links among them are never read through. */
function documentPaths(nodes: readonly FileTreeNode[]): string[] {
  return nodes.flatMap((node) => {
    if (node.type === 'directory') return documentPaths(node.children);
    return node.kind === 'markdown' ? [node.path] : [];
  });
}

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

  const paths = documentPaths(await buildMarkdownTree(repoRoot));
  const found = await readAll(paths, async (document) => {
    const file = path.join(repoRoot, document);
    const head = await ifAvailable(readHead(file, FRONTMATTER_HEAD_BYTES), Buffer.alloc(0));
    return [document, frontmatterMetadata(head.toString('utf8'), wantedKeys)] as const;
  });
  const files = found.filter(([, metadata]) => Object.keys(metadata).length > 0);
  const documents = files.map(([, metadata]) => metadata);
  return {
    allowedKeys,
    files: Object.fromEntries(files),
    facets: Object.fromEntries(allowedKeys.map((key) => [key, countValues(key, documents)])),
  };
}

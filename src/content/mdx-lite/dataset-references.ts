import { openFenceAfter } from '../code-fence.js';
import { isDatasetComponent } from './dataset-view.js';
import { mdxLiteComponentBlockAtLines } from './syntax.js';

/** The dataset manifests that a document's components name, as written, each once. */
export function datasetReferencesFromMarkdown(markdown: string): string[] {
  const lines = markdown.split(/\r?\n/);
  const unclosed = new Set<string>();
  const references = new Set<string>();
  let openFence = '';
  for (let index = 0; index < lines.length; index += 1) {
    openFence = openFenceAfter(lines[index] ?? '', openFence);
    const block = openFence === '' ? mdxLiteComponentBlockAtLines(lines, index, unclosed) : null;
    if (!block) continue;
    const { dataset } = block.attributes;
    if (dataset && isDatasetComponent(block.component)) references.add(dataset);
    index = block.endIndex;
  }
  return [...references];
}

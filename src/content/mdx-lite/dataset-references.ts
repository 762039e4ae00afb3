import { isDatasetComponent } from './dataset-view.js';
import { mdxLiteComponentBlockAtLines } from './syntax.js';

/** The dataset manifests that a document's components name, as written, each once. */
export function datasetReferencesFromMarkdown(markdown: string): string[] {
  const lines = markdown.split(/\r?\n/);
  const unclosed = new Set<string>();
  const references = new Set<string>();
  let openFence: string | undefined;
  for (let index = 0; index < lines.length; index += 1) {
    const fence = /^\s*(```|~~~)/.exec(lines[index] ?? '')?.[1];
    if (openFence === undefined && fence === undefined) {
      const block = mdxLiteComponentBlockAtLines(lines, index, unclosed);
      if (!block) continue;
      const { dataset } = block.attributes;
      if (dataset && isDatasetComponent(block.component)) references.add(dataset);
      index = block.endIndex;
    } else if (openFence === undefined) {
      openFence = fence;
    } else if (openFence === fence) {
      openFence = undefined;
    }
  }
  return [...references];
}

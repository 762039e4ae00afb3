import { type EditorView, type Rect, WidgetType } from '@codemirror/view';
import { enhanceImageLoadStates } from '../../../../public/image-preview.js';
import { renderMarkdown } from '../../../content/markdown/renderer.js';
import type { MarkdownRenderOptions } from '../../../types/documents.js';
import { closestElement } from '../closest-element.js';
import { beginsFromRight } from '../lines/text-direction.js';
import type { LiveComponentInteraction, LiveTableInteraction } from '../live-context.js';
import type { LivePreviewBlock } from './live-blocks.js';

const GUTTER = /<div class="source-line-gutter"[^>]*>.*?<\/div>/gs;
const WRAPPER_START = /^\s*<div class="source-block"[^>]*>\s*<div class="source-block-content">/;
const WRAPPER_END = /<\/div>\s*<\/div>\s*$/;

/** Rendered blocks without the gutter that selects their lines in a document. */
export function removeSourceBlockChrome(html: string): string {
  return html.replace(GUTTER, '').replace(WRAPPER_START, '').replace(WRAPPER_END, '');
}

/** A block stands as deep as its list, where it would be code without the list around it. */
function withoutIndentation(source: string): string {
  const depth = source.search(/\S/);
  return depth > 0 ? source.replace(new RegExp(`^[^\\S\\n]{1,${depth}}`, 'gm'), '') : source;
}

export function livePreviewHtmlForBlock(source: string, options: MarkdownRenderOptions): string {
  return removeSourceBlockChrome(renderMarkdown(withoutIndentation(source), options)).trim();
}

/** Images are pressed to edit them; other previews have controls of their own. */
export function liveBlockPreviewIgnoresEvent(block: LivePreviewBlock): boolean {
  return block.type !== 'image';
}

function isSameRendering(one: MarkdownRenderOptions, other: MarkdownRenderOptions): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

/** How high the previews last were, by their text, and by the first line of one that is drawn anew. */
const lastHeights = new Map<string | number, number>();

const lastHeightOf = ({ source, startLine }: LivePreviewBlock): number | undefined =>
  lastHeights.get(source) ?? lastHeights.get(startLine);

/** About that of a line. */
const CURSOR_HEIGHT = 20;

const DIAGRAM_HEIGHT = '--mermaid-viewport-height';
/** The same for the drawings in them: a diagram that comes back is drawn late, and moves nothing. */
const lastDiagramHeights = new Map<number, string>();

/**
 * The editor looks at its lines again when all of them together got another height. A short text fills
 * the window and never does, so a hair's breadth is taken from it and given back the next time.
 */
function measureLines(view: EditorView): void {
  const { style } = view.scrollDOM;
  const isShortened = style.getPropertyValue('--height-taken') !== '';
  style.setProperty('--height-taken', isShortened ? '' : '0.1px');
  view.requestMeasure();
}

/** An image that comes back is loaded late, and moves nothing below it until then. */
function keepHeight(container: HTMLElement, height: number | undefined): void {
  container.style.minHeight = height ? `${height}px` : '';
  for (const event of ['load', 'error']) {
    container.addEventListener(event, () => (container.style.minHeight = ''), { capture: true });
  }
}

/** Presses move a diagram, where the editor would put its cursor: a double press does that. */
function keepPresses(diagram: HTMLElement, view: EditorView): void {
  diagram.addEventListener('mousedown', (event) => {
    if (!closestElement(event.target, '[data-mermaid-source-view]')) event.preventDefault();
  });
  diagram.addEventListener('dblclick', (event) => {
    if (closestElement(event.target, 'figcaption, [data-mermaid-source-view]')) return;
    view.dispatch({ selection: { anchor: view.posAtDOM(diagram) }, scrollIntoView: true });
    view.focus();
  });
}

/**
 * A block as it looks in the rendered document. Where it stands is no part of it: a line that comes in
 * above leaves it as it is, and `previewLineNumbers` tells it its new place.
 */
export class LiveBlockPreviewWidget extends WidgetType {
  constructor(
    readonly block: LivePreviewBlock,
    readonly renderOptions: MarkdownRenderOptions,
    readonly tableInteraction: LiveTableInteraction | null,
    readonly componentInteraction: LiveComponentInteraction | null,
  ) {
    super();
  }

  override eq({ block, renderOptions }: LiveBlockPreviewWidget): boolean {
    return (
      block.type === this.block.type &&
      block.source === this.block.source &&
      isSameRendering(renderOptions, this.renderOptions)
    );
  }

  override toDOM(view: EditorView): HTMLElement {
    const { block, renderOptions } = this;
    const container = document.createElement('div');
    container.className = `cm-live-block-preview cm-live-block-preview-${block.type}`;
    if (block.type === 'mdx') {
      container.classList.add(`cm-live-block-preview-${block.component.toLowerCase()}`);
    }
    container.dataset['liveBlockStart'] = String(block.startLine);
    container.dataset['liveBlockEnd'] = String(block.endLine);

    const card = document.createElement('div');
    card.className = 'cm-live-block-preview-card';
    card.innerHTML = livePreviewHtmlForBlock(block.source, renderOptions);
    // With "auto" the words of an open cell do not count, and the columns may change sides.
    if (beginsFromRight(card.textContent)) card.dir = 'rtl';
    enhanceImageLoadStates(card, { locale: renderOptions.locale ?? 'en' });
    container.append(card);

    if (block.type === 'image') keepHeight(container, lastHeightOf(block));
    if (block.type === 'mermaid') {
      keepPresses(container, view);
      const height = lastDiagramHeights.get(block.startLine) ?? '';
      container.style.setProperty(DIAGRAM_HEIGHT, height);
    }
    this.tableInteraction?.mount(container, block);
    this.componentInteraction?.mount(container, block);

    // Images and diagrams come late, and the editor has to know where the text below them went.
    new ResizeObserver(() => {
      if (!container.isConnected) return;
      const startLine = Number(container.dataset['liveBlockStart']);
      lastHeights.set(startLine, container.offsetHeight);
      lastHeights.set(block.source, container.offsetHeight);
      const diagram = container.querySelector<HTMLElement>('.mermaid-diagram');
      const diagramHeight = diagram?.style.getPropertyValue(DIAGRAM_HEIGHT);
      if (diagramHeight) lastDiagramHeights.set(startLine, diagramHeight);
      measureLines(view);
    }).observe(container);
    return container;
  }

  /** Without it a tall block that is drawn anew counts as one line, and the editor scrolls off. */
  override get estimatedHeight(): number {
    return lastHeightOf(this.block) ?? -1;
  }

  /** Behind the last block the cursor stands below it, where the next words will. */
  override coordsAt(container: HTMLElement, offset: number): Rect | null {
    if (offset === 0 || container.nextElementSibling) return null;
    const { left, bottom: top } = container.getBoundingClientRect();
    return { left, right: left, top, bottom: top + CURSOR_HEIGHT };
  }

  override ignoreEvent(): boolean {
    return liveBlockPreviewIgnoresEvent(this.block);
  }
}

import { createTranslator, type MessageName } from '../../../public/i18n.js';
import { escapeAttribute, escapeText } from '../html-escape.js';
import { MARKDOWN_MESSAGES, type MarkdownMessageKey, type MarkdownTranslator } from './messages.js';

type ShellText = MessageName<MarkdownMessageKey, 'mermaid.'>;

/** The empty frame of a diagram, with its source; the page draws the diagram into it on demand. */
export function renderMermaidShell(
  source: string,
  translate: MarkdownTranslator = createTranslator(MARKDOWN_MESSAGES),
): string {
  const text = (key: ShellText) => escapeText(translate(`mermaid.${key}`));
  const attribute = (key: ShellText) => escapeAttribute(translate(`mermaid.${key}`));
  const zoomButton = (action: string, key: ShellText, sign: string) =>
    `<button type="button" data-mermaid-action="${action}" aria-label="${attribute(key)}" data-ui-tooltip="${attribute(key)}">${sign}</button>`;

  return [
    `<figure class="mermaid-diagram" data-mermaid-diagram="true" data-mermaid-loading-message="${attribute('loading')}" data-mermaid-error-message="${attribute('error')}">`,
    `<figcaption class="mermaid-diagram-toolbar"><span class="mermaid-diagram-label">${text('label')}</span>`,
    `<span class="mermaid-diagram-actions">`,
    `<button type="button" data-mermaid-action="smart-layout" aria-pressed="true" hidden>${text('smartLayout')}</button>`,
    `<button type="button" data-mermaid-action="fit">${text('fit')}</button>`,
    zoomButton('zoom-out', 'zoomOut', '−'),
    `<span class="mermaid-diagram-zoom" data-mermaid-zoom-value>100%</span>`,
    zoomButton('zoom-in', 'zoomIn', '+'),
    `<button type="button" class="mermaid-diagram-source-button" data-mermaid-action="source" aria-label="${attribute('showSource')}" aria-pressed="false" data-ui-tooltip="${attribute('showSource')}" data-mermaid-source-label="${attribute('showSource')}" data-mermaid-diagram-label="${attribute('showDiagram')}">&lt;/&gt;</button>`,
    `</span></figcaption>`,
    `<div class="mermaid-diagram-viewport" data-mermaid-viewport>`,
    `<div class="mermaid-diagram-canvas" data-mermaid-canvas aria-label="${attribute('ariaLabel')}" aria-busy="true"></div>`,
    `<p class="mermaid-diagram-status" data-mermaid-status role="status">${text('loading')}</p></div>`,
    `<pre class="mermaid-diagram-source" data-mermaid-source-view aria-label="${attribute('sourceLabel')}" hidden><code data-mermaid-source>${escapeText(source)}</code></pre>`,
    `</figure>`,
  ].join('');
}

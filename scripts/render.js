// Writes a document as a standalone page beside the real style sheet, to look at what the renderer
// draws: npm run render -- file.md [--dark] [--zh] > page.html
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import './user-folder.js';

// The build is no part of the checked sources.
const renderer = new URL('../dist/src/content/markdown/renderer.js', import.meta.url);
const { renderMarkdown } = await import(renderer.href);

const [file, ...flags] = process.argv.slice(2);
if (!file) throw new Error('Name the document to render.');
const locale = flags.includes('--zh') ? 'zh-CN' : 'en';
const theme = flags.includes('--dark') ? 'dark' : 'light';
const styles = await readFile(new URL('../dist/public/styles.css', import.meta.url), 'utf8');
const page = await readFile(new URL('../dist/public/index.html', import.meta.url), 'utf8');
// The icons and markers that documents refer to stand at the top of the page.
const symbols = /<body>\s*(<svg[\s\S]*?<\/svg>)/.exec(page)?.[1] ?? '';
const html = renderMarkdown(await readFile(file, 'utf8'), {
  currentFile: path.basename(file),
  locale,
});

console.log(`<!doctype html>
<html lang="${locale}" data-theme="${theme}">
<meta charset="utf-8" />
<title>${path.basename(file)}</title>
<style>${styles}</style>
<body style="background: var(--panel)">
${symbols}
<article class="document-content">${html}</article>
</html>`);

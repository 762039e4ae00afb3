import createMarkdownIt from 'markdown-it';
import { renderMarkdown } from '../src/content/markdown/renderer.js';
import { type Benchmark, medianTime } from './benchmark.js';

const SECTION = `## Section

Some *text* with a [link](other.md#part), \`code\` and **more text** that runs over
several lines, as documents that people write do.

- one item
- another item with [a link](https://example.org)
  - a nested one

| Name | Value | Remark |
| --- | ---: | --- |
| first | 1 | nothing to say |
| second | 2 | a longer remark, with **bold** text |

\`\`\`js
const answer = 42;
console.log(answer);
\`\`\`
`;

const document = SECTION.repeat(250);

export const renderText: Benchmark = {
  name: 'Rendering a 5,000-line document against the bare parser',
  goal: 'at most 1.3 times',
  async measure() {
    const bare = await medianTime(() => createMarkdownIt().render(document));
    const whole = await medianTime(() =>
      renderMarkdown(document, { currentFile: 'docs/a.md', currentRepo: 'r' }),
    );
    const ratio = whole / bare;
    return {
      result: `${ratio.toFixed(2)} times (${whole.toFixed(1)} ms against ${bare.toFixed(1)} ms)`,
      ok: ratio <= 1.3,
    };
  },
};

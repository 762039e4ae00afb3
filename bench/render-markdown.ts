import MarkdownIt from 'markdown-it';
import { renderMarkdown } from '../src/content/markdown/renderer.js';
import { type Benchmark, compareTimes } from './benchmark.js';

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

const COMPONENTS = `<Chart type="grouped-bar" series="orders,returns" title="Orders">
month,orders,returns
2024-01,120,7
2024-02,134,9
2024-03,151,6
</Chart>

<MetricGrid>
label,value,delta,note
Orders,405,+12%,since January
Returns,22,-3,fewer than last year
</MetricGrid>

<Timeline title="Plan">
date,title,status
2024-01-08,Start,done
2024-03-01,First customers,active
</Timeline>

`;

function rendering(name: string, section: string, goal: number): Benchmark {
  const document = section.repeat(Math.round(5000 / section.split('\n').length));
  return {
    name: `Rendering 5,000 lines of ${name} against the bare parser`,
    goal: `at most ${goal} times`,
    async measure() {
      const { ratio, text } = compareTimes(
        () =>
          renderMarkdown(document, {
            currentFile: 'docs/a.md',
            currentRepo: 'r',
            withoutLineButtons: true,
          }),
        () => new MarkdownIt().render(document),
      );
      return { result: text, ok: ratio <= goal };
    },
  };
}

export const renderText = rendering('text, tables and code', SECTION, 1.7);
export const renderComponents = rendering(
  'text with tables and components',
  SECTION.repeat(8) + COMPONENTS,
  1.7,
);

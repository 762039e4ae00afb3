const PARAGRAPH = `## Part

Some *text* with a [link](other.md), \`code\` and **more text**, as people write it.

- one item
- another item

`;

/** 100 KB as people write them. */
export const LARGE_DOCUMENT = PARAGRAPH.repeat(Math.ceil(100_000 / PARAGRAPH.length));

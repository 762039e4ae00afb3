/** The text of a heading without its marks; images and links are reduced to their texts. */
export function plainHeadingText(source: string): string {
  return reduceLinks(source)
    .replace(/[*_`~]/g, '')
    .trim();
}

// A regular expression for this takes quadratic time on a long run of brackets.
function reduceLinks(source: string): string {
  let text = '';
  let from = 0;
  let middle = source.indexOf('](');
  while (middle >= 0) {
    const end = source.indexOf(')', middle + 2);
    if (end < 0) break;
    const earliest = Math.max(from, source.lastIndexOf(']', middle - 1) + 1);
    const bracket = source.slice(earliest, middle).indexOf('[');
    if (bracket < 0 || end === middle + 2) {
      middle = source.indexOf('](', middle + 1);
      continue;
    }
    const start = earliest + bracket;
    const isImage = start > from && source[start - 1] === '!';
    text += source.slice(from, isImage ? start - 1 : start) + source.slice(start + 1, middle);
    from = end + 1;
    middle = source.indexOf('](', from);
  }
  return text + source.slice(from);
}

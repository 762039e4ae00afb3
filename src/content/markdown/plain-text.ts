const IMAGE = /!\[([^[\]]*)\]\([^)]+\)/g;
const LINK = /\[([^[\]]*)\]\([^)]+\)/g;

/** Without the part behind the last ")", so that a run of "[a](" is not searched once for each. */
function replacedByText(source: string, pattern: RegExp): string {
  const end = source.lastIndexOf(')') + 1;
  return source.slice(0, end).replace(pattern, '$1') + source.slice(end);
}

/** The text of a heading without its marks; images and links are reduced to their texts. */
export function plainHeadingText(source: string): string {
  return replacedByText(replacedByText(source, IMAGE), LINK)
    .replace(/[*_`~]/g, '')
    .trim();
}

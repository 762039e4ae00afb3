/** Cuts a text to a number of UTF-16 units and drops the half of a character that the cut leaves. */
export function truncateText(text: string, length: number): string {
  return text.length <= length ? text : text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** Where a character stands as itself: outside code spans and not behind a backslash. */
export function topLevelPositions(
  source: string,
  character: string,
  from = 0,
  to = source.length,
): number[] {
  const positions: number[] = [];
  let codeSpanMark = 0;
  let index = from;
  while (index < to) {
    const current = source[index];
    if (current === '\\') {
      index += 2;
    } else if (current === '`') {
      const start = index;
      while (source[index] === '`') index += 1;
      const length = index - start;
      if (codeSpanMark === 0) codeSpanMark = length;
      else if (codeSpanMark === length) codeSpanMark = 0;
    } else {
      if (current === character && codeSpanMark === 0) positions.push(index);
      index += 1;
    }
  }
  return positions;
}

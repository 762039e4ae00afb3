const TOKENS = /"[^"\\]*(?:\\.[^"\\]*)*"|[[\]{},:]|[^\s[\]{},:"]+/g;

/** In characters. What is nested deeply grows by the square of its depth. */
const MAX_LENGTH = 4_000_000;

/**
 * A JSON text with one value a line, or as it stands where that would get too long; null when it is
 * not valid. Numbers stay as they are written: reading them would change the last digits of long ones.
 */
export function indentJson(text: string): string | null {
  try {
    JSON.parse(text);
  } catch {
    return null;
  }
  let output = '';
  let lineBreak = '\n';
  let previous = '';
  for (const [token] of text.matchAll(TOKENS)) {
    const isFirst = previous === '{' || previous === '[';
    const isEnd = token === '}' || token === ']';
    if (isEnd) lineBreak = lineBreak.slice(0, -2);
    if (isEnd !== isFirst || previous === ',') output += lineBreak;
    output += formattedToken(token);
    if (token === '{' || token === '[') lineBreak += '  ';
    previous = token;
    if (output.length > MAX_LENGTH) return text;
  }
  return `${output}\n`;
}

function formattedToken(token: string): string {
  if (token === ':') return ': ';
  return token.startsWith('"') ? JSON.stringify(JSON.parse(token)) : token;
}

const REFERENCES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

const CHARACTERS = new Map(
  Object.entries(REFERENCES).map(([character, reference]) => [reference, character]),
);

/** Escapes a text for element content and for attributes in double quotes. */
export function escapeText(value: string): string {
  return value.replace(/[&<>"]/g, (character) => REFERENCES[character] ?? character);
}

/** Escapes a text for any quoted attribute. */
export function escapeAttribute(value: string): string {
  return value.replace(/[&<>"']/g, (character) => REFERENCES[character] ?? character);
}

/** Turns back what `escapeAttribute` wrote. */
export function unescapeAttribute(value: string): string {
  return value.replace(/&(?:amp|lt|gt|quot|#39);/g, (text) => CHARACTERS.get(text) ?? text);
}

/** A text or an address of Markdown without its escapes. */
export function unescapeMarkdown(text: string): string {
  return text.replace(
    /\\([!-/:-@[-`{-~])|&[#\w]+;/g,
    (match, escaped?: string) => escaped ?? unescapeAttribute(match),
  );
}

// A repository is cloned to other systems, and Windows takes the fewest names.

/** Also a dot at the end, which Windows drops. */
export function holdsUnsupportedCharacter(name: string): boolean {
  // oxlint-disable-next-line no-control-regex -- control characters are what is refused here
  return /[\u0000-\u001f"<>:/\\|?*]|\.$/.test(name);
}

export function isDeviceName(name: string): boolean {
  return /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i.test(name);
}

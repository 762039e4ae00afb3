function lettersAndDigits(text: string): string {
  return text
    .normalize()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
}

/**
 * The id that a link means which was written for a code host. Hosts form ids in their own ways: only
 * letters and digits are common to all, and a second heading of the same name ends in "-1" there and
 * in "-2" here. Empty when there is none.
 */
export function idMeantByFragment(fragment: string, ids: readonly string[]): string {
  const find = (id: string) => {
    const wanted = lettersAndDigits(id);
    return wanted === '' ? '' : (ids.find((known) => lettersAndDigits(known) === wanted) ?? '');
  };
  const [, name = '', count = ''] = /^(.+)-(\d+)$/.exec(fragment) ?? [];
  return find(fragment) || (name && find(`${name}-${Number(count) + 1}`));
}

// Reads out of what Git says of a merge what does not fit together.
import { isExternalCommandExit, textProperty } from '../external-command.js';
import { visibleText } from './harmless-conflicts.js';

/** Git exits with 1 for a commit it cannot read, too; only a conflict leaves a merged tree. */
export function isMergeConflict(error: unknown): error is object {
  return isExternalCommandExit(error, 1) && textProperty(error, 'stdout') !== '';
}

/** The files of a conflict that is about nothing but lines, beside files that only one side deleted. */
export function filesThatDiffer(conflict: object): readonly string[] | null {
  const remarks = textProperty(conflict, 'stdout').match(/^CONFLICT .*/gm) ?? [];
  const others = remarks.filter((remark) => !/^\S+ \(\w+\/delete\)/.test(remark));
  const files = others.flatMap(
    (remark) => /^\S+ \((?:content|add\/add)\): Merge conflict in (.+)/.exec(remark)?.[1] ?? [],
  );
  return remarks.length > 0 && files.length === others.length ? files : null;
}

/** What does not fit together. */
export interface Conflict {
  readonly kind:
    | 'lines'
    | 'wholeFile'
    | 'sameName'
    | 'otherName'
    | 'fileAndFolder'
    | 'unreadableName'
    | 'ignoredName';
  readonly files: string;
  /** The first lines that differ, as they are here and at the remote. */
  readonly mine?: string;
  readonly published?: string;
}

/** Where two people differ in a name, other words end nothing. */
const CONFLICTS_OF_NAMES = [
  [/^CONFLICT \(rename\/rename\): (.+) renamed to .+ in .+ and to /gm, 'otherName'],
  [/^CONFLICT \(add\/add\): Merge conflict in (.+)/gm, 'sameName'],
  [
    /^CONFLICT \(file\/directory\): directory in the way of (.+) from .+; moving/gm,
    'fileAndFolder',
  ],
] as const;

const MAX_NAMES = 10;

/** The first names of many: two people may bring the same folder, and what to do stands behind them. */
export function firstNames(files: readonly string[]): string {
  const names = files.slice(0, MAX_NAMES).join(', ');
  return files.length > MAX_NAMES ? `${names} … (+${files.length - MAX_NAMES})` : names;
}

/** The first file whose content differs; those that one side deleted are listed, too. */
export function firstConflictingFile(error: object): string {
  const output = textProperty(error, 'stdout');
  const [, file] = /^CONFLICT \(content\): Merge conflict in (.+)/m.exec(output) ?? [];
  return file ?? output.split('\n', 2)[1] ?? '';
}

/** Both sides of a place that Git marked. */
function sidesOf(place: string) {
  const lines = place.split(/\r?\n/).slice(0, -1);
  const borders = lines.flatMap((line, index) => (line === '=======' ? [index] : []));
  // Headings may be underlined so, too, mostly as many here as there.
  const border = borders[(borders.length - 1) / 2] ?? borders[0] ?? 0;
  return {
    published: lines.slice(0, border).join('\n'),
    mine: lines.slice(border + 1).join('\n'),
  };
}

export function conflictOf(error: object): Conflict {
  const output = textProperty(error, 'stdout');
  for (const [remark, kind] of CONFLICTS_OF_NAMES) {
    const files = Array.from(output.matchAll(remark), ([, file = '']) => file);
    if (files.length > 0) return { kind, files: firstNames(files) };
  }
  const files = textProperty(error, 'conflictingFile') || firstConflictingFile(error);
  const text = textProperty(error, 'conflictingText');
  // Behind the last end no place has one, and each beginning there would be read to the end of the text.
  const marked = text.slice(0, text.lastIndexOf('\n>>>>>>> ') + 9);
  const places = Array.from(marked.matchAll(/^<{7} .*\r?\n([^]*?)^>{7} /gm), ([, place = '']) =>
    sidesOf(place),
  );
  const place = places.find(({ published, mine }) => visibleText(published) !== visibleText(mine));
  // Git names a file after the remote, and both names at the marks where they differ.
  const [, ownName = files] = /^>{7} [\da-f]+:(.+)/m.exec(text) ?? [];
  return place ? { kind: 'lines', files: ownName, ...place } : { kind: 'wholeFile', files };
}

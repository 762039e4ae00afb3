import { readFile } from 'node:fs/promises';
import { isRecord, type JsonObject, scalarText } from '../../../public/json-value.js';
import { isFrontmatterKey } from './frontmatter-block.js';
import { ifAvailable, resolveExistingRepoPath } from './paths.js';

export const FRONTMATTER_RULES_RELATIVE_PATH = 'docs/frontmatter-rules.json';

const MAX_RULES_BYTES = 1024 * 1024;

const NON_FACET_FRONTMATTER_KEYS = new Set([
  'ai_snippet',
  'canonical_path',
  'created',
  'date',
  'description',
  'last_reviewed',
  'last_updated',
  'meeting_date',
  'summary',
  'title',
]);

type ValuesByKey = ReadonlyMap<string, readonly string[]>;

/** What holds for the documents at some paths. */
export interface FrontmatterPathRule {
  readonly paths: readonly string[];
  readonly excludePaths: readonly string[];
  readonly allowValues: ValuesByKey;
  /** How the value of a key follows from the path; null when nothing follows. */
  readonly infer: ReadonlyMap<string, string | null>;
  readonly suggestFields: readonly string[];
}

/** How a repository describes the frontmatter of its documents. */
export interface FrontmatterRules {
  readonly basicFields: readonly string[];
  /** The values of "domain" and "type"; null when the rules do not mention them. */
  readonly domains: readonly string[] | null;
  readonly types: readonly string[] | null;
  readonly fieldValues: ValuesByKey;
  /** The fields that any type of document requires. */
  readonly typeRequiredFields: readonly string[];
  readonly rules: readonly FrontmatterPathRule[];
}

export interface FrontmatterFilterProfile {
  readonly hasRules: boolean;
  readonly allowedKeys: readonly string[];
  readonly searchKeys: readonly string[];
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

function textsOf(value: unknown): string[] {
  return listOf(value).flatMap((item) => scalarText(item) ?? []);
}

function keysOf(value: unknown): string[] {
  return textsOf(value).filter(isFrontmatterKey);
}

/** The members of an object that have the name of a frontmatter key. */
function membersOf(value: unknown): (readonly [string, unknown])[] {
  return Object.entries(isRecord(value) ? value : {}).filter(([key]) => isFrontmatterKey(key));
}

function valuesByKey(value: unknown): ValuesByKey {
  return new Map(membersOf(value).map(([key, values]) => [key, textsOf(values)]));
}

function pathRule(rule: JsonObject): FrontmatterPathRule {
  const patterns = (value: unknown): string[] =>
    listOf(value).filter((pattern) => typeof pattern === 'string');
  return {
    paths: patterns(rule.paths),
    excludePaths: patterns(rule.excludePaths),
    allowValues: valuesByKey(rule.allowValues),
    infer: new Map(
      membersOf(rule.infer).map(([key, value]) => [key, typeof value === 'string' ? value : null]),
    ),
    suggestFields: keysOf(rule.suggestFields),
  };
}

function parseRules(text: string): FrontmatterRules | null {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return null;
  }
  if (!value) return null;
  const file: JsonObject = isRecord(value) ? value : {};
  return {
    basicFields: keysOf(file.basicFields),
    domains: Array.isArray(file.domains) ? textsOf(file.domains) : null,
    types: Array.isArray(file.types) ? textsOf(file.types) : null,
    fieldValues: valuesByKey(file.fieldValues),
    typeRequiredFields: isRecord(file.typeRequiredFields)
      ? Object.values(file.typeRequiredFields).flatMap(keysOf)
      : [],
    rules: listOf(file.rules).filter(isRecord).map(pathRule),
  };
}

/**
 * The rules of a repository; null when it has none, or none that can be read as JSON. The tree waits
 * for them, so neither a pipe that never ends nor a folder or a huge file may hold it up.
 */
export async function readFrontmatterRules(repoRoot: string): Promise<FrontmatterRules | null> {
  const entry = await resolveExistingRepoPath(repoRoot, FRONTMATTER_RULES_RELATIVE_PATH).catch(
    () => null,
  );
  if (!entry?.fileStat.isFile() || entry.fileStat.size > MAX_RULES_BYTES) return null;
  const text = await ifAvailable(readFile(entry.absolutePath, 'utf8'), null);
  return text === null ? null : parseRules(text);
}

/** Texts and dates are too many to choose from. */
function isFilterKey(key: string): boolean {
  const name = key.toLowerCase();
  return !NON_FACET_FRONTMATTER_KEYS.has(name) && !/_(?:date|updated|reviewed)$/.test(name);
}

/** What the documents of a repository can be filtered and searched by. */
export async function frontmatterFilterProfile(
  repoRoot: string,
): Promise<FrontmatterFilterProfile> {
  const rules = await readFrontmatterRules(repoRoot);
  if (!rules) return { hasRules: false, allowedKeys: [], searchKeys: [] };
  const keys = new Set([
    ...rules.basicFields,
    ...(rules.domains ? ['domain'] : []),
    ...(rules.types ? ['type'] : []),
    ...rules.fieldValues.keys(),
    ...rules.rules.flatMap(({ allowValues, infer }) => [...allowValues.keys(), ...infer.keys()]),
  ]);
  const suggested = [
    rules.basicFields,
    rules.typeRequiredFields,
    ...rules.rules.map(({ suggestFields }) => suggestFields),
  ];
  return {
    hasRules: true,
    allowedKeys: [...keys].filter(isFilterKey),
    searchKeys: suggested.some((fields) => fields.includes('ai_snippet')) ? ['ai_snippet'] : [],
  };
}

import type {
  FrontmatterDocumentProfile,
  FrontmatterFieldDescriptor,
  FrontmatterFieldType,
} from '../../types/frontmatter.js';
import { frontmatterEntries } from './frontmatter-block.js';
import {
  type FrontmatterPathRule,
  type FrontmatterRules,
  readFrontmatterRules,
} from './frontmatter-rules.js';
import { matchesPathPattern } from './path-pattern.js';

const DATE_KEYS = ['created', 'last_updated', 'last_reviewed', 'meeting_date'];
const ENUM_KEYS = ['domain', 'type'];
const TRUTH_VALUES = ['true', 'false'];
/** Folders that say nothing about the business of a document. */
const GENERAL_FOLDERS = ['docs', 'tools', 'inbox'];

const keyOrder = new Intl.Collator('zh-Hans-CN');

function fieldType(key: string, values: readonly string[]): FrontmatterFieldType {
  if (values.length === 2 && TRUTH_VALUES.every((value) => values.includes(value)))
    return 'boolean';
  if (values.length > 0 || ENUM_KEYS.includes(key)) return 'enum';
  return DATE_KEYS.includes(key) || key.endsWith('_date') ? 'date' : 'text';
}

function inferValue(inference: string | null, documentPath: string): string {
  const segments = documentPath.split('/');
  const [first = '', second = ''] = segments;
  switch (inference) {
    case null:
      return '';
    case 'firstSegment':
      return first;
    case 'secondSegment':
      return second;
    case 'firstBusinessSegment':
      return segments.find((segment) => !GENERAL_FOLDERS.includes(segment)) ?? first;
    default:
      return inference;
  }
}

function appliesTo({ paths, excludePaths }: FrontmatterPathRule, documentPath: string): boolean {
  const matches = (pattern: string): boolean => matchesPathPattern(documentPath, pattern);
  return documentPath !== '' && !excludePaths.some(matches) && paths.some(matches);
}

/** What one place in the rules or in the document says about a field. */
interface FieldMention {
  readonly key: string;
  readonly type?: FrontmatterFieldType;
  readonly values?: readonly string[];
  readonly inferredValue?: string;
  readonly suggested?: boolean;
}

function fieldMentions(
  rules: FrontmatterRules,
  documentPath: string,
  source: string,
): FieldMention[] {
  const applying = rules.rules.filter((rule) => appliesTo(rule, documentPath));
  return [
    ...rules.basicFields.map((key) => ({ key, suggested: true })),
    ...(rules.domains ? [{ key: 'domain', type: 'enum' as const, values: rules.domains }] : []),
    ...(rules.types ? [{ key: 'type', type: 'enum' as const, values: rules.types }] : []),
    ...Array.from(rules.fieldValues, ([key, values]) => ({ key, values })),
    ...rules.typeRequiredFields.map((key) => ({ key })),
    ...rules.rules.flatMap(({ allowValues, infer, suggestFields }) => [
      ...Array.from(allowValues, ([key, values]) => ({ key, values })),
      ...[...infer.keys(), ...suggestFields].map((key) => ({ key })),
    ]),
    ...applying.flatMap(({ suggestFields }) =>
      suggestFields.map((key) => ({ key, suggested: true })),
    ),
    ...applying
      .flatMap(({ infer }) => [...infer])
      .map(([key, inference]) => ({ key, inferredValue: inferValue(inference, documentPath) }))
      .filter(({ inferredValue }) => inferredValue !== ''),
    ...frontmatterEntries(source).map(({ key, value }) =>
      typeof value === 'boolean'
        ? { key, type: 'boolean' as const, values: TRUTH_VALUES }
        : { key },
    ),
  ];
}

function mergeMention(
  field: FrontmatterFieldDescriptor | undefined,
  { key, type, values = [], inferredValue, suggested = false }: FieldMention,
): FrontmatterFieldDescriptor {
  const known = new Set([...(field?.values ?? []), ...values]);
  known.delete('');
  return {
    key,
    type: type ?? fieldType(key, [...known]),
    values: [...known],
    inferredValue: inferredValue ?? field?.inferredValue ?? '',
    required: false,
    suggested: suggested || field?.suggested === true,
  };
}

/** Suggested fields first, then those for which a value can be offered. */
function compareFields(
  left: FrontmatterFieldDescriptor,
  right: FrontmatterFieldDescriptor,
): number {
  const rank = ({ suggested, values, inferredValue }: FrontmatterFieldDescriptor): number => {
    if (suggested) return 0;
    return values.length > 0 || inferredValue !== '' ? 1 : 2;
  };
  return rank(left) - rank(right) || keyOrder.compare(left.key, right.key);
}

/** The fields that can be added to a document or edited in it, as the repository's rules say. */
export async function frontmatterDocumentProfile(
  repoRoot: string,
  relativePath = '',
  source = '',
): Promise<FrontmatterDocumentProfile> {
  const rules = await readFrontmatterRules(repoRoot);
  if (!rules) return { enabled: false, fields: [] };
  const fields = new Map<string, FrontmatterFieldDescriptor>();
  for (const mention of fieldMentions(rules, relativePath, source)) {
    fields.set(mention.key, mergeMention(fields.get(mention.key), mention));
  }
  return { enabled: true, fields: [...fields.values()].sort(compareFields) };
}

import { isRecord, type JsonObject } from '../../../public/json-value.js';
import { HttpStatusError } from '../../http-status-error.js';

/** A fault in a manifest or its data, told to the reader in the place of the component. */
export function datasetError(message: string, options?: ErrorOptions): HttpStatusError {
  return new HttpStatusError(400, message, 'dataset_invalid', options);
}

/** The trimmed text; a number counts as its text. Undefined for what cannot stand for a text. */
function readText(value: unknown): string | undefined {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' && !value.includes('\0') ? value.trim() : undefined;
}

export function requiredText(value: unknown, label: string, limit: number): string {
  const text = readText(value);
  if (!text || text.length > limit) {
    throw datasetError(`${label} is required and must be at most ${limit} characters.`);
  }
  return text;
}

export function optionalText(value: unknown, label: string, limit: number): string {
  const text = readText(value ?? '');
  if (text === undefined || text.length > limit) {
    throw datasetError(`${label} must be at most ${limit} characters.`);
  }
  return text;
}

export function isAbsent(value: unknown): boolean {
  return readText(value ?? '') === '';
}

/** The one of the words that the value names, in any case. */
export function readWord<Word extends string>(
  value: unknown,
  words: readonly Word[],
): Word | undefined {
  const text = readText(value)?.toLowerCase();
  return words.find((word) => word === text);
}

/** A refused value as the author wrote it, for messages. */
export function writtenValue(value: unknown): string {
  return typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
}

export function objectWithKeys(value: unknown, label: string, keys: readonly string[]): JsonObject {
  if (!isRecord(value)) throw datasetError(`${label} must be a JSON object.`);
  const unknownKey = Object.keys(value).find((key) => !keys.includes(key));
  if (unknownKey !== undefined) {
    throw datasetError(`${label} contains an unsupported key: ${unknownKey}.`);
  }
  return value;
}

export function parseDatasetJson(text: string, label: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch (error) {
    throw datasetError(`${label} must contain valid JSON.`, { cause: error });
  }
}

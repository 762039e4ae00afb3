/*
 * Turns one raw cell or JSON member into the type that its field declares, or throws an error that
 * names the row and the field. Blanks are settled before the type is looked at, so the switch
 * deals only with values that have content. The blank test is shared with the reading of query
 * bounds.
 */
import { scalarText } from '../../../public/json-value.js';
import type { HttpStatusError } from '../../http-status-error.js';
import { readNumber } from '../number-text.js';
import { parseDay } from './calendar.js';
import type { DatasetField } from './manifest-fields.js';
import { datasetError } from './manifest-values.js';

/** A date is its YYYY-MM-DD text; null stands for a blank cell. */
export type DatasetValue = string | number | boolean | null;

/**
 * Commas are either absent or stand before every group of three digits: "1234.5" and "1,234.5"
 * match, "12,34" does not.
 */
const COMMA_GROUPED = /^[+-]?(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?$/;
const TRUTH_WORDS = new Map([
  ['true', true],
  ['1', true],
  ['false', false],
  ['0', false],
]);

export function isBlank(value: unknown): boolean {
  return value === undefined || value === null || (typeof value === 'string' && !value.trim());
}

/** Reads a cell or a JSON member as its field's type; `row` counts from 1, for messages. */
export function typedValue(value: unknown, field: DatasetField, row: number): DatasetValue {
  if (isBlank(value)) {
    if (!field.required) return null;
    throw datasetError(`Dataset row ${row} is missing required field "${field.name}".`);
  }
  const mustBe = (requirement: string): HttpStatusError =>
    datasetError(`Dataset row ${row} field "${field.name}" must ${requirement}.`);

  const text = scalarText(value);
  switch (field.type) {
    case 'string':
      if (text === undefined) throw mustBe('be string');
      return text;
    case 'boolean': {
      // A value without a text looks up '', which is no key of the map, and so is refused like an
      // unknown word.
      const truth = TRUTH_WORDS.get(text?.trim().toLowerCase() ?? '');
      if (truth === undefined) throw mustBe('be boolean');
      return truth;
    }
    case 'date': {
      const date = text?.trim() ?? '';
      if (parseDay(date) === undefined) throw mustBe('be YYYY-MM-DD');
      return date;
    }
    case 'integer':
    case 'decimal':
    case 'number': {
      // Only a text can carry commas; a JSON number goes straight to readNumber. The pattern must
      // be tested before the commas are removed, or "1,2" would be read as 12.
      const grouped = field.numberFormat === 'comma-grouped' && typeof value === 'string';
      if (grouped && !COMMA_GROUPED.test(value.trim())) {
        throw mustBe('use comma-grouped number format');
      }
      const number = readNumber(grouped ? value.replaceAll(',', '') : value);
      if (number === undefined || (field.type === 'integer' && !Number.isInteger(number))) {
        throw mustBe(`be ${field.type}`);
      }
      return number;
    }
  }
}

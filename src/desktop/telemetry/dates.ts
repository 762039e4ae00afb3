const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const ZONED =
  /^(\d{4}-\d\d-\d\d)T([01]\d|2[0-3]):([0-5]\d):([0-5]\d)(?:\.(\d{1,6}))?(?:Z|([+-])([01]\d|2[0-3]):([0-5]\d))$/;

function dateOf(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}

/** A real day, written like 2026-08-15. */
export function validLocalDate(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(value)) return false;
  const time = Date.parse(value);
  // An impossible day may be read as one of the next month.
  return !value.startsWith('0000') && !Number.isNaN(time) && dateOf(time) === value;
}

/** Milliseconds since 1970 for an ISO 8601 timestamp with its zone; null for anything else. */
export function parseZonedTimestamp(text: unknown): number | null {
  const parts = typeof text === 'string' ? ZONED.exec(text) : null;
  if (!parts || !validLocalDate(parts[1])) return null;
  const [, date, hours, minutes, seconds, fraction = '', sign, zoneHours, zoneMinutes] = parts;
  const milliseconds = fraction.slice(0, 3).padEnd(3, '0');
  const time = Date.parse(`${date}T${hours}:${minutes}:${seconds}.${milliseconds}Z`);
  const offset = (Number(zoneHours ?? 0) * 60 + Number(zoneMinutes ?? 0)) * MINUTE;
  return sign === '-' ? time + offset : time - offset;
}

export function validDateString(value: unknown): value is string {
  return parseZonedTimestamp(value) !== null;
}

/** The calendar date that a clock shows which is some minutes ahead of UTC; empty for no timestamp. */
export function localDateAtOffset(timestamp: string, offsetMinutes: number): string {
  const time = parseZonedTimestamp(timestamp);
  return time === null ? '' : dateOf(time + offsetMinutes * MINUTE);
}

/** How far the machine's clock is ahead of UTC; the platform counts the other way round. */
export function timezoneOffset(instant: Date): number {
  return 0 - instant.getTimezoneOffset();
}

export function localDateFor(instant: Date): string {
  return dateOf(instant.getTime() + timezoneOffset(instant) * MINUTE);
}

export function shiftLocalDate(date: string, days: number): string {
  return dateOf(Date.parse(date) + days * DAY);
}

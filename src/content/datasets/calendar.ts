import type { DatasetGranularity } from '../../types/datasets.js';

export interface CalendarRules {
  /** Weeks start on Monday unless this says "sunday". */
  readonly weekStartsOn?: string;
  /** With "weekdays", Saturdays and Sundays are no periods of a daily series. */
  readonly calendar?: string;
}

const DAY_MS = 86_400_000;

/** A YYYY-MM-DD text as the number of days since 1970-01-01; undefined for any other text. */
export function parseDay(text: string): number | undefined {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return undefined;
  const date = new Date(text);
  // A day that its month lacks is no date, or moves into the next month.
  return date.getUTCDate() === Number(text.slice(8)) ? date.getTime() / DAY_MS : undefined;
}

/** The number of a text that is known to be a date. */
export function dayOf(date: string): number {
  return Date.parse(date) / DAY_MS;
}

export function formatDay(day: number): string {
  return new Date(day * DAY_MS).toISOString().slice(0, 10);
}

/** Days since the last day with this weekday, counted from Sunday 0 to Saturday 6. */
function daysSinceWeekday(day: number, weekday: number): number {
  // 1970-01-01 was a Thursday; days before it are negative.
  return (((day + 4 - weekday) % 7) + 7) % 7;
}

/** `Date.UTC` would take the years 0 to 99 for the 1900s, so months are counted on the date. */
function firstOfMonth(day: number, monthFrom: (month: number) => number): number {
  const date = new Date(day * DAY_MS);
  return date.setUTCMonth(monthFrom(date.getUTCMonth()), 1) / DAY_MS;
}

/** The first day of the period in which the day lies. */
export function periodStart(
  day: number,
  granularity: DatasetGranularity,
  { weekStartsOn = 'monday' }: CalendarRules = {},
): number {
  switch (granularity) {
    case 'day':
      return day;
    case 'week':
      return day - daysSinceWeekday(day, weekStartsOn.toLowerCase() === 'sunday' ? 0 : 1);
    case 'month':
      return firstOfMonth(day, (month) => month);
    case 'quarter':
      return firstOfMonth(day, (month) => month - (month % 3));
  }
}

export function nextPeriodStart(start: number, granularity: DatasetGranularity): number {
  switch (granularity) {
    case 'day':
      return start + 1;
    case 'week':
      return start + 7;
    case 'month':
      return firstOfMonth(start, (month) => month + 1);
    case 'quarter':
      return firstOfMonth(start, (month) => month + 3);
  }
}

/** The period starts from one day to another, both included. */
export function periodStartsBetween(
  from: number,
  to: number,
  granularity: DatasetGranularity,
  rules: CalendarRules = {},
): number[] {
  const weekdaysOnly = granularity === 'day' && rules.calendar === 'weekdays';
  const starts: number[] = [];
  let start = periodStart(from, granularity, rules);
  if (start < from) start = nextPeriodStart(start, granularity);
  while (start <= to) {
    if (!weekdaysOnly || daysSinceWeekday(start, 1) < 5) starts.push(start);
    start = nextPeriodStart(start, granularity);
  }
  return starts;
}

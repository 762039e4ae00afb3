import { isRecord } from '../../../public/json-value.js';
import { compareSemanticVersions, validSemanticVersion } from '../../versions.js';
import { validDailySummaryProperties } from './daily-summary.js';
import {
  localDateAtOffset,
  localDateFor,
  timezoneOffset,
  validDateString,
  validLocalDate,
} from './dates.js';
import { normalizeUpdateProperties } from './update-properties.js';
import { type Fields, hasExactKeys, isOneOf, validTelemetryText, validUuidLike } from './values.js';

export const TELEMETRY_SCHEMA_VERSION = 1;

export const CLIENT_EVENT_NAMES = [
  'tessen.installation.observed',
  'tessen.update.state_changed',
  'tessen.daily.summary',
] as const;
export type TelemetryEventName = (typeof CLIENT_EVENT_NAMES)[number];

export const PLATFORMS = ['darwin', 'win32'] as const;
export const ARCHITECTURES = ['arm64', 'x64'] as const;
export const TELEMETRY_CHANNEL = 'stable';

export interface TelemetryAppInfo {
  readonly version: string;
  readonly build_id: string;
  readonly channel: typeof TELEMETRY_CHANNEL;
  readonly platform: (typeof PLATFORMS)[number];
  readonly arch: (typeof ARCHITECTURES)[number];
  readonly os_version_major: string;
}

export interface TelemetryEvent {
  readonly schema_version: typeof TELEMETRY_SCHEMA_VERSION;
  readonly event_id: string;
  readonly install_id: string;
  readonly event_name: TelemetryEventName;
  readonly occurred_at: string;
  readonly local_date: string;
  readonly timezone_offset_minutes: number;
  readonly app: TelemetryAppInfo;
  readonly properties: Fields;
}

const ENVELOPE_KEYS = [
  'schema_version',
  'event_id',
  'install_id',
  'event_name',
  'occurred_at',
  'local_date',
  'timezone_offset_minutes',
  'app',
  'properties',
];
const APP_KEYS = ['version', 'build_id', 'channel', 'platform', 'arch', 'os_version_major'];
const MAX_TIMEZONE_OFFSET = 840;
const STRICT_UPDATE_CONTRACT_VERSION = '1.10.0';

export function createEvent({
  eventId,
  installId,
  name,
  properties,
  app,
  instant,
}: {
  readonly eventId: string;
  readonly installId: string;
  readonly name: TelemetryEventName;
  readonly properties: Fields;
  readonly app: TelemetryAppInfo;
  readonly instant: Date;
}): TelemetryEvent {
  return {
    schema_version: TELEMETRY_SCHEMA_VERSION,
    event_id: eventId,
    install_id: installId,
    event_name: name,
    occurred_at: instant.toISOString(),
    local_date: localDateFor(instant),
    timezone_offset_minutes: timezoneOffset(instant),
    app,
    properties,
  };
}

export function validQueuedApp(app: unknown): app is TelemetryAppInfo {
  return (
    isRecord(app) &&
    hasExactKeys(app, APP_KEYS) &&
    validSemanticVersion(app.version) &&
    validTelemetryText(app.build_id, 1, 120) &&
    app.channel === TELEMETRY_CHANNEL &&
    isOneOf(PLATFORMS, app.platform) &&
    isOneOf(ARCHITECTURES, app.arch) &&
    validTelemetryText(app.os_version_major, 0, 12)
  );
}

/** An earlier version also told the name of the machine: such an event is not sent any more. */
function validInstallationProperties(properties: Fields): boolean {
  return hasExactKeys(properties, ['reason']) && properties.reason === 'first_observed';
}

function hasValidProperties({
  event_name: name,
  install_id: installId,
  local_date: envelopeLocalDate,
  app,
  properties,
}: TelemetryEvent): boolean {
  switch (name) {
    case 'tessen.installation.observed':
      return validInstallationProperties(properties);
    case 'tessen.update.state_changed': {
      const legacyUpdateContract =
        compareSemanticVersions(app.version, STRICT_UPDATE_CONTRACT_VERSION) < 0;
      const contract = { appVersion: app.version, legacyUpdateContract };
      return normalizeUpdateProperties(properties, contract) !== null;
    }
    case 'tessen.daily.summary':
      return validDailySummaryProperties(properties, { installId, envelopeLocalDate });
  }
}

function isEnvelope(event: Fields): event is Fields & TelemetryEvent {
  const offset = event.timezone_offset_minutes;
  return (
    hasExactKeys(event, ENVELOPE_KEYS) &&
    event.schema_version === TELEMETRY_SCHEMA_VERSION &&
    validUuidLike(event.event_id) &&
    validUuidLike(event.install_id) &&
    isOneOf(CLIENT_EVENT_NAMES, event.event_name) &&
    validDateString(event.occurred_at) &&
    validLocalDate(event.local_date) &&
    typeof offset === 'number' &&
    Number.isInteger(offset) &&
    Math.abs(offset) <= MAX_TIMEZONE_OFFSET &&
    validQueuedApp(event.app) &&
    localDateAtOffset(event.occurred_at, offset) === event.local_date &&
    isRecord(event.properties)
  );
}

/** A stored event when it may be sent, else null: the queue's file could hold anything. */
export function normalizeQueuedEvent(event: unknown): TelemetryEvent | null {
  return isRecord(event) && isEnvelope(event) && hasValidProperties(event) ? event : null;
}

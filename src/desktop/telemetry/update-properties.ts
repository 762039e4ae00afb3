import { isRecord } from '../../../public/json-value.js';
import { compareSemanticVersions, validSemanticVersion } from '../../versions.js';
import { type Fields, hasExactKeys, hasOnlyKeys, isOneOf } from './values.js';

export const UPDATE_STATES = [
  'check_started',
  'current',
  'available',
  'downloaded',
  'skipped',
  'install_started',
  'completed',
  'failed',
] as const;
export const UPDATE_TRIGGERS = ['automatic', 'manual', 'windows_bootstrap'] as const;
export const UPDATE_ERROR_CODES = [
  'network',
  'manifest',
  'signature',
  'copy',
  'launch',
  'downgrade_blocked',
  'unknown',
] as const;
export const UPDATE_FAILURE_STAGES = [
  'check',
  'download',
  'prepare',
  'install',
  'launch',
  'unknown',
] as const;

/** A step of an update, as it is counted. */
export interface UpdateTelemetryState {
  readonly state: (typeof UPDATE_STATES)[number];
  readonly trigger: (typeof UPDATE_TRIGGERS)[number];
  readonly from_version: string;
  /** Null when a failed check did not learn it. */
  readonly to_version?: string | null;
  readonly error_code?: (typeof UPDATE_ERROR_CODES)[number];
  readonly stage?: (typeof UPDATE_FAILURE_STAGES)[number];
}

const STEP_KEYS = ['state', 'trigger', 'from_version'];
const KEYS = [...STEP_KEYS, 'to_version', 'error_code', 'stage'];

/** What may stand beside a state when the running version is known. */
function isConsistent(properties: Fields, state: unknown, from: string, app: string): boolean {
  const { to_version: to, error_code: errorCode, stage } = properties;
  if (state === 'completed') {
    const isChange = validSemanticVersion(to) && compareSemanticVersions(to, from) !== 0;
    return isChange && compareSemanticVersions(to, app) === 0 && hasStepAndTarget(properties);
  }
  if (compareSemanticVersions(from, app) !== 0) return false;
  if (state === 'check_started') return hasExactKeys(properties, STEP_KEYS);
  if (state === 'failed') {
    const isKnown = isOneOf(UPDATE_ERROR_CODES, errorCode) && isOneOf(UPDATE_FAILURE_STAGES, stage);
    return isKnown && (validSemanticVersion(to) || (stage === 'check' && (to ?? null) === null));
  }
  if (!hasStepAndTarget(properties) || !validSemanticVersion(to)) return false;
  const isNewer = compareSemanticVersions(to, from) > 0;
  return state === 'current' ? !isNewer : isNewer;
}

function hasStepAndTarget(properties: Fields): boolean {
  return hasExactKeys(properties, [...STEP_KEYS, 'to_version']);
}

/** Versions before 1.10 were less strict; what they queued is still sent. */
function isLegacyConsistent(properties: Fields, state: unknown): boolean {
  const { to_version: to, error_code: errorCode, stage } = properties;
  const isFailure = state === 'failed';
  return (
    (errorCode === undefined || (isFailure && isOneOf(UPDATE_ERROR_CODES, errorCode))) &&
    (stage === undefined || (isFailure && isOneOf(UPDATE_FAILURE_STAGES, stage))) &&
    ((to ?? null) === null || validSemanticVersion(to))
  );
}

/** The step as it may be counted by the version that runs; null for anything else. */
export function normalizeUpdateProperties(
  properties: unknown,
  {
    appVersion,
    legacyUpdateContract = false,
  }: { readonly appVersion: string; readonly legacyUpdateContract?: boolean },
): UpdateTelemetryState | null {
  if (!isRecord(properties) || !hasOnlyKeys(properties, KEYS)) return null;
  const {
    state,
    trigger,
    from_version: from,
    to_version: to,
    error_code: code,
    stage,
  } = properties;
  if (!isOneOf(UPDATE_STATES, state) || !isOneOf(UPDATE_TRIGGERS, trigger)) return null;
  if (!validSemanticVersion(from) || !validSemanticVersion(appVersion)) return null;
  const isAllowed = legacyUpdateContract
    ? isLegacyConsistent(properties, state)
    : isConsistent(properties, state, from, appVersion);
  if (!isAllowed) return null;
  return {
    state,
    trigger,
    from_version: from,
    ...(to === null || validSemanticVersion(to) ? { to_version: to } : {}),
    ...(isOneOf(UPDATE_ERROR_CODES, code) ? { error_code: code } : {}),
    ...(isOneOf(UPDATE_FAILURE_STAGES, stage) ? { stage } : {}),
  };
}

export type Environment = Readonly<Record<string, string | undefined>>;

/** A setting keeps working under the names of the product's earlier versions. */
export const CORVANE_ENVIRONMENT_PREFIXES: readonly string[] = Object.freeze([
  'CORVANE',
  'PALLISK',
  'TESSEN',
]);

export type EnvironmentSetting =
  | 'VERSION'
  | 'COMMIT'
  | 'BUILT_AT'
  | 'BUILD_ID'
  | 'DEV'
  | 'DISTRIBUTION'
  | 'RELEASE_TRACK'
  | 'USAGE_ANALYTICS_DEFAULT'
  | 'ENABLE_UPDATES'
  | 'UPDATE_BASE_URL'
  | 'UPDATE_CHANNEL'
  | 'TELEMETRY_ENDPOINT'
  | 'PORTABLE'
  | 'DEV_USER_DATA_DIR';

/** The first variable that is defined wins, also an empty one. */
export function corvaneEnvironmentValue(
  env: Environment,
  suffix: EnvironmentSetting,
  { prefixes = CORVANE_ENVIRONMENT_PREFIXES }: { readonly prefixes?: readonly string[] } = {},
): string | undefined {
  return prefixes.map((prefix) => env[`${prefix}_${suffix}`]).find((value) => value !== undefined);
}

export function corvaneEnvironmentFlag(env: Environment, suffix: EnvironmentSetting): boolean {
  const value = corvaneEnvironmentValue(env, suffix) ?? '';
  return ['1', 'true', 'yes'].includes(value.trim().toLowerCase());
}

// Usage statistics carry ranges instead of numbers.

export function itemCountBucket(count: number): '1' | '2_5' | '6_20' | '21_plus' {
  if (count <= 1) return '1';
  if (count <= 5) return '2_5';
  return count <= 20 ? '6_20' : '21_plus';
}

export function frontmatterFilterCountBucket(count: number): '1' | '2_3' | '4_plus' {
  if (count <= 1) return '1';
  return count <= 3 ? '2_3' : '4_plus';
}

export function lineCountBucket(count: number): '1' | '2_5' | '6_plus' {
  if (count <= 1) return '1';
  return count <= 5 ? '2_5' : '6_plus';
}

export function durationBucket(durationMs: number): 'under_1s' | '1_3s' | '3_10s' | 'over_10s' {
  if (durationMs < 1000) return 'under_1s';
  if (durationMs < 3000) return '1_3s';
  return durationMs < 10_000 ? '3_10s' : 'over_10s';
}

export function retryCountBucket(count: unknown): '0' | '1' | '2_plus' {
  const retries = Number(count);
  if (!Number.isFinite(retries) || retries <= 0) return '0';
  return retries === 1 ? '1' : '2_plus';
}

const DRIFT_KINDS = ['content_changed', 'head_changed', 'post_commit_changed'] as const;

export function gitSyncDriftKind(value: unknown): (typeof DRIFT_KINDS)[number] | 'none' {
  return DRIFT_KINDS.find((kind) => kind === value) ?? 'none';
}

// Usage statistics carry ranges instead of numbers.

type Range = readonly [limit: number, name: string];

/** The name of the first range that reaches the value. */
function bucket(value: number, ranges: readonly Range[], above: string): string {
  return ranges.find(([limit]) => value <= limit)?.[1] ?? above;
}

export function itemCountBucket(count: number): string {
  return bucket(
    count,
    [
      [1, '1'],
      [5, '2_5'],
      [20, '6_20'],
    ],
    '21_plus',
  );
}

export function frontmatterFilterCountBucket(count: number): string {
  return bucket(
    count,
    [
      [1, '1'],
      [3, '2_3'],
    ],
    '4_plus',
  );
}

export function lineCountBucket(count: number): string {
  return bucket(
    count,
    [
      [1, '1'],
      [5, '2_5'],
    ],
    '6_plus',
  );
}

export function durationBucket(durationMs: number): string {
  if (durationMs < 1000) return 'under_1s';
  if (durationMs < 3000) return '1_3s';
  return durationMs < 10_000 ? '3_10s' : 'over_10s';
}

export function retryCountBucket(count: unknown): string {
  const retries = Number(count);
  if (!Number.isFinite(retries) || retries <= 0) return '0';
  return retries === 1 ? '1' : '2_plus';
}

export function gitSyncDriftKind(value: unknown): string {
  const kinds = ['content_changed', 'head_changed', 'post_commit_changed'];
  return kinds.find((kind) => kind === value) ?? 'none';
}

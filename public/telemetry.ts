import type { ViewMode } from '../src/types/preferences.js';
import { exactObjectKeys, isRecord } from './json-value.js';

const RESULT_VALUES = ['success', 'cancel', 'error'] as const;

export const DEEP_LINK_FAILURE_REASONS = [
  'repository_not_known',
  'worktree_not_found',
  'repository_selection_invalid',
  'repository_identity_mismatch',
  'repository_open_failed',
  'main_worktree_check_failed',
  'main_worktree_unavailable',
  'primary_not_main',
  'fetch_failed',
  'revision_missing',
  'main_ahead',
  'main_diverged',
  'sync_failed',
  'safe_update_failed',
  'document_open_failed',
  'unknown',
] as const;

/** All that is ever counted: these uses of features, with these coarse values and no others. */
export const RENDERER_FEATURE_DIMENSIONS = {
  'navigation.file_search': {},
  'navigation.document_search': {},
  'navigation.frontmatter_filter': {
    action: ['apply', 'clear'],
    filter_count_bucket: ['1', '2_3', '4_plus'],
  },
  'navigation.worktree_switch': { result: RESULT_VALUES },
  'navigation.deep_link': {
    type: ['repository', 'exact_worktree'],
    result: RESULT_VALUES,
    failure_reason: DEEP_LINK_FAILURE_REASONS,
  },
  'editing.activity': { mode: ['source', 'live'] },
  'editing.slash_command': { command_category: ['markdown', 'mdx_component', 'media'] },
  'editing.frontmatter': { action: ['add', 'edit', 'delete'], result: RESULT_VALUES },
  'editing.image_paste': { result: RESULT_VALUES },
  'editing.markdown_to_mdx': { result: RESULT_VALUES },
  'output.pdf_export': { result: RESULT_VALUES },
  'git.sync': {
    strategy: ['guarded_live_v1'],
    result: RESULT_VALUES,
    file_count_bucket: ['1', '2_5', '6_20', '21_plus'],
    drift_kind: ['none', 'content_changed', 'head_changed', 'post_commit_changed'],
    retry_bucket: ['0', '1', '2_plus'],
    duration_bucket: ['under_1s', '1_3s', '3_10s', 'over_10s'],
    error_code: [
      'identity_missing',
      'origin_missing',
      'conflict',
      'nothing_selected',
      'commit_failed',
      'workspace_changed',
      'head_changed',
      'pull_failed',
      'push_failed',
      'unknown',
    ],
  },
  'github.open': { result: RESULT_VALUES },
  'line_reference.copy': { line_count_bucket: ['1', '2_5', '6_plus'] },
} as const satisfies Record<string, Record<string, readonly string[]>>;

type FeatureDimensions = typeof RENDERER_FEATURE_DIMENSIONS;

type TelemetryFeatureId = keyof FeatureDimensions;

/** The values that one feature may be counted with. */
type TelemetryDimensions<Id extends TelemetryFeatureId> = {
  readonly [
    Key in keyof FeatureDimensions[Id]
  ]?: FeatureDimensions[Id][Key] extends readonly (infer Value)[] ? Value : never;
};

export type RendererTelemetryAction =
  | { readonly kind: 'mode'; readonly mode: ViewMode }
  | {
      readonly kind: 'feature';
      readonly featureId: TelemetryFeatureId;
      readonly dimensions: Readonly<Record<string, string>>;
    };

function isViewMode(value: unknown): value is ViewMode {
  return value === 'preview' || value === 'source' || value === 'live';
}

function isFeatureId(value: unknown): value is TelemetryFeatureId {
  return typeof value === 'string' && Object.hasOwn(RENDERER_FEATURE_DIMENSIONS, value);
}

function normalizeDimensions(
  featureId: TelemetryFeatureId,
  value: unknown,
): Readonly<Record<string, string>> | null {
  const allowed = new Map<string, readonly unknown[]>(
    Object.entries(RENDERER_FEATURE_DIMENSIONS[featureId]),
  );
  if (!isRecord(value)) return null;
  const dimensions = Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1));
  const isAllowed = dimensions.every(([key, dimension]) => allowed.get(key)?.includes(dimension));
  const isUnexplained = Object.hasOwn(value, 'failure_reason') && value.result !== 'error';
  if (!isAllowed || isUnexplained) return null;
  return Object.fromEntries(dimensions.map(([key, dimension]) => [key, String(dimension)]));
}

/** The action as it may be counted; null for anything that is not on the list. */
export function normalizeRendererTelemetryAction(action: unknown): RendererTelemetryAction | null {
  if (!isRecord(action)) return null;
  const { kind, mode, featureId } = action;
  if (kind === 'mode' && exactObjectKeys(action, ['kind', 'mode']) && isViewMode(mode))
    return { kind, mode };
  if (kind !== 'feature' || !exactObjectKeys(action, ['kind', 'featureId', 'dimensions']))
    return null;
  if (!isFeatureId(featureId)) return null;
  const dimensions = normalizeDimensions(featureId, action.dimensions ?? {});
  return dimensions && { kind, featureId, dimensions };
}

const MAX_QUEUED_ACTIONS = 50;

interface RendererTelemetry {
  /** Whether the use was queued. */
  readonly recordFeature: <Id extends TelemetryFeatureId>(
    featureId: Id,
    dimensions?: TelemetryDimensions<Id>,
  ) => boolean;
  readonly setMode: (mode: ViewMode) => boolean;
  /** Whether something was sent. */
  readonly flush: () => Promise<boolean>;
}

/** Sends actions to the page's own server, a second's worth at a time. */
export function createRendererTelemetry({
  enabled = false,
  fetchFn = fetch,
  flushDelayMs = 1000,
}: {
  readonly enabled?: boolean;
  readonly fetchFn?: typeof fetch;
  readonly flushDelayMs?: number;
} = {}): RendererTelemetry {
  let queue: readonly RendererTelemetryAction[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const cancelFlush = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const scheduleFlush = (delay = flushDelayMs) => {
    timer ??= setTimeout(() => void flush(), delay);
  };
  const enqueue = (action: unknown) => {
    const normalized = enabled ? normalizeRendererTelemetryAction(action) : null;
    if (!normalized) return false;
    queue = [...queue, normalized].slice(-MAX_QUEUED_ACTIONS);
    scheduleFlush();
    return true;
  };

  const send = async (actions: readonly RendererTelemetryAction[]) => {
    try {
      const response = await fetchFn('/api/telemetry', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ actions }),
        // The last actions are sent while the page closes.
        keepalive: true,
      });
      return response.status;
    } catch {
      return 500;
    }
  };

  const flush = async () => {
    if (queue.length === 0) return false;
    cancelFlush();
    const actions = queue;
    queue = [];
    const status = await send(actions);
    if (status >= 500) queue = [...actions, ...queue].slice(-MAX_QUEUED_ACTIONS);
    if (queue.length > 0) scheduleFlush();
    return status >= 200 && status < 300;
  };

  return {
    recordFeature: (featureId, dimensions = {}) =>
      enqueue({ kind: 'feature', featureId, dimensions }),
    setMode(mode) {
      const isQueued = enqueue({ kind: 'mode', mode });
      if (isQueued) {
        cancelFlush();
        scheduleFlush(0);
      }
      return isQueued;
    },
    flush,
  };
}

/** The page's own queue; off unless the desktop app counts usage, which the user allows there. */
export const {
  recordFeature: recordTelemetryFeature,
  setMode: setTelemetryMode,
  flush: flushRendererTelemetry,
} = createRendererTelemetry({
  enabled: Reflect.get(globalThis, 'CORVANE_TELEMETRY_ENABLED') === true,
});

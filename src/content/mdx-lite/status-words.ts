/** How the components read the words that authors use for a status; no word is the empty text. */

const wordOf = (text: string): string => text.trim().toLowerCase();

export function normalizeStatus(text: string): 'done' | 'blocked' | 'active' | 'default' {
  const word = wordOf(text);
  if (/^(done|complete|completed|success)$/.test(word)) return 'done';
  if (/^(blocked|risk|warning)$/.test(word)) return 'blocked';
  if (/^(active|doing|progress|in-progress)$/.test(word)) return 'active';
  return 'default';
}

/** A change such as "+3%" or "-2" is a status of its own. */
export function normalizeMetricStatus(text: string): 'good' | 'risk' | 'watch' | 'neutral' {
  const word = wordOf(text);
  if (/^(good|up|positive|success|active|\+.*)$/s.test(word)) return 'good';
  if (/^(risk|warning|blocked|down|negative|-.*)$/s.test(word)) return 'risk';
  if (/^(watch|flat|neutral)$/.test(word)) return 'watch';
  return 'neutral';
}

export type FlowNodeType = 'start' | 'end' | 'decision' | 'gate' | 'risk' | 'action';

export function normalizeFlowType(text: string): FlowNodeType {
  const word = wordOf(text);
  if (word === 'start' || word === 'end' || word === 'gate') return word;
  if (/^(risk|warning|blocked|error)$/.test(word)) return 'risk';
  if (/^(decision|question|branch|condition)$/.test(word)) return 'decision';
  return 'action';
}

export const DECISION_STATUSES = ['accepted', 'proposed', 'rejected', 'superseded'] as const;

/** The empty text when the decision has no status. */
export function normalizeDecisionStatus(text: string): string {
  const word = wordOf(text);
  if (word === '' || DECISION_STATUSES.some((status) => status === word)) return word;
  return /^(done|complete|completed)$/.test(word) ? 'accepted' : 'default';
}

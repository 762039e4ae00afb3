// There is no command for saving: the file follows the editor. All saves are one chain, so that texts
// reach the disk in the order in which they were typed.
import type {
  DocumentWritePayload,
  DocumentWriteRequest,
} from '../../../../src/types/documents.js';
import type { BranchStatePayload } from '../../../../src/types/repository.js';
import { joinTexts } from '../../../joined-texts.js';
import { withLineBreaksOf } from '../../../source-sync.js';
import { recordTelemetryFeature } from '../../../telemetry.js';
import { delay } from '../../core/delay.js';
import { isPageCovered } from '../../core/page-cover.js';
import { noAnswer, postJson, type RefusalBody, WRITE_LIMIT_MS } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import type { UnsavedText } from '../../core/state/editing.js';
import {
  acceptFileText,
  recordSave,
  recordSaveProblem,
  recordSaveUnderWay,
} from '../../core/unsaved-text.js';
import { hasEarlyWords } from '../../document/early-keys.js';
import { updateSourceSyncStatus } from '../../document/save-status.js';
import { commitOpenCell } from '../../editing/editor-host.js';
import { dropFrontmatterFacets } from '../../sidebar/frontmatter-filters.js';
import { applyBranchProtectionPayload } from '../protect-branch.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { scheduleGitStatusRefresh } from '../refresh-repository.js';
import { takeOverText } from './take-over-text.js';

const SOURCE_SYNC_DELAY_MS = 500;
/** Who types without a pause is saved all the same. */
const LONGEST_DELAY_MS = 5000;
const RETRY_DELAY_MS = 2000;
const FLUSH_LIMIT_MS = 3000;
const LOOK_INTERVAL_MS = 50;
const EDITING_TELEMETRY_INTERVAL_MS = 300_000;
/** A change that comes later than this after a key has another cause. */
const LONGEST_KEY_HANDLING_MS = 100;

type WriteAnswer = DocumentWritePayload & BranchStatePayload;

let lastWrite: Promise<boolean> = Promise.resolve(true);
let lastEditingTelemetryAt = 0;
let waitingSince = 0;
let lastKeyAt = Number.NEGATIVE_INFINITY;

const ignoreFailure = () => undefined;

function cancelScheduledSave(): void {
  if (state.sourceSyncTimer !== null) clearTimeout(state.sourceSyncTimer);
  state.sourceSyncTimer = null;
}

/** The pause before a save begins with the key, not when the editor has its letter. */
export function noteKey({ timeStamp }: KeyboardEvent): void {
  lastKeyAt = timeStamp;
}

/** Saves after a pause; each call begins the pause anew. */
export function scheduleSave(delayMs = SOURCE_SYNC_DELAY_MS): void {
  const now = performance.now();
  const changedAt = now - lastKeyAt < LONGEST_KEY_HANDLING_MS ? lastKeyAt : now;
  if (state.sourceSyncTimer === null) waitingSince = changedAt;
  cancelScheduledSave();
  const saveAt = Math.min(changedAt + delayMs, waitingSince + LONGEST_DELAY_MS);
  state.sourceSyncTimer = window.setTimeout(() => void syncSourceToDisk(), saveAt - now);
}

/** Writes what is unsaved when the writes before it are done; answers whether the disk holds it. */
export function syncSourceToDisk(): Promise<boolean> {
  cancelScheduledSave();
  lastWrite = lastWrite.then(writeUnsavedText);
  return lastWrite;
}

/** What the server is sent for a text, and refuses when the file holds neither that nor its base. */
export function writeRequest({
  text,
  base,
  bringsBack,
}: UnsavedText): Required<DocumentWriteRequest> {
  const source = withLineBreaksOf(base.source, text);
  return { source, baseHash: base.sourceHash, bringsBack };
}

/** As the server computes it. */
async function hashOf(source: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(source));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/**
 * Goes on from what the file holds now, and answers whether that is possible: where only an earlier
 * save of this text has changed it, whose answer got lost, or others have in lines of their own.
 */
function followFile(refused: UnsavedText, { source = '', sourceHash = '' }: RefusalBody): boolean {
  const { unsavedText } = state;
  if (unsavedText?.path !== refused.path) return false;
  const { text } = unsavedText;
  const isOwn = refused.sentHashes.includes(sourceHash);
  const joined = isOwn ? { text, isWhole: true } : joinTexts(refused.base.source, text, source);
  if (!joined.isWhole) return false;
  acceptFileText(refused, { ...refused.base, source, sourceHash });
  if (joined.text === text) return true;
  state.sourceEditor?.setValue(joined.text, { preserveSelection: true, highlightChanges: true });
  takeOverText(joined.text);
  return true;
}

async function writeUnsavedText(): Promise<boolean> {
  const { unsavedText } = state;
  if (!unsavedText) return true;
  const request = writeRequest(unsavedText);
  state.sourceWriteInFlight = true;
  const answered = postJson<WriteAnswer>(unsavedText.url, request, {
    signal: AbortSignal.timeout(WRITE_LIMIT_MS),
  }).catch(noAnswer(t('unsaved.noServer', { port: window.location.port })));
  // The text is on its way before its hash is computed.
  hashOf(request.source).then((hash) => recordSaveUnderWay(unsavedText, hash), ignoreFailure);
  const answer = await answered;
  state.sourceWriteInFlight = false;
  if (answer.ok) {
    recordSave(unsavedText, request.source, answer.data);
    followSave(answer.data);
  } else {
    const { code, body, error: message } = answer;
    const isChanged = code === 'document_changed';
    // Who has chosen is not asked again when others write on meanwhile.
    const isTaken = body.takenBack && !unsavedText.base.isCompared;
    const kind = isTaken ? 'takenBack' : isChanged ? 'changed' : 'failed';
    if (kind === 'changed' && followFile(unsavedText, body)) return writeUnsavedText();
    recordSaveProblem(unsavedText, { kind, message });
    if (kind === 'failed' && state.sourceSyncTimer === null) scheduleSave(RETRY_DELAY_MS);
  }
  updateSourceSyncStatus();
  return answer.ok;
}

/** What a saved text changes elsewhere on the page. The save itself is over, whatever fails here. */
function followSave(answer: WriteAnswer): void {
  applyBranchProtectionPayload(answer).catch(ignoreFailure);
  refreshCurrentDocument().catch(ignoreFailure);
  scheduleGitStatusRefresh();
  dropFrontmatterFacets();
  if (state.mode === 'preview') return;
  if (Date.now() - lastEditingTelemetryAt < EDITING_TELEMETRY_INTERVAL_MS) return;
  lastEditingTelemetryAt = Date.now();
  recordTelemetryFeature('editing.activity', { mode: state.mode });
}

/**
 * Lets saves wait while their file gets another name; what is typed meanwhile goes to the new one. They
 * go on when the work is done or takes too long, and `whenFree` hears of it.
 */
export async function holdSaves<Result>(
  work: () => Promise<Result>,
  whenFree?: () => void,
): Promise<Result> {
  const earlier = lastWrite;
  let goOn = () => {};
  lastWrite = new Promise((resolve) => {
    goOn = () => {
      whenFree?.();
      resolve(true);
    };
  });
  await earlier;
  const limit = setTimeout(goOn, WRITE_LIMIT_MS);
  try {
    return await work();
  } finally {
    clearTimeout(limit);
    goOn();
  }
}

async function saveAll(): Promise<void> {
  while (state.unsavedText) {
    if (await syncSourceToDisk()) continue;
    const { kind = 'failed', message = '' } = state.unsavedText?.problem ?? {};
    const help = kind === 'failed' ? '' : ` ${t('unsaved.changedHelp')}`;
    throw new Error(t(`unsaved.${kind}`, { message }) + help);
  }
}

interface FlushOptions {
  readonly limitMs?: number;
  /** For what nobody asked for: the words in an open table cell stay its writer's. */
  readonly leavesOpenCell?: boolean;
}

/**
 * Waits until the disk holds everything that was typed, and rejects with a sentence for people when
 * it cannot. Whatever reads the file or moves it waits for this first.
 */
export async function flushPendingSourceSync({
  limitMs = FLUSH_LIMIT_MS,
  leavesOpenCell = false,
}: FlushOptions = {}): Promise<void> {
  if (!leavesOpenCell) commitOpenCell();
  let timer: number | undefined;
  const limit = new Promise<never>((_, reject) => {
    const fail = () => reject(new Error(t('error.editorStillSaving')));
    timer = window.setTimeout(fail, limitMs);
  });
  try {
    await Promise.race([saveAll(), limit]);
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The same for whoever takes the document away. Until then its writer may go on, also in a table's
 * cell; only a text that they gave up stays behind.
 */
export async function saveAllThatIsTyped(limitMs = FLUSH_LIMIT_MS): Promise<void> {
  commitOpenCell();
  while (state.unsavedText && !state.unsavedText.isGivenUp) {
    await flushPendingSourceSync({ limitMs });
    commitOpenCell();
  }
}

/**
 * The same for whoever takes the page away, or its server: words that were typed for a document come
 * into it first. Where the page has to ask about them, they are not saved.
 */
export async function saveWholePage(limitMs = FLUSH_LIMIT_MS): Promise<void> {
  const endsAt = performance.now() + limitMs;
  while (hasEarlyWords()) {
    if (isPageCovered() || performance.now() > endsAt) throw new Error(t('earlyWords.title'));
    await delay(LOOK_INTERVAL_MS);
  }
  await saveAllThatIsTyped(endsAt - performance.now());
}

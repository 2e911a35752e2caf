/** Saves the live project through its service: by itself after each edit, and whenever somebody asks. */
import { projectEqual } from '#core/document/project-merge.ts';
import { t } from '#core/language/i18n.ts';
import { offerCopy } from '../files/save.ts';
import { errorDetails, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { activeElement } from '../kit/elements.ts';
import { gestureIdle, gestureRuns } from '../kit/gesture-idle.ts';
import { isTyping, isValueTyped } from '../kit/typing.ts';
import { dirty, flushTextCommit, markSaved } from '../session/history/history.ts';
import { currentEntry } from '../session/history/history-list.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { type Bridge, bridge, type PreparedSave, revisionOf } from './bridge.ts';
import { isOutdated, isUnanswered } from './client.ts';
import { liveDocument } from './exchanged-document.ts';
import { reloadBridgeProject } from './open-project.ts';
import { prepareSave } from './prepared-save.ts';
import { enqueueBridge, enqueueSave } from './queue.ts';
import { needsOtherFile } from './refusals.ts';
import { sendSave } from './send-save.ts';

/** From an edit to its save. Later edits join it and don't put it off, or a person who never pauses would never be saved. */
const DELAY_MS = 700;
/** Where saves are slow they set out earlier, to have arrived by then, but never sooner than the shortest delay. */
const ARRIVAL_MS = 800;
const SHORTEST_DELAY_MS = 250;
const RETRY_MS = 3000;
/** A long undo history follows its document once nothing has been saved for so long. */
const HISTORY_PAUSE_MS = 10_000;

let timer = 0;
/** When it ends, in the page's time. */
let due = 0;
let historyTimer = 0;
/** How long the last save took. */
let saveMs = 0;

/** Whether the page has something that the disk may lack. */
export function hasUnsaved(b: Bridge): boolean {
  if (dirty() || b.saveError) return true;
  return b.typed && !gestureRuns() && !projectEqual(liveDocument(), b.base);
}

/** Whether the disk has something that the page lacks, and nothing but a reload is needed for that. */
export const awaitsReload = (b: Bridge): boolean => b.behind && !b.error && !b.saveError;

/** A field shows its value in the document long before that is an undo step. */
export function noteTyping(): void {
  if (!bridge) return;
  Object.assign(bridge, { typed: true, tried: null });
  scheduleAutosave();
}

export function scheduleAutosave(): void {
  const b = bridge;
  if (!b || b.initializing || !b.base || !(dirty() || b.typed || b.saveError)) return;
  const isRetry = (b.error || b.saveError) && b.tried === currentEntry();
  const delay = isRetry ? RETRY_MS : Math.max(SHORTEST_DELAY_MS, Math.min(DELAY_MS, ARRIVAL_MS - saveMs));
  // A new edit doesn't wait until an earlier one is tried again.
  if (timer && due <= performance.now() + delay) return;
  clearTimeout(timer);
  due = performance.now() + delay;
  timer = window.setTimeout(() => {
    timer = 0;
    void enqueueSave(autosave);
  }, delay);
}

async function autosave(): Promise<void> {
  const b = bridge;
  if (!b?.base || !hasUnsaved(b)) return;
  b.tried = currentEntry() ?? null;
  // What stands in the way may be over without anybody having said so.
  if (b.error) void b.hooks.lookAgain();
  else await saveOnly(b);
  if (!b.saveError || !b.isHomeless || b.isCopyOffered || isTyping(activeElement())) return;
  b.isCopyOffered = true;
  void offerCopy(b.saveError);
}

function scheduleHistory(b: Bridge): void {
  clearTimeout(historyTimer);
  if (!b.historyDue) return;
  historyTimer = window.setTimeout(async () => {
    await gestureIdle();
    await enqueueBridge(async () => {
      if (bridge === b && b.historyDue && !b.error) await saveToBridgeNow({ whole: true });
    });
  }, HISTORY_PAUSE_MS);
}

/** Saves without the delay. */
export async function saveBridgeNow(): Promise<void> {
  const b = bridge;
  await flushTextCommit();
  await enqueueSave(async () => {
    if (b && bridge === b && (hasUnsaved(b) || b.historyDue || b.error)) await saveOnly(b, { whole: true });
  });
}

/** Inside a job of the link's queue: saves, and brings in what the save was merged with. Never rejects. */
export async function saveToBridgeNow({ whole = false } = {}): Promise<void> {
  const b = bridge;
  if (!b) return;
  await saveOnly(b, { whole });
  if (bridge === b && awaitsReload(b) && !gestureRuns()) await reloadBridgeProject();
}

/** What goes wrong stays on the link and is told on the status line. `whole` takes a long undo history along. */
async function saveOnly(b: Bridge, { whole = false } = {}): Promise<void> {
  if (session.saving) return;
  if (b.error) {
    status(t('외부 변경을 먼저 확인하세요.'));
    return;
  }
  setSaving(true);
  try {
    await ready();
    const began = performance.now();
    // Only then does the page know what is its own on the disk: else an edit that was undone since would come back.
    if (b.unanswered?.version === b.version) await deliver(b, b.unanswered.save);
    b.isTypedSaved ||= isValueTyped();
    await deliver(b, await prepareSave(b, { whole }));
    saveMs = performance.now() - began;
    // The status line may still say the opposite.
    if (b.saveError) status(t('저장됨'));
    Object.assign(b, { saveError: null, isHomeless: false, isCopyOffered: false });
  } catch (error) {
    saveFailed(b, error as Error);
  } finally {
    setSaving(false);
  }
  if (bridge !== b) return;
  if (awaitsReload(b)) void b.hooks.lookAgain();
  if (dirty() || b.saveError) scheduleAutosave();
}

function setSaving(saving: boolean): void {
  session.saving = saving;
  panels.files?.updateTitle();
}

function saveFailed(b: Bridge, error: Error): void {
  if (error.message !== b.saveError) {
    const details = { mode: 'save', storage: b.info.storage, error: errorDetails(error) };
    recordDiagnostic('project.save-failed', details, 'error');
  }
  b.isHomeless = needsOtherFile(error);
  if (isOutdated(error)) {
    b.behind = true;
    b.saveError = null;
    return;
  }
  b.saveError = error.message;
  if (bridge === b) status(t('저장하지 못했습니다: ') + error.message);
}

async function deliver(b: Bridge, save: PreparedSave): Promise<void> {
  b.unanswered = null;
  const { version, merged } = await sendSave(b, save).catch((error) => {
    if (isUnanswered(error)) b.unanswered = { save, version: b.version };
    throw error;
  });
  b.version = version;
  b.diskRevision = revisionOf(version);
  b.base = save.document;
  b.behind = merged;
  b.historyDue = save.isHistoryDue;
  if (bridge !== b) return;
  markSaved(save.entry);
  scheduleHistory(b);
}

/** Saves the live project through its service: by itself after each edit, and whenever somebody asks. */
import { normalizeProject } from '#core/document/project.ts';
import { mapSources, type StoredProject, VIMBREL_FORMAT } from '#core/formats/package.ts';
import { t } from '#core/language/i18n.ts';
import { packProject } from '../files/pack-project.ts';
import { gestureIdle } from '../kit/gesture-idle.ts';
import { errorDetails, recordDiagnostic } from '../kit/runtime-diagnostics.ts';
import { dirty, flushTextCommit, historyState, keepHistory, markSaved } from '../session/history.ts';
import type { HistoryEntry } from '../session/history-types.ts';
import { panels } from '../session/panels.ts';
import { ready } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { snapshot } from '../session/snapshot.ts';
import { status } from '../session/status.ts';
import { type Bridge, bridge, enqueueBridge, revisionOf } from './bridge.ts';
import { bridgeDocument, withoutDrawn, withoutSelection } from './exchanged-document.ts';
import { historyText } from './history-text.ts';
import { reloadBridgeProject } from './open-project.ts';

const PAUSE_MS = 700;
/** Older services can't keep a package's undo history. */
const WITH_HISTORY = 5;
/**
 * A longer undo history, in bytes, is not written with each edit but once the person pauses: it can be a hundred times the
 * document. Until then the project has an older one, and opens with the document as one more step.
 */
const LONG_HISTORY = 4 * 2 ** 20;
const HISTORY_PAUSE_MS = 10_000;

let timer = 0;
let historyTimer = 0;
let scheduledFor: HistoryEntry | undefined;

/** After a pause since the last change, and never during a gesture. */
export function scheduleAutosave(): void {
  const b = bridge;
  if (!b || b.initializing || !b.base || !dirty()) return;
  const entry = session.history[session.historyIndex];
  // Also called when only the selection has changed.
  if (timer && entry === scheduledFor) return;
  clearTimeout(timer);
  scheduledFor = entry;
  timer = window.setTimeout(() => {
    timer = 0;
    void autosave(b);
  }, PAUSE_MS);
}

export function cancelAutosave(): void {
  clearTimeout(timer);
  timer = 0;
}

async function autosave(b: Bridge): Promise<void> {
  await gestureIdle();
  await enqueueBridge(async () => {
    if (bridge === b && !b.error && dirty()) await saveToBridgeNow();
  });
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

/** Saves without the pause, also what is being typed and what could not be saved before. */
export async function saveBridgeNow(): Promise<void> {
  const b = bridge;
  await flushTextCommit();
  cancelAutosave();
  await enqueueBridge(async () => {
    if (b && bridge === b && (dirty() || b.historyDue || b.saveError || b.error)) {
      await saveToBridgeNow({ whole: true });
    }
  });
}

/**
 * Runs inside the link's queue. What goes wrong stays on the link and is told on the status line; never rejects. `whole`
 * takes a long undo history along.
 */
export async function saveToBridgeNow({ whole = false } = {}): Promise<void> {
  const b = bridge;
  if (!b || session.saving) return;
  if (b.error) {
    status(t('외부 변경을 먼저 확인하세요.'));
    return;
  }
  if (b.behind) await reloadBridgeProject();
  if (b.behind) return;
  setSaving(true);
  let isOutdated = false;
  try {
    isOutdated = await saveDocument(b, whole);
  } catch (error) {
    isOutdated = saveFailed(b, error as Error & { changed?: boolean });
  } finally {
    setSaving(false);
  }
  if (!isOutdated || bridge !== b) return;
  b.behind = true;
  await reloadBridgeProject();
  if (b.behind) void b.hooks.lookAgain();
  scheduleAutosave();
}

function setSaving(saving: boolean): void {
  session.saving = saving;
  panels.files?.updateTitle();
}

/** Tells whether the disk has moved on, and a reload is due. */
function saveFailed(b: Bridge, error: Error & { changed?: boolean }): boolean {
  const details = { mode: 'save', storage: b.info.storage, error: errorDetails(error) };
  recordDiagnostic('project.save-failed', details, 'error');
  if (error.changed) return true;
  b.saveError = error.message;
  if (bridge === b) status(t('저장하지 못했습니다: ') + error.message);
  return false;
}

/** Tells whether the service has merged other changes into what is on the disk now. */
async function saveDocument(b: Bridge, whole: boolean): Promise<boolean> {
  const keepsHistory = b.info.apiVersion >= WITH_HISTORY;
  if (!keepsHistory && b.info.package) {
    throw new Error('Update the bridge to API 5 before saving an imported archive as a folder project');
  }
  await ready();
  // Together, with no wait between them: what is edited from here on is the next save's.
  const entry = session.history[session.historyIndex] ?? null;
  const name = session.projectName;
  const { name: _name, ...project } = normalizeProject(snapshot());
  const steps = { ...historyState() };

  const stored = {
    name,
    format: 'vimbrel',
    formatVersion: VIMBREL_FORMAT,
    ...(await storedForm(b, withoutSelection(project))),
  };
  const text = `${JSON.stringify(stored, null, 1)}\n`;
  const history = keepHistory() ? await historyText(b, steps, (state) => storedForm(b, state)) : null;
  const isLater = !whole && (history?.size ?? 0) > LONG_HISTORY;
  const { version, merged } = await b.client.saveProject(new Blob([text], { type: 'application/json' }), {
    version: b.version,
    ...(keepsHistory && !isLater && { history }),
  });
  b.historyDue = keepsHistory && isLater;
  b.version = version;
  b.diskRevision = revisionOf(version);
  b.base = bridgeDocument({ ...project, name });
  b.error = null;
  b.saveError = null;
  if (bridge === b) {
    markSaved(entry);
    scheduleAutosave();
    scheduleHistory(b);
  }
  return merged;
}

/** A state with its media under their paths in the project. Those that only the page has are written there first. */
async function storedForm(b: Bridge, state: StoredProject): Promise<StoredProject> {
  const named = mapSources(withoutDrawn(state), (source) => b.paths.get(source) ?? source);
  const packed = await packProject(named);
  for (const { name, bytes } of packed.media) {
    if (b.saved.has(name)) continue;
    await b.client.saveMedia(name, 'size' in bytes ? bytes : new Blob([bytes]));
    b.saved.add(name);
  }
  for (const [source, name] of packed.mapping) b.paths.set(source, name);
  // These are the saved file's, and would make a new revision of each save.
  const { format: _format, formatVersion: _version, savedAt: _savedAt, ...stored } = packed.json;
  return stored;
}

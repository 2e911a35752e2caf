/**
 * Writes the browser's backup soon after the oldest change that it lacks. While the project plays that is the document alone,
 * since the copy of a long history would be seen as a stutter. So it is when only something else was selected.
 */
import { t } from '#core/language/i18n.ts';
import { fileSource, knownMedia } from '#core/media/media-store.ts';
import { gestureIdle } from '../kit/gesture-idle.ts';
import { onDatabaseLoss } from '../media/editor-database.ts';
import { fileRevision, keptSource } from '../media/kept-files.ts';
import { whenShown } from '../session/first-show.ts';
import { dirty, expandHistory, isAtRisk, keepHistory } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { writeBackup } from './backup.ts';
import { backupRecord, quickRecord } from './backup-record.ts';
import { lostNote, replaceLostFiles } from './lost-media.ts';
import { updateTitle } from './title.ts';
import { forgetUnused } from './unused-media.ts';

const PAUSE = 1200;

let timer = 0;
/** When the timer ends. */
let due = 0;
/** The history has changed since it was last written. */
let historyWaits = false;
/** The history that was written last is that of the project before. */
let isOtherHistory = false;
let isOnHold = false;
/** What the last backup holds. */
let written: BackupState | null = null;
/** The files that it names, those of its undo steps among them. */
let named: readonly string[] = [];

onDatabaseLoss(() => scheduleBackup(0));

export function scheduleBackup(delay = PAUSE): void {
  if (!session.backupReady) return;
  const at = performance.now() + delay;
  // Later edits don't put it off: whoever never pauses would never have a backup.
  if (timer && due <= at) return;
  clearTimeout(timer);
  due = at;
  timer = window.setTimeout(() => {
    timer = 0;
    void backUp();
  }, delay);
}

/** Keeps every scheduled backup from being written, until the returned function is called. */
export function holdBackups(): () => void {
  isOnHold = true;
  return () => {
    isOnHold = false;
    scheduleBackup();
  };
}

export function playbackStopped(): void {
  if (historyWaits) scheduleBackup();
}

/** Another project is live. */
export function projectReplaced(): void {
  isOtherHistory = true;
}

async function backUp(): Promise<void> {
  await whenShown();
  const wasPlaying = session.playing;
  const unreadable = wasPlaying ? [] : await expandHistory();
  const lost = await replaceLostFiles([session.state], { trustCopies: true }).catch(() => []);
  if (session.playing) await idle();
  // Copying a long history takes a moment, in which a drag would stand still.
  await gestureIdle();
  if (isOnHold) return;
  const { playing } = session;
  // There may be undo steps to load first.
  if (wasPlaying && !playing) return backUp();
  const state = backupState();
  const hasSteps = written !== null && isSame(written.steps, state.steps) && !(historyWaits && !playing);
  if (hasSteps && isSame(written!.others, state.others)) return;
  historyWaits = playing;
  const isQuick = playing || hasSteps;
  const record = isQuick ? quickRecord() : backupRecord(keepHistory(), unreadable);
  const wasOther = isOtherHistory;
  isOtherHistory = false;
  const isWritten = await writeBackup(record, { quick: isQuick && !wasOther });
  if (session.backupFails === isWritten) {
    session.backupFails = !isWritten;
    updateTitle();
  }
  if (isWritten) {
    written = state;
    if (!isQuick) forgetOthers([...record.blobs.keys()]);
  } else {
    isOtherHistory ||= wasOther;
    historyWaits ||= !isQuick;
    // Who has just saved has done what the text asks for.
    if (dirty()) {
      status(t('브라우저에 백업하지 못했습니다. 저장 공간이 부족할 수 있으니 ⌘/Ctrl+S로 파일에 저장하세요.'));
    }
  }
  if (lost.length) status(lostNote(lost).trim());
}

/** An undo step that is gone may have been the last to show a file. */
function forgetOthers(needed: readonly string[]): void {
  const kept = new Set(needed);
  const gone = new Set(named.filter((name) => !kept.has(name)).map(keptSource));
  named = needed;
  if (gone.size) forgetUnused([...knownMedia()].filter((source) => gone.has(fileSource(source))));
}

/** A moment between two frames, if one comes soon. */
const idle = () =>
  new Promise<void>((resolve) => {
    // Some browsers don't tell.
    if (!window.requestIdleCallback) setTimeout(resolve);
    else requestIdleCallback(() => resolve(), { timeout: 1000 });
  });

/** Everything that a backup holds, without building one. */
interface BackupState {
  /** What its undo steps depend on. */
  steps: readonly unknown[];
  others: readonly unknown[];
}

function backupState(): BackupState {
  const { history, historyIndex, savedEntry, projectName, projectNameIsDefault } = session;
  const { selectedId, selectedTrackId, selectedEffectTrackId, selectedEffectId } = session;
  const selected = [selectedId, selectedTrackId, selectedEffectTrackId, selectedEffectId];
  return {
    steps: [history[historyIndex], historyIndex, history.length, keepHistory(), fileRevision()],
    others: [savedEntry, projectName, projectNameIsDefault, isAtRisk(), ...selected],
  };
}

function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.every((value, index) => value === other[index]);
}

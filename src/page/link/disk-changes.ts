/** Keeps page and disk in step when somebody else writes the project, and tells agents how the two stand. */

import { AgentFailure } from '#core/agent/failure.ts';
import { salvageForm } from '#core/agent/salvaged-form.ts';
import type { RevisionReport } from '#core/agent/types.ts';
import { afterAwakeTime, awakeStopwatch, withinAwakeTime } from '#core/base/awake-time.ts';
import { documentLetGo, gestureIdle } from '../kit/gesture-idle.ts';
import { pause } from '../kit/next-frame.ts';
import { dirty, flushTextCommit } from '../session/history/history.ts';
import { showError } from '../session/status.ts';
import { type Bridge, bridge, revisionOf } from './bridge.ts';
import { openBridgeProject, readDisk, reloadBridgeProject, reportBridgeConnected } from './open-project.ts';
import { enqueueBridge } from './queue.ts';
import { awaitsReload, hasUnsaved, saveToBridgeNow, scheduleAutosave } from './save.ts';

/** How long a command of an agent waits for a person who holds something, or goes on editing. */
const GESTURE_MS = 5000;
const PAUSE_MS = 50;
const FILES_MS = 10_000;
const REVISIONS_KEPT = 48;
export const CONNECTION_CHANGED = 'The connected project changed';

/** A look at the disk that has yet to begin. It finds all that is written until then. */
let nextLook: Promise<void> | null = null;

/**
 * Brings in what others have written, once no gesture runs. Own edits are saved first: the service merges them, and the
 * person's side wins.
 */
export function bridgeChanged(): Promise<void> {
  nextLook ??= look();
  return nextLook;
}

async function look(): Promise<void> {
  await gestureIdle();
  const isAgain = await enqueueBridge(() => {
    nextLook = null;
    return lookAtDisk();
  });
  if (isAgain) await bridgeChanged();
}

/** Tells whether it has to be tried again, since the person was at work. */
async function lookAtDisk(): Promise<boolean> {
  const b = bridge;
  if (!b || b.initializing) return false;
  try {
    const { diskRevision } = await b.client.revision();
    if (bridge !== b) return false;
    b.diskRevision = diskRevision;
    noteRevision(b, diskRevision);
    if (diskRevision === revisionOf(b.version) && !b.behind) {
      // The service answers, and the page shows what it has: nothing stands in the way of saving any more.
      b.error = null;
      reportBridgeConnected(b);
    } else {
      await bringIn(b);
    }
  } catch (error) {
    b.error = (error as Error).message;
    showError(error);
  }
  scheduleAutosave();
  return bridge === b && awaitsReload(b);
}

async function bringIn(b: Bridge): Promise<void> {
  await flushTextCommit();
  if (!b.base) await openBridgeProject(b.client.base, b.hooks);
  else if (hasUnsaved(b) && !b.error) await saveToBridgeNow();
  else {
    await reloadBridgeProject();
    if (!b.error || !hasUnsaved(b) || !(await isGivenUp(b))) return;
    // Nobody may ever put it right. The service joins the person's edits with whatever is sound, or keeps them beside it.
    Object.assign(b, { error: null, saveError: b.error });
    await saveToBridgeNow();
  }
}

/** Programs may write a document before its files. Who edits meanwhile can't be saved until then, so they have only so long. */
async function isGivenUp(b: Bridge): Promise<boolean> {
  if (b.awaited?.revision !== b.diskRevision) {
    const awaited = { revision: b.diskRevision, isGivenUp: false };
    b.awaited = awaited;
    afterAwakeTime(FILES_MS, () => {
      awaited.isGivenUp = true;
    });
  }
  const awaited = b.awaited!;
  // The time may also run out during the look at the disk.
  if (!awaited.isGivenUp && (await isDiskWrong(b))) awaited.isGivenUp = true;
  return awaited.isGivenUp;
}

/** Whether the document itself is to blame, and no file that is still to come. One may be cut off, so that nobody can read it. */
async function isDiskWrong(b: Bridge): Promise<boolean> {
  const disk = await readDisk(b).catch(() => null);
  return !disk || salvageForm(disk.document, (source) => b.media.get(source)?.media) !== null;
}

/** An agent that waits for its revision is content with a later one, into which the person's edits were merged. */
export function noteRevision(b: Bridge, revision: string): void {
  if (b.contained.at(-1) !== revision) b.contained = [...b.contained, revision].slice(-REVISIONS_KEPT);
}

export function bridgeRevisions(b: Bridge | null = bridge): RevisionReport {
  const { diskRevision = null, appliedRevision = null } = b ?? {};
  const editorRevision = revisionOf(b?.version ?? null);
  const syncError = b?.error ?? b?.saveError;
  const isPending = b !== null && (b.initializing || b.behind || diskRevision !== editorRevision);
  return {
    ...{ diskRevision, editorRevision, appliedRevision },
    pendingChanges: isPending || Boolean(syncError),
    ...(syncError && { syncError }),
    conflictPending: Boolean(b?.conflicts.length),
  };
}

/** Whether the page shows what is on the disk. */
export function isUpToDate(b: Bridge): boolean {
  return !b.behind && revisionOf(b.version) === b.diskRevision;
}

/**
 * Brings the person's edits onto the disk before an agent reads. Without `strict` the editor may also be read when that
 * failed. `whole` takes a long undo history along, and with `undecided` conflicts may go on waiting for the person.
 */
export async function flushForAgent(
  b: Bridge,
  { strict = true, whole = false, undecided = false } = {},
): Promise<void> {
  const waited = awakeStopwatch();
  await flushTextCommit();
  // Outside the queue, where the autosave goes on meanwhile.
  if (dirty()) await withinAwakeTime(GESTURE_MS, documentLetGo(), undefined);
  // Also when all seems saved: a save that still runs must have ended.
  const save = () =>
    enqueueBridge(async () => {
      if (bridge !== b) throw new AgentFailure(CONNECTION_CHANGED);
      if (!b.error && (hasUnsaved(b) || (whole && b.historyDue))) await saveToBridgeNow({ whole });
    });
  await save();
  if (!strict) return;
  const isDisputed = () => !undecided && b.conflicts.length > 0;
  // The person goes on meanwhile, for instance with an arrow key.
  const isBehind = () => dirty() && !b.error && !b.saveError && !isDisputed();
  while (isBehind() && waited() < GESTURE_MS) {
    await pause(PAUSE_MS);
    await save();
  }
  if (bridge !== b) throw new AgentFailure(CONNECTION_CHANGED);
  if (b.error || isDisputed()) {
    const code = isDisputed() ? 'CONFLICT_PENDING' : 'SYNC_FAILED';
    throw new AgentFailure(b.error ?? 'Unresolved edit conflict', code);
  }
  if (b.saveError) {
    throw new AgentFailure(`Could not save editor changes: ${b.saveError}`, 'SYNC_FAILED');
  }
  if (dirty()) throw new AgentFailure('The editor still has unsaved changes', 'SYNC_FAILED');
}

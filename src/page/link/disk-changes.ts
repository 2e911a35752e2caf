/** Keeps page and disk in step when somebody else writes the project, and tells agents how the two stand. */

import { AgentFailure } from '#core/agent/failure.ts';
import type { RevisionReport } from '#core/agent/types.ts';
import { gestureIdle } from '../kit/gesture-idle.ts';
import { dirty, flushTextCommit } from '../session/history.ts';
import { showError } from '../session/status.ts';
import { type Bridge, bridge, enqueueBridge, revisionOf } from './bridge.ts';
import { openBridgeProject, reloadBridgeProject, reportBridgeConnected } from './open-project.ts';
import { cancelAutosave, saveToBridgeNow, scheduleAutosave } from './save.ts';

/** How long a command of an agent waits for a hand that holds something. */
const GESTURE_MS = 5000;
const REVISIONS_KEPT = 48;
export const CONNECTION_CHANGED = 'The connected project changed';

/**
 * Brings in what others have written, once no gesture runs. Own edits are saved first: the service merges them, and the
 * person's side wins.
 */
export async function bridgeChanged(): Promise<void> {
  do await gestureIdle();
  while (await enqueueBridge(lookAtDisk));
}

/** Tells whether it has to be tried again, since the person was at work. */
async function lookAtDisk(): Promise<boolean> {
  const b = bridge;
  if (!b || b.initializing) return false;
  try {
    const { diskRevision } = await b.client.revision();
    if (bridge !== b) return false;
    b.diskRevision = diskRevision;
    if (diskRevision === revisionOf(b.version) && !b.behind) {
      recover(b);
      return false;
    }
    await flushTextCommit();
    if (b.base && dirty() && !b.error && !b.behind) await saveToBridgeNow();
    else if (b.base) await reloadBridgeProject();
    else await openBridgeProject(b.client.base, b.hooks);
    if (!b.behind && !b.error && !b.saveError) {
      b.contained = [...b.contained, diskRevision].slice(-REVISIONS_KEPT);
    }
    scheduleAutosave();
  } catch (error) {
    b.error = (error as Error).message;
    showError(error);
  }
  return bridge === b && b.behind && !b.error;
}

/** The service answers again, and the page shows what it has: nothing stands in the way of saving any more. */
function recover(b: Bridge): void {
  b.error = null;
  reportBridgeConnected(b);
  scheduleAutosave();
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
 * failed. `whole` takes a long undo history along.
 */
export async function flushForAgent(b: Bridge, { strict = true, whole = false } = {}): Promise<void> {
  await flushTextCommit();
  cancelAutosave();
  // Also when all seems saved: a save that still runs must have ended.
  await enqueueBridge(async () => {
    if (bridge !== b) throw new AgentFailure(CONNECTION_CHANGED);
    if (b.error || !(dirty() || b.saveError || (whole && b.historyDue))) return;
    await Promise.race([gestureIdle(), new Promise((resolve) => setTimeout(resolve, GESTURE_MS))]);
    await saveToBridgeNow({ whole });
  });
  if (!strict) return;
  if (bridge !== b) throw new AgentFailure(CONNECTION_CHANGED);
  if (b.error || b.conflicts.length) {
    const code = b.conflicts.length ? 'CONFLICT_PENDING' : 'SYNC_FAILED';
    throw new AgentFailure(b.error ?? 'Unresolved edit conflict', code);
  }
  if (b.saveError) {
    throw new AgentFailure(`Could not save editor changes: ${b.saveError}`, 'SYNC_FAILED');
  }
  if (dirty()) throw new AgentFailure('The editor still has unsaved changes', 'SYNC_FAILED');
}

/** Brings editor and disk in step before a command of an agent looks at the project. */
import { AgentFailure } from '#core/agent/failure.ts';
import type { AgentOp } from '#core/agent/types.ts';
import { awakeStopwatch } from '#core/base/awake-time.ts';
import { documentLetGo, gesturesEnded } from '../kit/gesture-idle.ts';
import { type Bridge, bridge, revisionOf } from '../link/bridge.ts';
import { bridgeChanged, CONNECTION_CHANGED, flushForAgent, isUpToDate } from '../link/disk-changes.ts';
import { bridgeIdle, bridgeJobs } from '../link/queue.ts';
import { refreshBridgeMedia } from '../link/refresh-media.ts';
import { dirty } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { type AgentRun, inspect } from './agent-run.ts';
import { wantedNames } from './command-values.ts';

/** From this version on the service can be asked to save. */
const SAVING_API = 5;
/** The service waits a little longer than that. */
const QUEUE_MS = 170_000;
const PAUSE_MS = 100;

/** These draw or mix the document. While a hand holds something, that is a document which was never saved. */
const RENDERING: ReadonlySet<AgentOp> = new Set(['frame', 'sheet', 'audio', 'compare', 'export']);

export async function prepareRun(run: AgentRun): Promise<void> {
  const { b, op, args } = run;
  if (args.projectId !== undefined && args.projectId !== b.info.projectId) {
    throw new Error('Project ID does not match the connected editor');
  }
  // The playhead and the selection may not leave what the person drags, or has opened a menu for.
  if (op === 'show' || args.action === 'seek') await gesturesEnded();
  else if (RENDERING.has(op)) await documentLetGo();
  // Until then the page shows nothing, and would tell of an empty project.
  if (op === 'state' && b.initializing) await waitForBridgeQueue(b).catch(() => {});
  if (op === 'state' && args.comparisonId !== undefined) {
    checkIdle(b);
  } else {
    const strict = op !== 'state' && op !== 'refresh-media';
    await flushForAgent(b, { strict, whole: op === 'save' });
  }
  if ((op === 'save' || op === 'refresh-media') && !((b.info.apiVersion ?? 0) >= SAVING_API)) {
    throw new Error('Update the bridge to API 5 for this command');
  }
  if (op === 'refresh-media') {
    await refreshBridgeMedia(b, wantedNames(args.names));
    await flushForAgent(b);
  }
  if (op === 'wait' && args.latest && args.revision) throw new Error('Use either --latest or --revision');
  if (op !== 'state') await waitForBridgeQueue(b);
  b.diskRevision = (await b.client.revision()).diskRevision;
  if (op === 'state') return;
  // It stands whatever others write, and an open menu may keep that out. The person may have gone on meanwhile.
  if (op === 'save') return flushForAgent(b, { whole: true });
  await catchUp(run);
  run.inspected = inspect(run);
}

/** The service holds up every save until it has this answer, so nothing may be waited for. */
function checkIdle(b: Bridge): void {
  if (bridgeJobs || session.saving || dirty() || b.error || b.saveError || b.behind) {
    throw new AgentFailure('Editor differs from the comparison', 'COMPARISON_STALE');
  }
}

async function catchUp({ b, op, args }: AgentRun): Promise<void> {
  if (b.error) throw new Error(b.error);
  if (!isUpToDate(b)) {
    await bridgeChanged();
    await waitForBridgeQueue(b);
  }
  const loaded = revisionOf(b.version);
  // An agent that names no revision wants to see the edits that were just saved too.
  const isMeant = args.latest || !args.exactRevision || args.revision === loaded;
  // Own edits may have been saved on top of what an agent waits for.
  const isThere = isMeant || (op === 'wait' && b.contained.includes(`${args.revision}`));
  if (b.error || !isUpToDate(b) || !isThere) {
    const diagnostic = {
      requestedRevision: args.revision,
      editorRevision: loaded,
      diskRevision: b.diskRevision,
    };
    throw new AgentFailure('Requested project revision is not loaded', 'REVISION_NOT_LOADED', { diagnostic });
  }
  if (op === 'wait' && dirty()) {
    throw new Error(
      'The editor has unsaved changes; save or resolve them before waiting for an exact revision',
    );
  }
}

/** Waits for the project to open, and for the jobs that are there now. */
async function waitForBridgeQueue(b: Bridge): Promise<void> {
  const waited = awakeStopwatch();
  let isDone = false;
  const done = bridgeIdle().then(() => {
    isDone = true;
  });
  while (!isDone || b.initializing) {
    if (bridge !== b) throw new Error(CONNECTION_CHANGED);
    if (b.error) throw new Error(b.error);
    if (waited() > QUEUE_MS) throw new Error('Timed out waiting for project changes');
    const pause = new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    await (isDone ? pause : Promise.race([done, pause]));
  }
}

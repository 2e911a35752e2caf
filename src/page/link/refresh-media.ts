/** Reads media of the project anew, when an agent has written files that the editor may have kept. */
import { AgentFailure } from '#core/agent/failure.ts';
import { type Bridge, bridge } from './bridge.ts';
import { CONNECTION_CHANGED } from './disk-changes.ts';
import { syncBridgeFilesNow } from './folder-sync.ts';
import { reloadBridgeProject } from './open-project.ts';
import { enqueueBridge } from './queue.ts';
import { isBridgePath } from './service-address.ts';

/** Without paths all of them. */
export async function refreshBridgeMedia(b: Bridge, paths: readonly string[]): Promise<void> {
  await enqueueBridge(async () => {
    if (bridge !== b) throw new Error(CONNECTION_CHANGED);
    if (b.conflicts.length) {
      throw new AgentFailure('Resolve editor conflicts before refreshing media', 'CONFLICT_PENDING');
    }
    const names = paths.length ? paths : new Set([...b.media.keys(), ...b.originalMedia.keys()]);
    for (const name of names) {
      if (!isBridgePath(name)) throw new Error(`Invalid media path: ${name}`);
      b.media.delete(name);
      b.originalMedia.delete(name);
      b.known.delete(name);
    }
    await reloadBridgeProject();
    if (b.error) throw new Error(b.error);
    await syncBridgeFilesNow({ asked: true });
  });
  // The person was at work, and the reload has stood back.
  if (b.behind) await b.hooks.lookAgain();
}

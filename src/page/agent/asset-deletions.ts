/** Takes the person's decisions on deletions to the main process, the only one that the project service obeys in this. */
import type { DeletionOutcome, DeletionRequest } from '#core/desktop/project-service.ts';
import { desktop } from '../kit/desktop.ts';
import { bridge } from '../link/bridge.ts';
import { CONNECTION_CHANGED, flushForAgent } from '../link/disk-changes.ts';
import { mediaUrl } from '../media/media-url.ts';
import { session } from '../session/session.ts';
import { createAssetDeletionPanel, type DeletionPanel } from './deletion-panel.ts';

/** Null where there is no main process to ask. */
export function installAssetDeletions(parent: HTMLElement, before: Element): DeletionPanel | null {
  const decide = desktop?.resolveAssetDeletion;
  if (!desktop || !decide) return null;
  return createAssetDeletionPanel({
    parent,
    before,
    preview: pictureOf,
    async resolve(id, choice) {
      const b = bridge;
      if (!b) throw new Error(CONNECTION_CHANGED);
      // The service looks for the asset in every undo step, too.
      await flushForAgent(b, { undecided: true, whole: true });
      if (bridge !== b) throw new Error(CONNECTION_CHANGED);
      const outcome = (await decide.call(desktop, id, choice)) as DeletionOutcome;
      if (outcome.removed) await b.hooks.lookAgain();
      b.hooks.refreshDecisions();
      return outcome;
    },
  });
}

function pictureOf({ assetId }: DeletionRequest): string | null {
  const asset = session.state.assets?.find(({ id }) => id === assetId);
  if (!asset) return null;
  return asset.poster ?? (asset.video ? null : mediaUrl(asset.src));
}

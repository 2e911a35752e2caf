/** Finding media and moments by describing them. The models run on the device, so browsers have none of this. */
import { desktop } from '../kit/desktop.ts';
import { panels } from '../session/panels.ts';
import { installAssetSearch } from './asset-search.ts';
import { timelineSearch } from './engines.ts';
import { installTimelineSearchDialog } from './timeline-search-dialog.ts';

export function installSearch(): void {
  if (!desktop?.aiModel) return;
  const { findAssets, ...assetSearch } = installAssetSearch();
  panels.assetSearch = assetSearch;
  panels.agentSearch = {
    findAssets,
    timeline: async (action, args) => timelineSearch()[action](args),
  };
  installTimelineSearchDialog();
}

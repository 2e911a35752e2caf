/** How often the timeline uses each asset, as of the last look at the library. */

import { assetUses } from '#core/library/asset-facts.ts';
import { assetUsageCounts } from '#core/library/asset-usage.ts';
import type { Asset } from '#core/records/project.ts';
import { session } from '../session/session.ts';

let clips: ReadonlyMap<string, number> = new Map();

export function countUses(): void {
  clips = assetUsageCounts(session.state);
}

export function usesOf(asset: Asset): number {
  return assetUses(asset, clips, session.state.scenes);
}

export function unusedAssets(): Asset[] {
  return (session.state.assets ?? []).filter((asset) => !usesOf(asset));
}

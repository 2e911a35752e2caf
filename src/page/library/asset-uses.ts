/** How often the timeline uses each asset, as of the last look at the library, and which of its clips do. */

import { itemSources } from '#core/graphics/graphic-paint.ts';
import { assetUses, isSceneAsset } from '#core/library/asset-facts.ts';
import { assetUsageCounts } from '#core/library/asset-usage.ts';
import type { Asset, Layer } from '#core/records/project.ts';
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

/** The clips that use one of these assets. Those that were made from a saved scene are their own. */
export function clipsUsing(assets: readonly Asset[]): Layer[] {
  const media = assets.filter((asset) => !isSceneAsset(asset));
  const sources = new Set(media.flatMap(({ src, originalSrc }) => [src, originalSrc]));
  return session.state.layers.filter((clip) => itemSources(clip).some((source) => sources.has(source)));
}

/** The clips that use the asset, or the scenes that were made from a saved one. */
export function usedByNames(asset: Asset): string[] {
  const { scenes } = session.state;
  if (isSceneAsset(asset))
    return scenes.filter(({ assetId }) => assetId === asset.id).map(({ name }) => name);
  return clipsUsing([asset]).map(({ name, id }) => name || id);
}

/** What the library tells about its assets. */

import { isAudioSource } from '../clips/playback.ts';
import { t } from '../language/i18n.ts';
import { mediaSize } from '../media/media-store.ts';
import type { Asset, Project, Scene } from '../records/project.ts';
import { assetFile } from './asset-names.ts';

export type AssetKind = 'scene' | 'image' | 'video' | 'audio';

export function assetKind(asset: Asset): AssetKind {
  if (isSceneAsset(asset)) return 'scene';
  if (isAudioSource(asset.src)) return 'audio';
  return asset.video ? 'video' : 'image';
}

export function kindName(asset: Asset): string {
  const kind = assetKind(asset);
  if (kind === 'scene') return t('씬');
  if (kind === 'audio') return t('음성');
  return kind === 'video' ? t('영상') : t('이미지');
}

/** Without a blank before the unit, and without any text for a size that nobody knows. */
export function formatBytes(bytes: number | null): string {
  if (bytes === null || !Number.isFinite(bytes) || bytes < 0) return '';
  const units = ['B', 'KB', 'MB', 'GB', 'TB'];
  let value = bytes;
  while (value >= 1024 && units.length > 1) {
    value /= 1024;
    units.shift();
  }
  return `${value >= 10 || units[0] === 'B' ? Math.round(value) : value.toFixed(1)}${units[0]}`;
}

/** Null also for a saved scene: its own file is only a stand-in. */
export function assetSize(asset: Asset): number | null {
  return isSceneAsset(asset) ? null : mediaSize(assetFile(asset));
}

/** A film and its sound are one file and count once. */
export function uniqueAssetBytes(assets: readonly Asset[]): number {
  const sizes = new Map(assets.map((asset) => [assetFile(asset), assetSize(asset) ?? 0]));
  return [...sizes.values()].reduce((sum, size) => sum + size, 0);
}

/** How many clips use an asset, or how many scenes were made from a saved one. `clips` counts them by source. */
export function assetUses(
  asset: Asset,
  clips: ReadonlyMap<string, number>,
  scenes: readonly Scene[] = [],
): number {
  if (isSceneAsset(asset)) return scenes.filter(({ assetId }) => assetId === asset.id).length;
  const { src, originalSrc } = asset;
  return clips.get(src) || (originalSrc && clips.get(originalSrc)) || 0;
}

export function useText(uses: number): string {
  return uses ? t('사용 {0}', uses) : t('미사용');
}

/** Kind, size in pixels and length. A sound's picture is only a stand-in. */
export function assetInfoText(asset: Asset): string {
  const { dimensions, video } = asset;
  const parts = [
    kindName(asset),
    dimensions && assetKind(asset) !== 'audio' && `${dimensions.width}×${dimensions.height}`,
    video?.duration && t('{0}초', video.duration.toFixed(2)),
  ];
  return parts.filter(Boolean).join(' · ');
}

/** Kind with length, size in bytes and, where it is given, how often it is used. */
export function assetMeta(asset: Asset, uses?: number): string {
  const seconds = asset.video?.duration.toFixed(2);
  const kind = assetKind(asset);
  const parts = [
    kind === 'audio' && seconds ? t('음성 · {0}초', seconds) : '',
    kind === 'video' && seconds ? t('영상 · {0}초', seconds) : '',
    kind === 'image' || kind === 'scene' || !seconds ? kindName(asset) : '',
    formatBytes(assetSize(asset)),
    uses === undefined ? '' : useText(uses),
  ];
  return parts.filter(Boolean).join(' · ');
}

export type SceneAsset = Asset & { scene: Project };

export function isSceneAsset(asset: Asset | null | undefined): asset is SceneAsset {
  return Boolean(asset?.scene);
}

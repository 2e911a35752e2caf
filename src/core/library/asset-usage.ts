/** Which media files a project still uses, and the project reduced to them. */
import { showsMedia } from '../clips/clips.ts';

import { usedLutIds } from '../effects/looks/lut.ts';
import type { MediaItem, MediaProject } from '../files/media-items.ts';
import { itemSources } from '../graphics/graphic-paint.ts';
import { fontUsers } from '../graphics/text/text-fonts.ts';
import { fileSource } from '../media/media-store.ts';
import type { Asset, Layer, Project } from '../records/project.ts';

/** The files that clips, fonts and saved scenes use, here and in every state of the undo history. */
export function assetUsage(
  project: MediaProject,
  history?: { entries?: readonly MediaProject[] } | null,
): Set<string> {
  const used = new Set<string>();
  const add = (item: MediaItem) => {
    for (const source of itemSources(item)) used.add(fileSource(source));
  };
  const visit = (state: MediaProject) => {
    for (const clip of state.layers ?? []) add(clip);
    for (const font of state.fonts ?? []) add(font);
    for (const asset of state.assets ?? []) {
      if (!asset.scene) continue;
      add(asset);
      visit(asset.scene);
      for (const nested of asset.scene.assets ?? []) add(nested);
    }
  };
  for (const state of [project, ...(history?.entries ?? [])]) visit(state);
  return used;
}

/** The files that a project needs without one of its assets: what others use, and those of all other assets. */
export function filesBeside(project: MediaProject, asset: Asset): Set<string> {
  const assets = (project.assets ?? []).filter(({ id }) => id !== asset.id);
  const files = assetUsage({ ...project, assets });
  for (const source of assets.flatMap(itemSources)) files.add(fileSource(source));
  return files;
}

/** A copy with only the fonts, colour tables and library entries that its clips and scenes use. */
export function usedProject<T extends Partial<Pick<Project, 'layers' | 'tracks' | 'luts'>> & MediaProject>(
  project: T,
): T {
  const { layers = [], tracks } = project;
  const copy = { ...project };
  if (project.fonts) {
    copy.fonts = project.fonts.filter((font) => fontUsers(layers, font.id).length > 0);
  }
  if (project.luts) {
    const ids = usedLutIds({ layers, tracks });
    copy.luts = project.luts.filter((lut) => ids.has(lut.id));
    if (!copy.luts.length) delete copy.luts;
  }
  if (project.assets) {
    const used = assetUsage(copy);
    copy.assets = project.assets.filter((asset: Asset) => used.has(fileSource(asset.src)));
  }
  return copy;
}

/** How many clips of the timeline use each source: a film's picture and its sound are clips, and assets, of their own. */
export function assetUsageCounts({ layers = [] }: MediaProject): Map<string, number> {
  const counts = new Map<string, number>();
  for (const clip of layers) {
    for (const source of new Set(itemSources(clip))) counts.set(source, (counts.get(source) ?? 0) + 1);
  }
  return counts;
}

/** The clips whose media the library doesn't list, one for each source. */
export function missingProjectMedia({ layers = [], assets = [] }: MediaProject): Layer[] {
  const known = new Set(assets.flatMap(({ src, originalSrc }) => [src, originalSrc]));
  const missing = new Map<string, Layer>();
  for (const clip of layers) {
    const { src, originalSrc } = clip;
    // The sound of a film is there when the film is.
    if (!src || missing.has(src) || [src, fileSource(src), originalSrc].some((one) => one && known.has(one)))
      continue;
    if (showsMedia(clip)) missing.set(src, clip);
  }
  return [...missing.values()];
}

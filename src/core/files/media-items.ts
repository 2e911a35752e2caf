/** Everything in a project that names media, nested scenes included, and the files that are behind it. */
import { isRecord } from '../base/checks.ts';
import { itemSources } from '../graphics/graphic-paint.ts';
import { fileSource, isUndrawn, mediaBlob, registerMedia } from '../media/media-store.ts';
import type { Asset, Layer, Project } from '../records/project.ts';

/** A clip, a library asset or a font. */
export type MediaItem = Partial<
  Pick<Layer & Asset, 'name' | 'src' | 'originalSrc' | 'text' | 'shape' | 'dimensions' | 'video' | 'scene'>
>;

export type MediaProject = Partial<Pick<Project, 'layers' | 'assets' | 'fonts'>>;

/** The clips, assets and fonts of a project in this order. Nobody may have checked it yet. */
export function ownItems({ layers, assets, fonts }: MediaProject): MediaItem[] {
  return [layers, assets, fonts].flatMap((list: readonly MediaItem[] | undefined) =>
    Array.isArray(list) ? list.filter(isRecord) : [],
  );
}

/** The same with those of nested scenes, which come before their asset. */
export function* mediaItems(project: MediaProject): Generator<MediaItem> {
  for (const item of ownItems(project)) {
    if (item.scene) yield* mediaItems(item.scene);
    yield item;
  }
}

/** The files that these projects use and that live in this page only, by source. Pictures that are yet to be drawn have none. */
export function backupMedia(projects: Iterable<MediaProject>): Map<string, Blob> {
  const saved = new Map<string, Blob>();
  // Undo steps share what an edit has left alone.
  const seen = new Set<MediaItem>();
  for (const project of projects) {
    for (const item of mediaItems(project)) {
      if (seen.has(item)) continue;
      seen.add(item);
      for (const source of itemSources(item).map(fileSource)) {
        const file = isUndrawn(source) ? null : mediaBlob(source);
        if (file) saved.set(source, file);
      }
    }
  }
  return saved;
}

/** Registers saved files again and tells the new source of each saved one. */
export function restoreMedia(saved: ReadonlyMap<string, Blob>): <S>(source: S) => S | string {
  const sources = new Map<unknown, string>();
  for (const [source, file] of saved) sources.set(source, registerMedia(file));
  return (source) => sources.get(source) ?? source;
}

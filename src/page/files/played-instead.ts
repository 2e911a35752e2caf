/** Another file in the place of one that clips and assets play. */
import { type ImportedSource, stillSource } from '#core/agent/clip-media.ts';
import { normalizeVideo, partWithin } from '#core/clips/playback.ts';
import { showsFile } from '#core/files/file-shapes.ts';
import { mediaItems } from '#core/files/media-items.ts';
import { graphicSources, mapGraphicSources } from '#core/graphics/graphic-paint.ts';
import { shownSize } from '#core/graphics/sprite.ts';
import { fileSource, soundBase, soundOf } from '#core/media/media-store.ts';
import type { Asset, Layer, Project, VideoSettings } from '#core/records/project.ts';

type Item = Layer | Asset;

/**
 * Changes the project, with the scenes in its library. `old` has the sources of the former file, and of a copy that it was played
 * from.
 */
export function playInstead(
  { layers, assets }: Pick<Project, 'layers' | 'assets'>,
  old: readonly (string | undefined)[],
  media: ImportedSource,
): void {
  const isOld = (source: string | undefined) => source !== undefined && old.includes(fileSource(source));
  const still = stillSource(media);
  for (const item of mediaItems({ layers, assets })) {
    if (isOld(item.src)) takeMedium(item as Item, media);
    if (item.originalSrc && isOld(item.originalSrc)) {
      item.originalSrc = sameView(item.originalSrc, media.originalSrc ?? media.src);
    }
    if (still !== null && graphicSources(item).some(isOld)) {
      Object.assign(
        item,
        mapGraphicSources(item, (source) => (isOld(source) ? still : source)),
      );
    }
  }
}

/** What plays the sound of a film goes on with the sound of the new one. */
export function sameView(old: string, source: string): string {
  return (soundBase(old) === null ? null : soundOf(source)) ?? source;
}

function takeMedium(item: Item, { src, originalSrc, dimensions, video, poster }: ImportedSource): void {
  const isSound = soundBase(item.src) !== null;
  if (originalSrc) item.originalSrc = sameView(item.src, originalSrc);
  item.src = sameView(item.src, src);
  if (dimensions && !isSound && showsFile(item)) {
    item.dimensions = shownSize(dimensions, (item as Layer).sprite);
  }
  // One that is still to be made only goes where there is none.
  if (!isSound) delete item.poster;
  if (poster && !isSound) item.poster = poster;
  if (video?.duration) item.video = playedFrom(item.video, video as VideoSettings);
  else if (!isSound) {
    // A picture now, as an animation may become one.
    for (const key of ['video', 'originalSrc'] as const) delete item[key];
  }
}

function playedFrom(before: VideoSettings | undefined, video: VideoSettings): VideoSettings {
  if (!before) return normalizeVideo({ ...video, muted: true });
  const { former: _, ...played } = before;
  const { duration, fps = played.fps } = video;
  return { ...played, duration, fps, ...partWithin(before, duration) };
}

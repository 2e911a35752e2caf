/** Which sounds belong to which pictures, where several tracks show the same film at the same time. */
import type { Layer } from '../records/project.ts';
import { clipEnd, clipStart, clipsByTrack, playsInStep } from './clips.ts';
import { isAudioSource } from './playback.ts';
import { SAME_TIME } from './time-span.ts';

type SameFile = (picture: string, sound: string) => boolean;

/**
 * Whether a sound belongs to a picture: it plays in step with that. Under one that plays backwards it is silent, whatever second of its
 * file it has come to.
 */
export function belongsTo(sound: Layer, picture: Layer, sameFile: SameFile): boolean {
  if (!picture.video?.reverse) return playsInStep(sound, picture, sameFile);
  const { reverse: _, ...forwards } = picture.video;
  const { start = 0, speed = 1, muted } = sound.video ?? {};
  if (muted) forwards.start = start + (clipStart(picture) - clipStart(sound)) * speed;
  return playsInStep(sound, { ...picture, video: forwards }, sameFile);
}

/**
 * The pictures that a sound plays in step with and belongs to: where several tracks show its film, those of the track that it fits
 * best. Copies of a film lie in the same order as the copies of its sound.
 */
export function picturesOf(layers: readonly Layer[], sound: Layer, sameFile: SameFile): Layer[] {
  const seen = layers.filter((picture) => belongsTo(sound, picture, sameFile));
  const rows = [...clipsByTrack(seen).values()];
  if (rows.length < 2) return seen;
  const least = Math.min(...rows.map((row) => misfit(sound, row)));
  const fitting = rows.filter((row) => misfit(sound, row) < least + SAME_TIME);
  const copies = layers.filter(
    (other) => misfit(other, [sound]) < SAME_TIME && belongsTo(other, seen[0]!, sameFile),
  );
  // One sound for several pictures pauses with each of them.
  if (copies.length < fitting.length) return fitting.flat();
  return fitting[Math.min(copies.indexOf(sound), fitting.length - 1)]!;
}

/**
 * The ids of what plays in step with a film or a sound while that lasts: its sounds and their pictures, or parts of those, the first one
 * first.
 */
export function partnersOf(layers: readonly Layer[], clip: Layer, sameFile: SameFile): string[] {
  const sounds = isAudioSource(clip.src)
    ? [clip]
    : layers.filter(
        (sound) => belongsTo(sound, clip, sameFile) && picturesOf(layers, sound, sameFile).includes(clip),
      );
  const [start, end] = [clipStart(clip) + SAME_TIME, clipEnd(clip) - SAME_TIME];
  const partners = new Set(sounds.flatMap((sound) => [sound, ...picturesOf(layers, sound, sameFile)]));
  return [...partners]
    .filter((one) => one !== clip && clipStart(one) < end && clipEnd(one) > start)
    .sort((a, b) => clipStart(a) - clipStart(b))
    .map((one) => one.id);
}

/** How many seconds a sound begins and ends beside a row of pictures. */
function misfit(sound: Layer, row: readonly Layer[]): number {
  const start = Math.min(...row.map(clipStart));
  const end = Math.max(...row.map((clip) => clipEnd(clip)));
  return Math.abs(start - clipStart(sound)) + Math.abs(end - clipEnd(sound));
}

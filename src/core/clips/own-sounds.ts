/** Which sounds belong to the pictures of a track, where another track shows the same film at the same time. */
import type { Layer } from '../records/project.ts';
import { clipEnd, clipStart, clipsByTrack, clipTrackId, playsInStep } from './clips.ts';
import { SAME_TIME } from './time-span.ts';

/**
 * The sounds that play in step with some pictures of one track. What fits those of another track better is their sound. Copies of a
 * film lie in the same order as the copies of its sound.
 */
export function soundsOfRow(
  layers: readonly Layer[],
  pictures: readonly [Layer, ...Layer[]],
  sameFile: (picture: string, sound: string) => boolean,
): Layer[] {
  const own = clipTrackId(pictures[0]);
  return layers.filter((sound) => {
    if (!pictures.some((picture) => playsInStep(sound, picture, sameFile))) return false;
    const seen = layers.filter((picture) => playsInStep(sound, picture, sameFile));
    const rows = [...clipsByTrack(seen)].map(([track, row]) => ({ track, misfit: misfit(sound, row) }));
    if (rows.length === 1) return true;
    const least = Math.min(...rows.map((row) => row.misfit));
    const fitting = rows.filter((row) => row.misfit < least + SAME_TIME).map(({ track }) => track);
    const copies = layers.filter(
      (other) => misfit(other, [sound]) < SAME_TIME && playsInStep(other, seen[0]!, sameFile),
    );
    // One sound for several pictures pauses with each of them.
    if (copies.length < fitting.length) return fitting.includes(own);
    return fitting[Math.min(copies.indexOf(sound), fitting.length - 1)] === own;
  });
}

/** How many seconds a sound begins and ends beside a row of pictures. */
function misfit(sound: Layer, row: readonly Layer[]): number {
  const start = Math.min(...row.map(clipStart));
  const end = Math.max(...row.map((clip) => clipEnd(clip)));
  return Math.abs(start - clipStart(sound)) + Math.abs(end - clipEnd(sound));
}

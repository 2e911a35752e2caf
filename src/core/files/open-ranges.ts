/** Effect ranges without an end of their own, in the form in which documents are stored. */
import type { EffectSegment } from '../records/effects.ts';
import type { StoredProject } from './package.ts';

/** Leaves out the end that follows from the clip, so that it goes on following whoever changes the stored clip. */
export function withOpenEnds<P extends StoredProject>(project: P): P {
  const { layers, tracks } = project;
  return {
    ...project,
    ...(layers && { layers: layers.map(opened) }),
    ...(tracks && {
      tracks: tracks.map((track) =>
        track.effectTracks ? { ...track, effectTracks: track.effectTracks.map(opened) } : track,
      ),
    }),
  };
}

/** A clip or a lane with its ranges. */
function opened<Owner extends { effects?: EffectSegment[] }>(owner: Owner): Owner {
  if (!owner.effects?.some((range) => range.open)) return owner;
  const effects = owner.effects.map((range) => {
    const { open, ...rest } = range;
    return open ? { ...rest, end: null } : range;
  });
  return { ...owner, effects };
}

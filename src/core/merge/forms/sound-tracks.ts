/**
 * Where an agent's document leaves out a film's sound, its track is named after that of the film: another name follows from the film's new
 * track, and is nobody's wish.
 */
import { clipsByTrack } from '../../clips/clips.ts';
import { isAudioSource } from '../../clips/playback.ts';
import type { Project } from '../../records/project.ts';
import { byId, type Sides } from '../sides.ts';

/** Gives the tracks on which only one sound lies their old names in all copies. */
export function keepSoundTracks([base, ...others]: Sides): void {
  const before = soundTracks(base);
  const old = byId(base.tracks);
  for (const side of others) {
    const tracks = byId(side.tracks);
    for (const [id, name] of soundTracks(side)) {
      const was = before.get(id);
      const track = tracks.get(name);
      if (!was || !track || old.has(name) || tracks.has(was)) continue;
      track.id = was;
      for (const clip of side.layers) if (clip.id === id) clip.trackId = was;
    }
  }
}

/** By the ids of the sounds. */
function soundTracks({ layers }: Project): Map<string, string> {
  const alone = [...clipsByTrack(layers)].filter(([, clips]) => clips.length === 1);
  return new Map(
    alone.flatMap(([track, [clip]]): [string, string][] =>
      isAudioSource(clip!.src) ? [[clip!.id, track]] : [],
    ),
  );
}

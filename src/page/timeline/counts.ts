/** How much lies under tracks, clips and groups: the small numbers on their heads and bars. */
import { clipTrackId } from '#core/clips/clips.ts';
import { indexed } from '#core/clips/project-index.ts';
import { groupDescendants } from '#core/document/group-model.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';

/** The effect ranges on all lanes of a track. */
export function effectCountOf(track: Track): number {
  return (track.effectTracks ?? []).reduce((count, lane) => count + lane.effects.length, 0);
}

/** The effect ranges of a clip on the lanes of its own track. */
export function clipEffectCount({ tracks = [] }: Pick<Project, 'tracks'>, clip: Layer): number {
  const counts = indexed(tracks, 'effectCounts', countRanges) ?? countRanges(tracks);
  return counts.get(`${clipTrackId(clip)} ${clip.id}`) ?? 0;
}

/** By the ids of the track and the clip, which hold no blanks. */
function countRanges(tracks: readonly Track[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { id, effectTracks = [] } of tracks) {
    for (const { effects } of effectTracks) {
      for (const { clipId } of effects) {
        const key = `${id} ${clipId}`;
        counts.set(key, (counts.get(key) ?? 0) + 1);
      }
    }
  }
  return counts;
}

export interface GroupStats {
  /** The tracks at every depth inside the group. */
  tracks: number;
  /** The group's own effect ranges. */
  effects: number;
}

export function groupStats(project: Pick<Project, 'layers' | 'tracks'>, group: Layer): GroupStats {
  const tracks = new Set(groupDescendants(project, group.id).map(clipTrackId));
  return { tracks: tracks.size, effects: clipEffectCount(project, group) };
}

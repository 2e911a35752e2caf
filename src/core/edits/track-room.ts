/** Whether a track has room at a time, and new tracks for what finds none. */
import { definedOnly } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { leastOverlap, projectSeconds, type Span, spansOverlap } from '../clips/time-span.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, Project, Track } from '../records/project.ts';

export function spanOf(clip: Layer, project: Project): Span {
  return { start: clipStart(clip), end: clipEnd(clip, projectSeconds(project)) };
}

/** Whether no clip on the track, but for the excepted ones, touches the time. */
export function trackIsFree(
  project: Project,
  trackId: string,
  range: Span,
  except: readonly string[] = [],
): boolean {
  const least = leastOverlap(project);
  return !project.layers.some(
    (clip) =>
      clipTrackId(clip) === trackId &&
      !except.includes(clip.id) &&
      spansOverlap(range, spanOf(clip, project), least),
  );
}

/**
 * What the track of a copied clip takes over from the old one, so that the clip is as loud or hidden there as before. It isn't
 * listened to alone: it may lie in another film, which would fall silent.
 */
export const copiedSettings = ({ visible, gain, pan, role }: Track) =>
  definedOnly({ visible, gain, pan, role });

/** The same for a clip that is moved, which is still heard where only its old track was. */
export const movedSettings = (track: Track) => definedOnly({ ...copiedSettings(track), solo: track.solo });

export function addTrack(project: Project, fields: NameFields & Partial<Track>): Track {
  const track: Track = { id: `track-${crypto.randomUUID()}`, ...fields, effectTracks: [] };
  project.tracks = [...(project.tracks ?? []), track];
  return track;
}

/** The stacking order of tracks. Documents list them back to front, people see them front to back. */
import { clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { nameFields } from '../clips/names.ts';
import type { Layer, Track } from '../records/project.ts';

export interface TrackView extends Track {
  /** The track's clips, the frontmost first. */
  clips: Layer[];
}

/** The clips of each track, the frontmost track and clip first. */
export function timelineTracks(layers: readonly Layer[]): Layer[][] {
  return [...clipsByTrack(layers.toReversed()).values()];
}

/** Puts the clips of track `from` in front of those of track `to`, or behind them with `after`. */
export function reorderTracks(layers: Layer[], from: string, to: string, after = false): Layer[] {
  const groups = timelineTracks(layers);
  const moved = moveBeside(groups, (group) => clipTrackId(group[0]!), from, to, after);
  return moved === groups ? layers : moved.flat().reverse();
}

/** The same for the list of tracks. */
export function reorderTrackDefinitions(tracks: Track[], from: string, to: string, after = false): Track[] {
  const frontFirst = tracks.toReversed();
  const moved = moveBeside(frontFirst, (track) => track.id, from, to, after);
  return moved === frontFirst ? tracks : moved.toReversed();
}

/** The list itself when there is nothing to move. */
function moveBeside<T>(list: T[], idOf: (item: T) => string, from: string, to: string, after: boolean): T[] {
  const item = list.find((candidate) => idOf(candidate) === from);
  if (!item || from === to || !list.some((candidate) => idOf(candidate) === to)) return list;
  const rest = list.filter((candidate) => candidate !== item);
  const place = rest.findIndex((candidate) => idOf(candidate) === to);
  return rest.toSpliced(after ? place + 1 : place, 0, item);
}

/** The clips from the backmost track to the frontmost one. Those without a listed track lie in front. */
export function inTrackOrder(clips: readonly Layer[], tracks: readonly Track[] = []): Layer[] {
  const places = new Map(tracks.map(({ id }, place) => [id, place]));
  const placeOf = (clip: Layer) => places.get(clipTrackId(clip)) ?? places.size;
  return clips.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The tracks with their clips, the frontmost first. Clips without a listed track get one in front. */
export function trackGroups(layers: readonly Layer[], tracks: readonly Track[] = []): TrackView[] {
  const clips = clipsByTrack(layers);
  const all = [...tracks];
  const listed = new Set(tracks.map((track) => track.id));
  for (const [id, [first]] of clips) if (!listed.has(id)) all.push({ id, ...nameFields(first!) });
  return all.reverse().map((track) => ({ ...track, clips: clips.get(track.id)?.reverse() ?? [] }));
}

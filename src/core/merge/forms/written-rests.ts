/**
 * A film that a person has placed lies in a group with its sound. Agents take a pause out of it by ending the group earlier, and adding the file
 * again from behind that, by itself or in a group like the first one. What they have added becomes what the editor leaves behind a cut: another
 * group with the whole film. So the other side's work reaches it, and nobody takes it for a new clip that has made room.
 */
import { roundTo } from '../../base/checks.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { clipSpan, projectSeconds, SAME_TIME, timeRange } from '../../clips/time-span.ts';
import { groupDescendants } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { splitGroup } from '../../edits/groups/group-edit.ts';
import { shiftClip } from '../../edits/ripple.ts';
import { fileSource } from '../../media/media-store.ts';
import type { Layer, Project, Track } from '../../records/project.ts';
import { isHeld } from '../cuts/cuts-since.ts';
import { isSameDelta } from '../joined-times.ts';
import { MOST_ROOMS } from '../places/film-histories.ts';
import { bothWays, byId, clipsById, lanesOf, type Sides } from '../sides.ts';

const USUAL = { x: 0, y: 0, scale: 1 };

export function groupRests([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const added = addedFilms(side, clipsById([base])[0]);
    if (!added.length) continue;
    // So many may look like clips that have made room. More of them take long.
    const isFew = added.length <= MOST_ROOMS;
    const files = new Set(added.map(({ film }) => film.src));
    const films = base.layers.filter(({ groupId, src }) => groupId && files.has(src) && !isAudioSource(src));
    for (const { id } of films) {
      const placed = placedFilm(base, id);
      const isMet = placed && isStillIn(other, placed) && (isFew || hasWorkedOn(placed, other));
      if (isMet) cutLike(side, placed, added);
    }
  }
}

/** A film that lies in a group with nothing else but its sound. */
interface PlacedFilm {
  group: Layer;
  film: Layer;
  sound: Layer | undefined;
  /** The tracks that are there with it. */
  tracks: ReadonlyMap<string, Track>;
}

function placedFilm(base: Project, id: string): PlacedFilm | undefined {
  const before = clipsById([base])[0];
  const film = before.get(id)!;
  const group = before.get(film.groupId ?? '');
  if (!group || group.groupId) return undefined;
  const [sound, ...others] = groupDescendants(base, group.id).filter((clip) => clip !== film);
  const isAlone = !others.length && (!sound || fileSource(sound.src) === film.src);
  return isAlone ? { group, film, sound, tracks: byId(base.tracks) } : undefined;
}

/** A film that one side has added. */
interface AddedFilm {
  /** What lies on the timeline: the film, or a group that holds nothing else but its sound. */
  clip: Layer;
  film: Layer;
  sound: Layer | undefined;
}

function addedFilms(side: Project, before: ReadonlyMap<string, Layer>): AddedFilm[] {
  const added = side.layers.filter(({ id, groupId, partOf }) => !groupId && !partOf && !before.has(id));
  const sounds = added.filter(({ src }) => isAudioSource(src));
  return added.flatMap((clip) => {
    const held = clip.group ? side.layers.filter(({ groupId }) => groupId === clip.id) : [clip, ...sounds];
    const film = held.find(({ src, video }) => video && !isAudioSource(src));
    if (!film) return [];
    const isHeardWith = (other: Layer) =>
      isSameDelta(clipStart(other), clipStart(film)) &&
      isAudioSource(other.src) &&
      fileSource(other.src) === film.src;
    const sound = held.find(isHeardWith);
    return clip.group && held.length > (sound ? 2 : 1) ? [] : [{ clip, film, sound }];
  });
}

/** Whether one side has changed a group or what it holds. */
function hasWorkedOn({ group, film, sound }: PlacedFilm, side: Project): boolean {
  const held = sound ? [film, sound] : [film];
  const now = clipsById([side])[0];
  return (
    groupDescendants(side, group.id).length > held.length ||
    [group, ...held].some((clip) => !projectEqual(clip, now.get(clip.id)))
  );
}

/** Whether what is left of the film lies in its group, and plays at the pace of that. */
function isStillIn(side: Project, { group, film, sound }: PlacedFilm): boolean {
  const now = clipsById([side])[0];
  const inside = groupDescendants(side, group.id);
  return (sound ? [film, sound] : [film]).every((clip) => {
    const [left, around] = [clip, group].map(({ id }) => now.get(id));
    if (!left) return true;
    if (around && !isAudioSource(clip.src) && !inside.includes(left)) return false;
    const pace = around ? contentRate(around) / contentRate(group) : 1;
    return isSameDelta(contentRate(clip) * pace, contentRate(left));
  });
}

/** Puts groups in the place of what goes on with a film behind the end of its group. */
function cutLike(side: Project, placed: PlacedFilm, added: readonly AddedFilm[]): void {
  const now = clipsById([side])[0];
  const [group, film, sound] = [placed.group, placed.film, placed.sound].map((clip) =>
    now.get(clip?.id ?? ''),
  );
  if (!group || !film?.video || isHeld(film)) return;
  const [first, speed] = [contentStart(film), contentRate(film)];
  const [begin, left] = [clipStart(group), clipEnd(group)];
  const shown = first + (clipEnd(placed.group) - clipStart(placed.film)) * speed;
  for (const { clip: rest, film: again, sound: itsSound } of added.filter(
    (one) => one.film.src === film.src,
  )) {
    // Where the film's sound lies outside, that of the rest does.
    const heard = sound && itsSound;
    if (rest.group && itsSound && !sound) continue;
    const second = contentStart(again) + (clipStart(rest) - clipStart(again)) * speed;
    const from = clipStart(film) + (second - first) / speed;
    // What the film didn't show before is another one.
    if (from < left - SAME_TIME || second > shown - SAME_TIME || !isInPlace([rest, again], [group, film]))
      continue;
    if (![rest, again].every((clip) => isLike(clip, film, side)) || (heard && !isLike(heard, sound!, side)))
      continue;
    // The editor cuts at whole frames.
    const { start, end } = clipSpan(rest, projectSeconds(side));
    const [cut, next, last] = [from, start, end].map((time) => roundTo(time, side.fps)) as [
      number,
      number,
      number,
    ];
    const clipOf = (id: string) => side.layers.find((clip) => clip.id === id)!;
    const gone = new Set([rest.id, again.id, heard?.id]);
    side.layers = side.layers.filter(({ id }) => !gone.has(id));
    // The tracks of what the group held, and that of the sound, were made for those.
    side.tracks = side.tracks?.filter(
      ({ id, groupId }) =>
        groupId !== rest.id &&
        (id !== heard?.trackId ||
          placed.tracks.has(id) ||
          side.layers.some((clip) => clipTrackId(clip) === id)),
    );
    clipOf(group.id).timing = timeRange(begin, cut + last - next);
    splitGroup(side, group.id, cut, { partId: rest.id, mayLeaveScenes: true });
    clipOf(group.id).timing = timeRange(begin, left);
    clipOf(rest.id).trackId = clipTrackId(rest);
    shiftClip(side, clipOf(rest.id), next - cut);
  }
}

/** Whether a clip plays its file as the film or its sound does, at another time, and has no effects. */
function isLike({ id, video, effects }: Layer, played: Layer, side: Project): boolean {
  const settings = { ...played.video, ...video, start: played.video!.start, end: played.video!.end };
  return (
    projectEqual(settings, played.video) &&
    !effects?.length &&
    !lanesOf(side).some((lane) => lane.effects.some(({ clipId }) => clipId === id))
  );
}

/** Whether a film, by itself or in a group, stands where another one does in its group. */
function isInPlace([clip, film]: readonly [Layer, Layer], [group, placed]: readonly [Layer, Layer]): boolean {
  const placesOf = (...clips: Layer[]) =>
    clips.map(({ placement }) => ({ ...USUAL, ...placement })).filter((place) => !projectEqual(place, USUAL));
  return projectEqual(placesOf(...new Set([clip, film])), placesOf(group, placed));
}

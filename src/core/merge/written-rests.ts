/**
 * A film that a person has placed lies in a group with its sound. Agents take a pause out of it by ending the group earlier, and adding the file
 * again from behind that. Where the other side has worked on the film, the new clip becomes what the editor leaves behind a cut: another group
 * with the whole film, so that the other side's work reaches it.
 */
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { clipContent, contentRate } from '../clips/content.ts';
import { isAudioSource } from '../clips/playback.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { groupDescendants } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import { splitGroup } from '../edits/groups/group-edit.ts';
import { shiftClip } from '../edits/ripple.ts';
import { fileSource } from '../media/media-store.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { isHeld } from './cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { bothWays, byId, clipsById, lanesOf, type Sides } from './sides.ts';

const USUAL = { x: 0, y: 0, scale: 1 };

export function groupRests([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const before = clipsById([base])[0];
    const isNew = (clip: Layer) => clip.video && !clip.groupId && !clip.partOf && !before.has(clip.id);
    const added = side.layers.filter(isNew);
    if (!added.length) continue;
    const old = byId(base.tracks);
    const files = new Set(added.map(({ src }) => src));
    for (const film of base.layers) {
      const group = before.get(film.groupId ?? '');
      if (!group || group.groupId || !files.has(film.src) || isAudioSource(film.src)) continue;
      const held = groupDescendants(base, group.id);
      const [sound, ...others] = held.filter((clip) => clip !== film);
      const isAlone = !others.length && (!sound || fileSource(sound.src) === film.src);
      if (isAlone && hasWorkedOn(group, held, other)) cutLike(side, { group, film, sound, old }, added);
    }
  }
}

/** Whether one side has changed a group or what it holds. The film still lies there, and all plays as much of its file at the group's pace. */
function hasWorkedOn(group: Layer, held: readonly Layer[], side: Project): boolean {
  const now = clipsById([side])[0];
  const inside = groupDescendants(side, group.id);
  const isWhole = (clip: Layer) => {
    const [left, around] = [clip, group].map(({ id }) => now.get(id));
    const isSound = isAudioSource(clip.src);
    if (!left) return !around || isSound;
    if (around && !isSound && !inside.includes(left)) return false;
    const [was, is] = [clipContent(clip, 0), clipContent(left, 0)];
    const pace = around ? contentRate(around) / contentRate(group) : 1;
    return (
      isSameDelta(was.start, is.start) &&
      isSameDelta(was.end, is.end) &&
      isSameDelta(was.rate * pace, is.rate)
    );
  };
  return (
    (inside.length > held.length || [group, ...held].some((clip) => !projectEqual(clip, now.get(clip.id)))) &&
    held.every(isWhole)
  );
}

interface PlacedFilm {
  group: Layer;
  film: Layer;
  sound: Layer | undefined;
  /** The tracks that were there before. */
  old: ReadonlyMap<string, Track>;
}

/** Puts groups in the place of the new clips that go on with a film behind the end of its group. */
function cutLike(side: Project, placed: PlacedFilm, added: readonly Layer[]): void {
  const now = clipsById([side])[0];
  const [group, film, sound] = [placed.group, placed.film, placed.sound].map((clip) =>
    now.get(clip?.id ?? ''),
  );
  if (!group || !film?.video || isHeld(film)) return;
  const { old } = placed;
  const { start: first, speed } = film.video;
  const [begin, left] = [clipStart(group), clipEnd(group)];
  const shown = first + (clipEnd(placed.group) - clipStart(placed.film)) * speed;
  for (const rest of added.filter(({ src }) => src === film.src)) {
    const second = rest.video!.start;
    const from = clipStart(film) + (second - first) / speed;
    const heard = added.find(
      (clip) => clip.src === sound?.src && isSameDelta(clipStart(clip), clipStart(rest)),
    );
    // What the film didn't show before is another one.
    if (from < left - SAME_TIME || second > shown - SAME_TIME || !isInPlace(rest, film, group)) continue;
    if (!isLike(rest, film, side) || (heard && !isLike(heard, sound!, side))) continue;
    const length = clipEnd(rest) - clipStart(rest);
    const clipOf = (id: string) => side.layers.find((clip) => clip.id === id)!;
    side.layers = side.layers.filter(({ id }) => id !== rest.id && id !== heard?.id);
    // The track of the sound was made for that.
    side.tracks = side.tracks?.filter(
      ({ id }) =>
        id !== heard?.trackId || old.has(id) || side.layers.some((clip) => clipTrackId(clip) === id),
    );
    clipOf(group.id).timing = timeRange(begin, from + length);
    splitGroup(side, group.id, from, { partId: rest.id, mayLeaveScenes: true });
    clipOf(group.id).timing = timeRange(begin, left);
    clipOf(rest.id).trackId = clipTrackId(rest);
    shiftClip(side, clipOf(rest.id), clipStart(rest) - from);
  }
}

/** Whether a clip plays its file as the film or its sound does, at another time. */
function isLike({ id, video, effects }: Layer, played: Layer, side: Project): boolean {
  const settings = { ...played.video, ...video, start: played.video!.start, end: played.video!.end };
  return (
    projectEqual(settings, played.video) &&
    !effects?.length &&
    !lanesOf(side).some((lane) => lane.effects.some(({ clipId }) => clipId === id))
  );
}

/** Whether a clip stands where the film does in its group. */
function isInPlace(clip: Layer, film: Layer, group: Layer): boolean {
  const [own, inner, outer] = [clip, film, group].map(({ placement }) => ({ ...USUAL, ...placement }));
  return [
    [inner, outer],
    [outer, inner],
  ].some(([one, other]) => projectEqual(one, USUAL) && projectEqual(own, other));
}

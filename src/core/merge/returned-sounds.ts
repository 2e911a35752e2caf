/**
 * A film and its sound are two clips, and whoever moves or freezes the film does so to the sound that plays with it. One side may
 * have brought the sound back to its film meanwhile, as who undoes an edit of it does: then it plays with the film in all copies.
 */
import { clone } from '../base/clone.ts';
import { derivedId } from '../base/ids.ts';
import { clipStart, clipTrackId, pictureFor, playsInStep } from '../clips/clips.ts';
import { contentStart } from '../clips/content.ts';
import { isAudioSource } from '../clips/playback.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { groupAncestors, isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import { dissolveGroup, moveGroupMembers } from '../edits/groups/group-levels.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { shiftClip } from '../edits/ripple.ts';
import { fileSource } from '../media/media-store.ts';
import type { Layer, Project } from '../records/project.ts';
import { cutsSince, familyOf, isHeld } from './cuts/cuts-since.ts';
import { makeCut } from './cuts/make-cut.ts';
import { playsBack } from './forms/played-files.ts';
import { deltaOf, isSameDelta, isUnmoved, timeIn, timesIn } from './joined-times.ts';
import { unplaced } from './shared-deletions.ts';
import { bothWays, byId, clipsById, type Sides } from './sides.ts';

const isFileOf = (picture: string, sound: string) => fileSource(sound) === picture;

/**
 * Who takes a film or its sound out of their group leaves both where they play, in step. So it has left the group in all copies, after what the
 * other side has done to that.
 */
export function sharePartings([base, ...sides]: Sides): void {
  const held = base.layers.filter(({ groupId, video }) => groupId && video);
  if (!held.length) return;
  const before = byId(base.layers);
  leaveAlike(base, held, clipsById(sides));
  for (const [side, other] of bothWays(sides)) {
    const [own, theirs] = clipsById([side, other]);
    // What was put into a group meanwhile that is dissolved leaves it with the rest.
    const filled = new Set(
      side.layers.flatMap(({ id, groupId }) =>
        groupId && before.get(id)?.groupId !== groupId ? groupId : [],
      ),
    );
    /** Whether a group is gone with all that it held. */
    const isDeleted = (id: string | undefined) =>
      before.has(id!) &&
      !own.has(id!) &&
      base.layers.every((clip) => clip.groupId !== id || !own.has(clip.id));
    // Of a group that was cut before, each half can be dissolved by itself.
    const halved = new Set(
      other.layers.flatMap((clip) => (isGroup(clip) && !before.has(clip.id) ? familyOf(clip) : [])),
    );
    const parted = held.filter((clip) => {
      const [now, gone] = [own.get(clip.id), theirs.get(clip.id)];
      if (halved.has(clip.groupId!) && !theirs.has(clip.groupId!)) return false;
      if (filled.has(clip.groupId!) && !theirs.has(clip.groupId!)) return false;
      // Where this side has deleted the group into which it was put, it stays in its own.
      if (isDeleted(gone?.groupId)) return false;
      // Within its group it may lie in another one by now.
      const isGone = gone && !groupAncestors(other, gone).some(({ id }) => id === clip.groupId);
      return isGone && now?.groupId === clip.groupId && hasPartner(clip, base);
    });
    if (!parted.length) continue;
    const dissolved = new Set(parted.map(({ groupId }) => groupId!).filter((id) => !theirs.has(id)));
    const emptied = new Set(base.layers.flatMap(({ id, groupId }) => (theirs.has(id) ? [] : groupId)));
    const ungrouped = new Set([...dissolved].filter((id) => !emptied.has(id)));
    const copies = [base, side].map((project) => ({ ...project }));
    /** The groups around their own in which clips have stayed: they still move with those. */
    const homes = new Map(
      parted.map((clip) => {
        const [here, there] = [
          groupAncestors(side, own.get(clip.id)!),
          groupAncestors(other, theirs.get(clip.id)!),
        ].map(byId);
        const home = groupAncestors(base, clip).find(({ id }) => here!.has(id) && there!.has(id));
        return [clip, home?.id];
      }),
    );
    const stages = byId(
      parted.flatMap((clip) =>
        theirs.get(clip.id)!.groupId === homes.get(clip) ? [] : (before.get(clip.groupId!) ?? []),
      ),
    );
    try {
      for (const copy of copies) {
        for (const home of new Set(homes.values())) {
          const leaving = parted.filter((clip) => homes.get(clip) === home);
          const groups = new Map(leaving.map(({ id, groupId }) => [id, groupId]));
          // What was cut off them meanwhile goes along.
          const isLeaving = (clip: Layer) =>
            clip.groupId && groups.get(before.has(clip.id) ? clip.id : familyOf(clip)) === clip.groupId;
          const ids = copy.layers.flatMap((clip) => (isLeaving(clip) ? clip.id : []));
          partFrom(stages, copy, ids, home);
        }
        const left = new Set(copy.layers.map(({ groupId }) => groupId));
        removeClips(
          copy,
          [...dissolved].filter((id) => !left.has(id)),
        );
        // Who has dissolved a group that was cut meanwhile, and deleted nothing of it, means both halves.
        const halves = copy.layers.filter(
          (clip) => isGroup(clip) && !before.has(clip.id) && ungrouped.has(familyOf(clip)),
        );
        for (const { id } of halves) dissolveGroup(copy, id);
      }
    } catch {
      // It would lie too far outside, or leave its scene.
      continue;
    }
    for (const [index, project] of [base, side].entries()) Object.assign(project, copies[index]);
  }
}

/**
 * Takes clips out of their groups. Those that go into others are to move on the canvas with these, so the groups that they leave, the `stages`, stand
 * where they did at first until then.
 */
function partFrom(
  stages: ReadonlyMap<string, Layer>,
  project: Project,
  ids: readonly string[],
  home: string | null = null,
): void {
  const now = byId(project.layers.filter(({ id }) => stages.has(id)));
  const placeLike = (groups: ReadonlyMap<string, Layer>) => {
    project.layers = project.layers.map((clip) =>
      groups.has(clip.id) ? { ...clip, placement: groups.get(clip.id)!.placement } : clip,
    );
  };
  placeLike(stages);
  moveGroupMembers(project, ids, home);
  placeLike(now);
}

/** What both have taken out of its group has left that in the base, too. */
function leaveAlike(
  base: Project,
  held: readonly Layer[],
  sides: readonly ReadonlyMap<string, Layer>[],
): void {
  const ids = held.flatMap(({ id }) =>
    sides.every((clips) => clips.has(id) && !clips.get(id)!.groupId) ? id : [],
  );
  const copy = { ...base };
  try {
    if (ids.length) moveGroupMembers(copy, ids, null);
    Object.assign(base, copy);
  } catch {
    // It would lie too far outside, or leave its scene.
  }
}

/** Whether a film plays in step with its sound in the same group, or a sound with its film. */
function hasPartner(clip: Layer, { layers }: Project): boolean {
  return layers.some(
    (other) =>
      other.groupId === clip.groupId &&
      (playsInStep(clip, other, isFileOf) || playsInStep(other, clip, isFileOf)),
  );
}

/** `inStep` are the films that played with their sounds before `shareEdits` did what both have done to one of them. */
export function returnSounds([base, ...sides]: Sides, inStep: ReadonlySet<string>): void {
  for (const [side, other] of bothWays(sides)) {
    returnFilms([base, side, other]);
    const [before, now, theirs] = [base, side, other].map(({ layers }) => byId(layers));
    const isLeft = (id: string, copy: ReadonlyMap<string, Layer>) => {
      const [was, is] = [before!.get(id), copy.get(id)];
      return was && is && isUnmoved(was, is) && was.groupId === is.groupId;
    };
    const films = base.layers.filter(({ id, video }) => video && now!.has(id) && !isLeft(id, theirs!));
    if (!films.length || side.layers.every(({ id }) => isLeft(id, now!))) continue;
    const [sounds, known] = [soundsByFile(side), soundsByFile(base)];
    for (const film of films) {
      const seen = now!.get(film.id)!;
      const sound = soundOf(seen, sounds);
      if (!sound || (isLeft(film.id, now!) && isLeft(sound.id, now!))) continue;
      const [old, heard] = [before!, theirs!].map((copy) => copy.get(sound.id));
      if (soundOf(film, known) || seen.groupId !== film.groupId) continue;
      // In a group by itself it wouldn't be heard where its film is.
      if (old && old.groupId !== sound.groupId) continue;
      const parts = partsOf(film, [base, other]);
      // They have never played apart. The other side has only pushed the film, and not its sound.
      if (parts?.length === 1 && inStep.has(film.id) && isInOrder(film, base, theirs!)) continue;
      const isKept = old !== undefined && heard !== undefined && isLeft(sound.id, theirs!);
      if (!parts || !(isKept || projectEqual(old, heard) || hasFollowed([old, heard], film, parts))) continue;
      // Either may sound otherwise, too.
      const [was, is] = [old, heard].map((clip) => playedWith(film, isKept ? clip! : sound));
      putIn(base, was!, side);
      putIn(other, is!, side);
      followFilm([base, other], is!, film, parts);
    }
  }
}

/** Whether a clip still lies between the same ones of its track. */
function isInOrder(clip: Layer, { layers }: Project, now: ReadonlyMap<string, Layer>): boolean {
  const isLater = (a: Layer, b: Layer) => clipStart(a) > clipStart(b);
  return layers.every((other) => {
    const next = clipTrackId(other) === clipTrackId(clip) ? now.get(other.id) : undefined;
    return !next || isLater(next, now.get(clip.id)!) === isLater(other, clip);
  });
}

/** A film that one side has brought back to its sound lies where the other one has moved that. */
function returnFilms([base, side, other]: Sides): void {
  const [before, theirs] = clipsById([base, other]);
  const isBack = ({ id, src, video }: Layer) =>
    video && !isAudioSource(src) && !before.has(id) && !theirs.has(id);
  const films = side.layers.filter(isBack);
  if (!films.length) return;
  const sounds = soundsByFile(side);
  for (const film of films) {
    const sound = soundOf(film, sounds);
    const [old, heard] = [before, theirs].map((copy) => sound && copy.get(sound.id));
    // A new group around the sound holds the film no more than before.
    const home = heard?.groupId && before.has(heard.groupId) ? heard.groupId : undefined;
    if (!sound || !old || !heard || !isUnmoved(old, sound) || home !== film.groupId) continue;
    // Where the sound had its film, another one is a copy of that.
    if (pictureFor(base.layers, old, isFileOf).length) continue;
    const [was, is] = [timesIn(old, base), timesIn(heard, other)];
    const delta = deltaOf(was, is);
    // Drawn to where it began, a trimmed one was not moved for its own sake.
    if (!delta || !isSameDelta(was.rate, is.rate) || isSameDelta(was.span.start, is.span.start)) continue;
    const rowOf = (clip: Layer) =>
      base.layers.filter(
        (one) => one.id !== clip.id && clipTrackId(one) === clipTrackId(clip) && theirs.has(one.id),
      );
    const isAlong = (one: Layer) =>
      isSameDelta(deltaOf(timesIn(one, base), timesIn(theirs.get(one.id)!, other)), delta);
    // Where the whole row of sounds has moved, the film stays in its own.
    if (rowOf(old).some(isAlong) && !rowOf(film).every(isAlong)) continue;
    for (const copy of [base, other]) putIn(copy, film, side);
    shiftClip(other, byId(other.layers).get(film.id)!, delta);
  }
}

/** The sounds of films that are clips of their own, by the films' files and the milliseconds at which they begin. */
type Sounds = ReadonlyMap<string, ReadonlyMap<number, readonly Layer[]>>;

const millisecond = (clip: Layer) => Math.round(clipStart(clip) * 1000);

export function soundsByFile({ layers }: Project): Sounds {
  const sounds = new Map<string, Map<number, Layer[]>>();
  for (const clip of layers) {
    const file = clip.video ? `${fileSource(clip.src)}` : clip.src;
    if (file === clip.src) continue;
    const known = sounds.get(file) ?? new Map<number, Layer[]>();
    sounds.set(file, known);
    const time = millisecond(clip);
    known.set(time, [...(known.get(time) ?? []), clip]);
  }
  return sounds;
}

/** The clip with a film's sound, as long as it plays with that. */
export function soundOf(film: Layer, sounds: Sounds): Layer | undefined {
  const isPlayed = (sound: Layer) =>
    isSameDelta(clipStart(sound), clipStart(film)) && pictureFor([film], sound, () => true).length > 0;
  const known = sounds.get(film.src);
  const time = millisecond(film);
  return known && [time, time - 1, time + 1].flatMap((near) => known.get(near) ?? []).find(isPlayed);
}

/** Whether a sound has only moved with the part of its film that it plays with. */
function hasFollowed(
  [was, is]: readonly (Layer | undefined)[],
  film: Layer,
  parts: readonly Layer[],
): boolean {
  const isHeard = (sound: Layer, picture: Layer) => playsInStep(sound, picture, () => true);
  return (
    was !== undefined &&
    is !== undefined &&
    projectEqual(unplaced(was), unplaced(is)) &&
    isHeard(was, film) &&
    parts.some((part) => isHeard(is, part))
  );
}

/** What one side has made of a film, if that plays as fast as before: another speed is one of the film alone, and so is a trim. */
function partsOf(film: Layer, [base, side]: readonly [Project, Project]): Layer[] | undefined {
  const known = byId(base.layers);
  const parts = side.layers
    .filter((clip) => clip.id === film.id || (familyOf(clip) === familyOf(film) && !known.has(clip.id)))
    .filter((clip) => !isHeld(clip))
    .map((clip) => timesIn(clip, side))
    .sort((a, b) => a.from - b.from);
  const was = timesIn(film, base);
  let { from } = was;
  for (const part of parts) {
    const goesOn = part.rate === was.rate && part.from > from - SAME_TIME;
    if (!goesOn || playsBack(part.clip) || part.clip.groupId !== film.groupId) return undefined;
    from = part.to;
  }
  return parts.length ? parts.map(({ clip }) => clip) : undefined;
}

/** A copy of a sound that plays when a film does, and as fast. */
function playedWith({ timing, video }: Layer, sound: Layer): Layer {
  const { start, end, speed } = video!;
  return { ...clone(sound), timing: clone(timing!), video: { ...clone(sound.video!), start, end, speed } };
}

/** Puts a sound into a copy in place of what that has of it, on the track that it has on the side which has brought it back. */
function putIn(project: Project, sound: Layer, side: Project): void {
  const place = project.layers.findIndex(({ id }) => id === sound.id);
  project.layers = project.layers.toSpliced(
    place < 0 ? project.layers.length : place,
    place < 0 ? 0 : 1,
    clone(sound),
  );
  const track = side.tracks?.find(({ id }) => id === clipTrackId(sound));
  if (!track || !project.tracks) return;
  const own = project.tracks.find(({ id }) => id === track.id);
  if (!own) project.tracks = [...project.tracks, { ...clone(track), effectTracks: [] }];
  else if (track.groupId) own.groupId = track.groupId;
  else delete own.groupId;
}

/** Cuts and moves a sound as its film was. */
function followFilm(
  [base, side]: readonly [Project, Project],
  sound: Layer,
  film: Layer,
  parts: readonly Layer[],
): void {
  const nameOf = (id: string) => (id === film.id ? sound.id : derivedId(id, '-audio'));
  const cuts = cutsSince(base, side).filter(({ whole }) => whole === familyOf(film));
  for (const { still: _, ...cut } of cuts.sort((a, b) => b.from - a.from)) {
    const whole = familyOf(sound);
    makeCut(side, { ...cut, whole, part: nameOf(cut.part), names: {}, pause: 0 }, new Set());
  }
  const heard = byId(side.layers);
  for (const part of parts) {
    const clip = heard.get(nameOf(part.id));
    // The film may have been trimmed, which leaves the sound as it is, also where the film was drawn back to where it began.
    if (clip && !isSameDelta(clipStart(clip), clipStart(part)))
      shiftClip(side, clip, timeIn(timesIn(part, side), contentStart(clip)) - clipStart(clip));
  }
}

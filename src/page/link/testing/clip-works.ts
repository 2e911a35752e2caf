/** For tests: edits that bring, take and move whole clips. */

import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { growProject, projectSeconds, SAME_TIME } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { copyClips, pasteClips } from '#core/edits/clipboard.ts';
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { removeClips } from '#core/edits/remove-clips.ts';
import { applyShifts, rippleShifts } from '#core/edits/ripple.ts';
import { soundId } from '#core/edits/split-sound.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';
import {
  anyClip,
  hiddenLike,
  isNamed,
  type Kind,
  need,
  onGrid,
  ownTrack,
  picture,
  type Run,
} from './work-parts.ts';

/** Pictures and sounds have tracks of their own. */
const isPictureOutside = (clip: Layer) => !clip.groupId && !isAudioSource(clip.src);

/** Where a new member goes. A group that shows less than it did grows again, but not over what was cut off it. */
function homeAt(copy: Copy, group: string, from: number, side: Side): Layer {
  // Looks at the group as it is now. When it was cut, or is itself what a cut left, the member
  // belongs to the piece that shows its moment. The added 0.1 moves the probe off a boundary: for
  // a cut at 2 and a member from 2, it asks for 2.1 and gets the second part. An uncut group is
  // taken even where it no longer shows that moment.
  const [whole, ...others] = copy.pieces(group, side);
  return others.length || copy.isPart(whole!) ? copy.pieceAt(group, from + 0.1, side) : whole!;
}

/** Where the other side has put something onto a track, clips that were to go there stay in front of it or behind it. */
function hasRoom(copy: Copy, pieces: readonly Layer[], track: string): boolean {
  // One piece without room is enough for a no, so the pieces of a cut clip change tracks together
  // or not at all.
  const isFree = pieces.every((piece) => trackIsFree(copy.film, track, copy.span(piece)));
  // Once true this stays true for the copy, and a later call that finds room doesn't clear it.
  copy.madeRoom ||= !isFree;
  return isFree;
}

/**
 * The tolerance lets in the clip that starts at the given time itself, even when rounding has put
 * it slightly earlier. Members of groups are left out.
 */
const laterThan = ({ layers }: Project, at: number) =>
  layers.filter((clip) => !clip.groupId && clipStart(clip) > at - SAME_TIME);

/** Deletes a clip, and closes its gap on its track and on others. `withSound` says that a film's sound goes with it. */
function removing(tracks: [] | 'all', withSound = false): Kind {
  // Looks the sound up by the name derived from the film's. It gives a list, empty without such a
  // clip, so that callers can spread it or ask for its length.
  const soundsOf = (copy: Copy, clip: string) =>
    copy.film.layers.some(({ id }) => id === soundId(clip)) ? [soundId(clip)] : [];
  return {
    plan(copy, random) {
      const { id } = anyClip(copy, random, ({ groupId }) => !groupId);
      if (withSound && !soundsOf(copy, id).length) throw new Error('It has no sound');
      // Where nothing follows, no document tells it from a plain deletion.
      if (!rippleShifts(copy.film, [id], tracks).length) throw new Error('Nothing follows');
      return { clip: id };
    },
    // Removes what the clip has become by now: where the other side has cut it, all its pieces go,
    // and with `withSound` those of its sound too.
    person(copy, { clip }, side) {
      const gone = withSound ? [clip, ...soundsOf(copy, clip)] : [clip];
      const ids = gone.flatMap((one) => copy.pieces(one, side)).map(({ id }) => id);
      copy.edit((project) => {
        // The shifts are worked out from the clips that are about to go, so this has to come
        // before their removal.
        applyShifts(project, rippleShifts(project, ids, tracks));
        removeClips(project, ids);
      });
    },
    agent(copy, { clip }, side) {
      // Last piece first: closing a gap draws along what lies behind it, and with this order that
      // isn't a piece still waiting to be removed.
      const pieces = copy.pieces(clip, side).toReversed();
      // The first entry is the clip itself, so what remains is its sound or nothing. Sounds go
      // without a ripple, before the film's pieces, whose removal then closes the gaps. This asks
      // the copy, not the `withSound` parameter.
      const sounds = copy
        .withSound(clip, side)
        .slice(1)
        .flatMap((id) => copy.pieces(id, side));
      // The text 'all' has a length of 3 and gives `{ tracks: 'all' }`; the empty list has none
      // and gives plain `true`.
      const ripple = tracks.length ? { tracks } : true;
      copy.patch(
        ...sounds.map(({ id }) => ({ op: 'remove', clip: id })),
        ...pieces.map(({ id }) => ({ op: 'remove', clip: id, cascade: true, ripple })),
      );
    },
  };
}

/** Chooses the clip before which something is put, and how long that is. */
const roomFor =
  (name: string): Kind['plan'] =>
  (copy, random) => {
    // The plan keeps the clip's name and not its time, so the place is found anew when the work is
    // done, wherever the clip has gone by then.
    const next = anyClip(copy, random, (clip) => !clip.groupId && clipStart(clip) > 0);
    return { before: next.id, id: random.id(name), length: random.pick([1.2, 2]) };
  };

/** Moves all that follows, as agents do, and puts a clip there. */
const putBefore =
  (clipFor: (next: Layer, length: number) => object): Run =>
  (copy, { before, id, length }, side) => {
    const next = copy.pieces(before, side)[0]!;
    const at = clipStart(next);
    // The opened film can hold clips that the document doesn't list. An operation has to name a
    // written one, so the others are left out of the moves.
    const written = new Set(copy.seen.layers!.map((clip) => clip.id));
    const moved = laterThan(copy.film, at).filter((clip) => written.has(clip.id));
    // The timing comes last and so holds whatever `clipFor` gives. With a clip starting at 3 and a
    // length of 1.2, the new one lasts from 3 to 4.2, and the old one then starts at 4.2.
    const clip = { id, ...clipFor(next, length), timing: { start: at, end: at + length } };
    // The moves stand before the addition in the same patch, so that the place is empty when the
    // new clip arrives.
    copy.patch(...moved.map((later) => ({ op: 'move', clip: later.id, by: length })), { op: 'add', clip });
  };

export const clips: Record<string, Kind> = {
  newClip: {
    plan(copy, random) {
      const id = random.id('clip');
      // In the other cases the clip's own name serves as the name of a new track.
      const onTrack = random.chance(0.6) ? clipTrackId(anyClip(copy, random, isPictureOutside)) : id;
      const ends = copy.film.layers
        .filter((clip) => clipTrackId(clip) === onTrack)
        .map((clip) => copy.span(clip).end);
      // Mostly right behind the last clip of the track. A new track has no ends, and the 0 in the
      // maximum makes the clip start at the beginning. Otherwise the start is a grid time within
      // the first six seconds, which may be taken.
      const start = random.chance(0.7) ? Math.max(0, ...ends) : onGrid(random.next() * 6);
      return { id, track: onTrack, start, end: start + 1 + random.integer(4) / 2 };
    },
    person(copy, { id, track, start, end }) {
      copy.edit((project) => {
        // Asked again at the time of the edit, since the other side may have filled the place
        // after the plan was made. Then the clip gets a track under its own name, which is as
        // hidden as the one it was meant for.
        const isFree = trackIsFree(project, track, { start, end });
        if (!isFree) {
          copy.madeRoom = true;
          project.tracks!.push({ id, name: id, ...hiddenLike(project, track) } as Track);
        }
        ownTrack(project, picture(id, start, end, { trackId: isFree ? track : id }));
      });
    },
    agent(copy, { id, track, start, end }) {
      const isFree = trackIsFree(copy.film, track, { start, end });
      if (!isFree) copy.madeRoom = true;
      const clip = { id, src: 'a.png', timing: { start, end }, trackId: isFree ? track : id };
      copy.patch({ op: 'add', clip });
      const hidden = hiddenLike(copy.film, track);
      // A second patch, because the new track exists only once the clip has been added to it.
      if (!isFree && hidden.visible === false) copy.patch({ op: 'set', track: id, value: hidden });
    },
  },
  /** A lamp, or an area that stays sharp. */
  newLight: {
    plan(_, random) {
      const start = onGrid(random.next() * 4);
      const light = random.pick([
        { lamp: { kind: 'glow' } },
        { focus: { preset: 'blur', blurMode: 'focus' } },
      ]);
      return { id: random.id('light'), light, start, end: start + 2 };
    },
    person(copy, { id, light, start, end }) {
      copy.edit((project) => ownTrack(project, picture(id, start, end, { trackId: id, ...light })));
    },
    agent: (copy, { id, light, start, end }) =>
      copy.patch({ op: 'add', clip: { id, ...light, timing: { start, end } } }),
  },
  newMember: {
    plan(copy, random) {
      const group = anyClip(copy, random, isGroup);
      const { start, end } = copy.content(group);
      // A time of the group's content, in its first half. For content from 1 to 5 and a random 0.5
      // it is 1 + 0.5 * 4 / 2 = 2. Both sides turn it into a time of the timeline later, so it
      // survives a move of the group.
      const from = onGrid(start + (random.next() * (end - start)) / 2);
      return { id: random.id('member'), group: group.id, from, length: 1 + random.integer(6) / 2 };
    },
    person(copy, { id, group, from, length }, side) {
      const home = homeAt(copy, group, from, side);
      // Uses the clock of the piece that was found. If its content begins at 3 and plays at double
      // speed, a `from` of 2 lands at 3 + 2 / 2 = 4. The length is not converted.
      const start = copy.toTimeline(home, from);
      copy.edit((project) => {
        const clip = picture(id, start, start + length, { trackId: id, groupId: home.id });
        project.tracks!.push({ id, name: id, groupId: home.id } as Track);
        ownTrack(project, clip);
      });
    },
    agent(copy, { id, group, from, length }, side) {
      const home = homeAt(copy, group, from, side);
      const start = copy.toTimeline(home, from);
      const clip = { id, src: 'a.png', groupId: home.id, timing: { start, end: start + length } };
      copy.patch({ op: 'add', clip });
    },
  },
  remove: {
    plan: (copy, random) => ({ clip: anyClip(copy, random).id }),
    person(copy, { clip }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => removeClips(project, ids));
    },
    agent(copy, { clip }, side) {
      // A film that was split from its sound goes with it, as in a document where both are one clip.
      const ids = new Set(copy.seen.layers!.map(({ id }) => id));
      // The clip itself passes unchecked, so that `pieces` fails when it is gone. Its sound counts
      // only if the document lists it.
      const gone = [clip, soundId(clip)]
        .filter((id) => id === clip || ids.has(id))
        .flatMap((id) => copy.pieces(id, side));
      copy.patch(...gone.map(({ id }) => ({ op: 'remove', clip: id, cascade: true })));
    },
  },
  rippleRemove: removing([]),
  /** What follows on any track is drawn along. */
  rippleRemoveAll: removing('all'),
  /** As a person who has chosen a film and its sound. */
  rippleRemoveBoth: { ...removing([], true), agent: undefined },
  /** The same with several clips. */
  rippleRemoveSome: {
    plan(copy, random) {
      const outside = copy.film.layers.filter(({ id, groupId }) => isNamed(id) && !groupId);
      const clips = outside.filter(() => random.chance(0.6)).map(({ id }) => id);
      const onAll = random.chance(0.5);
      if (clips.length < 2) throw new Error('Not several');
      if (!rippleShifts(copy.film, clips, onAll ? 'all' : []).length) throw new Error('Nothing follows');
      return { clips, onAll };
    },
    person(copy, { clips, onAll }, side) {
      // Unlike `pieces`, this doesn't fail for a clip that the other side has removed. The work
      // goes on with the rest and fails only when none is left.
      const ids = clips.flatMap((clip: string) => copy.piecesLeft(clip, side).map(({ id }) => id));
      if (!ids.length) throw new Error('They are gone');
      copy.edit((project) => {
        applyShifts(project, rippleShifts(project, ids, onAll ? 'all' : []));
        removeClips(project, ids);
      });
    },
  },
  paste: {
    plan(copy, random) {
      // Copied while planning, so what is pasted is the clip as it was then, whatever the other
      // side has done to it since.
      const copied = copyClips(copy.film, [anyClip(copy, random).id]);
      return { copied, at: 8 + random.integer(4) };
    },
    person(copy, { copied, at }) {
      copy.edit((project) => void pasteClips(project, copied, at, { sameTrack: false }));
    },
  },
  intro: {
    plan(copy, random) {
      // Before nothing it would be a clip like others.
      need(copy.film.layers[0]);
      return { id: random.id('intro'), length: random.pick([2, 3]) };
    },
    person(copy, { id, length }) {
      copy.edit((project) => {
        const shifts = project.layers
          .filter(({ groupId }) => !groupId)
          .map((clip) => ({ clip, delta: length }));
        // The project grows before the clips move, by as much as they do: one of 10 seconds with
        // an intro of 2 becomes 12 long, and the last clip still ends inside it.
        growProject(project, projectSeconds(project) + length);
        applyShifts(project, shifts);
        ownTrack(project, picture(id, 0, length, { trackId: id }));
      });
    },
    agent(copy, { id, length }) {
      // Clips that exist only in the opened film have no entry that an operation could name.
      const moved = copy.film.layers.filter(
        (clip) => !clip.groupId && copy.seen.layers!.some((other) => other.id === clip.id),
      );
      copy.patch(...moved.map((clip) => ({ op: 'move', clip: clip.id, by: length })), {
        op: 'add',
        clip: { id, src: 'a.png', timing: { start: 0, end: length } },
      });
    },
  },
  /** Everything from a clip on makes room for another one. */
  insert: {
    plan: roomFor('insert'),
    person(copy, { before, id, length }, side) {
      // Read from the film before the edit. The edit works on a clone of that film, so the time
      // still fits there.
      const at = clipStart(copy.pieces(before, side)[0]!);
      copy.edit((project) => {
        const shifts = laterThan(project, at).map((clip) => ({ clip, delta: length }));
        growProject(project, projectSeconds(project) + length);
        applyShifts(project, shifts);
        ownTrack(project, picture(id, at, at + length, { trackId: id }));
      });
    },
    agent: putBefore(() => ({ src: 'a.png' })),
  },
  /** The same with a film that has a sound, on the track of what follows. */
  insertFilm: {
    plan: roomFor('film'),
    agent: putBefore((next, length) => ({
      ...{ src: 'talk.mp4', video: { end: length } },
      ...(!isAudioSource(next.src) && { trackId: clipTrackId(next) }),
    })),
  },
  toTrack: {
    plan(copy, random) {
      const clip = anyClip(copy, random, isPictureOutside);
      // One sound is enough to rule a track out. An empty track stays eligible.
      const sounds = new Set(copy.film.layers.filter(({ src }) => isAudioSource(src)).map(clipTrackId));
      const isFit = ({ id, groupId }: Track) => !groupId && isNamed(id) && !sounds.has(id);
      return { clip: clip.id, track: need(random.pick(copy.film.tracks!.filter(isFit))).id };
    },
    person(copy, { clip, track }, side) {
      const pieces = copy.pieces(clip, side);
      // Without room nothing is edited at all. The clip stays where it is, and the copy remembers
      // that a place was taken.
      if (!hasRoom(copy, pieces, track)) return;
      copy.edit((project) => {
        for (const { id } of pieces) moveClipToTrack(project, id, track);
      });
    },
    agent(copy, { clip, track }, side) {
      const pieces = copy.pieces(clip, side);
      if (hasRoom(copy, pieces, track))
        copy.patch(...pieces.map(({ id }) => ({ op: 'move', clip: id, track })));
    },
  },
};

/** For tests: edits of when clips play, and which part of them. */

import { microseconds } from '#core/base/checks.ts';
import { clipEnd, clipStart, clipTrackId, playsInStep } from '#core/clips/clips.ts';
import {
  growProject,
  isCutBy,
  projectSeconds,
  SAME_TIME,
  type Span,
  timeRange,
} from '#core/clips/time-span.ts';
import { groupDescendants, isGroup, playedSpan } from '#core/document/group-model.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import type { RandomSource } from '#core/document/testing.ts';
import { isSplittable, splitVideoClip, trimVideoClip } from '#core/edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { splitGroup } from '#core/edits/groups/group-edit.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { keepParts } from '#core/edits/kept-parts.ts';
import { removeClips } from '#core/edits/remove-clips.ts';
import {
  applyShifts,
  gapShifts,
  type Hold,
  insertHold,
  type Shift,
  shiftClip,
  shiftClips,
} from '#core/edits/ripple.ts';
import type { KeptPart } from '#core/edits/silence.ts';
import { soundId } from '#core/edits/split-sound.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import { soundOf } from '#core/media/media-store.ts';
import { familyOf } from '#core/merge/cuts/cuts-since.ts';
import { renameClip } from '#core/merge/cuts/make-cut.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { changeLiveVideo } from '../../session/films-in-step.ts';
import type { Copy, Side } from './copy.ts';
import { anyClip, clipOf, giveRoom, isNamed, type Kind, momentIn, onGrid, STEP } from './work-parts.ts';

/**
 * Handed to copy.edit by the person's lengthen, trim, extend, slip, trimGroup and speed. In
 * trimAlong only the trim itself gets it, while the shifts around it go without; edits that cut,
 * move or group clips leave it out too.
 */
const FOLLOWING = { letsFollow: true };

/**
 * A film that is held at one picture has a freeze, and even a freeze of 0 counts as held, since
 * the test is against undefined and not for a truthy value.
 */
const isPlaying = ({ video }: Layer) => video !== undefined && video.freeze === undefined;

/** A stretch inside of what a clip shows, after which the rest may move up. */
function stretchIn(copy: Copy, clip: Layer, random: RandomSource) {
  // Both moments are times of the clip's content, not of the timeline, so they still name the same
  // pictures after the other side has moved the clip.
  const from = momentIn(copy, clip, random);
  const to = onGrid(from + STEP * (1 + random.integer(3)));
  // At least a tenth of a second has to remain behind the stretch: with content that ends at 5, a
  // stretch up to 4.9 passes and one up to 4.95 throws.
  if (to > copy.content(clip).end - 0.1) throw new Error('Too short');
  return { clip: clip.id, from, to, pack: random.chance(0.7) };
}

/**
 * Each kind has a plan, which picks a clip and numbers at random and returns them as plain data,
 * and a person or an agent, or both, to carry it out. A person edits the project through
 * copy.edit, an agent sends operations through copy.patch. Plans mostly name a clip by its id and
 * a moment by its content, because the other side may have cut or moved the clip by the time the
 * plan is carried out. So the work looks up the present pieces first, and throws where the plan
 * doesn't fit them.
 */
export const times: Record<string, Kind> = {
  cut: {
    // The id of the second part is dealt here and not while cutting, so whoever carries out the
    // same plan gives that part the same name.
    plan(copy, random) {
      const clip = anyClip(copy, random, isSplittable);
      return { clip: clip.id, at: momentIn(copy, clip, random), part: random.id('part') };
    },
    person(copy, { clip: id, at, part }, side) {
      // When meetsCut answers yes, the work ends here without an edit of its own.
      if (copy.meetsCut(id, at, { part }, side)) return;
      const whole = copy.pieceAt(id, at, side);
      const time = copy.toTimeline(whole, at);
      // These ids are read before the split, because they are matched by position with the members
      // of the second group afterwards.
      const inner = copy.members(whole.id).map((clip) => clip.id);
      const twins: [string, string][] = [];
      copy.edit((project) => {
        const clip = clipOf(project, whole.id);
        if (isGroup(clip)) {
          const second = splitGroup(project, clip.id, time, { partId: part });
          const members = groupDescendants(project, second);
          // Member 0 of the old group belongs to member 0 of the new one, and so on. That holds
          // only while copy.members and groupDescendants list them in the same order and number; a
          // shorter second list would fail here on the missing entry.
          for (const [index, member] of inner.entries()) twins.push([member, members[index]!.id]);
          twins.push([whole.id, second]);
          return;
        }
        const parts = splitVideoClip(clip, time, project.fps, part);
        // The effects are dealt out while the whole clip is still in the layers. Then the parts
        // take its very index, which keeps the order of the layers, and followSplit comes last,
        // when it can find both parts in the project.
        dealEffects(project, clip, partsInPlace(project, ...parts));
        project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
        followSplit(project, ...parts);
        twins.push([whole.id, part]);
      });
      // The pairs are gathered inside of the edit, so they can be noted only once it has run.
      // Later works rely on these notes to find the pieces of a clip that was cut.
      for (const [from, to] of twins) copy.noteCut(from, to, side);
    },
  },
  /** As when a pause is taken out of a talk: the picture of a sound is cut with it. */
  cutOut: {
    plan(copy, random) {
      const { layers } = copy.film;
      // False for a film whose sound lies in the layers as a clip of its own. There the sound is
      // the one to be picked, and the film is cut along with it as a partner.
      const isHeard = (clip: Layer) => !layers.some(({ src }) => soundOf(clip.src) === src);
      const clip = anyClip(copy, random, (one) => isPlaying(one) && !one.video!.loop && isHeard(one));
      return { ...stretchIn(copy, clip, random), part: random.id('part') };
    },
    person(copy, { clip, from, to, pack, part }, side) {
      const whole = copy.pieceAt(clip, from, side);
      // Both ends of the pause must lie in one and the same piece. If the other side has cut
      // between them, two different clips come back, and no single clip holds the whole stretch.
      if (copy.pieceAt(clip, to, side) !== whole) throw new Error('It was cut there');
      const { start, end } = copy.span(whole);
      // A picture belongs to the sound when its file has that sound, both its edges lie within
      // SAME_TIME of the sound's, and it shows the same moment of content at the start. A film
      // that was slipped or trimmed by itself fails one of these and isn't cut along.
      const isPicture = (film: Layer) => {
        const span = copy.span(film);
        const isAlike = [span.start - start, span.end - end].every((delta) => Math.abs(delta) < SAME_TIME);
        return (
          soundOf(film.src) === whole.src &&
          isAlike &&
          copy.toContent(film, start) === copy.toContent(whole, start)
        );
      };
      const partners = copy.film.layers.filter(isPicture).map(({ id }) => id);
      // Of a member of a cut group, only what is heard of it can be cut.
      const heard = playedSpan(copy.film, whole, projectSeconds(copy.film));
      const [first, next] = [from, to].map((time) => copy.toTimeline(whole, time)) as [number, number];
      // A hundredth of a second must stay audible on either side, so neither of the two kept parts
      // comes out empty.
      if (!heard || first < heard.start + 0.01 || next > heard.end - 0.01)
        throw new Error('Nothing is heard');
      // The ids from before the edit are the only way to tell which clips keepParts has added.
      const known = new Set(copy.film.layers.map(({ id }) => id));
      const parts: [string, string][] = [];
      copy.edit((project) => {
        // Kept parts count from the start of what is heard, not from the start of the project.
        // With sound heard from 10 to 20 and a pause from 13 to 14, they are 0 to 3 and 4 to 10.
        const keep: KeptPart[] = [
          [0, first - heard.start],
          [next - heard.start, heard.end - heard.start],
        ];
        keepParts(project, whole.id, keep, { pack, partners });
        for (const { id, partOf } of project.layers.filter((other) => !known.has(other.id))) {
          // The part behind the pause gets the planned name, and a partner's part gets that name
          // with the partner's id behind it. So the names follow from the plan and the clips, and
          // not from the ids that keepParts has dealt.
          const name = partOf!.clip === whole.id ? part : `${part}-${partOf!.clip}`;
          renameClip(project, id, name);
          parts.push([partOf!.clip, name]);
        }
      });
      for (const [from, to] of parts) copy.noteCut(from, to, side);
    },
  },
  move: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random).id,
      by: random.pick([-1.2, -0.4, 0.4, 1.2, 2.4, 5.2]),
    }),
    person(copy, { clip, by }, side) {
      const pieces = copy.moving(clip, side);
      // Only the first piece is tested, which relies on copy.moving listing the earliest one
      // first. A clip at 0.4 that should move by -1.2 would begin at -0.8, so it throws.
      if (clipStart(pieces[0]!) + by < 0) throw new Error('Before the beginning');
      copy.edit((project) => {
        // The project grows before anything moves, so a clip that goes past the old end finds its
        // time there.
        growProject(project, projectSeconds(project) + by);
        for (const { id } of pieces) shiftClip(project, clipOf(project, id), by);
        // Room is made in a second loop, after all pieces have moved. In a single loop, a piece
        // could be given room against a neighbour that is about to move away with it.
        for (const { id } of pieces) giveRoom(copy, project, id);
      });
    },
    agent(copy, { clip, by }, side) {
      const pieces = copy.moving(clip, side);
      if (clipStart(pieces[0]!) + by < 0) throw new Error('Before the beginning');
      // The first entry is taken to be the clip itself and is skipped; the others are its sounds.
      // Their pieces are read now, as the starts from before the patch are needed below.
      const [, ...sounds] = copy.withSound(clip, side);
      const heard = sounds.flatMap((id) => copy.pieces(id, side));
      copy.patch(...pieces.map(({ id }) => ({ op: 'move', clip: id, by })));
      // A sound that is out of step stays behind.
      const left = heard.filter((sound) => clipStart(clipOf(copy.film, sound.id)) === clipStart(sound));
      if (left.length) copy.patch(...left.map(({ id }) => ({ op: 'move', clip: id, by })));
      const isFree = ({ id }: Layer) => {
        const moved = clipOf(copy.film, id);
        return trackIsFree(copy.film, clipTrackId(moved), copy.span(moved), [id]);
      };
      // The clip itself is left out of the test, or it would always be in its own way. If any
      // piece now lies over another clip, the copy is marked as one in which room had to be made.
      if (!pieces.every(isFree)) copy.madeRoom = true;
    },
  },
  moveSome: {
    plan(copy, random) {
      const outside = copy.film.layers.filter(({ id, groupId }) => isNamed(id) && !groupId);
      const clips = outside.filter(() => random.chance(0.6)).map(({ id }) => id);
      if (clips.length < 2) throw new Error('Not several');
      // With a random number from 0 to 1 the distance runs from -0.8 to 5.2, so most moves go
      // later; 0.5 gives 2.2 before it is put on the grid.
      return { clips, by: onGrid(random.next() * 6 - 0.8) };
    },
    person(copy, { clips, by }, side) {
      const pieces = clips.flatMap((clip: string) => copy.piecesLeft(clip, side)) as Layer[];
      // Unlike in move, each piece is tested, because they come from several clips and no one of
      // them is known to be the earliest. When none are left, the same error ends the work.
      if (!pieces.length || pieces.some((piece) => clipStart(piece) + by < 0))
        throw new Error('Before the beginning');
      copy.edit((project) => {
        growProject(project, projectSeconds(project) + by);
        for (const { id } of pieces) shiftClip(project, clipOf(project, id), by);
        for (const { id } of pieces) giveRoom(copy, project, id);
      });
    },
    agent(copy, { clips, by }, side) {
      // An agent can only name clips that stand in the document it has seen, so clips that exist
      // in the film alone are left out of its patch.
      const written = new Set(copy.seen.layers!.map(({ id }) => id));
      const pieces = (clips as string[])
        .flatMap((clip) => copy.withSound(clip, side))
        .flatMap((clip) => copy.piecesLeft(clip, side));
      // A sound may be chosen itself and also come in with its film. The set drops the second
      // mention, without which a move by 1.2 would carry that sound 2.4.
      const moving = [...new Set(pieces)].filter(({ id }) => written.has(id));
      if (!moving.length || moving.some((piece) => clipStart(piece) + by < 0))
        throw new Error('Before the beginning');
      copy.patch(...moving.map(({ id }) => ({ op: 'move', clip: id, by })));
      const isFree = ({ id }: Layer) => {
        const moved = clipOf(copy.film, id);
        return trackIsFree(copy.film, clipTrackId(moved), copy.span(moved), [id]);
      };
      if (!moving.every(isFree)) copy.madeRoom = true;
    },
  },
  /** A picture may last as long as anybody wants. */
  lengthen: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !other.video && !isGroup(other));
      return { clip: clip.id, by: random.pick([0.4, 1.2, 2.4]) };
    },
    person(copy, { clip, by }, side) {
      // The last piece holds the end of the clip, also when the other side has cut it.
      const { id } = copy.pieces(clip, side).at(-1)!;
      copy.edit((project) => {
        const last = clipOf(project, id);
        last.timing = timeRange(clipStart(last), clipEnd(last) + by);
        giveRoom(copy, project, id);
      }, FOLLOWING);
    },
    agent(copy, { clip, by }, side) {
      const last = copy.pieces(clip, side).at(-1)!;
      const end = microseconds(clipEnd(last) + by);
      // The agent doesn't push neighbours away as the person does with giveRoom: if the longer
      // clip would lie over another one, nothing is written.
      if (!trackIsFree(copy.film, clipTrackId(last), { start: clipStart(last), end }, [last.id]))
        throw new Error('No room');
      copy.patch({ op: 'set', clip: last.id, value: { timing: { end } } });
    },
  },
  closeGap: {
    plan(copy, random) {
      const { id } = anyClip(copy, random, ({ groupId }) => !groupId);
      // The shifts aren't used here. The call can matter only by throwing, which ends the plan.
      gapBefore(copy.film, id);
      return { clip: id };
    },
    person(copy, { clip, onAll = false }, side) {
      const first = copy.pieces(clip, side)[0]!;
      if (isClosedBefore(copy, first)) return;
      copy.edit((project) => {
        const shifts = gapBefore(project, first.id);
        // With onAll, each clip outside of groups that starts with this one or later gets the same
        // shift, whatever its track. A gap of 2 seconds thus moves them all by -2, and the tracks
        // stay in step. Without it, just the shifts of the clip's own track are applied.
        const isLater = (other: Layer) => !other.groupId && clipStart(other) > clipStart(first) - SAME_TIME;
        const later = project.layers.filter(isLater);
        applyShifts(project, onAll ? later.map((other) => ({ ...shifts[0]!, clip: other })) : shifts);
      });
    },
    agent(copy, { clip, start }, side) {
      for (const id of copy.withSound(clip, side)) {
        const first = copy.pieces(id, side)[0]!;
        // The operation wants a moment inside of the gap. Without a given start that is just
        // before the clip, 4.9999 for a clip at 5; with a start it is just behind that, 3.0001 for
        // a gap from 3. The piece is looked up anew in each round, since the patch before may have
        // moved it.
        const at = start === undefined ? clipStart(first) - 1e-4 : start + 1e-4;
        if (start === undefined && isClosedBefore(copy, first)) continue;
        copy.patch({ op: 'close-gap', track: clipTrackId(first), at });
      }
    },
  },
  /** A clip and a later one on its track change places. */
  swap: {
    plan(copy, random) {
      const first = anyClip(copy, random, ({ groupId }) => !groupId);
      const isLater = (clip: Layer) =>
        clipTrackId(clip) === clipTrackId(first) && clipStart(clip) > clipStart(first);
      return { clips: [first.id, anyClip(copy, random, isLater).id] };
    },
    agent(copy, { clips }, side) {
      const [first, last] = clips.map((clip: string) => copy.whole(clip, side)) as [Layer, Layer];
      const [a, b] = [copy.span(first), copy.span(last)];
      // The later clip goes to the start of the first, and the first ends where the later one did,
      // so what lies outside of the two isn't touched. With clips at 2 to 5 and 7 to 8, the later
      // one moves to 2 and the first to 8 - 5 + 2 = 5. Both moves share a patch, because after one
      // of them alone the two clips would overlap.
      copy.patch(
        { op: 'move', clip: last.id, to: a.start },
        { op: 'move', clip: first.id, to: microseconds(b.end - a.end + a.start) },
      );
    },
  },
  /** As agents take a pause out of a film: it ends there, and its file comes again from behind the pause. */
  addRest: {
    plan(copy, random) {
      const sounds = new Set(copy.film.layers.map(({ src }) => src));
      // This work takes away and adds a single clip, so it picks only films without sound of their
      // own and without a separate sound in the layers, which would have to be cut as well.
      const isSilent = ({ src, video }: Layer) => !video!.hasAudio && !sounds.has(soundOf(src) ?? '');
      // Nothing is known of the films in a document that the editor hasn't saved yet.
      const isKnown = ({ id }: Layer) => copy.seen.layers!.find((one) => one.id === id)?.video?.duration;
      const clip = anyClip(
        copy,
        random,
        (one) => isPlaying(one) && isKnown(one) && !one.video!.loop && isSilent(one),
      );
      return { ...stretchIn(copy, clip, random), id: random.id('rest') };
    },
    agent(copy, { clip, from, to, pack, id }, side) {
      // The piece that shows the end of the pause is the one whose rest has to come again.
      const whole = copy.pieceAt(clip, to, side);
      const isIn = ({ start, end }: Span) => start < to - 0.01 && end > from + 0.01;
      const others = copy.pieces(clip, side).filter((piece) => piece !== whole);
      // Another piece may touch the pause but not reach into it by more than a hundredth. For a
      // pause from 3 to 4, a piece of 0 to 3 is fine and one of 0 to 3.5 throws.
      if (others.some((piece) => isIn(copy.content(piece)))) throw new Error('It was cut there');
      const { video, placement, groupId } = whole;
      const { start: begin, end: stop, speed, reverse } = video!;
      const played = { start: begin, end: stop, speed, ...(reverse && { reverse }) };
      // The file is named as the document that the agent has seen writes it, not as the film in
      // the copy does.
      const { src } = copy.seen.layers!.find((one) => one.id === whole.id)!;
      const end = copy.span(whole).end;
      const start = copy.toTimeline(whole, to);
      const first = copy.content(whole).start;
      // This is how far the rest moves up, zero or less. If content 0 lies at 10 and the pause is
      // 3 to 4 at normal speed, the rest moves from 14 to 13. If the piece itself begins at 3.5,
      // only the half second that it still shows of the pause is closed.
      const by = pack ? copy.toTimeline(whole, Math.max(from, first)) - start : 0;
      // The other side may have taken out what came before the pause.
      if (from > first + 0.01) times.trim!.agent!(copy, { clip, edge: 'end', to: from }, side);
      else copy.patch({ op: 'remove', clip: whole.id });
      // The rest plays from the end of the pause up to the old end, moved up by the same distance
      // at both edges. In a reversed film the end of the file part plays first, so there the new
      // moment is written to end and not to start.
      const rest = {
        id,
        src,
        trackId: clipTrackId(whole),
        groupId,
        placement,
        video: { ...played, [played.reverse ? 'end' : 'start']: copy.toSource(whole, to) },
        timing: { start: microseconds(start + by), end: microseconds(end + by) },
      };
      // It is added after the trim or removal, when its place on the track has been given up by
      // the old clip.
      copy.patch({ op: 'add', clip: rest });
      copy.noteCut(whole.id, id, side);
    },
  },
  trim: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !isGroup(other));
      // A moment of 2 becomes 1.866667 here, as 4/30 is taken off and the result is rounded to
      // microseconds.
      return {
        clip: clip.id,
        edge: random.pick(['start', 'end']),
        // Between the moments at which others cut.
        to: Math.round((momentIn(copy, clip, random) - 4 / 30) * 1e6) / 1e6,
      };
    },
    person(copy, { clip: id, edge, to }, side) {
      const { gone, left } = trimming(copy, id, edge, to, side);
      copy.edit((project) => {
        for (const { id: piece, time } of left) {
          const clip = clipOf(project, piece);
          // A film needs its file part and speed taken into account, which trimVideoClip does with
          // the frame rate. For anything else just the one edge of the time span is replaced.
          const next = clip.video
            ? trimVideoClip(clip, edge, time, project.fps)
            : { ...clip, timing: { ...copy.span(clip), [edge]: time } };
          // The new clip takes the index of the old one, so what lies above or below it stays the
          // same.
          project.layers.splice(project.layers.indexOf(clip), 1, next);
        }
        removeClips(project, gone);
      }, FOLLOWING);
    },
    agent(copy, { clip: name, edge, to }, side) {
      const operations = copy.withSound(name, side).flatMap((id) => {
        // Clip and sound are sorted separately, because the other side may have cut one of them at
        // a moment where the other is whole.
        const { gone, left } = trimming(copy, id, edge, to, side);
        const trimmed = left.map(({ time, ...whole }) => {
          const { id: clip, video } = whole;
          const source = sourceEdge(whole, edge);
          const shown = video && copy.toSource(whole, to);
          // For a film, the edge on the timeline and the edge in the file are written together.
          // One without the other would no longer match the speed at which it plays.
          const value = { timing: { [edge]: time }, ...(video && { video: { [source]: shown } }) };
          return { op: 'set', clip, value };
        });
        return [...trimmed, ...gone.map((clip) => ({ op: 'remove', clip }))];
      });
      copy.patch(...operations);
    },
  },
  /** Files go on before and behind what a clip shows of them. */
  extend: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => isPlaying(other) && !other.video!.loop);
      const edge = random.pick(['start', 'end'] as const);
      const { start, end } = copy.content(clip);
      const by = STEP * (1 + random.integer(4));
      const to = microseconds(edge === 'start' ? start - by : end + by);
      // extending throws if the file doesn't reach that far, so a plan is made only where there is
      // more to show and the track has room for it.
      const span = { ...copy.span(clip), [edge]: extending(copy, clip, edge, to) };
      if (!trackIsFree(copy.film, clipTrackId(clip), span, [clip.id])) throw new Error('No room');
      return { clip: clip.id, edge, to };
    },
    person(copy, { clip, edge, to }, side) {
      // Only an outer edge can grow: the first piece for the start, the last one for the end.
      // Inner edges are cuts, with the next piece right behind them.
      const piece = copy.pieces(clip, side).at(edge === 'start' ? 0 : -1)!;
      const time = extending(copy, piece, edge, to);
      copy.edit((project) => {
        const film = clipOf(project, piece.id);
        project.layers.splice(project.layers.indexOf(film), 1, trimVideoClip(film, edge, time, project.fps));
        giveRoom(copy, project, piece.id);
      }, FOLLOWING);
    },
    agent(copy, { clip, edge, to }, side) {
      // All operations are worked out before the patch. If the sound has no room or no more to
      // play, the error comes before the picture has been changed.
      const operations = copy.withSound(clip, side).map((id) => {
        const piece = copy.pieces(id, side).at(edge === 'start' ? 0 : -1)!;
        const time = extending(copy, piece, edge, to);
        if (!trackIsFree(copy.film, clipTrackId(piece), { ...copy.span(piece), [edge]: time }, [piece.id]))
          throw new Error('No room');
        const source = sourceEdge(piece, edge);
        const value = { timing: { [edge]: time }, video: { [source]: copy.toSource(piece, to) } };
        return { op: 'set', clip: piece.id, value };
      });
      copy.patch(...operations);
    },
  },
  /** Another part of its file plays in the time of a film. */
  slip: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (one) => isPlaying(one) && !one.video!.loop && !one.groupId);
      const by = random.pick([-1.2, -0.4, 0.4, 1.2]);
      // Called for its check alone: it throws if the part would leave the file.
      slipping(copy, clip.id, by, 'local');
      return { clip: clip.id, by };
    },
    person(copy, { clip, by }, side) {
      const pieces = slipping(copy, clip, by, side);
      copy.edit(() => {
        for (const { id, video } of pieces) changeLiveVideo(id, video);
      }, FOLLOWING);
    },
    agent(copy, { clip, by }, side) {
      const pieces = slipping(copy, clip, by, side);
      // The present span is written along with the new part, so the clip keeps its place and
      // length while other pictures play in it.
      copy.patch(
        ...pieces.map(({ id, timing, video }) => ({ op: 'set', clip: id, value: { timing, video } })),
      );
    },
  },
  /** A take goes before another one of its track with its sound, and those between them fill its place. */
  reorder: {
    plan(copy, random) {
      const isSound = ({ src }: Layer) => copy.film.layers.some((film) => soundOf(film.src) === src);
      const clip = anyClip(
        copy,
        random,
        (other) => !other.groupId && (other.group || other.video !== undefined) && !isSound(other),
      );
      const isOther = (other: Layer) =>
        other !== clip && !other.groupId && clipTrackId(other) === clipTrackId(clip);
      const before = anyClip(copy, random, isOther);
      // An empty list means that nobody would have to move, so the clip already lies right before
      // the other one.
      if (!reordering(copy, clip.id, before.id, 'local').length) throw new Error('It lies there');
      return { clip: clip.id, before: before.id };
    },
    person(copy, { clip, before }, side) {
      // All distances are measured on the film as it is before the edit, and then applied
      // together. Measured one after another, they would start from clips that have already moved.
      const moves = reordering(copy, clip, before, side);
      copy.edit((project) =>
        shiftClips(
          project,
          moves.map(({ id, by }) => ({ clip: clipOf(project, id), delta: by })),
        ),
      );
    },
    agent(copy, { clip, before }, side) {
      const written = new Set(copy.seen.layers!.map(({ id }) => id));
      const moves = reordering(copy, clip, before, side).filter(({ id }) => written.has(id));
      copy.patch(...moves.map(({ id, by }) => ({ op: 'move', clip: id, by })));
    },
  },
  /** As takes are trimmed in a row: all that follows, on all tracks, goes along. */
  trimAlong: {
    plan(copy, random) {
      const isSound = ({ src }: Layer) => copy.film.layers.some((film) => soundOf(film.src) === src);
      const isWhole = (other: Layer) => isPlaying(other) && !other.video!.loop && !other.groupId;
      const clip = anyClip(copy, random, (other) => isWhole(other) && !isSound(other));
      const edge = random.pick(['start', 'end'] as const);
      const to = microseconds(copy.content(clip)[edge] + STEP * random.pick([-2, -1, 1, 2, 3]));
      const { by, left } = trimmingAlong(copy, { clip: clip.id, edge, to }, 'local');
      if (left < STEP + SAME_TIME) throw new Error('Too short');
      const later = copy.film.layers.filter((other) => isBehind(other, clip)).map(clipStart);
      if (Math.min(...later) + by < clipEnd(clip) + Math.min(0, by) - SAME_TIME) throw new Error('No room');
      return { clip: clip.id, edge, to };
    },
    person(copy, { clip, edge, to }, side) {
      const { piece, time, by, isGone } = trimmingAlong(copy, { clip, edge, to }, side);
      const isHeard = (sound: Layer) => projectEqual(copy.span(sound), copy.span(piece));
      // Only a sound that fills exactly the time of the film is trimmed with it; one that was
      // trimmed by itself is left alone.
      const sounds = copy.piecesLeft(soundId(clip), side).filter(isHeard);
      const ids = new Set([piece, ...sounds].map(({ id }) => id));
      // A film that begins with another second stays where it is.
      const isMoving = (other: Layer) => (edge === 'start' && ids.has(other.id)) || isBehind(other, piece);
      const moveAll = (delta: number) =>
        copy.edit((project) => {
          growProject(project, projectSeconds(project) + delta);
          const moving = project.layers.filter(isMoving);
          applyShifts(
            project,
            moving.map((other) => ({ clip: other, delta })),
          );
        });
      // What gets longer needs its room first, so everything is shifted before the trim. What gets
      // shorter is trimmed first and closed up afterwards.
      if (by > 0) moveAll(by);
      copy.edit((project) => {
        if (isGone) return removeClips(project, ids);
        // Take a film at 10 to 14 whose start goes back a second, to 9. The shift has put it at 11
        // to 15, so its new start there is 9 + 1 = 10, and it ends up at 10 to 15.
        const moved = edge === 'start' && by > 0 ? time + by : time;
        project.layers = project.layers.map((film) =>
          ids.has(film.id) ? trimVideoClip(film, edge, moved, project.fps) : film,
        );
      }, FOLLOWING);
      if (by >= 0) return;
      // It ends on a whole frame.
      const now = isGone ? undefined : copy.span(clipOf(copy.film, piece.id));
      // The shift uses the change of length that the trim really made. If 4 seconds were to become
      // 3 but came out as 3.033333 on whole frames, the rest moves by -0.966667, without an
      // overlap or a gap. For a removed film there is nothing to measure, and the planned distance
      // is used.
      const longer = now && microseconds(now.end - now.start - clipEnd(piece) + clipStart(piece));
      moveAll(longer ?? by);
    },
    agent(copy, { clip, edge, to }, side) {
      const { piece, by } = trimmingAlong(copy, { clip, edge, to }, side);
      const written = new Set(copy.seen.layers!.map(({ id }) => id));
      const later = copy.film.layers.filter((other) => isBehind(other, piece) && written.has(other.id));
      const moves = later.map(({ id }) => ({ op: 'move', clip: id, by }));
      const trims = copy.withSound(clip, side).map((id) => {
        const { piece: part, isGone } = trimmingAlong(copy, { clip: id, edge, to }, side);
        if (isGone) return { op: 'remove', clip: part.id };
        const source = sourceEdge(part, edge);
        // The end moves for both edges. For a trim at the start the clip stays where it begins and
        // only its file part changes there. The distance is the picture's, also for the sounds, so
        // both end together.
        const value = { timing: { end: clipEnd(part) + by }, video: { [source]: copy.toSource(part, to) } };
        return { op: 'set', clip: part.id, value };
      });
      // Operations are ordered so that clips don't run into each other on the way: shorten first
      // and then close up, or make room first and then lengthen.
      copy.patch(...(by < 0 ? [...trims, ...moves] : [...moves, ...trims]));
    },
  },
  /** What a group holds stays where it is. */
  trimGroup: {
    plan(copy, random) {
      // Nobody can tell whether a new one was trimmed before or after what it holds has moved.
      const clip = anyClip(copy, random, (other) => isGroup(other) && copy.isOld(other));
      return { clip: clip.id, edge: random.pick(['start', 'end']), to: momentIn(copy, clip, random) };
    },
    person(copy, { clip, edge, to }, side) {
      const { gone, left } = trimming(copy, clip, edge, to, side);
      copy.trimGroups(left, () =>
        copy.edit((project) => {
          // Only the edge of the group's own span is written; the times of its members aren't
          // touched.
          for (const { id, time } of left) Object.assign(clipOf(project, id).timing!, { [edge]: time });
          removeClips(project, gone);
        }, FOLLOWING),
      );
    },
    agent(copy, { clip, edge, to }, side) {
      // Who does so by hand would have to cut all films in it.
      if (copy.isByHand) throw new Error('Too much work');
      const { gone, left } = trimming(copy, clip, edge, to, side);
      copy.trimGroups(left, () =>
        copy.patch(
          ...left.map(({ id, time }) => ({ op: 'set', clip: id, value: { timing: { [edge]: time } } })),
          ...gone.map((id) => ({ op: 'remove', clip: id, cascade: true })),
        ),
      );
    },
  },
  speed: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ video }) => video && !video.loop && video.freeze === undefined);
      return { clip: clip.id, speed: random.pick([0.5, 2, 4]) };
    },
    person(copy, { clip, speed }, side) {
      const pieces = copy.pieces(clip, side).filter(isPlaying);
      // A film that plays slower or faster may cause a cut elsewhere. Comparing with these ids
      // afterwards shows which clips are new, so that they can be noted as parts.
      const known = new Set(copy.film.layers.map(({ id }) => id));
      for (const { id } of pieces) copy.edit(() => changeLiveVideo(id, { speed }), FOLLOWING);
      // What is longer was cut to play in step with it.
      for (const { id, partOf } of copy.film.layers) if (!known.has(id)) copy.noteCut(partOf!.clip, id, side);
    },
    agent(copy, { clip: name, speed }, side) {
      const pieces = copy.withSound(name, side).flatMap((id) => copy.pieces(id, side));
      const playing = pieces.filter(isPlaying);
      // A longer file may have been put into its place.
      const lengthOf = (clip: Layer) => ((clipEnd(clip) - clipStart(clip)) * clip.video!.speed) / speed;
      // Adds up how much longer or shorter the changed pieces before this clip on its track
      // become. If one at 0 to 6 shrinks to 3 seconds, the sum is -3, and a clip at 8 goes to 5.
      // The small margin lets clips that touch count as before and after.
      const wayOf = (clip: Layer) =>
        playing
          .filter(
            (piece) => clipTrackId(piece) === clipTrackId(clip) && clipEnd(piece) < clipStart(clip) + 1e-3,
          )
          .reduce((way, piece) => way + lengthOf(piece) - clipEnd(piece) + clipStart(piece), 0);
      const operations = copy.film.layers.flatMap((clip) => {
        const by = wayOf(clip);
        const [start, end] = [clipStart(clip) + by, clipEnd(clip) + by].map(microseconds) as [number, number];
        const place = by ? [{ op: 'set', clip: clip.id, value: { timing: { start, end } } }] : [];
        if (!playing.includes(clip)) return place;
        // The new end counts from the moved start. It comes after the operation that places the
        // clip, and so replaces the end that was written there for the old length.
        const value = { video: { speed }, timing: { end: microseconds(start + lengthOf(clip)) } };
        return [...place, { op: 'set', clip: clip.id, value }];
      });
      copy.patch(...operations);
    },
  },
  groupSpeed: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random, isGroup).id,
      speed: random.pick([0.5, 2]),
    }),
    person(copy, { clip, speed }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => void setGroupSpeed(project, id, speed, new Set()));
    },
    agent(copy, { clip, speed }, side) {
      copy.patch({ op: 'set', clip: copy.whole(clip, side).id, value: { groupSpeed: speed } });
    },
  },
  freeze: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ video, groupId }) => video && !video.hasAudio && !groupId);
      // Where the other side has cut the clip, no still can be put into it.
      const at = Math.round((momentIn(copy, clip, random) + 4 / 30) * 1e6) / 1e6;
      // Here 4/30 is added to the moment, where trim takes it off, so a moment of 2 becomes
      // 2.133333.
      return { clip: clip.id, at, duration: 1, id: random.id('hold') };
    },
    person(copy, { clip, at, duration, id }, side) {
      // Both new ids follow from the planned one, so a still and the film behind it have names
      // that are known before the edit.
      const ids = { holdId: id, rightId: `${id}-after` };
      if (copy.meetsCut(clip, at, { part: ids.rightId, hold: id }, side)) return;
      const whole = copy.pieceAt(clip, at, side);
      const time = copy.toTimeline(whole, at);
      const sounds = {
        sameFile: (picture: string, sound: string) => soundOf(picture) === sound,
        restId: (sound: Layer) => `${id}-${sound.id}`,
      };
      // Filled inside of the edit and needed after it, when the cuts in the sounds are noted.
      let paused: Hold['paused'] = [];
      copy.edit((project) => {
        const hold = insertHold(project, whole.id, time, duration, ids, sounds);
        paused = hold.paused;
        for (const sound of [...paused.map(({ rest }) => rest), ...hold.moved])
          giveRoom(copy, project, sound);
      });
      copy.noteHold(whole.id, id, at, side);
      copy.noteCut(whole.id, ids.rightId, side);
      for (const sound of paused) {
        copy.noteCut(sound.id, sound.rest, side);
        // The rest of a sound was named after the piece that was cut. This gives it a second name
        // by the family, which stays the same whichever piece of the sound was at that moment.
        copy.noteName(`${id}-${familyOf(clipOf(copy.film, sound.id))}`, sound.rest, side);
      }
    },
    agent(copy, { clip, at, duration }, side) {
      // The operation takes no ids for what it creates. So these names are made up from the clip,
      // and the clips that really appear are tied to them below.
      const [rest, hold] = [`${clip}-after`, `${clip}-hold`];
      if (copy.meetsCut(clip, at, { part: rest, hold }, side)) return;
      const whole = copy.pieceAt(clip, at, side);
      const time = copy.toTimeline(whole, at);
      copy.measure(whole);
      // The film from before the patch is kept, as it tells which clips are new and which old
      // piece lay across the moment of the freeze.
      const before = copy.film;
      copy.patch({ op: 'freeze', clip: whole.id, at: time, duration });
      const known = new Set(before.layers.map(({ id }) => id));
      for (const clip of copy.film.layers.filter(({ id }) => !known.has(id))) {
        const family = clip.partOf!.clip;
        // Several pieces of one family may exist, so the family alone isn't enough: the right one
        // is the piece whose old span holds the moment of the cut.
        const from = before.layers.find(
          (other) =>
            [other.id, other.partOf?.clip].includes(family) && isCutBy(time, copy.span(other, before)),
        )!;
        if (isPlaying(clip)) copy.noteCut(from.id, clip.id, side);
        else copy.noteHold(from.id, clip.id, at, side);
        const isSound = from.id !== whole.id;
        // What comes from another clip than the frozen one is the rest of its sound. Of the clip
        // itself, the part that plays is the rest and the one that doesn't is the still.
        copy.noteName(isSound ? soundId(rest) : isPlaying(clip) ? rest : hold, clip.id, side);
      }
    },
  },
  loop: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, ({ video }) => video && !video.loop).id }),
    person(copy, { clip }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => {
        clipOf(project, id).video!.loop = true;
      });
    },
    agent(copy, { clip }, side) {
      const whole = copy.whole(clip, side);
      // A film that ends by itself would go on to the end of the project.
      const value = { video: { loop: true }, timing: copy.span(whole) };
      copy.patch({ op: 'set', clip: whole.id, value });
    },
  },
};

/** Where the other side has put something there, or made a group longer, no gap is left. */
function isClosedBefore(copy: Copy, clip: Layer): boolean {
  // Another clip on the track has to end within SAME_TIME of this start; a clip at the very
  // beginning has nothing before it to close.
  const isBefore = (other: Layer) =>
    clipTrackId(other) === clipTrackId(clip) && Math.abs(copy.span(other).end - clipStart(clip)) < SAME_TIME;
  return clipStart(clip) < SAME_TIME || copy.film.layers.some(isBefore);
}

function gapBefore(project: Project, id: string): Shift[] {
  const clip = clipOf(project, id);
  // The moment asked for lies a ten-thousandth before the clip, 4.9999 for a start at 5, so it
  // falls into the gap and not on the clip's edge.
  return gapShifts(project, clipTrackId(clip), clipStart(clip) - 1e-4);
}

/** When a clip begins or ends that shows its file from or up to a moment of its content. */
const isBehind = (other: Layer, clip: Layer) =>
  !other.groupId && clipStart(other) > clipEnd(clip) - SAME_TIME;

/** How far each clip moves where one of them goes before another one, or before all. */
function reordering(
  copy: Copy,
  id: string,
  next: string | undefined,
  side: Side,
): { id: string; by: number }[] {
  const track = clipTrackId(copy.pieces(id, side)[0]!);
  const onTrack = copy.film.layers.filter((other) => !other.groupId && clipTrackId(other) === track);
  // Without a clip to go before, the earliest one on the track is taken, which means before all.
  const first = onTrack.reduce((a, b) => (clipStart(b) < clipStart(a) ? b : a));
  const [pieces, others] = [id, next ?? first.id].map((one) => copy.pieces(one, side)) as [Layer[], Layer[]];
  const [clip, before] = [pieces[0]!, others[0]!];
  const isOnTrack = (piece: Layer) => !piece.groupId && clipTrackId(piece) === clipTrackId(clip);
  // The other side may have put a piece on another track or into a group. Then the pieces no
  // longer form one stretch of this row, and no distances can be given.
  if (![...pieces, before].every(isOnTrack)) throw new Error('It has become another one');
  const [start, end, at] = [
    clipStart(clip),
    Math.max(...pieces.map((piece) => clipEnd(piece))),
    clipStart(before),
  ];
  const length = end - start;
  const isLater = start > at;
  // These are the bounds of what lies between the old and the new place. With A at 0 to 2, B at 2
  // to 5 and C at 5 to 6, C before A gives 0 to 5: C moves by -5, A and B by 1. A before C gives 2
  // to 5: A moves by 3 and B by -2, while C stays.
  const [from, to] = isLater ? [at, start] : [end, at];
  const row = copy.film.layers.filter((other) => clipTrackId(other) === clipTrackId(clip));
  // Sounds usually lie on other tracks, so they count as part of the row when a film in it has
  // them as its sound.
  const isInRow = (other: Layer) => row.includes(other) || row.some(({ src }) => soundOf(src) === other.src);
  /** A sound that was trimmed, or is longer, goes along with its film. */
  const placeOf = (other: Layer) =>
    row.find((film) => playsInStep(other, film, (picture, sound) => soundOf(picture) === sound)) ?? other;
  const isWith = (other: Layer) => clipStart(other) > start - SAME_TIME && clipEnd(other) < end + SAME_TIME;
  return copy.film.layers
    .flatMap((other) => {
      if (other.groupId || !isInRow(other)) return [];
      // A sound is judged by the place of its film and not by its own, so it moves just as far
      // even if its edges differ.
      const place = placeOf(other);
      if (isWith(place)) return [{ id: other.id, by: isLater ? at - start : at - end }];
      const isBetween = clipStart(place) > from - SAME_TIME && clipEnd(place) < to + SAME_TIME;
      return isBetween ? [{ id: other.id, by: isLater ? length : -length }] : [];
    })
    .filter(({ by }) => Math.abs(by) > SAME_TIME);
}

/** The end of its file that plays at the edge of a clip. */
const sourceEdge = ({ video }: Pick<Layer, 'video'>, edge: 'start' | 'end') =>
  video?.reverse ? (edge === 'start' ? 'end' : 'start') : edge;

/** When the new edge of a film that nobody has cut would play now, and how much longer the film gets. */
function trimmingAlong(
  copy: Copy,
  { clip, edge, to }: { clip: string; edge: 'start' | 'end'; to: number },
  side: Side,
) {
  const piece = copy.pieces(clip, side).at(edge === 'start' ? 0 : -1)!;
  if (piece.groupId || !isPlaying(piece)) throw new Error('It has become another one');
  const [time, second] = [copy.toTimeline(piece, to), copy.toSource(piece, to)];
  // Positive when the film gets longer. For a film at 10 to 14, a start that would play at 11
  // gives -1, and an end that would play at 15 gives 1.
  const by = edge === 'start' ? clipStart(piece) - time : time - clipEnd(piece);
  const left = clipEnd(piece) - clipStart(piece) + by;
  // The other side has cut it there.
  const isGone = copy.pieces(clip, side).length > 1 && Math.abs(left) < SAME_TIME;
  // The new edge must lie within the file, and more than one frame must be left, which is about
  // 0.033 seconds at 30 frames. A piece that a cut has reduced to nothing is allowed, since the
  // callers remove it.
  if (second < 0 || second > piece.video!.duration || !(isGone || left > 1 / copy.film.fps))
    throw new Error('Nothing to show');
  return { piece, time, by, left, isGone };
}

function slipping(copy: Copy, clip: string, by: number, side: Side) {
  return copy.pieces(clip, side).map((piece) => {
    const { duration, start, end, freeze } = piece.video!;
    // Both edges of the part move alike and must stay in the file. In a file of 5 seconds, a part
    // of 1 to 4 can go by 0.4 to 1.4 and 4.4, but by 1.2 it would end at 5.2 and throws.
    if (start + by < 0 || end + by > duration) throw new Error('Nothing to show');
    // A held picture moves along with the part around it. Where there is none, the key is left out
    // instead of being written as undefined.
    const held = freeze === undefined ? {} : { freeze: freeze + by };
    return { id: piece.id, timing: copy.span(piece), video: { start: start + by, end: end + by, ...held } };
  });
}

function extending(copy: Copy, clip: Layer, edge: 'start' | 'end', to: number): number {
  const [time, second] = [copy.toTimeline(clip, to), copy.toSource(clip, to)];
  const isWithin = clip.video!.freeze === undefined && second >= 0 && second <= clip.video!.duration;
  const { start, end } = copy.span(clip);
  // The new edge must lie truly outside of the present one, and a start can't go before the
  // beginning of the project.
  const isFurther = edge === 'start' ? time < start && time >= 0 : time > end;
  if (!isWithin || !isFurther) throw new Error('Nothing more to show');
  return time;
}

/** What a trim to a moment leaves of a clip that the other side may have cut. Both halves of a cut group hold all of it. */
function trimming(copy: Copy, id: string, edge: 'start' | 'end', to: number, side: Side) {
  // The piece isn't used. The call matters only if it throws, before anything is sorted.
  copy.pieceAt(id, to, side);
  const pieces = copy.pieces(id, side).map((clip) => ({ ...clip, ...copy.content(clip) }));
  // With pieces of 0 to 3 and 3 to 6, a start trimmed to 4 removes the first and shortens the
  // second; an end trimmed to 2 does the reverse. A piece that lies wholly on the kept side is in
  // neither list and stays as it is.
  const gone = pieces.filter(({ start, end }) => (edge === 'start' ? end <= to : start >= to));
  const left = pieces.filter(({ start, end }) => start < to && end > to);
  return {
    gone: gone.map((clip) => clip.id),
    left: left.map((clip) => ({ ...clip, time: copy.toTimeline(clip, to) })),
  };
}

/** For tests: what an agent does to a whole row of takes, each of them in a group with its sound, when it is asked to in one sentence. */
import { microseconds } from '#core/base/checks.ts';
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { SAME_TIME } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { soundId } from '#core/edits/split-sound.ts';
import type { Layer } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';
import { times } from './time-works.ts';
import { clipOf, isNamed, type Kind, need, STEP } from './work-parts.ts';

interface Pause {
  clip: string;
  from: number;
  to: number;
  /** What goes on behind it. */
  id: string;
}

export const rows: Record<string, Kind> = {
  /** Each take ends before its first pause, and its file comes again from behind each. All that follows moves up. */
  removePauses: {
    plan(copy, random) {
      const pauses = takesOf(copy).flatMap(({ id: clip, ...take }): Pause[] => {
        const { start, end } = copy.content({ id: clip, ...take });
        const from = microseconds(start + STEP * (1 + random.integer(3)));
        const to = microseconds(from + STEP * (1 + random.integer(2)));
        const next = microseconds(to + STEP * (1 + random.integer(3)));
        const all = [
          { clip, from, to, id: random.id('rest') },
          { clip, from: next, to: microseconds(next + STEP), id: random.id('rest') },
        ];
        return all.slice(0, random.integer(3)).filter((pause) => pause.to < end - SAME_TIME);
      });
      need(pauses[0]);
      return { pauses, onAll: random.chance(0.5) };
    },
    agent(copy, { pauses, onAll }, side) {
      for (const pause of pauses.toReversed()) removePause(copy, pause, side, onAll);
    },
  },
  /** The takes of a row get another speed, and still follow each other. */
  changePace: {
    plan(copy, random) {
      const clips = takesOf(copy).flatMap(({ id }) => (random.chance(0.8) ? id : []));
      need(clips[1]);
      return { clips, speed: random.pick([0.5, 1.5, 2]) };
    },
    agent(copy, { clips, speed }, side) {
      const takes: Layer[] = clips.flatMap((clip: string) => copy.piecesLeft(clip, side));
      // One that the other side has put into another one gets faster with that.
      const paced = new Set(takes.filter(({ groupId }) => takes.every(({ id }) => id !== groupId)));
      const tracks = new Set([...paced].map(clipTrackId));
      const row = copy.film.layers.filter((clip) => !clip.groupId && tracks.has(clipTrackId(clip)));
      const growth = (take: Layer) =>
        (clipEnd(take) - clipStart(take)) * ((take.groupSpeed ?? 1) / speed - 1);
      const moves = row.flatMap((clip) => {
        const earlier = [...paced].filter(
          (take) => clipTrackId(take) === clipTrackId(clip) && clipEnd(take) < clipStart(clip) + SAME_TIME,
        );
        const by = earlier.reduce((sum, take) => sum + growth(take), 0);
        // Agents write no more decimals.
        return by ? { op: 'move', clip: clip.id, to: Math.round((clipStart(clip) + by) * 1000) / 1000 } : [];
      });
      const speeds = [...paced].map(({ id }) => ({ op: 'set', clip: id, value: { groupSpeed: speed } }));
      copy.patch(...speeds, ...moves);
    },
  },
};

/** The films that a person has dropped, as they follow each other. */
function takesOf(copy: Copy): Layer[] {
  const isTake = (clip: Layer) => isGroup(clip) && !clip.groupId && isNamed(clip.id) && filmIn(copy, clip);
  return copy.film.layers.filter(isTake).sort((a, b) => clipStart(a) - clipStart(b));
}

/** The film in a group that holds nothing else but the sound of that. */
function filmIn(copy: Copy, group: Layer): Layer | undefined {
  const [film, ...others] = copy.members(group.id).filter(({ src }) => !isAudioSource(src));
  return others.length || film?.video?.freeze !== undefined ? undefined : film;
}

/** The other side may have cut the take there, or deleted some of it: what is left of the pause goes. */
function removePause(copy: Copy, { clip, from, to, id }: Pause, side: Side, onAll: boolean): void {
  for (const take of copy.piecesLeft(clip, side).toReversed()) {
    const shown = copy.content(take);
    const [first, last] = [Math.max(from, shown.start), Math.min(to, shown.end)];
    if (last - first < SAME_TIME) continue;
    const [start, end] = [first, last].map((time) => copy.toTimeline(take, time)) as [number, number];
    const [isBegun, isOver] = [first > shown.start + SAME_TIME, last > shown.end - SAME_TIME];
    const trim = (timing: object) =>
      copy.trimGroups([take], () => copy.patch({ op: 'set', clip: take.id, value: { timing } }));
    if (isBegun && !isOver) {
      const film = filmIn(copy, take);
      const isWorkedOn = ({ id, video }: Layer) => video?.volumeKeys || clipEffects(copy.film, id).length;
      if (film && !copy.members(take.id).some(isWorkedOn))
        goOn(copy, take, film, { start, end, from: last, id }, side);
      else {
        // What the other side has put there goes on behind the pause, too.
        times.cut!.person!(copy, { clip: take.id, at: last, part: id }, side);
        trim({ end: start });
      }
    } else if (isBegun) trim({ end: start });
    else if (!isOver) trim({ start: end });
    else copy.patch({ op: 'remove', clip: take.id, cascade: true });
    const written = new Set(copy.seen.layers!.map((other) => other.id));
    const later = copy.film.layers.filter(
      (other) =>
        !other.groupId &&
        written.has(other.id) &&
        clipStart(other) > end - SAME_TIME &&
        (onAll || clipTrackId(other) === clipTrackId(take)),
    );
    copy.patch(...later.map((other) => ({ op: 'move', clip: other.id, by: microseconds(start - end) })));
  }
}

/** Ends a take, and puts its film there again from behind the pause, in a group of its own. */
function goOn(
  copy: Copy,
  take: Layer,
  film: Layer,
  { start, end, from, id }: { start: number; end: number; from: number; id: string },
  side: Side,
): void {
  const { src } = clipOf(copy.seen as never, film.id);
  const { placement } = take;
  const timing = { start: end, end: clipEnd(take) };
  const playing = { start: Math.max(end, clipStart(film)), end: Math.min(timing.end, clipEnd(film)) };
  const [first, last] = [playing.start, playing.end].map((time) =>
    copy.toSource(film, copy.toContent(film, time)),
  );
  const { speed, reverse } = film.video!;
  const video = reverse ? { start: last, end: first, speed, reverse } : { start: first, end: last, speed };
  copy.trimGroups([take], () =>
    copy.patch(
      { op: 'set', clip: take.id, value: { timing: { end: start } } },
      { op: 'add', clip: { id, group: true, trackId: clipTrackId(take), placement, timing } },
      {
        op: 'add',
        clip: { id: `${id}-film`, groupId: id, src, placement: film.placement, video, timing: playing },
      },
    ),
  );
  copy.noteCut(take.id, id, side, from);
  copy.noteCut(film.id, `${id}-film`, side);
  const sounds = [soundId(film.id), soundId(`${id}-film`)] as const;
  if (sounds.every((sound) => copy.film.layers.some((clip) => clip.id === sound)))
    copy.noteCut(...sounds, side);
}

/** What one side has cut, or has made faster, lies in all copies as `replayed-places.ts` has found. */
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { projectSeconds, timeRange } from '../../clips/time-span.ts';
import type { Layer } from '../../records/project.ts';
import { familyOf, isHeld } from '../cuts/cuts-since.ts';
import { exactly, giveTimes, movedTo } from '../given-times.ts';
import { isEndless } from '../groups/group-reaches.ts';
import { isSameDelta } from '../joined-times.ts';
import { type Speeds, settleRanges, speedsOf } from '../settled-ranges.ts';
import { byId, clipsById, type Sides } from '../sides.ts';
import { type Place, SLACK, timeAt } from './film-places.ts';
import type { Replayed } from './replayed-places.ts';

/**
 * What was cut, and what plays at another speed, can lie where it belongs only once all copies have the same parts. Clips hold their effects
 * here. Returns the speeds that they had.
 */
export function replayParts(
  sides: Sides,
  { index, films, families, disputed }: Replayed,
): ReadonlyMap<string, Speeds> {
  if (!families.size) return new Map();
  const [base, other] = [sides[0], sides[3 - index]!];
  const clips = clipsById(sides);
  const isIn = (clip: Layer) => !clip.groupId && families.has(familyOf(clip));
  const copies = new Map(base.layers.filter(isIn).map(({ id }) => [id, clips.map((known) => known.get(id))]));
  const before: [string, Speeds][] = [...copies].map(([id, same]) => [id, speedsOf(same)]);
  const [earlier, film] = films;
  // What both have cut at one place is called as this side does. The other side may have cut it further.
  const named = listsBy(
    film.toSorted((a, b) => a.from - b.from),
    ({ part, isHeld }) => `${part} ${isHeld}`,
  );
  const known = byId(film);
  const placeOf = (clip: Layer) => {
    const same = named.get(`${clip.id} ${isHeld(clip)}`);
    const from = contentStart(clip) + SLACK;
    return known.get(clip.id) ?? same?.findLast((place) => place.from < from) ?? same?.[0];
  };
  const seconds = projectSeconds(sides[index]);
  const old = byId(earlier);
  const oldPlaceOf = (clip: Layer): Stretch | undefined => {
    // Where both want it elsewhere, it is where it was.
    if (disputed.has(clip.id)) return old.get(clip.id);
    const own = clips[index].get(clip.id);
    return own ? stretchOf(own, seconds) : placeOf(clip);
  };
  for (const [project, find] of [
    // What this side never had is nobody's to move.
    [base, oldPlaceOf],
    [other, placeOf],
    // A still where the other side has only cut a film is in no other copy.
    [sides[index], (clip: Layer) => (clips[0].has(clip.id) ? undefined : placeOf(clip))],
  ] as const) {
    const placed = project.layers.filter(isIn).flatMap((clip): [string, Layer][] => {
      const place = find(clip);
      return place && !isAt(clip, place) ? [[clip.id, placedLike(clip, place, 1 / base.fps)]] : [];
    });
    giveTimes(project, new Map(placed));
  }
  // What only one side has made faster still gets so in the others, with its effects.
  const settled = before.filter(([id]) => new Set(speedsOf(copies.get(id)!)).size === 1);
  for (const [id, speeds] of settled) settleRanges(copies.get(id)!, speeds, 1 / base.fps);
  return new Map(settled);
}

/** When a clip plays which part of its content. */
type Stretch = Pick<Place, 'start' | 'end' | 'from' | 'rate'>;

const stretchOf = (clip: Layer, seconds: number): Stretch => ({
  start: clipStart(clip),
  end: clipEnd(clip, seconds),
  from: contentStart(clip),
  rate: contentRate(clip),
});

/** Nearly all parts of a long film are where they were. */
const isAt = (clip: Layer, { start, end, from, rate }: Stretch): boolean =>
  clip.timing?.start === start &&
  clip.timing.end === end &&
  contentStart(clip) === from &&
  contentRate(clip) === rate;

/** A clip that plays its content when and as fast as it does at a place. */
function placedLike(clip: Layer, place: Stretch, frame: number): Layer {
  const rate = contentRate(clip);
  const isFaster = !isSameDelta(place.rate, rate);
  const from = contentStart(clip);
  const [start, end] = [from, from + (clipEnd(clip) - clipStart(clip)) * rate].map((time) =>
    timeAt(place, time),
  ) as [number, number];
  // Sums have rounding errors, and other speeds end on whole frames.
  const near = (time: number, edge: number, slack = SLACK) =>
    Math.abs(time - edge) < slack ? edge : exactly(time);
  // The content of a group moves with it.
  const next = movedTo(clip, near(start, place.start));
  // Documents needn't say how long a film is.
  if (!isEndless(clip))
    next.timing = timeRange(next.timing!.start, near(end, place.end, isFaster ? frame : SLACK));
  if (isFaster && next.video) next.video.speed = place.rate;
  else if (isFaster) next.groupSpeed = place.rate;
  return next;
}

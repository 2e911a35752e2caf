/** What one side has put before the whole film, which has moved for it. */
import { clipEnd, clipStart } from '../clips/clips.ts';
import type { Layer } from '../records/project.ts';
import { type Push, READINGS, type Reading, sumOf, TYPED, wayKey } from './pushes.ts';

/** Where a clip of the base lies now. */
export interface Move {
  clip: Layer;
  /** Seconds. */
  start: number;
  way: number;
  /** Where the whole began from which it was cut: a film moves with its sound, and with its other parts. */
  whole: number;
}

export interface Intro {
  /** The new clips that lie before the film. */
  leading: ReadonlySet<string>;
  /** Those of them that have moved all of it. */
  intro: readonly Push[];
  /** What may have moved a single clip. */
  ahead: readonly Push[];
}

/** `added` are what is new outside of groups, `onTrack` tells what else has pushed a clip on its track. */
export function introOf(
  added: readonly Layer[],
  moves: readonly Move[],
  asPush: (clip: Layer) => Push,
  onTrack: (clip: Layer, start: number, reading: Reading) => Push[],
): Intro {
  const begin = Math.min(...moves.map(({ start }) => start));
  // Several clips, one after the other, are one intro.
  const first = added
    .filter((clip) => clipStart(clip) < begin)
    .sort((a, b) => clipStart(a) - clipStart(b))
    .filter((clip, place) => !place || clipEnd(clip) - begin < 1e-3);
  const leading = new Set(first.map(({ id }) => id));
  const pushes = first.map(asPush);
  if (!first.length || !moves.length) return { leading, intro: [], ahead: pushes };

  /** What has got longer or shorter since it came has moved the film as far as to where this now begins. */
  const trimmed = (way: number): Push[] =>
    first.map(({ id }, place) => {
      const end = first[place + 1] ? clipStart(first[place + 1]!) : way;
      return { id, way: end - (place ? clipStart(first[place]!) : 0), reading: 0 };
    });
  const intro = likeliestIntro();
  return { leading, intro, ahead: intro.length ? intro : pushes };

  /** Some clips may have been moved by themselves too, but none has stayed. */
  function likeliestIntro(): readonly Push[] {
    const found = new Map<number, Set<number>>();
    for (const { clip, start, whole, way } of moves) {
      const others = READINGS.map((reading) =>
        onTrack(clip, start, reading).filter(({ id }) => !leading.has(id)),
      );
      const rests = new Set([way, ...others.map((some) => way - sumOf(some))].map(wayKey));
      if (rests.size === 1 && rests.has(0)) return [];
      for (const rest of rests) found.set(rest, (found.get(rest) ?? new Set()).add(whole));
    }
    const countOf = (some: readonly Push[]) => found.get(wayKey(sumOf(some)))?.size ?? 0;
    const end = clipEnd(first.at(-1)!);
    const common = moves.map(({ way }) => trimmed(way)).filter((some) => countOf(some) >= 2);
    const whole = trimmed(end);
    const all = [...pushes.map((push) => [push]), whole, ...common];
    const [likeliest] = all.sort((a, b) => countOf(b) - countOf(a));
    if (countOf(likeliest!)) return sumOf(likeliest!) > 0 ? likeliest! : [];
    // What has found room before the film has moved nothing. Otherwise it has moved a single clip, too, which may have gone further.
    const needsRoom = moves.some(({ clip }) => clipStart(clip) < end);
    const least = Math.min(end, ...moves.map(({ way }) => way));
    const guess = trimmed(least).map((push) => ({ ...push, reading: TYPED }));
    return !clipStart(first[0]!) && needsRoom && least > 0 ? guess : [];
  }
}

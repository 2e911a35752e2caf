/** What one side has put before the film, or into it: all from there on has made room for it. */
import { clipEnd, clipStart } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { Layer } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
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
  /** The new clips that lie before what has moved. */
  leading: ReadonlySet<string>;
  /** Those of them that have moved all of it. */
  intro: readonly Push[];
  /** Where they begin: what lies before that has stayed. */
  from: number;
  /** What may have moved a single clip. */
  ahead: readonly Push[];
}

/** `added` are what is new outside of groups, `onTrack` tells what else has pushed a clip on its track. */
export function introOf(
  added: readonly Layer[],
  all: readonly Move[],
  asPush: (clip: Layer) => Push,
  onTrack: (clip: Layer, start: number, reading: Reading) => Push[],
): Intro {
  const brought = added.filter((clip) => wholeOf(clip) === undefined);
  if (!brought.length) return { leading: new Set(), intro: [], from: 0, ahead: [] };
  const own = new Set(brought.map(({ id }) => id));
  const stayed = all
    .filter((move) => restsOf(move, own).every((rest) => !rest))
    .map(({ clip }) => clipStart(clip));
  const last = Math.max(-1, ...stayed);
  const moves = all.filter(({ clip }) => clipStart(clip) > last + SAME_TIME);
  const was = Math.min(...moves.map(({ clip }) => clipStart(clip)));
  const begin = Math.min(...moves.map(({ start }) => start));
  const isEarlier = (clip: Layer) => clipStart(clip) < was - SAME_TIME;
  // What is put before the film begins with that, also when it was trimmed at its start.
  const from = moves.length && (stayed.length || !brought.some(isEarlier)) ? was : 0;
  // Several clips, one after the other, are one intro.
  const first = brought
    .filter((clip) => clipStart(clip) < begin && !(from && isEarlier(clip)))
    .sort((a, b) => clipStart(a) - clipStart(b))
    .filter((clip, place) => !place || clipEnd(clip) - begin < 1e-3);
  const leading = new Set(first.map(({ id }) => id));
  const pushes = first.map(asPush);
  if (!first.length || !moves.length) return { leading, intro: [], from, ahead: pushes };

  /** What has got longer or shorter since it came has moved the film as far as to where this now begins. */
  const trimmed = (way: number): Push[] =>
    first.map(({ id }, place) => {
      const end = first[place + 1] ? clipStart(first[place + 1]!) : from + way;
      return { id, way: end - (place ? clipStart(first[place]!) : from), reading: 0 };
    });
  const intro = likeliestIntro();
  return { leading, intro, from, ahead: intro.length ? intro : pushes };

  /** What others on its track leave of a clip's way, as far as that can be told. */
  function restsOf({ clip, start, way }: Move, known: ReadonlySet<string>): number[] {
    const others = READINGS.map((reading) =>
      onTrack(clip, start, reading).filter(({ id }) => !known.has(id)),
    );
    return [way, ...others.map((some) => way - sumOf(some))].map(wayKey);
  }

  /** Some clips may have been moved by themselves too. */
  function likeliestIntro(): readonly Push[] {
    const found = new Map<number, Set<number>>();
    for (const move of moves) {
      for (const rest of restsOf(move, leading))
        found.set(rest, (found.get(rest) ?? new Set()).add(move.whole));
    }
    const countOf = (some: readonly Push[]) => found.get(wayKey(sumOf(some)))?.size ?? 0;
    const length = clipEnd(first.at(-1)!) - from;
    const common = moves.map(({ way }) => trimmed(way)).filter((some) => countOf(some) >= 2);
    const candidates = [...pushes.map((push) => [push]), trimmed(length), ...common];
    const [likeliest] = candidates.sort((a, b) => countOf(b) - countOf(a));
    if (countOf(likeliest!)) return sumOf(likeliest!) > 0 ? likeliest! : [];
    // What has found room before the film has moved nothing. Otherwise it has moved a single clip, too, which may have gone further.
    const needsRoom = moves.some(({ clip }) => clipStart(clip) < length);
    const least = Math.min(length, ...moves.map(({ way }) => way));
    const guess = trimmed(least).map((push) => ({ ...push, reading: TYPED }));
    return !clipStart(first[0]!) && needsRoom && least > 0 ? guess : [];
  }
}

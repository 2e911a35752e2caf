/** Which time of a track is taken, sorted once so that it answers at once, however many clips lie there. */
import { SAME_TIME, type Span } from '../clips/time-span.ts';

export interface OccupiedTime {
  /** The starts in ascending order. */
  starts: readonly number[];
  /** How far the spans up to each of them reach: a long one may end after those that start later. */
  reach: readonly number[];
}

export function occupiedTime(spans: readonly Span[]): OccupiedTime {
  const sorted = spans.toSorted((a, b) => a.start - b.start);
  let furthest = -Infinity;
  return {
    starts: sorted.map(({ start }) => start),
    reach: sorted.map(({ end }) => {
      furthest = Math.max(furthest, end);
      return furthest;
    }),
  };
}

/** When the last span ends that overlaps the given one, as `spansOverlap` says; null when that time is free. */
export function overlapEnd(
  { starts, reach }: OccupiedTime,
  { start, end }: Span,
  least = SAME_TIME,
): number | null {
  const before = countBelow(starts, end - least);
  const last = before ? reach[before - 1]! : -Infinity;
  return last > start + least ? last : null;
}

/** How many of the sorted values lie below a limit. */
export function countBelow(sorted: readonly number[], limit: number): number {
  let low = 0;
  let high = sorted.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (sorted[middle]! < limit) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Finds records by a time of theirs, whose sums have rounding errors: they come in the order of those times. */
export function indexByTime<Item>(
  items: readonly Item[],
  timeOf: (item: Item) => number,
): (time: number, slack: number) => Item[] {
  const sorted = items.toSorted((a, b) => timeOf(a) - timeOf(b));
  const times = sorted.map(timeOf);
  return (time, slack) => sorted.slice(countBelow(times, time - slack), countBelow(times, time + slack));
}

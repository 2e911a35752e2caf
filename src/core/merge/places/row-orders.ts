/** What tells one order of a list from another one. */

/** Whether two items that lie elsewhere have changed places over others. */
export function areSwapped(base: readonly string[], moved: readonly string[]): boolean {
  const [first, last] = moved.map((id) => base.indexOf(id)) as [number, number];
  return moved.length === 2 && last > first + 1;
}

/** What one side has added, and the fewest items that it can have moved to get its order. */
export function movedIn(base: readonly string[], side: readonly string[]): Set<string> {
  const places = new Map(base.map((id, place) => [id, place]));
  const known = side.filter((id) => places.has(id));
  const left = new Set(longestRise(known.map((id) => places.get(id)!)).map((place) => base[place]!));
  return new Set(side.filter((id) => !left.has(id)));
}

/** The most numbers of a list that rise without a break in their order. */
function longestRise(numbers: readonly number[]): number[] {
  const ends: number[] = [];
  const before = new Map<number, number | undefined>();
  for (const number of numbers) {
    // Most of a long row is in order.
    const isNext = !ends.length || ends.at(-1)! < number;
    const place = isNext ? ends.length : ends.findIndex((end) => end >= number);
    before.set(number, ends[place - 1]);
    ends[place] = number;
  }
  const rise: number[] = [];
  for (let last = ends.at(-1); last !== undefined; last = before.get(last)) rise.push(last);
  return rise.reverse();
}

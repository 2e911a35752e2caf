/** Two orders of one list, joined: what either side has moved, added or taken out is so in the end. */

/** What is there in the end, in its order. Where both have moved an item, it is where the person has it. */
export function joinOrders([base, local, remote]: readonly [string[], string[], string[]]): string[] {
  const isKept = [local, remote].map((side) => new Set(side));
  const gone = new Set(base.filter((id) => !isKept.every((kept) => kept.has(id))));
  const [mine, theirs] = [local, remote].map((side) => movedIn(base, side)) as [Set<string>, Set<string>];
  const order = local.filter((id) => !gone.has(id));
  for (const [place, id] of remote.entries()) {
    if (!theirs.has(id) || gone.has(id) || mine.has(id)) continue;
    const old = order.indexOf(id);
    if (old >= 0) order.splice(old, 1);
    // Whoever puts something between two others puts it before the later one.
    const next = remote.slice(place + 1).find((one) => order.includes(one) && !theirs.has(one));
    const last = remote.slice(0, place).findLast((one) => order.includes(one));
    const at = next ? order.indexOf(next) : last ? order.indexOf(last) + 1 : 0;
    order.splice(at, 0, id);
  }
  return order;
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
    let place = ends.findIndex((end) => end > number);
    if (place < 0) place = ends.length;
    before.set(number, ends[place - 1]);
    ends[place] = number;
  }
  const rise: number[] = [];
  for (let last = ends.at(-1); last !== undefined; last = before.get(last)) rise.unshift(last);
  return rise;
}

/** Two orders of one list, joined: what either side has moved, added or taken out is so in the end. */

type Orders = readonly [base: string[], local: string[], remote: string[]];

/** What is there in the end, in its order. Where both have moved an item, it is where the person has it. */
export function joinOrders(orders: Orders): string[] {
  const [base, local, remote] = orders;
  const there = orders.map((side) => new Set(side));
  const isKept = (id: string) => there.every((side) => side.has(id));
  const order = joinKept(orders.map((side) => side.filter(isKept)) as unknown as Orders);
  const known = new Set(base);
  for (const [side, other] of [
    [remote, local],
    [local, remote],
  ] as const) {
    const moved = movedIn(base, other);
    for (const { first, items } of addedIn(side, known).reverse()) {
      const added = items.filter((id) => !order.includes(id));
      // Whoever puts something between two others puts it before the later one, or else behind the earlier one if that is still there.
      const [last, next] = [side[first - 1]!, side[first + items.length]];
      const isLeft = order.includes(last) && !moved.has(last);
      const later = side.slice(first + items.length).find((id) => order.includes(id));
      const isBehind = next !== later && isLeft;
      const place = isBehind ? order.indexOf(last) + 1 : later ? order.indexOf(later) : order.length;
      order.splice(first && place, 0, ...added);
    }
  }
  return order;
}

/** What a list has besides the `known` items: those that follow each other, with the place of the first. */
function addedIn(side: readonly string[], known: ReadonlySet<string>): { first: number; items: string[] }[] {
  const added: { first: number; items: string[] }[] = [];
  for (const [place, id] of side.entries()) {
    const last = added.at(-1);
    if (known.has(id)) continue;
    if (last && last.first + last.items.length === place) last.items.push(id);
    else added.push({ first: place, items: [id] });
  }
  return added;
}

/** Lists with the same items. */
function joinKept([base, local, remote]: Orders): string[] {
  const [mine, theirs] = [local, remote].map((side) => base.filter((id, place) => side[place] !== id)) as [
    string[],
    string[],
  ];
  if (!mine.length) return remote;
  if (areSwapped(base, theirs)) return withSwap(local, theirs);
  if (areSwapped(base, mine)) {
    // Two neighbours may have changed places without the one that the person has moved.
    const isMet = theirs.length > 2 && [...movedIn(base, remote)].every((id) => mine.includes(id));
    return isMet ? local : withSwap(remote, mine);
  }
  // Of two neighbours either may have gone before the other one, which they may lie like already.
  const [first, next] = mine.map((id) => remote.indexOf(id)) as [number, number];
  if (mine.length === 2 && next < first) return remote;
  const free = mine.filter((id) => !theirs.includes(id));
  const moved = mine.length === 2 && free.length === 1 ? new Set(free) : movedIn(base, local);
  const order = remote.filter((id) => !moved.has(id));
  for (const [place, id] of [...local.entries()].reverse()) {
    if (!moved.has(id)) continue;
    const next = local[place + 1];
    order.splice(next === undefined ? order.length : order.indexOf(next), 0, id);
  }
  return order;
}

/** Whether two items that lie elsewhere have changed places over others. */
export function areSwapped(base: readonly string[], moved: readonly string[]): boolean {
  const [first, last] = moved.map((id) => base.indexOf(id)) as [number, number];
  return moved.length === 2 && last > first + 1;
}

function withSwap(order: readonly string[], [first, last]: readonly string[]): string[] {
  return order.map((id) => (id === first ? last! : id === last ? first! : id));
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

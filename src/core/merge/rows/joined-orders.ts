/** Two orders of one list, joined: what either side has moved, added or taken out is so in the end. */

type Orders = readonly [base: string[], local: string[], remote: string[]];

/** What is there in the end, in its order. Where both have moved an item, it is where the person has it. */
export function joinOrders(orders: Orders): string[] {
  const [base, local, remote] = orders;
  const there = orders.map((side) => new Set(side));
  const order = joinMoved(orders).filter((id) => there.every((side) => side.has(id)));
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

/** What was there before, as both have moved it: the fewest steps of one side are done again in what the other one has. */
function joinMoved([base, local, remote]: Orders): string[] {
  const [mine, theirs] = [stepsTo(base, local), stepsTo(base, remote)];
  const [order, steps] = theirs.length < mine.length ? [local, theirs] : [remote, mine];
  const moved = movedIn(base, order);
  return steps.reduce((items, step) => step(items, moved), order);
}

/** What can be done again in another order, of which some items were `moved`. */
type Step = (order: string[], moved: ReadonlySet<string>) => string[];

const stay: Step = (order) => order;

/** What leads from one order to another one: items go each before another one, or two change places over others, which may have been two steps. */
function stepsTo(base: readonly string[], side: readonly string[]): Step[] {
  const [before, there] = [new Set(base), new Set(side)];
  const [old, now] = [base.filter((id) => there.has(id)), side.filter((id) => before.has(id))];
  const put = (id: string): Step => {
    const later = now.slice(now.indexOf(id) + 1);
    return (order) => {
      if (!order.includes(id)) return order;
      const others = order.filter((other) => other !== id);
      const next = later.find((other) => others.includes(other));
      return others.toSpliced(next ? others.indexOf(next) : others.length, 0, id);
    };
  };
  const changed = old.filter((id, place) => now[place] !== id);
  if (changed.length === 2) {
    const [first, last] = changed as [string, string];
    const isFar = areSwapped(old, changed);
    const swap: Step = (order, moved) => {
      const [one, other] = changed.map((id) => order.indexOf(id)) as [number, number];
      if (one < 0 || other < one) return order;
      if (isFar) return order.with(one, last).with(other, first);
      // Either of two neighbours may have gone past the other one.
      return put(moved.has(last) && !moved.has(first) ? first : last)(order, moved);
    };
    return isFar ? [swap, stay] : [swap];
  }
  const moved = movedIn(old, now);
  // The next one lies there already.
  return now
    .filter((id) => moved.has(id))
    .reverse()
    .map(put);
}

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

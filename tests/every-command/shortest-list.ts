/**
 * The shortest list that still fails: its end is found by halves, then what comes before is left out where that changes
 * nothing. Empty when the whole list doesn't fail again.
 */
export async function shortestList<Item>(
  items: readonly Item[],
  fails: (some: readonly Item[]) => Promise<boolean>,
): Promise<Item[]> {
  if (!(await fails(items))) return [];
  let low = 1;
  let high = items.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (await fails(items.slice(0, middle))) high = middle;
    else low = middle + 1;
  }
  const last = items.slice(high - 1, high);
  if (high > 1 && (await fails(last))) return last;
  let list = items.slice(0, high);
  for (let index = list.length - 2; index >= 0; index--) {
    const shorter = list.toSpliced(index, 1);
    if (await fails(shorter)) list = shorter;
  }
  return list;
}

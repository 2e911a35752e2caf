/** Work in two steps, of which one prepares what the other needs next. */

export interface OverlappedSteps<Item, Prepared> {
  prepare(item: Item, index: number): Prepared | Promise<Prepared>;
  run(prepared: Prepared, item: Item, index: number): unknown;
  /** Asked before each item; false ends it all. */
  canRun?(item: Item, index: number): boolean;
}

/** Works through items one after another, and prepares each while the one before it runs. */
export async function overlapped<Item, Prepared>(
  items: readonly Item[],
  { prepare, run, canRun = () => true }: OverlappedSteps<Item, Prepared>,
): Promise<void> {
  const start = (index: number): Promise<Prepared> | null => {
    if (index >= items.length) return null;
    const pending = Promise.resolve().then(() => prepare(items[index]!, index));
    // A failure counts when the item's turn comes, if it comes.
    pending.catch(() => {});
    return pending;
  };
  let next: Promise<Prepared> | null = null;
  for (const [index, item] of items.entries()) {
    if (!canRun(item, index)) return;
    const prepared = await (next ?? start(index)!);
    next = start(index + 1);
    await run(prepared, item, index);
  }
}

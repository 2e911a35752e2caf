/** Where two copies of a document differ, in the steps by which merges name their conflicts. */
import { isRecord } from '../base/checks.ts';
import { entities, ORDER, projectEqual } from './project-merge.ts';

export interface Difference {
  /** Keys and ids, as `withValueAt` takes them. */
  path: string[];
  /** What stands there in the second copy; undefined when it has nothing there. */
  value: unknown;
}

/** Written one after the other into the first copy, the differences make it the second one. */
export function differences(from: unknown, to: unknown): Difference[] {
  const found: Difference[] = [];
  const walk = (path: string[], before: unknown, after: unknown): void => {
    if (projectEqual(before, after)) return;
    if (isRecord(before) && isRecord(after)) {
      for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
        const [b, a] = [before, after].map((side) => (Object.hasOwn(side, key) ? side[key] : undefined));
        walk([...path, key], b, a);
      }
      return;
    }
    const [b, a] = [entities(before), entities(after)];
    if (!b || !a) return void found.push({ path, value: after });
    for (const id of new Set([...b.keys(), ...a.keys()])) walk([...path, id], b.get(id), a.get(id));
    const kept = [...b.keys()].filter((id) => a.has(id));
    const added = [...a.keys()].filter((id) => !b.has(id));
    // New records are put at the end of a list.
    const order = [...a.keys()];
    if (!projectEqual([...kept, ...added], order)) found.push({ path: [...path, ORDER], value: order });
  };
  walk([], from, to);
  return found;
}

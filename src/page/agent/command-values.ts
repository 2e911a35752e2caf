/** The values of a command arrive as an agent typed them: each needs a look before it is used. */
import { isFiniteNumber } from '#core/base/checks.ts';
import { searchable } from '#core/library/asset-browsing.ts';

/** A number of the command line, or what is usual. */
export function numberOr(value: unknown, usual: number): number {
  return isFiniteNumber(value) ? value : usual;
}

export function wantedNames(names: unknown): string[] {
  return Array.isArray(names) ? names.map(String).filter(Boolean) : [];
}

/** The items that go by one of the names, in any case; all without names. `what` is their kind, for the failure. */
export function chooseByName<Item extends { name: string }>(
  items: readonly Item[],
  names: unknown,
  what: string,
  namesOf: (item: Item) => string[],
): readonly Item[] {
  const typed = wantedNames(names);
  if (!typed.length) return items;
  const wanted = new Set(typed.map(searchable));
  const chosen = items.filter((item) => namesOf(item).some((name) => wanted.has(searchable(name))));
  if (chosen.length) return chosen;
  const known = items.map(({ name }) => name).join(', ');
  throw new Error(
    `No ${what} named ${typed.join(', ')}. ${what[0]!.toUpperCase()}${what.slice(1)}s: ${known}`,
  );
}

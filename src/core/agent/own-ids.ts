/** Who copies a clip or a track by hand may forget to give it another id. No document can be merged in which two have the same. */
import { isRecord } from '../base/checks.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { StoredProject } from '../files/package.ts';

const LISTS = ['layers', 'tracks', 'assets'] as const;

interface Named {
  id: string;
  effects?: { id?: string }[];
}

const namedIn = (document: StoredProject, list: (typeof LISTS)[number]): Named[] =>
  ((document[list] ?? []) as unknown[]).filter(
    (item): item is Named => isRecord(item) && item.id !== undefined,
  );

/** Gives all but one of them ids of their own. What is as in the `known` document keeps the id. */
export function withOwnIds(document: StoredProject, known: StoredProject): StoredProject {
  const taken = new Set(LISTS.flatMap((list) => namedIn(document, list).map(({ id }) => id)));
  const counts = new Map<string, number>();
  const ownId = (id: string): string => {
    const number = (counts.get(id) ?? 1) + 1;
    counts.set(id, number);
    const own = `${id.slice(0, 70)}-${number}`;
    if (taken.has(own)) return ownId(id);
    taken.add(own);
    return own;
  };
  const named = LISTS.flatMap((list) => {
    const items = namedIn(document, list);
    const owners = new Map<string, Named>();
    const before = new Map(namedIn(known, list).map((item) => [item.id, item]));
    for (const item of items) {
      if (!owners.has(item.id) || projectEqual(item, before.get(item.id))) owners.set(item.id, item);
    }
    if (owners.size === items.length) return [];
    const copies = new Set(items.filter((item) => owners.get(item.id) !== item));
    const own = (item: Named): Named => ({
      ...item,
      id: ownId(item.id),
      ...(item.effects && { effects: item.effects.map(({ id: _, ...effect }) => effect) }),
    });
    return [[list, (document[list] as Named[]).map((item) => (copies.has(item) ? own(item) : item))]];
  });
  return named.length ? { ...document, ...Object.fromEntries(named) } : document;
}

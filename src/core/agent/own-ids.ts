/** Who copies a clip or a track by hand may forget to give it another id. No document can be merged in which two have the same. */
import { isRecord } from '../base/checks.ts';
import { derivedId } from '../base/ids.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { StoredProject } from '../files/package.ts';

const LISTS = ['layers', 'tracks', 'assets'] as const;

/** As somebody has written it by hand. */
interface Named {
  id: string;
  effects?: unknown;
}

function namedIn(document: StoredProject, list: (typeof LISTS)[number]): Named[] {
  const items: unknown = document[list];
  const isNamed = (item: unknown): item is Named => isRecord(item) && typeof item.id === 'string';
  return Array.isArray(items) ? items.filter(isNamed) : [];
}

function withoutId(effect: unknown): unknown {
  if (!isRecord(effect)) return effect;
  const { id: _, ...rest } = effect;
  return rest;
}

/** Gives all but one of them ids of their own. The first that is as in the `known` document keeps the id. */
export function withOwnIds(document: StoredProject, known: StoredProject): StoredProject {
  const taken = new Set(LISTS.flatMap((list) => namedIn(document, list).map(({ id }) => id)));
  const ownId = (id: string): string => {
    let own = id;
    for (let number = 2; taken.has(own); number++) own = derivedId(id, `-${number}`);
    taken.add(own);
    return own;
  };
  const named = LISTS.flatMap((list) => {
    const items = namedIn(document, list);
    const owners = new Map<string, Named>();
    const before = new Map(namedIn(known, list).map((item) => [item.id, item]));
    const isKnown = (item: Named) => projectEqual(item, before.get(item.id));
    for (const item of items) {
      const owner = owners.get(item.id);
      if (!owner || (isKnown(item) && !isKnown(owner))) owners.set(item.id, item);
    }
    if (owners.size === items.length) return [];
    const copies = new Set(items.filter((item) => owners.get(item.id) !== item));
    const own = (item: Named): Named => ({
      ...item,
      id: ownId(item.id),
      ...(Array.isArray(item.effects) && { effects: item.effects.map(withoutId) }),
    });
    return [[list, (document[list] as Named[]).map((item) => (copies.has(item) ? own(item) : item))]];
  });
  return named.length ? { ...document, ...Object.fromEntries(named) } : document;
}

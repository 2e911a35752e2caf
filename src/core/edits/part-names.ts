/**
 * Names of what a cut makes. They follow from the new part's id and from what was cut, however often that was cut before: the
 * same cuts, in any order, give the same names in every copy of a document.
 */
import type { Layer } from '../records/project.ts';

const NAMED = /--p[0-9a-z]+$/;
const LONGEST = 60;

/** A name for what the record `id` becomes in the part; `isTaken` tells names that others have there. */
export function partName(part: string, id: string, isTaken: (name: string) => boolean = () => false): string {
  const name = named(part, nameBefore(id));
  return isTaken(name) ? named(part, id) : name;
}

/** Names for what several records become in the part, two halves of one record among them. Their order doesn't matter. */
export function partNames(part: string, ids: readonly string[]): Map<string, string> {
  const names = new Map<string, string>();
  const taken = new Set<string>();
  for (const id of ids.toSorted()) {
    const name = partName(part, id, (other) => taken.has(other));
    taken.add(name);
    names.set(id, name);
  }
  return names;
}

/** What a record was called before anything was cut. */
export const nameBefore = (id: string): string => id.replace(NAMED, '');

/** The clip that all parts of a clip were cut from, by a cut of it or of its group. */
export const wholeName = ({ id, partOf }: Pick<Layer, 'id' | 'partOf'>): string =>
  nameBefore(partOf?.clip ?? id);

/** The name of a record of one part, had that part been called `next`. Records that no cut has named keep their names. */
export function renamedPart(id: string, part: string, next: string): string {
  const whole = nameBefore(id);
  return named(part, whole) === id ? named(next, whole) : id;
}

function named(part: string, id: string): string {
  return `${id.slice(0, LONGEST)}--p${hash(`${part} ${id}`)}`;
}

/** 64 bits: enough that no two records of a project meet. */
function hash(text: string): string {
  let [a, b] = [0xdeadbeef, 0x41c6ce57];
  for (const char of text) {
    const code = char.codePointAt(0)!;
    a = Math.imul(a ^ code, 2654435761);
    b = Math.imul(b ^ code, 1597334677);
  }
  a = Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909);
  b = Math.imul(b ^ (b >>> 16), 2246822507) ^ Math.imul(a ^ (a >>> 13), 3266489909);
  return (a >>> 0).toString(36) + (b >>> 0).toString(36);
}

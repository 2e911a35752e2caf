/**
 * Joins two edited copies of a document with the copy that both started from. It knows plain JSON values and
 * one rule of structure: a list of records with unique ids is merged record by record, every other list is
 * one value. An absent value is `undefined`, and a member that holds it counts as missing.
 */
import { isRecord } from '../base/checks.ts';
import { clone, setOwn } from '../base/clone.ts';
import { type ClipTimes, setTimes, TIMES, timesOf } from '../clips/clip-times.ts';
import type { Conflict } from '../records/project.ts';

/** The last step of a path that names the order of a list instead of one of its records. */
export const ORDER = '$order';

export type Entity = { id: string };

export interface MergeOptions {
  /** For each conflict key the side that wins: "remote"; anything else and no entry mean local. */
  choices?: Readonly<Record<string, string>>;
}

export interface Merged<T> {
  project: T;
  conflicts: Conflict[];
}

/** A place at which both sides want another value. */
export const conflictAt = (
  path: string[],
  { base, local, remote }: Pick<Conflict, 'base' | 'local' | 'remote'>,
): Conflict => ({ key: JSON.stringify(path), path, base, local, remote });

export function projectEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    if (a.length !== b.length) return false;
    // Whoever puts something into a film moves all that follows: two copies differ at their ends.
    for (let index = a.length - 1; index >= 0; index--) if (!projectEqual(a[index], b[index])) return false;
    return true;
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  let members = 0;
  for (const key in a) {
    const value = a[key];
    if (value === undefined) continue;
    members += 1;
    const other = b[key];
    if (Object.is(value, other)) continue;
    if (typeof value !== 'object' || !Object.hasOwn(b, key) || !projectEqual(value, other)) return false;
  }
  for (const key in b) if (b[key] !== undefined) members -= 1;
  return members === 0;
}

/** Local wins where both sides changed one value, unless a choice says otherwise; each such place is named. */
export function mergeProject<T>(base: T, local: T, remote: T, options: MergeOptions = {}): Merged<T> {
  const { project, conflicts } = joinProject(base, local, remote, options);
  return { project: clone(project), conflicts };
}

/** The same without a copy: it shares its records with the sides. */
export function joinProject<T>(base: T, local: T, remote: T, { choices = {} }: MergeOptions = {}): Merged<T> {
  const conflicts: Conflict[] = [];
  const path: string[] = [];

  /** Records that the sides disagree at the current path and tells whether remote wins. */
  function disagree(b: unknown, l: unknown, r: unknown): boolean {
    const conflict = conflictAt([...path], { base: b, local: l, remote: r });
    conflicts.push(conflict);
    return Object.hasOwn(choices, conflict.key) && choices[conflict.key] === 'remote';
  }

  function mergeAt(step: string, b: unknown, l: unknown, r: unknown): unknown {
    path.push(step);
    const merged = merge(b, l, r);
    path.pop();
    return merged;
  }

  function merge(b: unknown, l: unknown, r: unknown): unknown {
    if (projectEqual(l, r)) return l;
    if (projectEqual(b, l)) return r;
    if (projectEqual(b, r)) return l;
    if (isRecord(b) && isRecord(l) && isRecord(r)) return mergeRecords(b, l, r);
    const lists = [entities(b), entities(l), entities(r)] as const;
    if (lists[0] && lists[1] && lists[2]) return mergeEntities(lists[0], lists[1], lists[2]);
    return disagree(b, l, r) ? r : l;
  }

  function mergeRecords(
    b: Record<string, unknown>,
    l: Record<string, unknown>,
    r: Record<string, unknown>,
  ): Record<string, unknown> {
    const merged = {};
    for (const key of new Set([...Object.keys(b), ...Object.keys(l), ...Object.keys(r)])) {
      const value = mergeAt(key, own(b, key), own(l, key), own(r, key));
      if (value !== undefined) setOwn(merged, key, value);
    }
    return merged;
  }

  function mergeEntities(b: Map<string, Entity>, l: Map<string, Entity>, r: Map<string, Entity>): Entity[] {
    const merged = new Map<string, Entity>();
    for (const id of new Set([...b.keys(), ...l.keys(), ...r.keys()])) {
      const entity = mergeAt(id, b.get(id), l.get(id), r.get(id));
      if (entity !== undefined) merged.set(id, entity as Entity);
    }
    const orders = [[...b.keys()], [...l.keys()], [...r.keys()]] as const;
    const candidates = [...merged.keys()];
    let order = mergeOrders(candidates, ...orders);
    if (!order) {
      path.push(ORDER);
      const chosen = disagree(...orders) ? orders[2] : orders[1];
      path.pop();
      order = [...new Set([...chosen.filter((id) => merged.has(id)), ...candidates])];
    }
    return order.map((id) => merged.get(id)!);
  }

  return { project: merge(base, local, remote) as T, conflicts };
}

function own(record: Record<string, unknown>, key: string): unknown {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

/** The records of a list by id, or null when it is no list of records with unique ids. */
export function entities(value: unknown): Map<string, Entity> | null {
  if (!Array.isArray(value)) return null;
  const byId = new Map<string, Entity>();
  for (const entry of value as unknown[]) {
    if (!isRecord(entry) || typeof entry.id !== 'string' || byId.has(entry.id)) return null;
    byId.set(entry.id, entry as Entity);
  }
  return byId;
}

/**
 * One order for the surviving ids, or null when the sides contradict each other. `candidates` lists them in
 * the order of the base, then what local and then what remote added; it decides where nothing else does.
 */
function mergeOrders(
  candidates: readonly string[],
  base: readonly string[],
  local: readonly string[],
  remote: readonly string[],
): string[] | null {
  const place = new Map(candidates.map((id, index) => [id, index]));
  /** The place of each candidate in a list, -1 where it is missing. */
  const ranks = (order: readonly string[]) => {
    const rank = new Int32Array(candidates.length).fill(-1);
    order.forEach((id, index) => {
      const at = place.get(id);
      if (at !== undefined) rank[at] = index;
    });
    return rank;
  };
  const [b, l, r] = [ranks(base), ranks(local), ranks(remote)];
  const mine = byRank(l);
  const theirs = byRank(r);
  // A record that one side deleted and the other kept has no say about its place, nor has any vote then a
  // side that it follows throughout.
  const isPlain = b.every((rank, at) => rank < 0 || (l[at]! >= 0 && r[at]! >= 0));
  let order: number[] | null;
  if (isPlain && keepsOrder(theirs, b)) order = weave(mine, theirs, l, r);
  else if (isPlain && keepsOrder(mine, b) && !mine.some((at) => b[at]! < 0 && r[at]! >= 0)) {
    order = weave(theirs, mine, r, l);
  } else order = voteOrder(b, l, r);
  return order?.map((at) => candidates[at]!) ?? null;
}

/** The places of a list's candidates, in the list's order. */
function byRank(rank: Int32Array): number[] {
  const places = Array.from(rank.keys()).filter((at) => rank[at]! >= 0);
  return places.sort((a, z) => rank[a]! - rank[z]!);
}

function keepsOrder(side: readonly number[], base: Int32Array): boolean {
  const old = side.map((at) => base[at]!).filter((rank) => rank >= 0);
  return old.every((rank, index) => index === 0 || rank > old[index - 1]!);
}

/**
 * The result of the votes where one side, the guest, left the order of the base alone: the host's order holds
 * for all its records, and the guest's new records stand where the guest put them among the others. Null when
 * no place fits them.
 */
function weave(
  host: readonly number[],
  guest: readonly number[],
  hostRank: Int32Array,
  guestRank: Int32Array,
): number[] | null {
  const places = new Map(host.map((at, index) => [at, index]));
  /** The guest's new records, each with the number of host records that must come first. */
  const added: { at: number; after: number }[] = [];
  let after = 0;
  for (const at of guest) {
    if (hostRank[at]! < 0) added.push({ at, after });
    else after = Math.max(after, places.get(at)! + 1);
  }
  const order: number[] = [];
  let i = 0;
  let j = 0;
  while (i < host.length || j < added.length) {
    const own = host[i];
    const next = added[j];
    const ownIsFree = own !== undefined && (!next || guestRank[own]! < guestRank[next.at]!);
    const nextIsFree = next !== undefined && i >= next.after;
    if (!ownIsFree && !nextIsFree) return null;
    if (ownIsFree && (!nextIsFree || own < next.at)) {
      order.push(own);
      i += 1;
    } else {
      order.push(next!.at);
      j += 1;
    }
  }
  return order;
}

/** -1: before, 1: after, 0: one of the two is missing. */
function relation(rank: Int32Array, a: number, z: number): number {
  return rank[a]! < 0 || rank[z]! < 0 ? 0 : Math.sign(rank[a]! - rank[z]!);
}

/**
 * Every pair of records votes on its order: a side that changed the order of the base wins, and a side that
 * sees only one of them leaves the pair to the other. Null when the votes form a circle.
 */
function voteOrder(b: Int32Array, l: Int32Array, r: Int32Array): number[] | null {
  const count = b.length;
  const verdict = (a: number, z: number): number => {
    const mine = relation(l, a, z);
    const theirs = relation(r, a, z);
    if (mine === theirs) return mine;
    const before = relation(b, a, z);
    if (mine === before) return theirs;
    return theirs === before ? mine : mine || theirs;
  };
  /** How many records that are not placed yet must stand before each. */
  const waiting = new Int32Array(count);
  for (let a = 0; a < count; a++) {
    for (let z = a + 1; z < count; z++) {
      const vote = verdict(a, z);
      if (vote < 0) waiting[z]! += 1;
      else if (vote > 0) waiting[a]! += 1;
    }
  }
  const order: number[] = [];
  const placed = -1;
  while (order.length < count) {
    const next = waiting.indexOf(0);
    if (next < 0) return null;
    waiting[next] = placed;
    order.push(next);
    for (let other = 0; other < count; other++) {
      if (waiting[other]! > 0 && verdict(next, other) < 0) waiting[other]! -= 1;
    }
  }
  return order;
}

/** The value that a conflict's path leads to. */
export function valueAt(document: unknown, path: readonly string[]): unknown {
  let value = document;
  for (const step of path) {
    if (Array.isArray(value)) {
      value = step === ORDER ? value.map((entry) => entry?.id) : findEntity(value, step);
    } else if (step === TIMES) {
      value = timesOf(value);
    } else {
      value = isRecord(value) ? own(value, step) : undefined;
    }
  }
  return value;
}

function findEntity(list: readonly unknown[], id: string): Record<string, unknown> | undefined {
  return list.filter(isRecord).find((entry) => entry.id === id);
}

/** A copy of the document with `value` written where the path leads; an absent value deletes. */
export function withValueAt<T>(document: T, path: readonly string[], value: unknown): T {
  if (!path.length) return clone(value) as T;
  const copy = clone(document);
  const last = path.at(-1)!;
  let target: unknown = copy;
  for (const step of path.slice(0, -1)) {
    if (isRecord(target) && own(target, step) === undefined) setOwn(target, step, {});
    target = Array.isArray(target) ? findEntity(target, step) : own(target as Record<string, unknown>, step);
    if (typeof target !== 'object' || target === null) {
      throw new Error(`Conflict target no longer exists: ${path.join(' / ')}`);
    }
  }
  if (Array.isArray(target)) writeEntity(target, last, value);
  else if (last === TIMES) setTimes(target as Record<string, unknown>, clone(value) as ClipTimes);
  else if (value === undefined) delete (target as Record<string, unknown>)[last];
  else setOwn(target as object, last, clone(value));
  return copy;
}

function writeEntity(list: unknown[], step: string, value: unknown): void {
  if (step === ORDER) {
    const named = (value as string[])
      .map((id) => findEntity(list, id))
      .filter((entry) => entry !== undefined);
    const ordered = new Set<unknown>([...named, ...list]);
    list.splice(0, list.length, ...ordered);
    return;
  }
  const entry = findEntity(list, step);
  const at = entry ? list.indexOf(entry) : list.length;
  if (value !== undefined) list[at] = clone(value);
  else if (entry) list.splice(at, 1);
}

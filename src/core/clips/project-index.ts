/** Lookups that are shared while one frame or one redraw is computed, and forgotten after it. */
import type { Layer, Track } from '../records/project.ts';

let memos: WeakMap<object, Map<string, unknown>> | null = null;

/**
 * Runs `fn` inside an indexing pass. The document must not change until it returns. A pass inside another
 * one shares the outer pass's lookups.
 */
export function withProjectIndex<T>(fn: () => T): T {
  if (memos) return fn();
  memos = new WeakMap();
  try {
    return fn();
  } finally {
    memos = null;
  }
}

/**
 * Inside a pass: what `build(list)` made for this list and name, made once. Outside a pass: undefined, and
 * the caller scans the list itself. Nobody may change what they receive.
 */
export function indexed<List extends object, T>(
  list: List,
  name: string,
  build: (list: List) => T,
): T | undefined {
  if (!memos) return undefined;
  let named = memos.get(list);
  if (!named) {
    named = new Map();
    memos.set(list, named);
  }
  if (!named.has(name)) named.set(name, build(list));
  return named.get(name) as T;
}

/** The first record of each id, among those that pass the filter. */
export function firstById<T extends { id: string }>(
  list: readonly T[],
  filter?: (record: T) => boolean,
): Map<string, T> {
  const found = new Map<string, T>();
  for (const record of list) {
    if (!found.has(record.id) && (!filter || filter(record))) found.set(record.id, record);
  }
  return found;
}

const placesOf = (list: readonly { id: string }[]) => new Map(list.map(({ id }, place) => [id, place]));

/** The records with these ids, in the list's order. */
export function pickById<T extends { id: string }>(list: readonly T[], ids: ReadonlySet<string>): T[] {
  const places = indexed(list, 'places', placesOf);
  if (!places) return list.filter(({ id }) => ids.has(id));
  const found = Array.from(ids).flatMap((id) => places.get(id) ?? []);
  return found.sort((a, b) => a - b).map((place) => list[place]!);
}

export function clipById(layers: readonly Layer[], id: string | undefined): Layer | undefined {
  if (id === undefined) return undefined;
  const index = indexed(layers, 'clipById', (list) => firstById(list));
  return index ? index.get(id) : layers.find((clip) => clip.id === id);
}

export function trackById(tracks: readonly Track[] | undefined, id: string): Track | undefined {
  if (!tracks) return undefined;
  const index = indexed(tracks, 'trackById', (list) => firstById(list));
  return index ? index.get(id) : tracks.find((track) => track.id === id);
}

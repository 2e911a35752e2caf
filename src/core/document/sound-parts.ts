/**
 * Finds what is sound in a record or a list, with a check that only tells whether something passes. Each check may take
 * as long as opening a project, so values are doubted by halves.
 */
import { isRecord } from '../base/checks.ts';
import type { Fields } from './layer-record.ts';

type Passes<Part = unknown> = (part: Part) => boolean;
type Part = Fields | readonly unknown[];
/** What of a part passes, or null. */
type Mend = (part: Part, passes: Passes) => unknown;

/** What makes a record what it is. It is still worth having without any other field. */
const ESSENTIAL: ReadonlySet<string> = new Set([
  ...['id', 'name', 'src', 'video', 'dimensions', 'text', 'shape', 'lamp', 'focus', 'group', 'kind'],
  ...['start', 'end', 'time', 'clipId', 'effect', 'scene', 'scenePath', 'content', 'type'],
]);
/** When a clip shows, and where it belongs. */
const LINKS: ReadonlySet<string> = new Set(['trackId', 'groupId', 'sceneId', 'sceneOverflow', 'timing']);

const isPart = (value: unknown): value is Part => isRecord(value) || Array.isArray(value);

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export function picked(record: Fields, isWanted: (key: string) => boolean): Fields {
  return Object.fromEntries(Object.entries(record).filter(([key]) => isWanted(key)));
}

/** The entry with every field that passes, or null when not even its essence does. */
export function soundEntry(entry: unknown, passes: Passes): unknown {
  if (passes(entry)) return entry;
  if (!isRecord(entry)) return null;
  const mended = withoutWrongValue(entry, passes);
  if (mended) return mended;
  const essence = picked(entry, (key) => ESSENTIAL.has(key));
  const start = passes(essence)
    ? essence
    : (withoutWrongValue(essence, passes) ?? withSoundPart(essence, passes));
  return start && withSoundFields(start, entry, passes);
}

/** What is left of a value within a record. Of one that is a record itself, that may be defaults. */
function soundPart(part: Part, passes: Passes): unknown {
  if (!isRecord(part)) {
    const alone = part.map((entry) => soundEntry(entry, (kept) => passes([kept])));
    const sound = soundTogether(
      alone.filter((entry) => entry !== null),
      passes,
    );
    return passes(sound) ? sound : null;
  }
  return soundEntry(part, passes) ?? (passes({}) ? withSoundFields({}, part, passes) : null);
}

function withSoundFields(start: Fields, entry: Fields, passes: Passes<Fields>): Fields {
  let sound = start;
  const add = (keys: readonly string[]) => {
    const next = { ...sound, ...Object.fromEntries(keys.map((key) => [key, entry[key]])) };
    if (passes(next)) sound = next;
    else if (keys.length > 1) for (const half of halves(keys)) add(half);
    else {
      for (const key of keys) {
        const value = entry[key];
        const put = (kept: unknown) => ({ ...sound, [key]: kept });
        const part = isPart(value) && soundPart(value, (kept) => passes(put(kept)));
        if (part) sound = put(part);
      }
    }
  };
  add(Object.keys(entry).filter((key) => !Object.hasOwn(start, key)));
  return sound;
}

function halves<Item>(list: readonly Item[]): [Item[], Item[]] {
  const middle = list.length >> 1;
  return [list.slice(0, middle), list.slice(middle)];
}

/** With what is sound of the one record in it that is wrong, such as a clip's text, or of two without the other one. */
function withSoundPart(essence: Fields, passes: Passes<Fields>): Fields | null {
  const names = Object.keys(essence).filter((key) => isRecord(essence[key]));
  for (const left of [undefined, ...names]) {
    const rest = picked(essence, (key) => key !== left);
    for (const key of names) {
      const next = (kept: unknown) => ({ ...rest, [key]: kept });
      const part = key !== left && soundPart(essence[key] as Fields, (kept) => passes(next(kept)));
      if (part) return next(part);
    }
  }
  return null;
}

/**
 * Without the one value in it that is wrong, at any depth, or with what `rest` finds sound in one part. Null when there is
 * more.
 */
function withoutWrongValue<P extends Part>(part: P, passes: Passes<P>, rest?: Mend): P | null {
  const isList = Array.isArray(part);
  const without = (keys: readonly string[]) => {
    const gone = new Set(keys);
    const isKept = (key: string) => !gone.has(key);
    return (isList ? part.filter((_, place) => isKept(String(place))) : picked(part as Fields, isKept)) as P;
  };
  const places = Object.keys(part).filter((key) =>
    // An effect that names no clip would be its whole track's. Lists of numbers are long.
    isList ? isRecord(part[Number(key)]) : key !== 'clipId',
  );
  const valueAt = (key: string) => (part as Fields)[key];
  for (const key of suspects(places.toReversed(), valueAt, (keys) => passes(without(keys)))) {
    const value = valueAt(key);
    const put = (kept: unknown) => (isList ? part.with(Number(key), kept) : { ...part, [key]: kept }) as P;
    const inner = isPart(value) && withoutWrongValue(value, (kept) => passes(put(kept)), rest);
    if (inner) return put(inner);
    if (!passes(without([key]))) continue;
    // More than one value in it is wrong, and the others are worth having.
    const mend = rest ?? (isList ? soundEntry : soundPart);
    const sound = isPart(value) && mend(value, (kept) => passes(put(kept)));
    return sound ? put(sound) : without([key]);
  }
  return null;
}

/**
 * The places where the one wrong value may be: only the right one, where it can be told. When a clip shows, and what others
 * name it by, is the last to be doubted.
 */
function suspects(
  places: readonly string[],
  valueAt: (key: string) => unknown,
  passesWithout: Passes<readonly string[]>,
): readonly string[] {
  const weight = (key: string) => (key === 'id' ? 3 : LINKS.has(key) ? 2 : Number(ESSENTIAL.has(key)));
  const needed = places.filter(weight).toSorted((a, b) => weight(a) - weight(b));
  const others = places.filter((key) => !weight(key));
  const doubted = (keys: readonly string[]): readonly string[] | null => {
    if (!keys.length) return null;
    if (passesWithout(keys)) {
      let wrong = keys;
      while (wrong.length > 1) {
        const half = halves(wrong).find(passesWithout);
        // Each half has something wrong.
        if (!half) return needed;
        wrong = half;
      }
      return wrong;
    }
    // One of them can't be missed.
    if (keys.length === 1) return null;
    const [half, rest] = halves(keys);
    return doubted(half) ?? doubted(rest);
  };
  return doubted(others) ?? [...others.filter((key) => isPart(valueAt(key))), ...needed];
}

/** So many in a row for which there is no room are enough to tell that there is none for those after them either. */
const CROWD = 3;

/** The entries that get along with each other, of which each is right by itself. */
export function soundTogether(
  entries: readonly unknown[],
  passes: Passes<unknown[]>,
  mend: Mend = withFitting,
): unknown[] {
  const sound: unknown[] = [];
  /** What the last ones on a track had to lose. */
  let crowd: { track: unknown; lost: Loss; size: number } = { track: null, lost: null, size: 0 };
  const add = (part: readonly unknown[]) => {
    const { lost, size, track } = crowd;
    if (!part.length || passes([...sound, ...part])) {
      sound.push(...part);
      if (part.some((entry) => hasLost(entry, lost))) crowd = { track, lost: null, size: 0 };
      return;
    }
    if (
      lost !== null &&
      size >= Math.max(CROWD, part.length) &&
      part.every((entry) => trackOf(entry) === track)
    ) {
      const rest = part.flatMap((entry) => withoutLost(entry, lost));
      if (passes([...sound, ...rest])) {
        sound.push(...rest);
        crowd = { track, lost, size: size + part.length };
        return;
      }
    }
    if (part.length > 1) {
      for (const half of halves(part)) add(half);
      return;
    }
    const [entry] = part;
    const mended = isPart(entry) ? mend(entry, (kept) => passes([...sound, kept])) : null;
    if (mended) sound.push(mended);
    const loss = lossOf(entry, mended);
    const isSame = loss === lost && trackOf(entry) === track;
    crowd = { track: trackOf(entry), lost: loss, size: isSame ? size + 1 : 1 };
  };
  add(entries);
  return sound;
}

/** With as many of its effects, or of another list, as there is room for: each of them is right. */
function withFitting(entry: Part, passes: Passes): unknown {
  const fitting: Mend = (part, fits) => (Array.isArray(part) ? soundTogether(part, fits, () => null) : null);
  return withoutWrongValue(entry, passes, fitting) ?? soundEntry(entry, passes);
}

/** The list of an entry for which there was no room, such as a clip's effects on a full track; '' for the whole entry. */
type Loss = string | null;

const trackOf = (entry: unknown) => fieldsOf(entry).trackId;
const isFilled = (value: unknown) => Array.isArray(value) && value.length > 0;
const hasLost = (entry: unknown, lost: Loss) => !lost || isFilled(fieldsOf(entry)[lost]);

function lossOf(entry: unknown, mended: unknown): Loss {
  if (!mended) return '';
  const [before, after] = [fieldsOf(entry), fieldsOf(mended)];
  const [key, ...others] = Object.keys(before).filter((name) => after[name] !== before[name]);
  return key !== undefined && !others.length && isFilled(before[key]) && !isFilled(after[key]) ? key : null;
}

function withoutLost(entry: unknown, lost: string): unknown[] {
  if (!lost) return [];
  return [hasLost(entry, lost) ? picked(fieldsOf(entry), (key) => key !== lost) : entry];
}

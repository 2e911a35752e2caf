/**
 * The volume and pitch curves of clips that are cut, trimmed or played at another speed. They stay with the sounds for which they
 * were drawn, and keep what a cut hides, for an edge that is pulled out again.
 */
import { roundTo } from '../base/checks.ts';
import { MAX_CURVE_POINTS } from '../clips/playback.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { PitchKey, VideoSettings, VolumeKey } from '../records/project.ts';
import { envelopeAt } from '../sound/audio-dsp.ts';

type CurveKey = VolumeKey | PitchKey;
type CurveField = 'volume' | 'pitch';

/** The keys of a curve for the part from `from` to `to`, in seconds from the clip's start, and those behind it. */
export function sliceKeys<Key extends CurveKey>(
  clipKeys: readonly Key[],
  from: number,
  to: number,
  field: CurveField,
): Key[] {
  const keys = wholeCurve(clipKeys, field);
  const ends = endKeys(keys, to, field);
  const inside = keys.filter((key) => key.time < to - SAME_TIME);
  const heard = [...inside, ...ends].filter((key) => key.time > from + SAME_TIME);
  const end = Math.max(from, ends.at(-1)!.time);
  const room = Math.max(0, MAX_CURVE_POINTS - 1 - heard.length);
  const beyond = keys.filter((key) => key.time > end + SAME_TIME).slice(0, room);
  return thinned([startKey(keys, from, field), ...[...heard, ...beyond].map((key) => movedKey(key, from))]);
}

/** The key at the start of a part. It holds the value there, and has those that the cut takes from the curve. */
function startKey<Key extends CurveKey>(keys: readonly Key[], from: number, field: CurveField): Key {
  const first = { ...heldKey(keys, from, field), time: 0 };
  const begun = keys.findLast((key) => key.time <= from + SAME_TIME);
  if (!begun) return first;
  if (begun.curve) first.curve = begun.curve;
  if (begun.bend) first.bend = begun.bend;
  const isAtStart = begun.time >= from - SAME_TIME;
  // Of two keys at one time, between which the value jumps, the second one counts from there on.
  if (isAtStart) Object.assign(first, { [field]: begun[field as keyof Key] });
  const gone = keys.slice(0, keys.indexOf(begun) + (isAtStart ? 0 : 1)).slice(-MAX_CURVE_POINTS);
  const earlier = gone.map((key) => ({ ...movedKey(key, from), time: Math.min(0, key.time - from) }));
  const goesOn = !isAtStart && nextKey(keys, from) !== undefined;
  const since = goesOn && isBent(keys, from, field) ? earlier.pop() : undefined;
  return Object.assign(first, since && { since }, earlier.length && { earlier });
}

/** The last keys of a part: those between which the value jumps there, the next one behind a bend, or one that holds the value. */
function endKeys<Key extends CurveKey>(keys: readonly Key[], to: number, field: CurveField): readonly Key[] {
  const jump = keys.filter((key) => Math.abs(key.time - to) <= SAME_TIME);
  if (jump.length > 1) return jump;
  const next = nextKey(keys, to);
  return [next && isBent(keys, to, field) ? next : heldKey(keys, to, field)];
}

const nextKey = <Key extends CurveKey>(keys: readonly Key[], time: number) =>
  keys.find((key) => key.time >= time - SAME_TIME);

const heldKey = <Key extends CurveKey>(keys: readonly Key[], time: number, field: CurveField) =>
  ({ time, [field]: envelopeAt(keys, time, field) }) as unknown as Key;

/** Whether the curve would go another way through a key that holds its value at this time. */
function isBent(keys: readonly CurveKey[], time: number, field: CurveField): boolean {
  const { curve, bend } = keys.findLast((key) => key.time <= time + SAME_TIME) ?? {};
  const value = envelopeAt(keys, time, field);
  return Boolean(curve || bend || (field === 'pitch' && roundTo(value, 100) !== value));
}

/**
 * A curve with the keys that cuts have taken from its start, and without the one at the cut where that only holds the value. Of a
 * first key that was drawn away from there, the level also counts before it.
 */
function wholeCurve<Key extends CurveKey>(keys: readonly Key[], field: CurveField): readonly Key[] {
  const [{ since, earlier = [], ...first }, ...later] = keys as [Key, ...Key[]];
  const gone = [...earlier, ...(since ? [since] : [])] as Key[];
  const begun = gone.at(-1);
  if (!begun) return keys;
  if (first.time > SAME_TIME) return [...gone, { ...first, time: 0 } as Key, first as Key, ...later];
  return [...gone, ...(leadsThrough(begun, first as Key, later, field) ? [] : [first as Key]), ...later];
}

/** Values are kept to 5 decimals, pitches to 2. */
const SAME_VALUE = { volume: 1e-5, pitch: 0.01 } as const;

/** Whether a curve that went from an earlier key right to the later ones would pass a key between them just as it is. */
export function leadsThrough<Key extends CurveKey>(
  begun: Key,
  key: Key,
  later: readonly Key[],
  field: CurveField,
): boolean {
  if (begun.curve !== key.curve || begun.bend !== key.bend) return false;
  const value = envelopeAt([begun, ...later], key.time, field);
  return Math.abs(value - (key[field as keyof Key] as number)) <= SAME_VALUE[field];
}

/** A key of a clip that begins `from` seconds later and plays in `factor` times the time. */
export function movedKey<Key extends CurveKey>(key: Key, from: number, factor = 1): Key {
  // Not rounded: in a steep curve even a microsecond is heard.
  const time = key.time * factor - from;
  const { since, earlier } = key;
  return {
    ...key,
    time,
    ...(since && { since: movedKey(since, from, factor) }),
    ...(earlier && { earlier: earlier.map((other) => movedKey(other, from, factor)) }),
  };
}

/**
 * The curves of a clip that begins `from` seconds later than before, or earlier, and plays its source in `factor` times the
 * time: they stay with the sounds for which they were drawn.
 */
export function movedCurves(video: VideoSettings, from: number, factor = 1): VideoSettings {
  const { volumeKeys, pitchKeys } = video;
  return {
    ...video,
    ...(volumeKeys?.length && { volumeKeys: movedKeys(volumeKeys, from, factor, 'volume') }),
    ...(pitchKeys?.length && { pitchKeys: movedKeys(pitchKeys, from, factor, 'pitch') }),
  };
}

function movedKeys<Key extends CurveKey>(
  keys: readonly Key[],
  from: number,
  factor: number,
  field: CurveField,
): Key[] {
  const scaled = wholeCurve(keys, field).map((key) => movedKey(key, 0, factor));
  if (scaled[0]!.time < from) return sliceKeys(scaled, from, Math.max(from, scaled.at(-1)!.time), field);
  return thinned(scaled.map((key) => movedKey(key, from)));
}

/** A curve that new keys, or those that a cut had taken, make too long loses the keys that stand closest to the one before them. */
function thinned<Key extends { time: number }>(keys: Key[]): Key[] {
  while (keys.length > MAX_CURVE_POINTS) {
    let closest = 1;
    const gap = (index: number) => keys[index]!.time - keys[index - 1]!.time;
    for (let index = 2; index < keys.length - 1; index++) if (gap(index) < gap(closest)) closest = index;
    keys.splice(closest, 1);
  }
  return keys;
}

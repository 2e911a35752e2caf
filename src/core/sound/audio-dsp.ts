/**
 * The sound arithmetic that the preview and the export share, so that both make the same level, pitch and
 * pan of a clip at every moment. Times are seconds from the clip's start. The audio thread loads this file
 * too: it imports nothing but types.
 */
import { clamp } from '../base/checks.ts';
import type { CurveShape, Duck, PitchKey, TrackRole, VideoSettings, VolumeKey } from '../records/project.ts';

/** How a curve moves from one key to the next; stored on the key that the segment starts from. */
export const CURVES: readonly CurveShape[] = ['linear', 'smooth'];

/** The fader scale in decibels. What is quieter than its foot is silence. */
export const VOLUME_FLOOR_DB = -40;
export const VOLUME_TOP_DB = 20 * Math.log10(2);
const VOLUME_FLOOR = 0.01;
/** The exponent of e for one decibel: a power of e takes a third of the time that one of ten takes. */
const NEPERS = Math.LN10 / 20;

/** No sound is so loud; full scale is 1. Such samples, and those that are no numbers, are faults of their file. */
export const LOUDEST = 256;

export const DUCK_DEFAULTS = { amount: -12, attack: 0.3, release: 0.6 } as const;
/** Semitones either way. */
export const MAX_PITCH = 12;
export const MASTER_DEFAULTS = { gain: 0, limiter: true } as const;
/** Decibels of full scale, by sample peak. */
export const LIMITER_CEILING = -1;
export const LOUDNESS_TARGETS = [
  { lufs: -14, name: 'stream' },
  { lufs: -16, name: 'podcast' },
  { lufs: -23, name: 'broadcast' },
] as const;
export const TRACK_ROLES: readonly TrackRole[] = ['voice', 'music', 'effects'];
export const TRACK_GAIN_MIN = -40;
export const TRACK_GAIN_MAX = 12;

type CurveKey = Partial<Omit<VolumeKey & PitchKey, 'since' | 'earlier'>> & { time: number; since?: CurveKey };
type CurveField = 'volume' | 'pitch';

/** Left out = ll·L + rl·R, right out = lr·L + rr·R. */
export type PanMatrix = readonly [ll: number, rl: number, lr: number, rr: number];

export function dbToGain(db: number): number {
  return 10 ** (db / 20);
}

export function gainToDb(gain: number): number {
  return gain > 0 ? 20 * Math.log10(gain) : -Infinity;
}

/** The progress along the segment from key `a` to key `b`, whose shape belongs to `a`. */
export function segmentShape(a: CurveKey, b: CurveKey, u: number, field: CurveField): number {
  if (a.curve === 'smooth') return u * u * (3 - 2 * u);
  const bend = a.bend ?? 0;
  const rise = b[field]! - a[field]!;
  if (!bend || !rise) return u;
  const power = 16 ** Math.abs(bend);
  // A positive bend bows every segment upwards, whichever way it runs.
  return bend > 0 === rise > 0 ? 1 - (1 - u) ** power : u ** power;
}

/** Where a gain factor stands on the fader, 0 to 1. */
export function volumeLevel(volume: number): number {
  if (volume <= 0) return 0;
  return clamp((gainToDb(volume) - VOLUME_FLOOR_DB) / (VOLUME_TOP_DB - VOLUME_FLOOR_DB), 0, 1);
}

export function levelVolume(level: number): number {
  return level > 0 ? dbToGain(VOLUME_FLOOR_DB + level * (VOLUME_TOP_DB - VOLUME_FLOOR_DB)) : 0;
}

/** The value of a curve at a time. Volumes move along the fader scale, so that a line sounds as it looks. */
export function envelopeAt(keys: readonly CurveKey[], time: number, field: CurveField): number {
  const first = keys[0]!;
  const last = keys[keys.length - 1]!;
  if (time <= first.time) return first[field]!;
  if (time >= last.time) return last[field]!;
  let next = 1;
  while (time > keys[next]!.time) next++;
  const b = keys[next]!;
  const a = keys[next - 1]!.since ?? keys[next - 1]!;
  const u = (time - a.time) / Math.max(1e-9, b.time - a.time);
  const progress = segmentShape(a, b, u, field);
  if (field !== 'volume') return a[field]! + (b[field]! - a[field]!) * progress;
  if (progress >= 1) return b.volume!;
  // Even steps of decibels are even factors. The scale has nothing between its foot and silence.
  const from = Math.max(VOLUME_FLOOR, a.volume!);
  const to = Math.max(VOLUME_FLOOR, b.volume!);
  if (from === VOLUME_FLOOR && to === VOLUME_FLOOR) return 0;
  return from === to ? from : from * Math.exp(Math.log(to / from) * progress);
}

/** How far a clip is pulled down while speech plays. Of overlapping passages the deepest counts. */
export function duckGain(duck: Partial<Duck> | null | undefined, time: number): number {
  if (!duck?.ranges || duck.enabled === false) return 1;
  let depth = 0;
  // Exports ask for every sample, so nothing is copied here.
  for (let i = 0; i < duck.ranges.length; i++) {
    const range = duck.ranges[i]!;
    const [start, end] = range;
    const attack = range[3] ?? duck.attack ?? DUCK_DEFAULTS.attack;
    const release = range[4] ?? duck.release ?? DUCK_DEFAULTS.release;
    if (time < start - attack || time > end + release) continue;
    let u = 1;
    if (time < start) u = (time - (start - attack)) / Math.max(1e-9, attack);
    else if (time > end) u = 1 - (time - end) / Math.max(1e-9, release);
    u = clamp(u, 0, 1);
    const amount = range[2] ?? duck.amount ?? DUCK_DEFAULTS.amount;
    depth = Math.min(depth, amount * u * u * (3 - 2 * u));
  }
  return depth ? Math.exp(depth * NEPERS) : 1;
}

/** Seconds over which a sound fades at a cut, whose hard edge would click. */
export const SOFT_CUT = 0.01;

type Gains = Pick<VideoSettings, 'volumeKeys' | 'duck' | 'fadeIn' | 'fadeOut' | 'fadeFrom' | 'fadeTo'>;

/** Curve, ducking and fades together; the clip's own volume and its track's gain come on top. */
export function clipGain(
  { volumeKeys, duck, fadeIn = 0, fadeOut = 0, fadeFrom = 0, fadeTo = 0 }: Gains,
  time: number,
  length: number,
): number {
  let gain = (volumeKeys?.length ? envelopeAt(volumeKeys, time, 'volume') : 1) * duckGain(duck, time);
  if (fadeIn > 0 && time < fadeIn) gain *= fadeAt(time / fadeIn, fadeFrom);
  if (fadeOut > 0 && length - time < fadeOut) gain *= fadeAt((length - time) / fadeOut, fadeTo);
  return gain;
}

/** How much of a sound a fade lets through where a share of it has passed; `from` is where it begins. */
export function fadeAt(passed: number, from = 0): number {
  return from + (1 - from) * Math.max(0, passed);
}

/**
 * What of a clip's gain changes between two times, or null when all of it stays at 1. `clipGain` reads it just the
 * same, and much faster where it is asked for every sample.
 */
export function gainsWithin(
  { volumeKeys = [], duck, fadeIn = 0, fadeOut = 0, fadeFrom, fadeTo }: Gains,
  from: number,
  to: number,
  length: number,
): Gains | null {
  const gains: Gains = {};
  if (fadeIn > from) Object.assign(gains, { fadeIn, fadeFrom });
  if (fadeOut > length - to) Object.assign(gains, { fadeOut, fadeTo });
  if (volumeKeys.length) {
    const first = Math.max(
      0,
      volumeKeys.findLastIndex((key) => key.time <= from),
    );
    const last = volumeKeys.findIndex((key) => key.time >= to);
    gains.volumeKeys = volumeKeys.slice(first, last < 0 ? undefined : last + 1);
  }
  if (duck && duck.enabled !== false) {
    const ranges = duck.ranges.filter(
      ([start, end, , attack = duck.attack, release = duck.release]) =>
        start - attack <= to && end + release >= from,
    );
    if (ranges.length) gains.duck = { ...duck, ranges };
  }
  return Object.keys(gains).length ? gains : null;
}

/** Semitones. */
export function clipPitch(
  { pitch = 0, pitchKeys }: Pick<VideoSettings, 'pitch' | 'pitchKeys'>,
  time: number,
): number {
  const curve = pitchKeys?.length ? envelopeAt(pitchKeys, time, 'pitch') : 0;
  return clamp(pitch + curve, -MAX_PITCH, MAX_PITCH);
}

/** The law of the browser's stereo panner on two channels; -1 is left, 1 right. */
export function panMatrix(pan = 0): PanMatrix {
  if (!pan) return [1, 0, 0, 1];
  const angle = ((pan < 0 ? pan + 1 : pan) * Math.PI) / 2;
  const c = Math.cos(angle);
  const s = Math.sin(angle);
  return pan < 0 ? [1, c, 0, s] : [c, 0, s, 1];
}

/** The matrix that applies `a` first, then `b`. */
export function chainPan(a: PanMatrix, b: PanMatrix): PanMatrix {
  return [
    b[0] * a[0] + b[1] * a[2],
    b[0] * a[1] + b[1] * a[3],
    b[2] * a[0] + b[3] * a[2],
    b[2] * a[1] + b[3] * a[3],
  ];
}

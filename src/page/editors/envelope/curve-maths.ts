/** Volume and pitch curves as they are drawn: heights run from 0 at the top to 1 at the bottom. */
import { clamp, roundTo } from '#core/base/checks.ts';
import { MAX_CURVE_POINTS, MAX_KEY_VOLUME } from '#core/clips/playback.ts';
import type { Duck } from '#core/records/project.ts';
import {
  duckGain,
  envelopeAt,
  gainToDb,
  levelVolume,
  MAX_PITCH,
  volumeLevel,
} from '#core/sound/audio-dsp.ts';
import type { CurveKind, CurvePoint } from '../../inspector/video/sound-curves.ts';

/** Heights below this are silence: the scale has no value for it. */
const SILENT = 0.98;
/** Decibels around 0 that snap to it. */
const SNAP_DB = 0.75;
const FLAT = { volume: 1, pitch: 0 } as const;

export function curveValueAt(kind: CurveKind, points: readonly CurvePoint[], time: number): number {
  return points.length ? envelopeAt(points, time, kind) : FLAT[kind];
}

export function heightOf(kind: CurveKind, value: number): number {
  return kind === 'volume' ? 1 - volumeLevel(value) : 0.5 - value / (2 * MAX_PITCH);
}

/** The value of a height; `snaps` to the clip's own level, or to whole semitones. */
export function valueAtHeight(kind: CurveKind, height: number, snaps: boolean): number {
  if (kind === 'pitch') {
    const pitch = clamp((0.5 - height) * 2 * MAX_PITCH, -MAX_PITCH, MAX_PITCH);
    return roundTo(pitch, snaps ? 1 : 100);
  }
  if (height >= SILENT) return 0;
  const volume = levelVolume(1 - height);
  if (snaps && Math.abs(gainToDb(volume)) <= SNAP_DB) return 1;
  return roundTo(Math.min(MAX_KEY_VOLUME, volume), 1e5);
}

const withValue = (kind: CurveKind, point: Partial<CurvePoint>, value: number) =>
  ({ ...point, [kind]: value }) as CurvePoint;

/** The path of a line of values across a drawing 1000 wide and 100 high. */
function path(kind: CurveKind, samples: number, valueAt: (share: number) => number): string {
  const points = Array.from({ length: samples + 1 }, (_, index) => {
    const height = heightOf(kind, valueAt(index / samples)) * 100;
    return `${(index * 1000) / samples},${height.toFixed(2)}`;
  });
  return `M${points.join('L')}`;
}

export function curvePath(kind: CurveKind, points: readonly CurvePoint[], length: number): string {
  return path(kind, 200, (share) => curveValueAt(kind, points, share * length));
}

/** What plays of a volume curve while speech pulls the clip down. */
export function duckedPath(points: readonly CurvePoint[], duck: Duck, length: number): string {
  const level = (time: number) => curveValueAt('volume', points, time) * duckGain(duck, time);
  return path('volume', 400, (share) => level(share * length));
}

export function guidePath(kind: CurveKind): string {
  return path(kind, 1, () => FLAT[kind]);
}

/** A new point on the curve, which sounds as before; null when the clip can't hold more. */
export function insertPoint(
  kind: CurveKind,
  points: readonly CurvePoint[],
  time: number,
): { points: CurvePoint[]; index: number } | null {
  if (points.length >= MAX_CURVE_POINTS) return null;
  const at = roundTo(time, 1000);
  const later = points.findIndex((point) => point.time > at);
  const index = later < 0 ? points.length : later;
  const { curve, bend } = points[index - 1] ?? {};
  const shape = { ...(curve && { curve }), ...(bend && { bend }) };
  const value = curveValueAt(kind, points, at);
  const point = withValue(
    kind,
    { time: at, ...shape },
    kind === 'volume' ? roundTo(value, 1e5) : roundTo(value, 100),
  );
  return { points: points.toSpliced(index, 0, point), index };
}

export function movePoint(
  kind: CurveKind,
  points: readonly CurvePoint[],
  index: number,
  place: { time: number; value: number },
): CurvePoint[] {
  return points.with(index, withValue(kind, { ...points[index], time: place.time }, place.value));
}

/** How far a segment bends for a pull of a third of the curve's height: all the way. */
const BEND_PULL = 3;

/** Bows the segment after a point. `pull` is upwards, in heights, from where the press found it. */
export function bendSegment(points: readonly CurvePoint[], index: number, pull: number): CurvePoint[] {
  const { curve, bend: before = 0, ...point } = points[index]!;
  const bend = roundTo(clamp((curve === 'smooth' ? 0 : before) + pull * BEND_PULL, -1, 1), 100);
  return points.with(index, bend ? { ...point, bend } : point);
}

export function straighten(points: readonly CurvePoint[], index: number): CurvePoint[] {
  const { curve: _, bend: __, ...point } = points[index]!;
  return points.with(index, point);
}

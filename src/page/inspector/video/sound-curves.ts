/**
 * The volume and pitch curves of sound clips: which one each track shows, the point that is selected, and every edit of
 * the points. Nothing of the view is saved with the project.
 */

import { clamp, roundTo } from '#core/base/checks.ts';
import { clone } from '#core/base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { MAX_KEY_VOLUME } from '#core/clips/playback.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { leadsThrough } from '#core/edits/cut-curves.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, PitchKey, VideoSettings, VolumeKey } from '#core/records/project.ts';
import { dbToGain, gainToDb, MAX_PITCH, VOLUME_FLOOR_DB } from '#core/sound/audio-dsp.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { dbText } from './level-text.ts';

export type CurveKind = 'volume' | 'pitch';
export type CurvePoint = VolumeKey | PitchKey;

/** Where a clip keeps each curve, and how its values read. */
export const ENVELOPES = {
  volume: { keys: 'volumeKeys', label: (point: CurvePoint) => dbText((point as VolumeKey).volume) },
  pitch: { keys: 'pitchKeys', label: (point: CurvePoint) => pitchText((point as PitchKey).pitch) },
} as const;

export function pointValue(kind: CurveKind, point: CurvePoint): number {
  return kind === 'volume' ? (point as VolumeKey).volume : (point as PitchKey).pitch;
}

function pitchText(semitones: number): string {
  return `${semitones > 0 ? '+' : ''}${roundTo(semitones, 100)} ${t('반음')}`;
}

export const CURVE_NAMES: Readonly<Record<CurveKind | 'off', () => string>> = {
  off: () => t('곡선 숨기기'),
  volume: () => t('볼륨 곡선'),
  pitch: () => t('음높이 곡선'),
};

export interface CurveSelection {
  clipId: string;
  /** A point, or with `segment` the stretch from it to the next one. */
  index: number;
  segment: boolean;
  /** All points, as they were when it was shown last. */
  points?: readonly CurvePoint[];
}

/** By track. A track without an entry shows no curve. */
const shown = new Map<string, CurveKind>();

export const curveView: {
  selection: CurveSelection | null;
  /** A point is being dragged: the timeline isn't rebuilt under the pointer. */
  dragging: boolean;
} = { selection: null, dragging: false };

export function curveOf(clip: Layer): CurveKind | 'off' {
  return trackCurve(clipTrackId(clip)) ?? 'off';
}

/** The curve that a track shows on its clips. */
export function trackCurve(trackId: string): CurveKind | null {
  return shown.get(trackId) ?? null;
}

export function setTrackCurve(trackId: string | undefined, mode: CurveKind | 'off'): void {
  if (!trackId) return;
  if (mode === 'off') shown.delete(trackId);
  else shown.set(trackId, mode);
  curveView.selection = null;
  syncControls();
  draw();
  renderTimeline();
}

export function forgetCurves(): void {
  shown.clear();
  curveView.selection = null;
}

/** The clip's length in seconds, at least one frame: the curve's time span. */
export function clipSeconds(clip: Layer): number {
  return Math.max(1 / session.state.fps, clipEnd(clip, sceneSeconds()) - clipStart(clip));
}

export function curvePoints(clip: Layer, kind: CurveKind | 'off' = curveOf(clip)): readonly CurvePoint[] {
  return (kind !== 'off' && clip.video?.[ENVELOPES[kind].keys]) || [];
}

/** What is selected of a clip's curve. Where an undo or an agent brings or takes points, it stays at its own one, or goes with that. */
export function curveSelection(clip: Layer): CurveSelection | null {
  const { selection, dragging } = curveView;
  if (selection?.clipId !== clip.id) return null;
  if (dragging) return selection;
  const points = curvePoints(clip);
  const { index, points: before = points } = selection;
  if (before.length !== points.length) {
    const place = points.findIndex((point) => projectEqual(point, before[index]));
    if (place < 0) curveView.selection = null;
    selection.index = place;
  }
  selection.points = points;
  return curveView.selection;
}

export interface SelectedPoints {
  clip: Layer;
  kind: CurveKind;
  /** Copies, free to change. */
  points: CurvePoint[];
  selection: CurveSelection;
}

/** The selected clip's curve, when one of its points or segments is selected. */
export function selectedPoints(): SelectedPoints | null {
  const clip = active();
  const selection = clip && curveSelection(clip);
  const kind = clip ? curveOf(clip) : 'off';
  if (!clip?.video || !selection || kind === 'off') return null;
  const points = clone(curvePoints(clip, kind)) as CurvePoint[];
  return points[selection.index] ? { clip, kind, points, selection } : null;
}

/**
 * Replaces the curve that a clip's track shows. While a drag goes on only the sound follows; its end is one undo step.
 */
export function setEnvelope(clipId: string, points: readonly CurvePoint[], final = true): void {
  const clip = clipById(clipId);
  const kind = clip ? curveOf(clip) : 'off';
  if (!clip?.video || kind === 'off') return;
  const { [ENVELOPES[kind].keys]: _, ...video } = clip.video;
  const drawn = withHiddenStart(kind, points, curvePoints(clip, kind)[0]);
  clip.video = (drawn.length ? { ...video, [ENVELOPES[kind].keys]: drawn } : video) as VideoSettings;
  const { selection } = curveView;
  if (selection?.clipId === clipId && !points[selection.index]) curveView.selection = null;
  curveView.dragging = !final;
  if (!final) {
    draw();
    return;
  }
  recordEdit();
}

/**
 * What a cut has hidden of a curve stays before its first point, whichever that is now; `old` was it until now. Where the cut went through a
 * bend, the point there knows where that began, until the bend no longer leads through it: what is drawn by hand begins at its points.
 */
function withHiddenStart(
  kind: CurveKind,
  points: readonly CurvePoint[],
  old: CurvePoint | undefined,
): readonly CurvePoint[] {
  const [first, next] = points;
  const begun = first?.since;
  if (begun && next && begun.time < first.time && leadsThrough(begun, first, [next], kind)) return points;
  const { earlier = [], since } = points.find((point) => point.earlier ?? point.since) ?? old ?? {};
  const hidden = since ? [...earlier, since] : earlier;
  return points.map(({ earlier: _, since: __, ...point }, index) =>
    index || !hidden.length ? point : ({ ...point, earlier: hidden } as CurvePoint),
  );
}

/** Tells whether a point was selected. */
export function deleteSelectedPoint(): boolean {
  const found = selectedPoints();
  if (!found || found.selection.segment) return false;
  const { clip, points, selection } = found;
  curveView.selection = null;
  setEnvelope(clip.id, points.toSpliced(selection.index, 1));
  status(t('점을 삭제했습니다.'));
  return true;
}

export function clearCurve(): void {
  const clip = active();
  const kind = clip ? curveOf(clip) : 'off';
  if (!clip?.video || kind === 'off') return;
  curveView.selection = null;
  setEnvelope(clip.id, []);
  status(kind === 'volume' ? t('볼륨 곡선을 지웠습니다.') : t('음높이 곡선을 지웠습니다.'));
}

export type SegmentShape = 'linear' | 'bend' | 'smooth';

export function shapeOf({ curve, bend }: CurvePoint): SegmentShape {
  return curve === 'smooth' ? 'smooth' : bend ? 'bend' : 'linear';
}

/** How the curve goes from the selected point to the next one. */
export function setSegmentShape(shape: SegmentShape): void {
  const found = selectedPoints();
  if (!found) return;
  const { clip, points, selection } = found;
  const point = points[selection.index]!;
  delete point.curve;
  if (shape === 'bend') point.bend ||= 0.5;
  else delete point.bend;
  if (shape === 'smooth') point.curve = 'smooth';
  setEnvelope(clip.id, points);
}

/** Seconds that points keep from each other, where there is room. */
const GAP = 0.01;

/** Where a point goes when it is moved to a time: between its neighbours, a little apart from them. */
export function freeTime(points: readonly CurvePoint[], index: number, time: number, length: number): number {
  const before = points[index - 1];
  // A clip that was shortened keeps the points behind its end, where nobody sees them.
  const after = points.slice(index + 1, index + 2).find(({ time: later }) => later < length);
  const from = before?.time ?? 0;
  const to = Math.max(from, after?.time ?? length);
  const gap = Math.min(GAP, (to - from) / 4);
  return roundTo(clamp(time, before ? from + gap : from, after ? to - gap : to), 1000);
}

/** Where a silent point starts when it is raised: one fine step below the floor. */
const SILENCE_DB = VOLUME_FLOOR_DB - 0.5;

/** Moves the selected point or bends the selected segment by an arrow key. Tells whether the key did something. */
export function nudgeEnvelope(key: string, big: boolean, fine: boolean): boolean {
  const found = selectedPoints();
  if (!found) return false;
  const { clip, kind, points, selection } = found;
  const { index, segment } = selection;
  const point = points[index]!;
  const up = key === 'ArrowUp' ? 1 : key === 'ArrowDown' ? -1 : 0;
  const side = key === 'ArrowRight' ? 1 : key === 'ArrowLeft' ? -1 : 0;
  if (segment) {
    if (!up || !points[index + 1]) return false;
    bendBy(point, up * (big ? 0.25 : 0.05));
  } else if (up && kind === 'volume') {
    raise(point as VolumeKey, up * (big ? 3 : fine ? 0.1 : 0.5));
  } else if (up) {
    const pitch = (point as PitchKey).pitch + up * (big ? 3 : fine ? 0.1 : 1);
    (point as PitchKey).pitch = roundTo(Math.max(-MAX_PITCH, Math.min(MAX_PITCH, pitch)), 100);
  } else if (side) {
    const time = point.time + (side * (big ? 10 : 1)) / session.state.fps;
    point.time = freeTime(points, index, time, clipSeconds(clip));
  } else {
    return false;
  }
  setEnvelope(clip.id, points);
  status(
    segment
      ? t('곡선 휘기 {0}', point.bend ?? 0)
      : `${point.time.toFixed(2)}s · ${ENVELOPES[kind].label(point)}`,
  );
  return true;
}

function bendBy(point: CurvePoint, amount: number): void {
  delete point.curve;
  point.bend = roundTo(Math.max(-1, Math.min(1, (point.bend ?? 0) + amount)), 100);
  if (!point.bend) delete point.bend;
}

function raise(point: VolumeKey, amount: number): void {
  const decibels = (point.volume ? gainToDb(point.volume) : SILENCE_DB) + amount;
  // A rounding error must not silence what stands on the floor.
  const audible = decibels > VOLUME_FLOOR_DB - 1e-6;
  point.volume = audible ? roundTo(Math.min(MAX_KEY_VOLUME, dbToGain(decibels)), 1e5) : 0;
}

/** Finding room on the lanes of a clip's track for an effect range, and copying single ranges. */

import { clone } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { automaticName, nameFields } from '../clips/names.ts';
import { indexed } from '../clips/project-index.ts';
import { nearestFrame, projectSeconds, SAME_TIME, setSpan } from '../clips/time-span.ts';
import { MAX_LANES } from '../effects/effect-tracks.ts';
import { createLaneRange } from '../effects/lane-room.ts';
import { addLuts } from '../effects/looks/lut.ts';
import { type ClosedRange, MAX_SEGMENTS } from '../effects/time-range.ts';
import { t } from '../language/i18n.ts';
import type { Effect, EffectSegment, EffectTrack, LutEntry, MotionWindow } from '../records/effects.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, Project, Size, Track } from '../records/project.ts';
import { effectOnCanvas } from './resize-canvas.ts';
import { transact } from './transaction.ts';

export interface PlacedEffect {
  lane: EffectTrack;
  segment: EffectSegment;
}

export interface EffectPlacement {
  /** The wanted start in seconds; without it the clip's start. */
  at?: number;
  span?: number;
  /** Lanes of this name come first, and a new lane is given it. */
  laneName?: string;
  laneNameFields?: NameFields;
  /** This lane comes before all others. */
  laneId?: string;
  /** It goes on a hidden lane, as it came from one; others never do unless `laneId` says so. */
  isHidden?: boolean;
  id?: string;
  enabled?: boolean;
  /** The part of a longer motion that it shows. */
  motion?: MotionWindow | undefined;
  /** Whether it goes on following its clip's end where it reaches that. */
  open?: boolean | undefined;
  /** It is refused rather than placed later or made shorter. */
  keepsTime?: boolean;
}

/** No lane of the clip's track, old or new, has room for the effect. */
export class LanesFull extends Error {}

/** The ranges that belong to a clip, each with its lane. */
export function clipEffects(project: Pick<Project, 'tracks'>, clipId: string): readonly PlacedEffect[] {
  const { tracks = [] } = project;
  return (indexed(tracks, 'clipEffects', effectsByClip) ?? effectsByClip(tracks)).get(clipId) ?? [];
}

function effectsByClip(tracks: readonly Track[]): Map<string | undefined, PlacedEffect[]> {
  const byClip = new Map<string | undefined, PlacedEffect[]>();
  for (const lane of tracks.flatMap((track) => track.effectTracks ?? [])) {
    for (const segment of lane.effects) {
      const placed = byClip.get(segment.clipId);
      if (placed) placed.push({ lane, segment });
      else byClip.set(segment.clipId, [{ lane, segment }]);
    }
  }
  return byClip;
}

/**
 * Puts an effect on a clip. It keeps its time and length wherever a lane of the track, or a new one, can hold
 * it so; only when the track has no more room for lanes does it start later or get shorter.
 */
export function placeEffect(
  project: Project,
  clip: Layer,
  effect: Effect,
  placement: EffectPlacement = {},
): PlacedEffect {
  const {
    at = clipStart(clip),
    span = 1,
    laneName,
    laneId,
    isHidden = false,
    id,
    enabled = true,
    motion,
    open,
    keepsTime,
  } = placement;
  const track = project.tracks?.find((candidate) => candidate.id === clipTrackId(clip));
  if (!track) throw new Error(t('클립의 트랙을 찾을 수 없습니다.'));
  track.effectTracks ??= [];
  const lanes = track.effectTracks;
  const rank = (lane: EffectTrack) => (lane.id === laneId ? 0 : lane.name === laneName ? 1 : 2);
  const ordered = lanes
    .filter((lane) => lane.id === laneId || (lane.visible === false) === isHidden)
    .sort((a, b) => rank(a) - rank(b));

  const { fps } = project;
  const seconds = projectSeconds(project);
  const start = clipStart(clip);
  const end = clipEnd(clip, seconds);
  const from = Math.max(start, Math.min(at, end - Math.min(span, end - start)));
  const [first, last] = [nearestFrame(from, fps), nearestFrame(from + span, fps)];
  const offer = (lane: EffectTrack): ClosedRange | null => {
    if (lane.effects.length >= MAX_SEGMENTS) return null;
    const length = (last - first) / fps;
    const range = createLaneRange(lane, clip, seconds, fps, effect.preset, length, first / fps);
    return range && range.end > range.start ? range : null;
  };
  const isExact = (range: ClosedRange) =>
    effect.preset === 'enter' ||
    effect.preset === 'exit' ||
    (nearestFrame(range.start, fps) === first &&
      nearestFrame(range.end, fps) >= Math.min(last, nearestFrame(end, fps)));
  const place = (lane: EffectTrack, range: ClosedRange): PlacedEffect => {
    // Ids are unique only within a lane, so a range that moves may meet its own.
    const isFree = id !== undefined && lane.effects.every((other) => other.id !== id);
    // Where it has to be shorter, it shows the same part of its motion, faster.
    const isWhole = Math.abs(range.end - range.start - span) < 1 / fps;
    const segment: EffectSegment = {
      id: isFree ? id : `effect-${crypto.randomUUID()}`,
      clipId: clip.id,
      start: range.start,
      end: isWhole ? range.end : range.start + span,
      effect: clone(effect),
      enabled,
      ...(motion && { motion: { ...motion } }),
      ...(open !== undefined && Math.abs(range.end - end) < SAME_TIME && { open }),
    };
    setSpan(segment, range.start, range.end);
    lane.effects.push(segment);
    return { lane, segment };
  };

  for (const lane of ordered) {
    const range = offer(lane);
    if (range && isExact(range)) return place(lane, range);
  }
  if (lanes.length < MAX_LANES) {
    const lane = newLane(lanes, effect, placement);
    const range = offer(lane);
    if (range) {
      lanes.push(lane);
      return place(lane, range);
    }
  }
  for (const lane of keepsTime ? [] : ordered) {
    const range = offer(lane);
    if (range) return place(lane, range);
  }
  throw new LanesFull(t('클립에 효과를 넣을 빈 구간이 없습니다.'));
}

/** Puts an effect that was taken from another clip, or another time, on a clip, on a lane like its old one. */
export function placeAgain(
  project: Project,
  clip: Layer,
  { lane, segment }: PlacedEffect,
  { start, end }: ClosedRange,
): PlacedEffect {
  const { id, effect, enabled, motion, open } = segment;
  return placeEffect(project, clip, effect, {
    ...{ at: start, span: end - start, id, enabled, motion, open },
    laneName: lane.name,
    laneNameFields: nameFields(lane, { kind: 'lane' }),
    isHidden: lane.visible === false,
  });
}

function newLane(
  lanes: readonly EffectTrack[],
  effect: Effect,
  { laneName, laneNameFields, isHidden }: EffectPlacement,
): EffectTrack {
  const isNamed = laneName !== undefined && !lanes.some((lane) => lane.name === laneName);
  const name = isNamed
    ? (laneNameFields ?? nameFields({ name: laneName, effects: [{ effect }] }, { kind: 'lane' }))
    : automaticName('effects', lanes.length + 1);
  const id = `fxtrack-${crypto.randomUUID()}`;
  return { id, ...(isHidden && { visible: false }), ...clone(name), effects: [] };
}

/** One copied effect range. */
export interface EffectPayload {
  kind: 'effect';
  effect: Effect;
  span: number;
  enabled: boolean;
  motion?: MotionWindow | undefined;
  open?: boolean | undefined;
  /** Where it comes from, and the colour table that it uses: it may be pasted into another project. */
  canvas: Size;
  luts: LutEntry[];
}

/** An open end counts to the end of the project. */
export function copyEffect(project: Project, range: EffectSegment): EffectPayload {
  const { effect, start, end, enabled, motion, open } = range;
  const span = (end ?? projectSeconds(project)) - start;
  const luts = (project.luts ?? []).filter(({ id }) => id === effect.lut);
  const canvas = { width: project.width, height: project.height };
  return { kind: 'effect', effect: clone(effect), span, enabled, motion, open, canvas, luts };
}

/** The project changes only when everything succeeds. */
export function pasteEffect(
  project: Project,
  { effect, span, enabled, motion, open, canvas, luts }: EffectPayload,
  clip: Layer,
  at: number,
  { laneId }: { laneId?: string } = {},
): PlacedEffect {
  const start = clipStart(clip);
  const end = clipEnd(clip, projectSeconds(project));
  const placement = {
    at: Math.max(start, Math.min(at, end - 1 / project.fps)),
    span,
    enabled,
    motion,
    open,
    laneId,
  };
  return transact(project, (copy) => {
    addLuts(copy, luts);
    return placeEffect(copy, clip, effectOnCanvas({ effect }, clip, canvas, copy).effect, placement);
  });
}

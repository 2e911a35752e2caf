/** Effect lanes: their check, the binding of their ranges to clips, and the separation of overlapping ranges. */

import { isId, isRecord } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipTrackId } from '../clips/clips.ts';
import { automaticName, nameFields } from '../clips/names.ts';
import { firstById } from '../clips/project-index.ts';
import { clipSpan, covers, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { t } from '../language/i18n.ts';
import { projectError } from '../records/diagnostics.ts';
import type { Effect, EffectSegment, EffectTrack, PresetId, TimeRange } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { entrySide } from './effect-defaults.ts';
import { normalizeEffectSegments } from './effect-segments.ts';
import { isAudioPreset } from './effects.ts';
import { anchorTransitionRange, isTransition, overlaps } from './lane-room.ts';
import { type ClosedRange, closedRange, constrainEffectRange, MAX_SEGMENTS } from './time-range.ts';

export const MAX_LANES = 16;

export function normalizeEffectTracks(value: unknown = []): EffectTrack[] {
  if (!Array.isArray(value) || value.length > MAX_LANES) {
    throw projectError(t('미디어 트랙당 효과 트랙은 최대 16개입니다.'), {
      field: 'effectTracks',
      value: Array.isArray(value) ? `${value.length} effect tracks` : value,
      allowed: `${MAX_LANES} effect tracks of ${MAX_SEGMENTS} effects`,
    });
  }
  const ids = new Set<string>();
  return Array.from(value as unknown[], (lane, index) => {
    if (!isRecord(lane) || !isId(lane.id) || ids.has(lane.id)) throw new Error(t('효과 트랙 ID 오류'));
    const { id, visible, effects = [] } = lane;
    ids.add(id);
    if (visible !== undefined && typeof visible !== 'boolean') {
      throw new Error(t('효과 트랙 표시 설정 오류'));
    }
    return {
      id,
      ...(visible !== undefined && { visible }),
      ...nameFields(lane, { kind: 'lane', fallback: 'effects', number: index + 1 }),
      effects: normalizeEffectSegments(effects),
    };
  });
}

/** The ranges that lanes are about to hold. Nothing is written before all of them are known. */
type Plan = Map<EffectTrack, EffectSegment[]>;

/**
 * Binds every lane range to a clip of its track, keeps it inside that clip and lets it follow the clip's
 * moves since `previous`. Ranges without a clip are dropped. Throws, with nothing changed, when a track has
 * too few lanes for ranges that overlap.
 */
export function bindEffectTracks(
  tracks: readonly Track[],
  clips: readonly Layer[],
  seconds: number,
  fps: number,
  previous: ReadonlyMap<string, Pick<TimeRange, 'start'>> = new Map(),
): void {
  const byTrack = new Map<string, Layer[]>(tracks.map((track) => [track.id, []]));
  for (const clip of clips) byTrack.get(clipTrackId(clip))?.push(clip);
  const byId = firstById(clips);
  const plan: Plan = new Map();
  for (const track of tracks) {
    const own = byTrack.get(track.id)!;
    for (const lane of track.effectTracks ?? []) {
      const bound = lane.effects.map((range) => {
        const clip = range.clipId ? byId.get(range.clipId) : mostCovered(range, own, seconds);
        const isHere = clip && clipTrackId(clip) === track.id;
        return isHere ? bindRange(range, clip, seconds, fps, previous) : null;
      });
      plan.set(
        lane,
        bound.filter((range) => range !== null),
      );
    }
  }
  separate(tracks, plan, seconds, fps);
}

function bindRange(
  range: EffectSegment,
  clip: Layer,
  seconds: number,
  fps: number,
  previous: ReadonlyMap<string, Pick<TimeRange, 'start'>>,
): EffectSegment | null {
  const before = range.clipId ? previous.get(clip.id) : undefined;
  const shift = before ? (clip.timing?.start ?? 0) - before.start : 0;
  const { id, effect, enabled, motion } = range;
  const isOpen = range.end === null || (range.open && clip.timing?.end == null);
  const end = isOpen ? null : range.end! + shift;
  const wanted = { start: range.start + shift, end, ...(motion && { motion }) };
  // Clips may lie behind the end of the timeline, which grows only afterwards.
  const room = Math.max(seconds, clip.timing?.end ?? 0);
  const place = placeOnClip(wanted, clip, room, fps, effect.preset);
  if (!place) return null;
  // Somebody may have given it an end of its own since.
  const follows = (isOpen || range.open) && Math.abs(place.end! - clipSpan(clip, room).end) < SAME_TIME;
  return {
    ...{ id, clipId: clip.id, ...place, effect, enabled },
    ...(motion && { motion }),
    ...(follows && !isTransition(effect.preset) && { open: true }),
    ...(range.open === false && covers(place, clipSpan(clip, room)) && { open: false }),
  };
}

/** Where an effect lies that may reach past its clip. */
export function placeOnClip(
  wanted: TimeRange & Pick<EffectSegment, 'motion'>,
  clip: Layer,
  seconds: number,
  fps: number,
  preset: PresetId,
): TimeRange | null {
  const { start, end } = clipSpan(clip, seconds);
  const { start: from, motion } = wanted;
  const until = wanted.end ?? seconds;
  // Sounds are cut between frames, too.
  const isPart = motion !== undefined || isAudioPreset(preset);
  if (isTransition(preset) || isPart) {
    const isInside = from > start - SAME_TIME && until < end + SAME_TIME;
    const isAtEdge =
      (preset !== 'enter' || from < start + SAME_TIME) && (preset !== 'exit' || until > end - SAME_TIME);
    const isLongEnough = until - from > (isPart ? 0 : 1 / fps - SAME_TIME);
    // After a change of frame rate its edges lie between two frames. The parts of a motion, each brought to whole frames by
    // itself, would no longer make up what they were cut from.
    if (isInside && isAtEdge && isLongEnough) return closedRange(from, until);
  }
  if (isTransition(preset)) {
    // Confined again, an anchored range would get shorter, and reading a saved project twice must change nothing. One that a
    // trim has left outside of its clip would keep a single frame.
    const anchored = anchorTransitionRange(wanted, clip, seconds, fps, preset);
    const isAnchored = anchored?.start === from && anchored.end === wanted.end;
    if (isAnchored || from >= end || until <= start) return anchored;
  }
  const confined = constrainEffectRange(wanted, clip, seconds, fps);
  return confined && anchorTransitionRange(confined, clip, seconds, fps, preset);
}

/** The clip that a range covers longest. */
function mostCovered(range: TimeRange, clips: readonly Layer[], seconds: number): Layer | undefined {
  let best: Layer | undefined;
  let most = 0;
  for (const clip of clips) {
    const span = clipSpan(clip, seconds);
    const covered = Math.min(range.end ?? span.end, span.end) - Math.max(range.start, span.start);
    if (covered > most) {
      best = clip;
      most = covered;
    }
  }
  return best;
}

/**
 * Moves ranges that overlap another one of their lane, or that are too many for it, to other lanes, and adds
 * lanes where none has room.
 */
export function separateOverlappingEffects(
  tracks: readonly Track[],
  project: Pick<Project, 'durationInFrames' | 'fps'>,
): void {
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []);
  separate(
    tracks,
    new Map(lanes.map((lane) => [lane, [...lane.effects]])),
    projectSeconds(project),
    project.fps,
  );
}

function separate(tracks: readonly Track[], plan: Plan, seconds: number, fps: number): void {
  const stacks = new Map<Track, EffectTrack[]>();
  for (const track of tracks) {
    if (track.effectTracks) stacks.set(track, separateTrack([...track.effectTracks], plan, seconds, fps));
  }
  for (const [track, lanes] of stacks) {
    for (const lane of lanes) lane.effects = inOrder(plan.get(lane)!);
    track.effectTracks!.push(...lanes.slice(track.effectTracks!.length));
  }
}

function inOrder(ranges: readonly EffectSegment[]): EffectSegment[] {
  return [...ranges].sort((a, b) => a.start - b.start);
}

/** Plans the lanes of one track; returns them with those that had to be added. */
function separateTrack(lanes: EffectTrack[], plan: Plan, seconds: number, fps: number): EffectTrack[] {
  const hasRoom = (lane: EffectTrack, range: EffectSegment) => {
    const others = plan.get(lane)!;
    return (
      others.length < MAX_SEGMENTS &&
      others.every((other) => other.id !== range.id && !overlaps(range, other, seconds, fps))
    );
  };
  for (const lane of lanes.slice()) {
    const isHidden = lane.visible === false;
    // What is hidden stays so, and what shows stays seen.
    const others = () => lanes.filter((other) => other !== lane && (other.visible === false) === isHidden);
    const accepted: EffectSegment[] = [];
    for (const range of inOrder(plan.get(lane)!)) {
      if (accepted.length < MAX_SEGMENTS && !accepted.some((other) => overlaps(range, other, seconds, fps))) {
        accepted.push(range);
        continue;
      }
      const target = others().find((other) => hasRoom(other, range)) ?? addLane(lanes, plan, isHidden);
      plan.get(target)!.push(range);
    }
    plan.set(lane, accepted);
  }
  return lanes;
}

function addLane(lanes: EffectTrack[], plan: Plan, isHidden: boolean): EffectTrack {
  if (lanes.length >= MAX_LANES) {
    throw new Error(t('겹치는 효과를 분리할 효과 트랙 공간이 부족합니다.'));
  }
  const used = new Set(Array.from(plan.keys(), (lane) => lane.id));
  let number = lanes.length + 1;
  while (used.has(`fx-separated-${number}`)) number++;
  const lane: EffectTrack = {
    id: `fx-separated-${number}`,
    ...(isHidden && { visible: false }),
    ...automaticName('effects', number),
    effects: [],
  };
  lanes.push(lane);
  plan.set(lane, []);
  return lane;
}

/** An entry or exit range made from the settings that older documents kept on the clip itself. */
export interface LegacyTransition extends ClosedRange {
  effect: Pick<Effect, 'preset' | 'strength' | 'transitionMotion' | 'transitionFade' | 'curve'>;
}

/** The entry and exit settings of a clip's own effect as ranges; a clip that is too short shortens both alike. */
export function legacyTransitionSegments(
  clip: Pick<Layer, 'timing' | 'video' | 'effect'>,
  fps: number,
  seconds: number = MAX_SECONDS,
): LegacyTransition[] {
  const { video, effect } = clip;
  const active = (['start', 'end'] as const)
    .map((side) => ({ side, ...entrySide(effect, side) }))
    .filter((side) => side.active);
  // Every edit asks this of every clip.
  if (!active.length) return [];
  const { start, end: clipEnd } = clipSpan(clip, seconds);
  let end = Math.min(seconds, clipEnd);
  if (video?.oneShot && !video.loop) {
    end = Math.min(end, start + ((video.end ?? video.duration) - video.start) / video.speed);
  }
  const wanted = active.reduce((sum, { duration }) => sum + duration, 0);
  const room = Math.max(0, end - start - 1 / fps);
  const fit = wanted > room ? room / wanted : 1;
  return active
    .map((side) => ({ ...side, length: side.duration * fit }))
    .filter(({ length }) => length > 0)
    .map(({ side, length, motion, fade, curve = 'linear' }) => ({
      ...(side === 'start' ? closedRange(start, start + length) : closedRange(end - length, end)),
      effect: {
        preset: side === 'start' ? 'enter' : 'exit',
        strength: effect.strength,
        transitionMotion: motion === 'none' ? 'fade' : motion,
        transitionFade: fade,
        curve,
      },
    }));
}

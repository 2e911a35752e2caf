/** Of a part of a clip, what earlier motions have left behind without any difference: they had gone back, or others followed. */
import { roundTo } from '../base/checks.ts';
import { clipStart } from '../clips/clips.ts';
import { nearestFrame } from '../clips/time-span.ts';
import { gradientChannels } from '../effects/motion/extended-motion.ts';
import { viewStateAt } from '../effects/motion/frame-zoom.ts';
import { motionFrames } from '../effects/motion/moment.ts';
import { moveStateAt, rotationStateAt, rotationTransform, zoomStateAt } from '../effects/motion/motion.ts';
import { clipStyleAt } from '../effects/style-ranges.ts';
import { effectsForLayer } from '../effects/time-range.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';

/**
 * Passed where the motion helpers take the project's length in frames, so that its end cuts no
 * range short.
 */
const FOREVER = Number.POSITIVE_INFINITY;

/** Takes such ranges away from a clip. */
export function dropIdleHolds(project: Pick<Project, 'tracks'>, clip: Layer, fps: number): void {
  const all = effectsForLayer(clip, project.tracks);
  if (!all?.length) return;
  const framesOf = (range: EffectSegment) => motionFrames(range, FOREVER, fps);
  // Ranges that are switched off change nothing: they don't count in the comparison and are not
  // dropped here either.
  let ranges = all.filter(({ enabled }) => enabled !== false);
  const idle = new Set<EffectSegment>();
  // The default of 1 rules out ranges without `until`; what is tested are those where it is zero
  // or less.
  const left = ranges.filter(({ motion }) => (motion?.until ?? 1) <= 0);
  // The earliest comes first, and what is found idle is missing from `ranges` in the next test. Of
  // two holds that lead to the same state, the earlier goes and the later, which nothing else
  // makes up for by then, stays.
  for (const range of left.sort((a, b) => framesOf(a).first - framesOf(b).first)) {
    const others = ranges.filter((other) => other !== range);
    const alike = others.filter(({ effect }) => effect.preset === range.effect.preset).map(framesOf);
    // What a hold leaves can matter at the clip's start and where another motion of its preset
    // starts or ends. With no such motion, the clip's start alone decides.
    const moments = [nearestFrame(clipStart(clip), fps), ...alike.flatMap(({ start, end }) => [start, end])];
    const isIdle = moments.every((frame) => {
      const state = stateAt(clip, ranges, range, frame, fps);
      return state !== null && state === stateAt(clip, others, range, frame, fps);
    });
    if (!isIdle) continue;
    idle.add(range);
    ranges = others;
  }
  if (!idle.size) return;
  // Ranges are matched by identity, not by id, and the lists are replaced instead of being edited
  // in place.
  if (clip.effects) clip.effects = clip.effects.filter((range) => !idle.has(range));
  for (const lane of (project.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    lane.effects = lane.effects.filter((range) => !idle.has(range));
  }
}

/** What all motions of a range's kind make of the clip at a frame; null where that is not known. */
function stateAt(
  clip: Layer,
  ranges: readonly EffectSegment[],
  { effect: { preset, animation = {} } }: EffectSegment,
  frame: number,
  fps: number,
): string | null {
  // Rounding comes before the comparison as text, so that tiny differences in arithmetic don't
  // keep a range.
  const told = (state: object | string) =>
    JSON.stringify(state, (_, value) => (typeof value === 'number' ? roundTo(value, 1e9) : value));
  switch (preset) {
    case 'zoom':
      return told(zoomStateAt(ranges, frame, FOREVER, fps));
    case 'rotate':
      return told(rotationTransform(rotationStateAt(ranges, frame, FOREVER, fps), clip.dimensions));
    case 'move':
      return told(moveStateAt(ranges, frame, FOREVER, fps));
    case 'frameZoom':
      return told(viewStateAt(ranges, frame, FOREVER, fps));
    case 'shapeStyle':
    case 'textStyle':
      // Animated gradients are not compared: null makes the caller keep the range, as for presets
      // that are not listed.
      if (gradientChannels.some((channel) => animation[channel])) return null;
      return told(clipStyleAt(clip, ranges, frame, fps, preset));
    default:
      return null;
  }
}

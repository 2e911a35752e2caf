/** The keys of a part of a longer motion, as keys of its own: what the part shows at its ends gets one there. */
import { isOneOf } from '../../graphics/value-forms.ts';
import type { Animation, AnimationChannel, Effect, Keyframe } from '../../records/effects.ts';
import { pinKeyAt } from '../warp/pin-deform.ts';
import { animatedColor, animatedValue, colorChannels, MAX_KEYS, MAX_VIEW_KEYS } from './animation.ts';
import { viewKeyAt } from './frame-zoom.ts';
import { type MotionFrames, motionFrame } from './moment.ts';

/** Moments that are nearer are one. */
const SAME = 1e-8;

/** The effect with the keys that lie within a range of its motion. Ways that were cut go evenly. */
export function ownKeys(e: Effect, frames: MotionFrames, fps: number): Effect {
  const steps = Math.max(1, frames.length - 1);
  const [first, last] = [frames.start, frames.end - 1].map((frame) => motionFrame(frames, frame)) as [
    number,
    number,
  ];
  const part = [first / steps, last / steps] as const;
  const { animation, viewKeys, pins } = e;
  return {
    ...e,
    ...(animation && ownAnimation(e, animation, [first / fps, last / fps], steps / fps)),
    ...(viewKeys?.length && { viewKeys: ownPoses(viewKeys, part, (at) => viewKeyAt(viewKeys, at)) }),
    ...(pins && {
      pins: pins.map((pin) => {
        if (!pin.keys?.length) return pin;
        const keys = ownPoses(pin.keys, part, (at) => pinKeyAt(pin.keys!, at));
        const { dx, dy } = keys.at(-1)!;
        return { ...pin, dx, dy, keys };
      }),
    }),
  };
}

function ownAnimation(
  e: Effect,
  animation: Animation,
  [from, to]: readonly [number, number],
  span: number,
): Pick<Effect, 'animation' | 'animationDuration'> {
  // Keys have a scale of their own, which a range that was resized stretches.
  const scale = (e.animationDuration ?? span) / span;
  const [begin, end] = [from * scale, to * scale];
  const at = (channel: AnimationChannel, time: number) =>
    isOneOf(colorChannels, channel)
      ? animatedColor(e, channel, time, '', span)
      : animatedValue(e, channel, time, 0, span);

  function within(channel: AnimationChannel, keys: readonly Keyframe[]): Keyframe[] {
    if (!keys.length) return [];
    const isAt = (time: number) => keys.some((key) => Math.abs(key.time - time) < SAME);
    const inner = keys
      .filter(({ time }) => time > begin + SAME && time < end - SAME)
      .slice(0, MAX_KEYS - 2)
      .map((key) => ({ ...key, time: key.time - begin }));
    const first = keys.find(({ time }) => Math.abs(time - begin) < SAME);
    const own: Keyframe[] = [
      { time: 0, value: at(channel, from), curve: first?.curve ?? 'linear' },
      ...inner,
    ];
    if (end - begin < SAME) return own;
    if (!isAt(end)) own[own.length - 1] = { ...own.at(-1)!, curve: 'linear' };
    return [...own, { time: end - begin, value: at(channel, to), curve: 'linear' }];
  }

  const channels = Object.entries(animation) as [AnimationChannel, Keyframe[]][];
  return {
    animation: Object.fromEntries(channels.map(([channel, keys]) => [channel, within(channel, keys)])),
    animationDuration: end - begin || span,
  };
}

/** Poses have no curves: they ease into each other. */
function ownPoses<Pose extends { t: number }>(
  poses: readonly Pose[],
  [from, to]: readonly [number, number],
  at: (moment: number) => Omit<Pose, 't'>,
): Pose[] {
  const inner = poses
    .filter(({ t }) => t > from + SAME && t < to - SAME)
    .slice(0, MAX_VIEW_KEYS - 2)
    .map((pose) => ({ ...pose, t: (pose.t - from) / (to - from) }));
  const ends = to - from < SAME ? [from] : [from, to];
  const [begin, end] = ends.map((moment, index) => ({ ...at(moment), t: index }) as unknown as Pose);
  return [begin!, ...inner, ...(end ? [end] : [])];
}

/** How one effect fades and moves a picture at one frame of its range. */

import { ease } from '../base/easing.ts';
import type { Effect, EffectStyle, PresetId } from '../records/effects.ts';
import { entrySide, zoomRange } from './effect-defaults.ts';
import { normalizeEffect, transitionDirections } from './effects.ts';

interface Pose {
  opacity: number;
  x: number;
  y: number;
  /** Degrees. */
  rotation: number;
  scaleX: number;
  scaleY: number;
}

function clamp01(value: number): number {
  return Math.min(1, Math.max(0, value));
}

/** Smooth noise from -1 to 1 that depends on nothing but its arguments. */
export function motionNoise(t: number, seed = 1): number {
  const i = Math.floor(t);
  const f = t - i;
  const s = f * f * (3 - 2 * f);
  return noiseAt(i, seed) * (1 - s) + noiseAt(i + 1, seed) * s;
}

function noiseAt(k: number, seed: number): number {
  const n = Math.sin(127.1 * k + 311.7 * seed) * 43758.5453;
  return 2 * (n - Math.floor(n)) - 1;
}

/** How far an elastic entrance has pulled the picture together; `strength` widens it up to a limit. */
function elasticPull(strength: number): number {
  return Math.min(0.95, 0.35 * strength);
}

/** The scale of a picture that pops in, where `q` is how much of it is shown. */
function popScale(strength: number, q: number): number {
  return 1 - elasticPull(strength) * (1 - q) ** 2 * Math.cos(3 * Math.PI * q);
}

/**
 * The look of an effect at a frame counted from the start of its range, which lasts `duration` frames.
 * Takes whatever `normalizeEffect` takes.
 */
export function effectStyle(frame: number, duration: number, fps: number, value: unknown): EffectStyle {
  return styleOf(frame, duration, fps, normalizeEffect(value));
}

/**
 * The same for an effect that is known to be normalised: the sampler asks for hundreds of them a frame.
 * `preset` stands in for the effect's own.
 */
export function styleOf(
  frame: number,
  duration: number,
  fps: number,
  e: Effect,
  preset: PresetId = e.preset,
): EffectStyle {
  const f = frameInside(frame, duration);
  const pose = stillPose();
  const current =
    e.startAnimation !== undefined ||
    e.endAnimation !== undefined ||
    e.startFade !== undefined ||
    e.endFade !== undefined;
  if (!current) pose.opacity = edgeFade(f, duration, fps, e, preset);
  applyPreset(pose, f, duration, fps, e, preset);
  if (current && preset !== 'enter' && preset !== 'exit') applySides(pose, f, duration, fps, e);
  return styled(pose);
}

/** The look of a range, which has no start and end animation of its own. */
export function rangeStyleOf(frame: number, duration: number, fps: number, e: Effect): EffectStyle {
  if (e.startFade || e.endFade) {
    const alone: Effect = { ...e, fadeMode: 'none', startAnimation: 'none', endAnimation: 'none' };
    return styleOf(frame, duration, fps, alone);
  }
  const pose = stillPose();
  applyPreset(pose, frameInside(frame, duration), duration, fps, e, e.preset);
  return styled(pose);
}

function frameInside(frame: number, duration: number): number {
  return Math.min(Math.max(0, duration - 1), Math.max(0, frame));
}

function stillPose(): Pose {
  return { opacity: 1, x: 0, y: 0, rotation: 0, scaleX: 1, scaleY: 1 };
}

function styled({ opacity, x, y, rotation, scaleX, scaleY }: Pose): EffectStyle {
  // Most effects don't move the picture, and writing numbers is what takes the time.
  const still = !x && !y && !rotation && scaleX === 1 && scaleY === 1;
  const transform = still
    ? 'translate(0px, 0px) rotate(0deg) scale(1, 1)'
    : `translate(${x}px, ${y}px) rotate(${rotation}deg) scale(${scaleX}, ${scaleY})`;
  return { opacity, transform, transformOrigin: '50% 50%' };
}

/** The older fade at the edges of a range. */
function edgeFade(f: number, duration: number, fps: number, e: Effect, preset: PresetId): number {
  if (preset === 'none' && e.fadeMode === undefined) return 1;
  const mode = e.fadeMode ?? 'both';
  const edge = Math.min(e.fade * fps, Math.max(0, (duration - 1) / (mode === 'both' ? 2 : 1)));
  if (edge === 0) return 1;
  const fadeIn = mode === 'both' || mode === 'in' ? f / edge : 1;
  const fadeOut = mode === 'both' || mode === 'out' ? (duration - 1 - f) / edge : 1;
  return clamp01(Math.min(fadeIn, fadeOut));
}

function applyPreset(
  pose: Pose,
  f: number,
  duration: number,
  fps: number,
  e: Effect,
  preset: PresetId,
): void {
  const a = e.strength;
  const t = (f / fps) * e.speed;
  switch (preset) {
    case 'wobble': {
      const v = 1 - Math.exp(-12 * t);
      const noise = (rate: number, seed: number) => (e.random ? motionNoise(rate * t, seed) * v * a : 0);
      const squash = e.random ? noise(6.3, 3) * 0.14 : Math.sin((2 * Math.PI * t) / 1.2) * v * 0.14 * a;
      if (e.direction !== 'vertical') pose.scaleX = Math.exp(squash + noise(3.7, 7) * 0.035);
      if (e.direction !== 'horizontal') pose.scaleY = Math.exp(-0.8 * squash + noise(4.9, 11) * 0.035);
      break;
    }
    case 'float':
      pose.y = -Math.sin(Math.PI * t) * 14 * a;
      pose.rotation = Math.sin(0.7 * Math.PI * t) * 1.5 * a;
      break;
    case 'shake':
      pose.x = Math.sin(43 * t) * 7 * a;
      pose.y = Math.sin(57 * t) * 3 * a;
      pose.rotation = Math.sin(37 * t) * 1.2 * a;
      break;
    case 'pop':
      pose.scaleX = pose.scaleY = 1 - elasticPull(a) * Math.exp(-7 * t) * Math.cos(13 * t);
      break;
    case 'zoom': {
      const { from, to } = zoomRange(e);
      pose.scaleX = pose.scaleY = from + (to - from) * ease(f / Math.max(1, duration - 1), e.curve);
      break;
    }
    case 'slide':
      pose.y = 55 * a * (1 - clamp01(t / 0.65)) ** 3;
      break;
    case 'enter':
    case 'exit': {
      const p = duration <= 1 ? 1 : ease(f / (duration - 1), e.curve);
      applyTransition(pose, preset === 'enter' ? p : 1 - p, e);
      break;
    }
  }
}

/** An entrance or exit of which the fraction `q` is shown. */
function applyTransition(pose: Pose, q: number, e: Effect): void {
  const motion = e.transitionMotion ?? 'fade';
  pose.opacity = motion === 'fade' || e.transitionFade !== false ? q : 1;
  if (motion === 'pop') {
    pose.scaleX = pose.scaleY = popScale(e.strength, q);
  } else if (motion !== 'fade') {
    const direction = transitionDirections[motion];
    pose.x = direction.x * 55 * e.strength * (1 - q);
    pose.y = direction.y * 55 * e.strength * (1 - q);
  }
}

/** The start and end animations of a clip's own effect, shortened together when the clip is too short. */
function applySides(pose: Pose, f: number, duration: number, fps: number, e: Effect): void {
  const start = entrySide(e, 'start');
  const end = entrySide(e, 'end');
  const startLength = start.active ? start.duration * fps : 0;
  const endLength = end.active ? end.duration * fps : 0;
  const room = Math.max(0, duration - 1);
  const fit = startLength + endLength > room ? room / (startLength + endLength) : 1;
  for (const { side, length, remaining } of [
    { side: start, length: startLength * fit, remaining: f },
    { side: end, length: endLength * fit, remaining: duration - 1 - f },
  ]) {
    if (length <= 0 || remaining >= length) continue;
    const p = ease(remaining / length, side.curve);
    if (side.fade) pose.opacity *= p;
    if (side.motion === 'slide') pose.y += 55 * e.strength * (1 - p) ** 3;
    if (side.motion === 'pop') {
      const scale = popScale(e.strength, p);
      pose.scaleX *= scale;
      pose.scaleY *= scale;
    }
  }
}

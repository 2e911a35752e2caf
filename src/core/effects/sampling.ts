/**
 * One clip at one frame of the project: whether it shows, and how. A pure function of the document and the
 * frame, so that playing, seeking and exporting in any order give the same picture.
 */

import { ease } from '../base/easing.ts';
import { alphaPivotEffect } from '../clips/alpha-geometry.ts';
import { clipTrackId } from '../clips/clips.ts';
import { passSeconds } from '../clips/playback.ts';
import { indexed, trackById } from '../clips/project-index.ts';
import { inFrames } from '../clips/time-span.ts';
import { spriteFrameAt } from '../graphics/sprite.ts';
import type {
  BlurPass,
  ChromaKey,
  Effect,
  EffectSegment,
  FrameRange,
  Grade,
  LayerSample,
  LayerStyle,
  LightSample,
  NumberChannel,
  PresetId,
  SurfaceWarp,
} from '../records/effects.ts';
import type { Layer, Track } from '../records/project.ts';
import { rangeStyleOf, styleOf } from './effect-style.ts';
import { BLUR_DEFAULTS } from './looks/blur.ts';
import { KEY_DEFAULTS, KEY_KEYS, keyFromValues } from './looks/chroma-key.ts';
import { GRADE_DEFAULTS, GRADE_KEYS, mergeGrade } from './looks/color-grade.ts';
import { lightFrame } from './looks/light.ts';
import { animatedValue } from './motion/animation.ts';
import { viewStateAt } from './motion/frame-zoom.ts';
import { clipMotionFrames, type MotionFrames, momentOf, motionFrame, motionFrames } from './motion/moment.ts';
import {
  chainAt,
  moveStateAt,
  moveTransform,
  orientTransform,
  rotationStateAt,
  rotationTransform,
  zoomStateAt,
  zoomTransform,
} from './motion/motion.ts';
import { PLAIN_STYLE, shapeStyleAt } from './style-ranges.ts';
import { effectsForLayer, rangeFrames } from './time-range.ts';
import { warpOf } from './warp/surface-warp.ts';

/** How many lights shine on a clip at once. */
export const MAX_LIGHTS = 4;

const NO_TRACKS: readonly Track[] = [];

/** What every clip looks like while it doesn't show. */
const HIDDEN: LayerStyle = Object.freeze({ opacity: 0, transform: '', transformOrigin: '50% 50%' });
const NONE: readonly never[] = Object.freeze([]);

/** The last sample of each clip, in a project of this length and rate. */
interface Samples {
  durationInFrames: number;
  fps: number;
  byClip: Map<Layer, LayerSample>;
}

/** The sample of a clip at a project frame; inside an indexing pass it is computed once for all who ask. */
export function sampleLayerEffects(
  frame: number,
  durationInFrames: number,
  fps: number,
  clip: Layer,
  tracks: readonly Track[] = NO_TRACKS,
): LayerSample {
  const samples = indexed(tracks, 'samples', (): Samples => ({ durationInFrames, fps, byClip: new Map() }));
  if (samples?.durationInFrames !== durationInFrames || samples.fps !== fps) {
    return sampleLayer(frame, durationInFrames, fps, clip, tracks);
  }
  const last = samples.byClip.get(clip);
  if (last && last.localFrame === frame - last.display.start) return last;
  const sample = sampleLayer(frame, durationInFrames, fps, clip, tracks);
  // Most clips of a long project don't show, and their samples cost less to make than to keep.
  if (sample.active) samples.byClip.set(clip, sample);
  return sample;
}

/** The frame that is asked for, in a project of this length and rate. */
interface Clock {
  frame: number;
  durationInFrames: number;
  fps: number;
}
/** An enabled range and its place on the timeline. */
interface Placed {
  e: Effect;
  frames: MotionFrames;
}

/** Computes a sample anew; `sampleLayerEffects` is the way to ask for one. */
export function sampleLayer(
  frame: number,
  durationInFrames: number,
  fps: number,
  clip: Layer,
  tracks: readonly Track[] = NO_TRACKS,
): LayerSample {
  const display = displayOf(clip, durationInFrames, fps);
  const localFrame = frame - display.start;
  if (!covers(display, frame) || trackById(tracks, clipTrackId(clip))?.visible === false) {
    return { active: false, localFrame, display, style: HIDDEN, warps: NONE, light: null, lights: NONE };
  }
  const clock: Clock = { frame, durationInFrames, fps };
  const list = effectsForLayer(clip, tracks);
  // A list of ranges stands in for the clip's own motion, but not for its fades, its entry and its exit.
  const preset = list ? 'none' : clip.effect.preset;
  const style: LayerStyle = styleOf(localFrame, Math.max(1, display.duration), fps, clip.effect, preset);
  const warps: SurfaceWarp[] = [];
  if (!list) addWarp(warps, localFrame, fps, clip.effect);
  const ranges = (list ?? [])
    .filter((range) => range.enabled !== false)
    .map((range): Placed => ({ e: range.effect, frames: motionFrames(range, durationInFrames, fps) }));
  if (list) {
    chainMotions(style, clip, list, clock);
    for (const range of ranges) layRange(style, warps, range, display, clock);
    if (!clip.shape) {
      style.opacity *= shapeStyleAt(PLAIN_STYLE, list, frame, durationInFrames, fps).fillOpacity;
    }
  }
  addLooks(
    style,
    ranges.filter(({ frames }) => covers(frames, frame)),
    clock,
  );
  if (clip.sprite) {
    const actions = chainAt(list ?? [], 'sprite', frame, durationInFrames, fps).map(({ range, frames }) => ({
      ...momentOf(range.effect, frames, frame, fps),
      effect: range.effect,
    }));
    const { first } = clipMotionFrames(clip, durationInFrames, fps);
    style.spriteFrame = spriteFrameAt(clip.sprite, actions, frame - first, fps);
  }
  const lights = list ? lightsAt(list, frame, durationInFrames, fps) : NONE;
  return { active: true, localFrame, display, style, warps, light: lights[0] ?? null, lights };
}

function covers(frames: FrameRange, frame: number): boolean {
  return frames.start <= frame && frame < frames.end;
}

/** A clip's time on the timeline; a video that plays once disappears when its source is over. */
function displayOf({ timing, video }: Layer, durationInFrames: number, fps: number): FrameRange {
  const display = rangeFrames(timing, durationInFrames, fps);
  if (!video?.oneShot || video.loop) return display;
  const { start } = display;
  const sourceEnd = inFrames((timing?.start ?? 0) + passSeconds(video), fps);
  const end = Math.min(display.end, Math.max(start + 1, Math.ceil(sourceEnd)));
  return { start, end, duration: Math.max(0, end - start) };
}

function addWarp(warps: SurfaceWarp[], frame: number, fps: number, e: Effect): void {
  const warp = warpOf(frame, fps, e);
  if (warp) warps.push(warp);
}

/** The motions that build on one another, around the clip's own entry and exit. */
function chainMotions(style: LayerStyle, clip: Layer, list: readonly EffectSegment[], clock: Clock): void {
  const { frame, durationInFrames, fps } = clock;
  const { placement, dimensions } = clip;
  const move = moveStateAt(list, frame, durationInFrames, fps);
  const turns = list
    .filter((range) => range.effect.preset === 'rotate')
    .map((range) => ({ ...range, effect: alphaPivotEffect(range.effect, clip) }));
  style.transform = [
    moveTransform(move, placement),
    style.transform,
    zoomTransform(zoomStateAt(list, frame, durationInFrames, fps)),
    orientTransform(move, placement),
    rotationTransform(rotationStateAt(turns, frame, durationInFrames, fps), dimensions),
  ].join('');
  const view = viewStateAt(list, frame, durationInFrames, fps);
  if (view.zoom !== 1 || view.x !== 0.5 || view.y !== 0.5) style.view = view;
}

/** Presets with a sampler of their own. */
const SAMPLED_ELSEWHERE: ReadonlySet<PresetId> = new Set([
  'zoom',
  'rotate',
  'move',
  'frameZoom',
  'sprite',
  'shapeStyle',
  'textStyle',
  'light',
]);

/** Lays one range's fading, motion and warp over the clip. */
function layRange(
  style: LayerStyle,
  warps: SurfaceWarp[],
  { e, frames }: Placed,
  display: FrameRange,
  { frame, fps }: Clock,
): void {
  if (SAMPLED_ELSEWHERE.has(e.preset)) return;
  if (e.preset === 'enter' || e.preset === 'exit') {
    // An entry or exit rules the whole clip: hidden before it has come and after it has gone.
    if (frames.start >= display.end || frames.end <= display.start) return;
    if (e.preset === 'enter' ? frame < frames.start : frame >= frames.end) {
      style.opacity = 0;
      return;
    }
    // An exit of a single frame has no beginning that looks like the clip.
    if (e.preset === 'exit' && frame < frames.start) return;
  } else if (!covers(frames, frame)) {
    return;
  }
  const local = motionFrame(frames, frame);
  const { opacity, transform } = rangeStyleOf(local, frames.length, fps, e);
  style.opacity *= opacity;
  style.transform += ` ${transform}`;
  addWarp(warps, local, fps, e);
}

/** How a running range's settings read at the frame. */
function readerOf({ e, frames }: Placed, { frame, fps }: Clock) {
  const { time, span, progress } = momentOf(e, frames, frame, fps);
  const read = (channel: NumberChannel, fallback: number) => animatedValue(e, channel, time, fallback, span);
  return { progress, read };
}

/** Blurs, colour corrections and the chroma key of the ranges that run at the frame. */
function addLooks(style: LayerStyle, running: readonly Placed[], clock: Clock): void {
  const of = (preset: PresetId) => running.filter(({ e }) => e.preset === preset);
  const blurs = of('blur').map((range) => blurOf(range, clock));
  style.blur = blurs.reduce((sum, { amount }) => sum + amount, 0);
  style.blurs = blurs;
  const grade = mergeGrade(of('color').map((range) => gradeOf(range, clock)));
  if (grade) style.grade = grade;
  const key = of('key').at(-1);
  if (key) style.key = keyOf(key, clock);
}

function blurOf(range: Placed, clock: Clock): BlurPass {
  const { e } = range;
  const { progress, read } = readerOf(range, clock);
  const { blurFrom: from = BLUR_DEFAULTS.blurFrom } = e;
  const { blurTo: to = from } = e;
  const value = (key: Exclude<keyof typeof BLUR_DEFAULTS, 'blurFrom'>) =>
    read(key, e[key] ?? BLUR_DEFAULTS[key]);
  return {
    amount: read('blur', from + (to - from) * progress),
    mode: e.blurMode ?? 'gaussian',
    angle: value('blurAngle'),
    strength: value('motionStrength'),
    maximum: value('motionMax'),
    x: value('focusX'),
    y: value('focusY'),
    radius: value('focusRadius'),
    feather: value('focusFeather'),
  };
}

function gradeOf(range: Placed, clock: Clock): Grade {
  const { e } = range;
  const { read } = readerOf(range, clock);
  const grade: Grade = { ...GRADE_DEFAULTS };
  for (const key of GRADE_KEYS) grade[key] = read(key, e[key] ?? GRADE_DEFAULTS[key]);
  if (e.lut) grade.lut = e.lut;
  return grade;
}

function keyOf(range: Placed, clock: Clock): ChromaKey {
  const { e } = range;
  const { read } = readerOf(range, clock);
  const values = { ...KEY_DEFAULTS, ...(e.keyColor && { keyColor: e.keyColor }) };
  for (const key of KEY_KEYS) values[key] = read(key, e[key] ?? KEY_DEFAULTS[key]);
  return keyFromValues(values);
}

/** The lights that shine on a clip at a frame, in the order of its ranges; the first is its main light. */
export function lightsAt(
  effects: readonly EffectSegment[],
  frame: number,
  durationInFrames: number,
  fps: number,
): LightSample[] {
  const lights: LightSample[] = [];
  for (const range of effects) {
    if (lights.length === MAX_LIGHTS) break;
    const { effect } = range;
    if (range.enabled === false || effect.preset !== 'light') continue;
    const frames = motionFrames(range, durationInFrames, fps);
    if (!covers(frames, frame)) continue;
    const { length } = frames;
    const local = motionFrame(frames, frame);
    const { lightFade = 0, lightSource } = effect;
    const fade =
      lightFade > 0 ? Math.min(1, (local + 1) / fps / lightFade, (length - local) / fps / lightFade) : 1;
    const light = lightFrame(effect, local / Math.max(1, length - 1), local / fps, fade, ease);
    lights.push(lightSource ? { ...light, source: lightSource } : light);
  }
  return lights;
}

export function lightAt(...args: Parameters<typeof lightsAt>): LightSample | null {
  return lightsAt(...args)[0] ?? null;
}

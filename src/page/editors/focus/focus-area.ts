/** The sharp circle of a focus blur: where the stage shows it at a frame, and how it is written back. */
import { clamp } from '#core/base/checks.ts';
import { identity } from '#core/base/matrix.ts';
import { focusSegment } from '#core/effects/looks/focus-clip.ts';
import { focusBasePass, focusMotion, focusPass } from '#core/effects/looks/focus-pass.ts';
import { VISUAL_LIMITS } from '#core/effects/motion/extended-motion.ts';
import type { Point, ZoomState } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { shownFrame } from '../../session/clock.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { active, sceneSeconds, session } from '../../session/session.ts';
import { type Space, spaceOf } from '../../stage/clip-space.ts';
import { stageUnder } from '../guides/guided-range.ts';
import { type KeyedRange, keyedRange, valueAt } from '../motion/keyed-range.ts';
import { keysOf, setKey } from '../motion/keys.ts';

export interface Circle extends Point {
  radius: number;
}

/** Circles are measured on the stage that the clip stands on. */
export interface FocusArea {
  clip: Layer;
  range: KeyedRange;
  /** In seconds from the range's start. */
  time: number;
  /** As the settings have it. */
  base: Circle;
  /** With what the effects of a focus clip make of it. */
  shown: Circle;
  move: Point;
  zoom: ZoomState;
}

/** That of the selected focus clip, whichever of its effects is selected, or of the selected blur. */
export function focusArea(frame: number = shownFrame()): FocusArea | null {
  const clip = active();
  const segment = clip?.focus ? { ...focusSegment(clip, sceneSeconds())!, enabled: true } : selectedSegment();
  if (!clip || segment?.effect.preset !== 'blur' || segment.effect.blurMode !== 'focus') return null;
  const range = keyedRange(segment);
  const time = clamp((frame - range.firstFrame) / range.fps, ...range.shown);
  const { state } = session;
  if (clip.focus) {
    const motion = focusMotion(clip, frame, state);
    const [base, shown] = [focusBasePass(clip, frame, state), focusPass(clip, frame, state)];
    return { clip, range, time, base, shown, ...motion };
  }
  const value = (channel: FocusChannel) => Number(valueAt(range, channel, time));
  const base = {
    x: value('focusX') * state.width,
    y: value('focusY') * state.height,
    radius: value('focusRadius'),
  };
  return { clip, range, time, base, shown: base, move: { x: 0, y: 0 }, zoom: { scale: 1, x: 0, y: 0 } };
}

/** Outside of its time the area of a clip in a group is shown where the group is. */
export function stageOf({ clip }: Pick<FocusArea, 'clip'>): Space {
  return stageUnder(clip) ?? spaceOf(identity());
}

type FocusChannel = 'focusX' | 'focusY' | 'focusRadius';

/** In canvases and pixels: less is what calculating leaves. */
const UNCHANGED = 1e-6;

/**
 * Where keys drive a value, the one at the area's frame is set. A value that stays gets none, which would change how the
 * area comes there and goes on.
 */
function write({ range, time }: FocusArea, channel: FocusChannel, value: number): void {
  const { effect } = range;
  const kept = clamp(value, ...VISUAL_LIMITS[channel]);
  if (Math.abs(Number(valueAt(range, channel, time)) - kept) < UNCHANGED) return;
  if (keysOf(effect, channel).length) setKey(range, channel, time, kept, effect.curve);
  else effect[channel] = kept;
}

/** Moves the middle that the settings have. */
export function moveBase(area: FocusArea, { x, y }: Point): void {
  const { width, height } = session.state;
  write(area, 'focusX', x / width);
  write(area, 'focusY', y / height);
}

/** Gives the area a size, and shows its middle at a point. A zoom about one side shifts the middle as the area grows. */
export function placeFocus(area: FocusArea, { x, y }: Point, shownRadius: number): void {
  const { move, zoom } = area;
  const radius = clamp(shownRadius / zoom.scale, ...VISUAL_LIMITS.focusRadius);
  write(area, 'focusRadius', radius);
  moveBase(area, { x: x - move.x - 2 * radius * zoom.x, y: y - move.y - 2 * radius * zoom.y });
}

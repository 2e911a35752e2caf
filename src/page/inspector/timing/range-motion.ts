/** What the panels of zooms, turns and moves, and their guides on the stage, share. */

import { motionFrames, wholeRange } from '#core/effects/motion/moment.ts';
import type { Effect, EffectSegment, Keyframe, NumberChannel } from '#core/records/effects.ts';
import { seekSide, seenFrames } from '../../session/commands/live-edits.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { sceneSeconds, session } from '../../session/session.ts';

export type Side = 'from' | 'to';

/** Which end of a range its panel and the stage edit. Set through `previewSide`. */
export const editedSide: Record<'zoom' | 'move', Side> = { zoom: 'to', move: 'to' };

/** Shows the clip at one end of the selected range, for editing it. */
export function previewSide(effect: keyof typeof editedSide, side: Side): void {
  editedSide[effect] = side;
  const range = selectedSegment();
  if (!range) return;
  seekSide(range, side);
  syncControls();
  draw();
}

/** Whether the playhead stands where a range is seen. Beside that nobody sees what is edited. */
export function holdsPlayhead(range: EffectSegment): boolean {
  const [first, last] = seenFrames(range);
  return session.frame >= first && session.frame <= last;
}

/** The keys of an effect's channel in frames of the timeline. */
export interface KeyFrames {
  keys: readonly Keyframe<number>[];
  frameOf(key: Keyframe<number>): number;
}

/** Null without keys. A range that has some is edited key by key, at the playhead. */
export function keyFramesOf(
  range: Pick<EffectSegment, 'start' | 'end' | 'effect' | 'motion'> | null,
  channel: NumberChannel,
): KeyFrames | null {
  const keys = range?.effect.animation?.[channel];
  if (!range || !keys?.length) return null;
  const { durationInFrames, fps } = session.state;
  const { first, length } = motionFrames(range, durationInFrames, fps);
  const span = Math.max(0, length - 1) / fps;
  const reference = range.effect.animationDuration ?? (span || 1 / fps);
  return { keys, frameOf: ({ time }) => first + Math.round(((time * span) / reference) * fps) };
}

/** How long the range's whole motion lasts, in seconds: at least one frame. */
export function spanOf(range: Pick<EffectSegment, 'start' | 'end' | 'motion'>): number {
  const { start, end } = wholeRange(range);
  return Math.max(1 / session.state.fps, (end ?? sceneSeconds()) - start);
}

/** Writes fields of an effect; those without a value go. */
export function patchEffect(effect: Effect, patch: Partial<Effect>): void {
  for (const [key, value] of Object.entries(patch)) {
    if (value === undefined) Reflect.deleteProperty(effect, key);
    else Reflect.set(effect, key, value);
  }
}

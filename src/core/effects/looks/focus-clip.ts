/** Focus clips: clips without media that blur what lies below them, except for a sharp circle. */
import { isRecord } from '../../base/checks.ts';
import { clipSpan } from '../../clips/time-span.ts';
import type { EffectSegment, FocusEffect } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { closedRange } from '../time-range.ts';

/**
 * The stored picture of every focus clip. Its text is compared and must not change; some decoders refuse
 * its checksum, so nothing should load it.
 */
export const FOCUS_PLACEHOLDER =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAarVyFEAAAAASUVORK5CYII=';

export function normalizeFocus(value: unknown): FocusEffect {
  if (!isRecord(value)) throw new Error('Invalid focus clip');
  const { preset = 'blur', blurMode = 'focus' } = value;
  if (preset !== 'blur' || blurMode !== 'focus') throw new Error('Invalid focus clip mode');
  return normalizeEffect({ ...value, preset, blurMode }) as FocusEffect;
}

/** The border that a new focus gets for its radius and blur, in stage pixels. */
export function defaultFocusFeather(radius: number, amount = 10): number {
  return Math.min(1000, Math.max(80, 0.8 * radius, 6 * amount));
}

/** A focus clip's own settings as an effect range, so that effect editors can work on them. */
export interface FocusSegment extends Pick<EffectSegment, 'id' | 'clipId' | 'motion' | 'preRoll'> {
  start: number;
  end: number;
  effect: FocusEffect;
  focusClip: true;
}

/** `seconds` is the length of the project, where a clip without an end stops. */
export function focusSegment(
  clip: Pick<Layer, 'id' | 'focus' | 'timing' | 'motion'>,
  seconds: number,
): FocusSegment | undefined {
  if (!clip.focus) return undefined;
  const { start, end } = clipSpan(clip, seconds);
  return {
    id: clip.id,
    clipId: clip.id,
    ...closedRange(start, end),
    effect: clip.focus,
    ...(clip.motion && { motion: clip.motion }),
    focusClip: true,
  };
}

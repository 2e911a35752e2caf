/** The effect as it was before a motion style was first tried on it. */
import { clone } from '#core/base/clone.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';

let kept: { rangeId: string; effect: Effect } | null = null;

/** Later tries keep the first copy. */
export function keepStyle({ id, effect }: EffectSegment): void {
  if (kept?.rangeId !== id) kept = { rangeId: id, effect: clone(effect) };
}

export function hasStyleUndo({ id }: EffectSegment): boolean {
  return kept?.rangeId === id;
}

export function undoStyle({ id, effect }: EffectSegment): void {
  if (kept?.rangeId !== id) return;
  for (const key of Object.keys(effect)) Reflect.deleteProperty(effect, key);
  Object.assign(effect, kept.effect);
  kept = null;
}

export function forgetStyle(): void {
  kept = null;
}

/** An effect as agents write it, with no more than they want to say, and as the editor completes it. */
import { type EffectId, presetEffect } from '../effects/effect-defaults.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { holds } from '../effects/motion/hold.ts';
import type { Effect, PresetId, TimeRange } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';
import type { AgentRange } from './agent-form.ts';

/** The same range reads the same, however much of it is written out. */
export function canonical(range: AgentRange, clip: Partial<TimeRange>) {
  const { start = clip.start ?? 0, effect } = range;
  return {
    start,
    end: range.end ?? clip.end ?? null,
    preRoll: range.preRoll === true,
    enabled: range.enabled !== false,
    motion: range.motion,
    effect: normalizeEffect(typeof effect === 'string' ? laidOverPreset(effect) : effect),
  };
}

/** An effect as the editor completes it. */
export function laidOverPreset(effect: AgentRange['effect'] = {}): Partial<Effect> {
  const written: Partial<Effect> = typeof effect === 'string' ? { preset: effect as PresetId } : effect;
  // Only the editor's own new camera ranges jump to their end view.
  const { viewInstant: _, ...defaults } = presetEffect((written.preset ?? 'none') as EffectId);
  // A blur stays as strong as it begins unless it is told where to end.
  if (written.blurFrom !== undefined) delete defaults.blurTo;
  return { ...defaults, ...written };
}

/** Completes what goes on after its time, as the editor will: what is cut off behind it shows that too. Changes the clip. */
export function completeLasting({ effects = [] }: Layer): void {
  for (const range of effects) {
    const effect = laidOverPreset(range.effect) as Effect;
    if (holds(effect)) range.effect = effect;
  }
}

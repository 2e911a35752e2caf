/** The effects as they were before a motion style was first tried on them. */
import { clone } from '#core/base/clone.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';

let kept = new Map<string, Effect>();

/** Later tries keep the first copies. */
export function keepStyles(ranges: readonly EffectSegment[]): void {
  kept = new Map(ranges.map(({ id, effect }) => [id, kept.get(id) ?? clone(effect)]));
}

export function hasStyleUndo({ id }: EffectSegment): boolean {
  return kept.has(id);
}

export function undoStyles(ranges: readonly EffectSegment[]): void {
  for (const { id, effect } of ranges) {
    const before = kept.get(id);
    if (!before) continue;
    for (const key of Object.keys(effect)) Reflect.deleteProperty(effect, key);
    Object.assign(effect, before);
    kept.delete(id);
  }
}

export function forgetStyles(): void {
  kept.clear();
}

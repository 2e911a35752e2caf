/** The light range that the effect tab edits. */

import { nameBefore, wholeName } from '#core/edits/part-names.ts';
import { normalizeLightEffect } from '#core/effects/looks/light.ts';
import type { ClipLight, Effect } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import type { Subject } from '../../kit/fields.ts';
import { bulkEffects } from '../../session/bulk-edit.ts';
import { editedEffect } from '../../session/commands/subjects.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { session } from '../../session/session.ts';
import { lightOf } from './direction.ts';

export const editedLight: Subject<Effect> = {
  ...editedEffect,
  record() {
    const effect = selectedSegment()?.effect;
    return effect?.preset === 'light' ? effect : null;
  },
  others: bulkEffects,
};

export const lamps = (): Layer[] => session.state.layers.filter(({ lamp }) => lamp);

/** The lamp that a light follows, or what is left of it where it was cut and its first part deleted. */
export function followedLamp({ lightSource }: Pick<Effect, 'lightSource'>): Layer | undefined {
  if (lightSource === undefined) return undefined;
  const found = lamps();
  const whole = nameBefore(lightSource);
  return found.find(({ id }) => id === lightSource) ?? found.find((lamp) => wholeName(lamp) === whole);
}

/** Changes a light, or throws what is wrong with the change. Settings without a value go. */
export function changeLight(effect: Effect, patch: Partial<Effect>, light?: Partial<ClipLight>): void {
  const next: Partial<Effect> = light ? { ...patch, light: { ...lightOf(effect), ...light } } : patch;
  const checked = normalizeLightEffect({ ...effect, ...next }, { ...effect });
  patchEffect(effect, light && checked.light ? { ...next, light: checked.light } : next);
}

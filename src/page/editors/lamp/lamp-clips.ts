/** Lamp clips: new ones, and the places at which they stand. */

import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { DEFAULT_LAMP, LAMP_PRESETS, type LampPresetId } from '#core/effects/looks/lamp.ts';
import { localized, t } from '#core/language/i18n.ts';
import type { Lamp } from '#core/records/effects.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import { rasterLamp } from '../../draw/lamp-picture.ts';
import { addGeneratedClip } from '../../session/commands/create-clip.ts';
import { session } from '../../session/session.ts';

export const PRESETS = Object.keys(LAMP_PRESETS) as readonly LampPresetId[];

/** Every value that a preset leaves out is the usual one. */
export function presetLamp(id: LampPresetId): Lamp {
  return { ...DEFAULT_LAMP, ...LAMP_PRESETS[id].lamp };
}

/** A new lamp stands up and left of the middle. */
const NEW_PLACE = { x: -0.22, y: -0.22, scale: 0.45 };

export function addLamp(id: LampPresetId): void {
  const { width, height } = session.state;
  const clip: Layer = {
    id: `layer-${crypto.randomUUID()}`,
    name: LAMP_PRESETS[id].label,
    nameCustom: true,
    ...rasterLamp(presetLamp(id)),
    placement: { x: NEW_PLACE.x * width, y: NEW_PLACE.y * height, scale: NEW_PLACE.scale },
    effect: defaultEffect(),
    effects: [],
    visible: true,
  };
  addGeneratedClip(clip, 'lamp');
}

/** Places in canvas widths and heights from the middle, as rows of three. Beyond a half they lie off the canvas. */
export const PLACES: Readonly<Record<string, { label: string; x: number; y: number }>> = localized(() => ({
  'off-tl': { label: t('↖ 밖'), x: -0.7, y: -0.7 },
  'off-t': { label: t('↑ 밖'), x: 0, y: -0.75 },
  'off-tr': { label: t('↗ 밖'), x: 0.7, y: -0.7 },
  'off-l': { label: t('← 밖'), x: -0.75, y: 0 },
  inside: { label: t('화면 안으로'), x: -0.25, y: -0.25 },
  'off-r': { label: t('→ 밖'), x: 0.75, y: 0 },
  'off-bl': { label: t('↙ 밖'), x: -0.7, y: 0.7 },
  'off-b': { label: t('↓ 밖'), x: 0, y: 0.75 },
  'off-br': { label: t('↘ 밖'), x: 0.7, y: 0.7 },
}));

export function placeAt(id: string, { width, height }: Size): Pick<Placement, 'x' | 'y'> {
  const { x, y } = PLACES[id]!;
  return { x: Math.round(x * width), y: Math.round(y * height) };
}

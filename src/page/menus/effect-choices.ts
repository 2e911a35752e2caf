/** The effects that a clip's menu offers. */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { isAudioPreset, presets } from '#core/effects/effects.ts';
import type { PresetId } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';

/** Those that clips of earlier versions have; today's take their place. */
const RETIRED: ReadonlySet<string> = new Set(['fade', 'pop', 'slide', 'none']);
const FOR_FOCUS: ReadonlySet<string> = new Set(['move', 'zoom']);

export function effectChoices(clip: Layer | undefined): [PresetId, string][] {
  const isSound = clip !== undefined && isAudioSource(clip.src);
  return (Object.entries(presets) as [PresetId, string][]).filter(([preset]) => {
    if (RETIRED.has(preset) || isAudioPreset(preset) !== isSound) return false;
    if (clip?.focus) return FOR_FOCUS.has(preset);
    return preset !== 'pin' || isStaticPng(clip);
  });
}

/** The one way by which an effect gets onto a clip, whoever asks for it: cards, menus, editors. */
import { clipTrackId } from '#core/clips/clips.ts';
import { automaticName } from '#core/clips/names.ts';
import { clipSpan } from '#core/clips/time-span.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { basePreset, type EffectId, effectLabel, presetEffect } from '#core/effects/effect-defaults.ts';
import { isAudioPreset, presets } from '#core/effects/effects.ts';
import { t } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { effectFits } from '../live-clips.ts';
import { panels } from '../panels.ts';
import { selectRange } from '../selection.ts';
import { playheadTime, sceneSeconds, session } from '../session.ts';
import { showRefusal } from '../status.ts';
import { clipAt } from './clip-commands.ts';
import { finishEdit } from './commands.ts';

/**
 * How long a new range is, in seconds. A light lasts to the clip's end. What is done to a sound is done to all of it: music
 * that gives way to a voice for one second only sounds broken.
 */
function wantedSpan(preset: EffectId, clip: Layer, start: number): number {
  const { start: first, end } = clipSpan(clip, sceneSeconds());
  const base = basePreset(preset);
  if (base === 'enter' || base === 'exit') return 0.5;
  if (isAudioPreset(base)) return end - first;
  return base === 'light' ? Math.max(1, end - start) : 1;
}

/** Puts an effect on a clip and selects its range. The caller finishes the edit; a refusal is told, and gives null. */
export function placeOnClip(
  clip: Layer,
  effect: Effect,
  at: number,
  span: number,
): ReturnType<typeof placeEffect> | null {
  let placed: ReturnType<typeof placeEffect>;
  const { preset } = effect;
  try {
    placed = placeEffect(session.state, clip, effect, {
      at,
      span,
      laneName: presets[preset],
      laneNameFields: automaticName(`preset.${preset}`),
      // Music that is drawn out goes on giving way to voices.
      open: isAudioPreset(preset),
    });
  } catch (error) {
    showRefusal(error);
    return null;
  }
  selectRange(clipTrackId(clip), placed.lane.id, placed.segment);
  panels.timeline?.rememberExpanded(clipTrackId(clip));
  return placed;
}

/** Puts an effect on a clip, selects its range and opens the effect tab. `initial` adds to the preset's settings. */
export function addEffectToClip(
  clip: Layer | undefined,
  preset: EffectId,
  time: number = playheadTime(),
  initial: Partial<Effect> = {},
): void {
  if (!clip || !effectFits(clip, preset)) return;
  const at = clipAt(clip, time);
  const effect = { ...presetEffect(preset), ...initial };
  const placed = placeOnClip(clip, effect, at, wantedSpan(preset, clip, at));
  if (!placed) return;
  const { lane, segment } = placed;
  const times = [segment.start, segment.end ?? sceneSeconds()].map((seconds) => seconds.toFixed(2));
  const message = t('{0} 효과를 "{1}"에 추가했습니다 ({2}~{3}초).', effectLabel(preset), lane.name, ...times);
  finishEdit(message, { tab: 'effect' });
}

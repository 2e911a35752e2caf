/** What the page relies on in every clip of a live document. */
import { clone } from '#core/base/clone.ts';
import { editableEffect } from '#core/effects/effect-defaults.ts';
import type { Layer } from '#core/records/project.ts';

/**
 * Completes a clip in place: it has a time, a track and a list of effects. An older single effect becomes the first of
 * that list, and `effect` keeps only the entry and exit settings, which `ensureTracks` turns into ranges.
 */
export function prepareLayer(clip: Layer): void {
  clip.effect = editableEffect(clip.effect);
  if (!clip.effects) {
    const effect = {
      ...clone(clip.effect),
      startAnimation: 'none',
      endAnimation: 'none',
      fadeMode: 'none',
    } as const;
    clip.effects =
      effect.preset === 'none'
        ? []
        : [{ id: `effect-${crypto.randomUUID()}`, start: 0, end: null, effect, enabled: true }];
  }
  clip.effect.preset = 'none';
  clip.timing ??= { start: 0, end: null };
  clip.trackId ??= clip.id;
}

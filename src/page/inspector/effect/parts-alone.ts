/** Gives parts of effects that were cut settings of their own. */
import { ownEffect } from '#core/effects/motion/own-motion.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import type { EffectSegment, FocusEffect } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { pickedWith } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { motionSegment } from '../../session/live-clips.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';

interface Part {
  clip: Layer;
  range: EffectSegment;
}

/** The edited part, and those that are picked with it. */
export function editPartsAlone(): void {
  const { tracks, fps } = session.state;
  const own = cutParts().map(({ clip, range }) => ({
    ...{ clip, range },
    // A focus clip in a group may begin before the timeline does.
    effect: ownEffect(clip, effectsForLayer(clip, tracks) ?? [], { ...range, preRoll: true }, fps),
  }));
  if (!own.length) return;
  for (const { clip, range, effect } of own) {
    const isFocusClip = range.effect === clip.focus;
    if (isFocusClip) clip.focus = effect as FocusEffect;
    else range.effect = effect;
    delete (isFocusClip ? clip : range).motion;
  }
  // Each begins and ends where it did.
  session.bulkEdit = null;
  recordEdit();
}

function cutParts(): Part[] {
  const edited = motionSegment();
  return (edited ? pickedWith(edited) : []).flatMap((range) => {
    const clip = clipById(range.clipId) ?? active();
    return range.motion && clip ? { clip, range } : [];
  });
}

/** Gives parts of effects that were cut settings of their own. */
import { ownEffect } from '#core/effects/motion/own-motion.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import { bulkRanges } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';

/** The selected part, and those that are picked with it. */
export function editPartsAlone(): void {
  const picked = bulkRanges();
  const ranges = picked && !picked.mixed ? [picked.main, ...picked.peers] : [selectedSegment()];
  const { tracks, fps } = session.state;
  const own = ranges.flatMap((range) => {
    const clip = clipById(range?.clipId) ?? active();
    return range?.motion && clip
      ? { range, effect: ownEffect(clip, effectsForLayer(clip, tracks) ?? [], range, fps) }
      : [];
  });
  if (!own.length) return;
  for (const { range, effect } of own) {
    range.effect = effect;
    delete range.motion;
  }
  // Each begins and ends where it did.
  session.bulkEdit = null;
  recordEdit();
}

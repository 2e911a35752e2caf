/** A blur that follows a move: it lies over the same stretch of time. */
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { BLUR_DEFAULTS } from '#core/effects/looks/blur.ts';
import { placeOnClip } from '../../session/commands/add-effect.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { active, sceneSeconds } from '../../session/session.ts';

/**
 * Lays a blur in motion mode over the same start and length as the selected move range of the
 * active clip, and finishes the edit only when the placement succeeds.
 */
export function addMotionBlur(): void {
  const clip = active();
  const move = selectedSegment();
  if (!clip || clip.focus || move?.effect.preset !== 'move') return;
  // An open-ended move runs to the clip's end, or else the scene's: start 2 with clip end 5 gives
  // length 3.
  const end = move.end ?? clip.timing?.end ?? sceneSeconds();
  const { motionStrength, motionMax } = BLUR_DEFAULTS;
  const blur = { ...presetEffect('blur'), blurMode: 'motion', motionStrength, motionMax } as const;
  if (placeOnClip(clip, blur, move.start, end - move.start)) finishEdit(null, { tab: 'effect' });
}

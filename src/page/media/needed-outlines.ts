/**
 * The outlines without which frames can't be drawn. The stage reads them as soon as a clip needs one, exports before their
 * first frame: both have to agree on which.
 */

import { isStaticPng } from '#core/clips/alpha-clips.ts';
import { firstById, withProjectIndex } from '#core/clips/project-index.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import { pinThreshold } from '#core/effects/warp/pin-deform.ts';
import type { PresetId } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';

export interface NeededOutline {
  /** The clip whose picture has the outline. */
  readonly clip: Layer;
  readonly threshold: number;
  readonly tolerance: number;
  /** Without the outline, a turning clip turns about the middle of its whole picture. */
  readonly isForTurning: boolean;
}

export function neededOutlines(project: Project): NeededOutline[] {
  return withProjectIndex(() => gatherOutlines(project));
}

function gatherOutlines({ layers, tracks }: Project): NeededOutline[] {
  const byId = firstById(layers);
  const needed: NeededOutline[] = [];
  for (const clip of layers) {
    const { followContour, alphaSelection } = clip;
    const followed = followContour && byId.get(followContour.sourceId);
    if (followed && !followed.video) {
      const { threshold = 8, tolerance = 1 } = followContour;
      needed.push({ clip: followed, threshold, tolerance, isForTurning: false });
    }
    if (!isStaticPng(clip)) continue;
    const has = (preset: PresetId) =>
      effectsForLayer(clip, tracks)?.some(({ effect }) => effect.preset === preset);
    const threshold = pinThreshold(clip);
    if (has('pin')) needed.push({ clip, threshold, tolerance: 0, isForTurning: false });
    if (alphaSelection?.mode === 'image' && has('rotate')) {
      needed.push({ clip, threshold, tolerance: 1, isForTurning: true });
    }
  }
  return needed;
}

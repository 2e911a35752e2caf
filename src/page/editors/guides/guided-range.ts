/** The effect range whose guides the stage shows, and what all of them share. */

import { identity } from '#core/base/matrix.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import { trackById } from '#core/clips/project-index.ts';
import { groupParent } from '#core/document/group-model.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import { childSceneMatrix, sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { holdsPlayhead } from '../../inspector/timing/range-motion.ts';
import { effectLane, selectedSegment } from '../../session/live-clips.ts';
import { active, type StageGesture, session } from '../../session/session.ts';
import { type Space, spaceOf } from '../../stage/clip-space.ts';
import { shownScene } from '../../stage/preview.ts';

/** What the stage shows of one kind of effect. */
export interface Guide {
  readonly overlays: readonly Element[];
  /** Shows the selected range, or hides everything when it is of another kind. */
  draw(): void;
  grab(press: PointerEvent, target: Element): StageGesture | null;
  grabClip?(press: PointerEvent): StageGesture | null;
}

export interface GuidedRange {
  clip: Layer;
  /** As long as its motion, of which it may show a part. */
  range: EffectSegment;
  /** Its frames. */
  first: number;
  last: number;
  /** The playhead stands in the part that shows. */
  isUnderPlayhead: boolean;
  /** What the clip stands on, as the canvas shows it now. */
  stage: Space;
}

export function guidedRange(preset: 'zoom' | 'rotate' | 'move'): GuidedRange | null {
  const range = session.playing ? null : selectedSegment();
  const clip = active();
  if (range?.effect.preset !== preset || !clip || clip.focus || clip.visible === false) return null;
  const { tracks = [], durationInFrames, fps } = session.state;
  if (trackById(tracks, clipTrackId(clip))?.visible === false || effectLane()?.visible === false) return null;
  const stage = stageUnder(clip);
  if (!stage) return null;
  const whole = wholeRange(range);
  const { start, end } = rangeFrames(whole, durationInFrames, fps);
  return {
    ...{ clip, range: whole, stage },
    ...{ first: start, last: Math.max(start + 1, end) - 1 },
    isUnderPlayhead: holdsPlayhead(range),
  };
}

/** What a clip stands on. Null inside a group that isn't shown now. */
export function stageUnder(clip: Layer): Space | null {
  const group = groupParent(session.state, clip);
  if (!group) return spaceOf(identity());
  const node = sceneLayerAt(shownScene(), group.id);
  return node?.children ? spaceOf(childSceneMatrix(node)) : null;
}

/** Echoes: copies of a clip as it was some frames ago, each fainter than the one after it. */

import { wholeName } from '../edits/part-names.ts';
import { animatedValue } from '../effects/motion/animation.ts';
import { momentOf, motionFrames } from '../effects/motion/moment.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Project } from '../records/project.ts';
import { findNode } from './scene-tree.ts';
import type { FrameScene, SceneLayer } from './types.ts';

/** A project whose earlier frames can be asked for. */
export interface PastStages {
  project: Project;
  /** A stage as it was, finished and without past copies of its own. Built once for all who ask. */
  past(frame: number, parent: string | undefined): FrameScene;
}

/** The copies of one clip, the oldest first. */
export function trailNodes(
  { project, past: pastStage }: PastStages,
  clipId: string,
  effects: readonly EffectSegment[],
  frame: number,
  parent: string | undefined,
): SceneLayer[] {
  const { durationInFrames, fps } = project;
  const nodes: SceneLayer[] = [];
  for (const range of effects) {
    const { effect } = range;
    if (range.enabled === false || effect.preset !== 'trail') continue;
    const frames = motionFrames(range, durationInFrames, fps);
    if (frame < frames.start || frame >= frames.end) continue;
    const { trailCount = 8, trailGap = 0.08, trailOpacity = 0.5, trailDecay = 0.75 } = effect;
    const { time, span } = momentOf(effect, frames, frame, fps);
    const strength = animatedValue(effect, 'trailOpacity', time, trailOpacity, span);
    const step = Math.max(1, Math.round(trailGap * fps));
    for (let copy = trailCount; copy >= 1; copy--) {
      const past = frame - step * copy;
      const shown = past >= frames.start ? clipId : earlierPart(project, range, past);
      const node = shown && findNode(pastStage(past, parent), shown);
      if (!node) continue;
      const opacity = node.opacity * strength * trailDecay ** (copy - 1);
      nodes.push({ ...trailNode(node, `#trail-${range.id}-${copy}`), opacity });
    }
  }
  return nodes;
}

/** The part of a cut clip that showed the same echo at an earlier frame, also when only one of them was moved to another track. */
function earlierPart(project: Project, range: EffectSegment, past: number): string | undefined {
  if (!range.motion) return undefined;
  const { durationInFrames, fps, layers, tracks = [] } = project;
  const { first } = motionFrames(range, durationInFrames, fps);
  const isEarlier = (other: EffectSegment) => {
    if (other.effect.preset !== 'trail') return false;
    const frames = motionFrames(other, durationInFrames, fps);
    return frames.start <= past && past < frames.end && frames.first === first;
  };
  const wholeOf = ({ clipId = '' }: EffectSegment) =>
    wholeName(layers.find(({ id }) => id === clipId) ?? { id: clipId });
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []).map(({ effects }) => effects);
  const beside = lanes.find((effects) => effects.includes(range))?.find(isEarlier);
  const earlier =
    beside ?? lanes.flat().find((other) => isEarlier(other) && wholeOf(other) === wholeOf(range));
  return earlier?.clipId;
}

/** A copy that keeps everything the node was; a video's past frame has a source of its own. */
function trailNode(node: SceneLayer, tag: string): SceneLayer {
  const id = node.id + tag;
  const { children, contourVideoTime } = node;
  const time = contourVideoTime ?? node.videoTime ?? null;
  const copy: SceneLayer = {
    ...node,
    id,
    originId: node.id,
    sourceId: time === null ? (node.sourceId ?? node.id) : id,
    afterimage: true,
  };
  if (contourVideoTime !== undefined) {
    copy.videoTime = time;
    copy.videoSourceId = node.sourceId;
  }
  if (children) {
    copy.children = { ...children, layers: children.layers.map((child) => trailNode(child, tag)) };
  }
  return copy;
}

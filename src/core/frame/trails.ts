/** Echoes: copies of a clip as it was some frames ago, each fainter than the one after it. */

import { animatedValue } from '../effects/motion/animation.ts';
import { rangeFrames } from '../effects/time-range.ts';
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
    const { start, end, duration } = rangeFrames(range, durationInFrames, fps);
    if (frame < start || frame >= end) continue;
    const { trailCount = 8, trailGap = 0.08, trailOpacity = 0.5, trailDecay = 0.75 } = effect;
    const span = Math.max(0, (duration - 1) / fps);
    const strength = animatedValue(effect, 'trailOpacity', (frame - start) / fps, trailOpacity, span);
    const step = Math.max(1, Math.round(trailGap * fps));
    for (let copy = trailCount; copy >= 1; copy--) {
      const past = frame - step * copy;
      const node = past >= start && findNode(pastStage(past, parent), clipId);
      if (!node) continue;
      const opacity = node.opacity * strength * trailDecay ** (copy - 1);
      nodes.push({ ...trailNode(node, `#trail-${range.id}-${copy}`), opacity });
    }
  }
  return nodes;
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

/** A moving clip at equal distances along its path, as flat silhouettes. */
import { clamp } from '#core/base/checks.ts';
import { withDescendants } from '#core/document/group-model.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { type CanvasNode, plainScene, sceneLayerAt } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { centreOf, distance, outlineOf, partOf, placingClips, type RangeEdit } from './lone-clip.ts';

/** A move standing still at a share of its path, whatever its timing. */
export function heldAt(move: EffectSegment, progress: number): RangeEdit {
  const animation = { progress: [{ time: 0, value: progress, curve: 'linear' as const }] };
  const held = { ...move, effect: { ...move.effect, animation } };
  return (range) => (range.id === move.id ? held : range);
}

/** The clips that a clip's picture and place depend on, with one of its moves held at a share of its path. */
export function moveGuideProject(
  project: Project,
  clipId: string,
  range: EffectSegment,
  progress: number,
): Project {
  return partOf(project, drawnClips(project, clipId), heldAt(range, progress));
}

/** A clip with what is in it, and what decides where it is drawn. */
export function drawnClips(project: Project, clipId: string): Layer[] {
  const clip = project.layers.find(({ id }) => id === clipId);
  if (!clip) return [];
  const members = withDescendants(project, [clipId]);
  const placing = new Set(placingClips(project, clip));
  return project.layers.filter((other) => members.has(other.id) || placing.has(other));
}

interface Sample {
  node: CanvasNode;
  project: Project;
}

/** The clip at a share of its path, in the frame that lies as far into the range; nothing where it isn't drawn. */
function sampleAt(
  project: Project,
  clipId: string,
  range: EffectSegment,
  progress: number,
): Sample | undefined {
  const { start, end } = rangeFrames(range, project.durationInFrames, project.fps);
  const frame = Math.round(start + (Math.max(start, end - 1) - start) * progress);
  const held = moveGuideProject(project, clipId, range, progress);
  const node = sceneLayerAt(sceneFrame(held, frame), clipId);
  return node && { node, project: held };
}

const COUNT_SAMPLES = 17;
/** In screen pixels. */
const SPACING = [28, 90] as const;
const COUNT = [3, 96] as const;

/** How many silhouettes show the way without hiding one another. `scale` is screen pixels for a canvas pixel. */
export function moveGuideCount(
  project: Project,
  clipId: string,
  range: EffectSegment,
  scale: number,
): number {
  const s = Number.isFinite(scale) ? Math.max(0.001, scale) : 1;
  let length = 0;
  let size = Number.POSITIVE_INFINITY;
  let last: Point | undefined;
  for (let index = 0; index < COUNT_SAMPLES; index++) {
    const sample = sampleAt(project, clipId, range, index / (COUNT_SAMPLES - 1));
    if (!sample) continue;
    const clip = sample.project.layers.find(({ id }) => id === clipId)!;
    const corners = outlineOf(sample.project, clip, sample.node);
    const [a, b, , d] = corners as [Point, Point, Point, Point];
    size = Math.min(size, distance(a, b), distance(a, d));
    const centre = centreOf(corners);
    if (last) length += distance(last, centre);
    last = centre;
  }
  if (length < 0.01) return 1;
  const spacing = clamp(size * s * 0.95, ...SPACING);
  return clamp(Math.ceil((length * s) / spacing) + 1, ...COUNT);
}

/** The ends are stronger than what lies between them. */
const END_OPACITY = 0.32;
const OPACITY = 0.16;

export function moveGuideScene(
  project: Project,
  clipId: string,
  range: EffectSegment,
  count: number = moveGuideCount(project, clipId, range, 1),
): FrameScene {
  const most = clamp(Math.round(count) || 1, 1, COUNT[1]);
  const { width, height } = project;
  const layers = Array.from({ length: most }, (_, index) => {
    const sample = sampleAt(project, clipId, range, most === 1 ? 0 : index / (most - 1));
    if (!sample) return [];
    const [plain] = plainScene({ width, height, layers: [sample.node] }).layers;
    const isEnd = index === 0 || index === most - 1;
    return {
      ...plain!,
      id: `${clipId}#motion-guide-${index}`,
      sourceId: clipId,
      opacity: isEnd ? END_OPACITY : OPACITY,
    };
  });
  return { width, height, layers: layers.flat() };
}

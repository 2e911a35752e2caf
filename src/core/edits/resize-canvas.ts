/** A project on a canvas of another size or frame rate. */

import type { Rect, Size } from '../base/geometry.ts';
import { type CanvasConfig, canvasConfig } from '../clips/canvas.ts';
import { groupFrame } from '../clips/group-frame.ts';
import { type Axis, withinReach } from '../clips/placement.ts';
import { framesWithScenes } from '../document/scene-model.ts';
import { withLayoutWidth } from '../graphics/text/text.ts';
import { subtitleOnCanvas } from '../graphics/text/text-placement.ts';
import type { Layer, Project } from '../records/project.ts';

/** Changes the canvas size or frame rate. Clips keep their place and size relative to the canvas. */
export function reframeProject(
  project: Project,
  config: Partial<CanvasConfig>,
  frame = 0,
): { project: Project; frame: number } {
  const old = canvasConfig(project);
  const next = canvasConfig(config);
  const growth = growthOf(old, next);
  const durationInFrames = framesWithScenes(project, project.durationInFrames / old.fps, next.fps);
  const reframed = {
    ...project,
    ...next,
    layers: project.layers.map((layer) => clipOnCanvas(layer, old, next)),
    durationInFrames,
  };
  if (project.scenes) {
    // The area of a scene holds its clips, which move with the canvas.
    reframed.scenes = project.scenes.map((scene) =>
      scene.bounds ? { ...scene, bounds: grownRect(scene.bounds, growth) } : scene,
    );
  }
  if (project.output) {
    const end = Math.min(project.output.end, durationInFrames / next.fps);
    if (end > project.output.start) reframed.output = { ...project.output, end };
    else delete reframed.output;
  }
  return {
    project: reframed,
    frame: Math.min(durationInFrames - 1, Math.round((frame / old.fps) * next.fps)),
  };
}

/** How many times as wide and as high the canvas gets. */
type Growth = Readonly<Record<Axis, number>>;

function growthOf(old: Size, next: Size): Growth {
  return { x: next.width / old.width, y: next.height / old.height };
}

function grownRect({ x, y, width, height }: Rect, growth: Growth): Rect {
  return { x: x * growth.x, y: y * growth.y, width: width * growth.x, height: height * growth.y };
}

/** The clip as it is once its canvas has another size. */
export function clipOnCanvas(layer: Layer, old: Size, next: Size): Layer {
  const growth = growthOf(old, next);
  const { x, y } = layer.placement;
  const placement =
    layer.text?.role === 'subtitle' && layer.dimensions && (growth.x !== 1 || growth.y !== 1)
      ? subtitleOnCanvas(layer, old, next)
      : { ...layer.placement, x: x * growth.x, y: y * growth.y };
  const reframed: Layer = { ...layer, placement: { ...placement, ...withinReach(placement, next) } };
  if (layer.text && next.width !== old.width) reframed.text = withLayoutWidth(layer.text, old.width);
  if (!layer.group) return reframed;
  reframed.dimensions = { width: next.width, height: next.height };
  if (layer.frame) {
    const frame = grownRect(layer.frame, growth);
    // A small one must stay larger than its share of a smaller canvas.
    reframed.frame = groupFrame({ frame }, next);
  }
  return reframed;
}

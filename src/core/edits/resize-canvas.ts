/** A project on a canvas of another size or frame rate. */

import { clone, definedOnly } from '../base/clone.ts';
import { isSameSize, type Rect, type Size } from '../base/geometry.ts';
import { type CanvasConfig, canvasConfig } from '../clips/canvas.ts';
import { groupFrame } from '../clips/group-frame.ts';
import { type Axis, layerBounds, withinReach } from '../clips/placement.ts';
import { nearestFrame } from '../clips/time-span.ts';
import { framesWithScenes } from '../document/scene-model.ts';
import { withLayoutWidth } from '../graphics/text/text.ts';
import { subtitleOnCanvas } from '../graphics/text/text-placement.ts';
import type { Effect, EffectSegment } from '../records/effects.ts';
import type { Layer, Placement, Project } from '../records/project.ts';
import { atOtherRate } from './other-frame-rate.ts';
import { carryEffect, carryLooks, type StageChange } from './stage-looks.ts';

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
  const atRate = { ...project, fps: next.fps, durationInFrames };
  const { layers, tracks, scenes } = old.fps === next.fps ? project : atOtherRate(atRate, old.fps);
  const reframed = {
    ...project,
    ...next,
    layers: layers.map((layer) => clipOnCanvas(layer, old, next)),
    ...(tracks && { tracks }),
    durationInFrames,
  };
  if (tracks && !isSameSize(old, next)) {
    const clips = new Map(project.layers.map((clip) => [clip.id, clip]));
    const resized = (range: EffectSegment) => {
      const clip = clips.get(range.clipId!);
      return clip ? effectOnCanvas(range, clip, old, next) : range;
    };
    reframed.tracks = tracks.map((track) => ({
      ...track,
      ...(track.effectTracks && {
        effectTracks: track.effectTracks.map((lane) => ({ ...lane, effects: lane.effects.map(resized) })),
      }),
    }));
  }
  if (scenes) {
    // The area of a scene holds its clips, which move with the canvas.
    reframed.scenes = scenes.map((scene) =>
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
    frame: Math.min(durationInFrames - 1, nearestFrame(frame / old.fps, next.fps)),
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

/** The place of a clip once its canvas has another size. */
function placeOnCanvas(clip: Layer, old: Size, next: Size): Placement {
  const { placement, text, dimensions } = clip;
  const growth = growthOf(old, next);
  const moved =
    text?.role === 'subtitle' && dimensions
      ? subtitleOnCanvas(clip, old, next)
      : { ...placement, x: placement.x * growth.x, y: placement.y * growth.y };
  return { ...moved, ...withinReach(moved, next) };
}

/** Moves lead to the same places of the canvas; what lies on a clip, as its shadow does, gets larger as its picture does. */
function changeOf(clip: Layer, old: Size, next: Size): StageChange {
  const { x, y } = growthOf(old, next);
  const widthOn = (canvas: Size, placement: Placement) => layerBounds(clip, placement, canvas).width;
  // A group has the shape of its canvas, and pictures of any shape in it.
  const larger = clip.group
    ? Math.sqrt(x * y)
    : widthOn(next, placeOnCanvas(clip, old, next)) / widthOn(old, clip.placement);
  return {
    map: [larger, 0, 0, larger, 0, 0],
    places: [x, 0, 0, y, 0, 0],
    stages: [old, next],
    owner: clip.id,
    notes: [],
  };
}

/** The effect of a clip as it is once their canvas has another size: what it counts in canvas pixels has grown along. */
export function effectOnCanvas<Range extends { effect: Effect }>(
  range: Range,
  clip: Layer,
  old: Size,
  next: Size,
): Range {
  if (isSameSize(old, next)) return range;
  const effect = clone(range.effect);
  carryEffect(effect, changeOf(clip, old, next));
  return { ...range, effect };
}

/** The clip as it is once its canvas has another size. */
export function clipOnCanvas(layer: Layer, old: Size, next: Size): Layer {
  if (isSameSize(old, next)) return layer;
  const { text, effects, trimmedEffects, focus, shadow, shape } = layer;
  const reframed: Layer = {
    ...layer,
    ...clone(definedOnly({ effects, trimmedEffects, focus, shadow, shape })),
    placement: placeOnCanvas(layer, old, next),
  };
  carryLooks(reframed, changeOf(layer, old, next));
  if (text && next.width !== old.width) reframed.text = withLayoutWidth(text, old.width);
  if (!layer.group) return reframed;
  reframed.dimensions = { width: next.width, height: next.height };
  if (layer.frame) {
    const frame = grownRect(layer.frame, growthOf(old, next));
    // A small one must stay larger than its share of a smaller canvas.
    reframed.frame = groupFrame({ frame }, next);
  }
  return reframed;
}

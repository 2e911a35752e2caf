/** A project on a canvas of another size or frame rate. */

import { clone, definedOnly } from '../base/clone.ts';
import type { Rect, Size } from '../base/geometry.ts';
import { type CanvasConfig, canvasConfig } from '../clips/canvas.ts';
import { groupFrame } from '../clips/group-frame.ts';
import { type Axis, withinReach } from '../clips/placement.ts';
import { framesWithScenes } from '../document/scene-model.ts';
import { withLayoutWidth } from '../graphics/text/text.ts';
import { subtitleOnCanvas } from '../graphics/text/text-placement.ts';
import type { Effect } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { carryEffect, carryShadow, focusEffect, type StageChange } from './stage-looks.ts';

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
  if (project.tracks && !isSameSize(old, next)) {
    reframed.tracks = project.tracks.map((track) => ({
      ...track,
      ...(track.effectTracks && {
        effectTracks: track.effectTracks.map((lane) => ({
          ...lane,
          effects: lane.effects.map((range) => effectOnCanvas(range, old, next)),
        })),
      }),
    }));
  }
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

const isSameSize = (a: Size, b: Size) => a.width === b.width && a.height === b.height;

/** How looks change with the canvas. Places in the picture move as the clips do; what lies on a clip keeps its shape and directions. */
function changeOf(old: Size, next: Size, hasPlace: boolean): StageChange {
  const { x, y } = growthOf(old, next);
  const even = Math.sqrt(x * y);
  return {
    map: hasPlace ? [x, 0, 0, y, 0, 0] : [even, 0, 0, even, 0, 0],
    stages: [old, next],
    owner: '',
    notes: [],
  };
}

/** The effect as it is once its canvas has another size: what it counts in canvas pixels, as a move does its way, has grown along. */
export function effectOnCanvas<Range extends { effect: Effect }>(range: Range, old: Size, next: Size): Range {
  if (isSameSize(old, next)) return range;
  const effect = clone(range.effect);
  carryEffect(effect, changeOf(old, next, effect.preset === 'move' || effect.blurMode === 'focus'));
  return { ...range, effect };
}

/** The clip as it is once its canvas has another size. */
export function clipOnCanvas(layer: Layer, old: Size, next: Size): Layer {
  if (isSameSize(old, next)) return layer;
  const growth = growthOf(old, next);
  const { x, y } = layer.placement;
  const placement =
    layer.text?.role === 'subtitle' && layer.dimensions
      ? subtitleOnCanvas(layer, old, next)
      : { ...layer.placement, x: x * growth.x, y: y * growth.y };
  const reframed: Layer = { ...layer, placement: { ...placement, ...withinReach(placement, next) } };
  if (layer.text && next.width !== old.width) reframed.text = withLayoutWidth(layer.text, old.width);
  if (layer.effects) reframed.effects = layer.effects.map((range) => effectOnCanvas(range, old, next));
  Object.assign(reframed, clone(definedOnly({ focus: layer.focus, shadow: layer.shadow })));
  carryEffect(focusEffect(reframed), changeOf(old, next, true));
  carryShadow(reframed.shadow, changeOf(old, next, false));
  if (!layer.group) return reframed;
  reframed.dimensions = { width: next.width, height: next.height };
  if (layer.frame) {
    const frame = grownRect(layer.frame, growth);
    // A small one must stay larger than its share of a smaller canvas.
    reframed.frame = groupFrame({ frame }, next);
  }
  return reframed;
}

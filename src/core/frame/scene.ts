/**
 * Turns a project and one of its frames into the tree of nodes that the compositor draws. The preview, exports,
 * thumbnails and the stage's tools all read the same tree, so what one shows the others do.
 */

import type { UvWindow } from '../base/geometry.ts';
import { identity, type Matrix, multiply, parseTransform, translate } from '../base/matrix.ts';
import { frameWindow, groupFrame } from '../clips/group-frame.ts';
import { layerBounds, normalizePlacement, placementTransform } from '../clips/placement.ts';
import { isAudioSource, videoPreviewTime } from '../clips/playback.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { framesInto } from '../clips/time-span.ts';
import { groupParent } from '../document/group-model.ts';
import { gradeIsIdentity } from '../effects/looks/color-grade.ts';
import { focusPass } from '../effects/looks/focus-pass.ts';
import { lampStyle } from '../effects/looks/lamp.ts';
import { resolveLut } from '../effects/looks/lut.ts';
import { viewWindow } from '../effects/motion/frame-zoom.ts';
import { clipMotionFrames } from '../effects/motion/moment.ts';
import { movementBlurPass } from '../effects/motion/motion-blur.ts';
import { sampleLayerEffects } from '../effects/sampling.ts';
import { shapeStyleAt, textStyleAt } from '../effects/style-ranges.ts';
import { effectsForLayer } from '../effects/time-range.ts';
import { transitionAt } from '../effects/transition.ts';
import { cornerHomography, isNoCorners } from '../effects/warp/corner-pin.ts';
import { type DeformedMesh, pinMeshAt } from '../effects/warp/pin-deform.ts';
import { surfaceBounds } from '../effects/warp/surface-warp.ts';
import { spriteWindow } from '../graphics/sprite.ts';
import { countValue, revealWords } from '../graphics/text/text-reveal.ts';
import type { EffectSegment, FrameZoomView, Grade, LayerSample } from '../records/effects.ts';
import type { Layer, Project, Rect } from '../records/project.ts';
import { finishScene } from './scene-finish.ts';
import { type PastStages, trailNodes } from './trails.ts';
import type { FrameScene, SceneGrade, SceneLayer, SceneWarp, ViewOverride } from './types.ts';

/**
 * Camera windows that an editor shows in place of the sampled ones, by clip. Set only while the stage's own scene is built:
 * exports and thumbnails show the film.
 */
export const viewOverride = new Map<string, ViewOverride>();

/** How much of a clip the whole picture behind its camera window keeps. */
const GHOST_OPACITY = 0.3;

/** The scene of a whole project frame or, for a group's id, of that group's stage alone, without finished lights. */
export function sceneFrame(project: Project, frame: number, parent?: string): FrameScene {
  return withProjectIndex(() => {
    const builder = createBuilder(project);
    const scene = builder.level(frame, parent, true);
    return parent === undefined ? finishScene(scene, project) : scene;
  });
}

interface SceneBuilder extends PastStages {
  /** One stage at a frame; past copies of clips are added only with `trails`. */
  level(frame: number, parent: string | undefined, trails: boolean): FrameScene;
}

function createBuilder(project: Project): SceneBuilder {
  /** The clips of each stage; those of the canvas have no parent. */
  const members = new Map<string | undefined, Layer[]>();
  for (const clip of project.layers) {
    const parent = groupParent(project, clip)?.id;
    const siblings = members.get(parent);
    if (siblings) siblings.push(clip);
    else members.set(parent, [clip]);
  }
  const pastScenes = new Map<string, FrameScene>();

  const builder: SceneBuilder = {
    project,
    level(frame, parent, trails) {
      const scene: FrameScene = { width: project.width, height: project.height, layers: [] };
      for (const clip of members.get(parent) ?? []) addClip(builder, scene, clip, frame, parent, trails);
      return scene;
    },
    past(frame, parent) {
      const key = `${frame} ${parent ?? ''}`;
      let scene = pastScenes.get(key);
      if (!scene) {
        scene = finishScene(builder.level(frame, parent, false), project);
        pastScenes.set(key, scene);
      }
      return scene;
    },
  };
  return builder;
}

function addClip(
  builder: SceneBuilder,
  scene: FrameScene,
  clip: Layer,
  frame: number,
  parent: string | undefined,
  trails: boolean,
): void {
  const { project } = builder;
  if (clip.visible === false || isAudioSource(clip.src)) return;
  const { durationInFrames, fps, tracks = [] } = project;
  const sample = sampleLayerEffects(frame, durationInFrames, fps, clip, tracks);
  if (!sample.active) return;
  const view = viewOverride.get(clip.id);
  const transition = view?.withoutTransitions ? null : transitionAt(project, clip, frame / fps);
  // It would come in over the clip whose camera is edited.
  if (transition && viewOverride.get(clip.transitionIn?.from ?? '')?.withoutTransitions) return;
  const opacity = sample.style.opacity * (transition?.opacity ?? 1);
  if (clip.focus) {
    scene.layers = [adjustmentNode(clip, frame, project, opacity, scene)];
    return;
  }
  const effects = effectsForLayer(clip, tracks) ?? [];
  const moment: Moment = { project, clip, frame, sample, effects, opacity };
  const node = clipNode(moment);
  if (transition && (transition.dx || transition.dy)) {
    const { dx, dy } = transition;
    const { width, height } = project;
    node.matrix = multiply(translate(dx, dy), node.matrix);
    // A picture wider than the canvas brings only the canvas along: else most of it would be there at once.
    node.window = { x: dx, y: dy, width, height };
  }
  if (view?.ghost) {
    const ghost = ghostNode(node, view, pictureWindow(moment));
    if (clip.group) ghost.children = wholeStage(builder.past(frame, clip.id));
    scene.layers.push(ghost);
  }
  if (trails) scene.layers.push(...trailNodes(builder, clip.id, effects, frame, parent));
  if (clip.group) node.children = builder.level(frame, clip.id, trails);
  scene.layers.push(node);
}

/** Takes everything below a focus clip at its level, to be drawn through its blur. */
function adjustmentNode(
  clip: Layer,
  frame: number,
  project: Project,
  opacity: number,
  below: FrameScene,
): SceneLayer {
  const { width, height } = project;
  const pass = focusPass(clip, frame, project);
  const stage = { x: 0, y: 0, width, height };
  return {
    id: clip.id,
    adjustment: true,
    children: { ...below },
    width,
    height,
    matrix: identity(),
    content: stage,
    blurs: [{ ...pass, amount: pass.amount * opacity }],
    opacity: 1,
    warps: [],
    region: { ...stage },
    videoTime: null,
  };
}

/** A clip that is shown at a frame. */
interface Moment {
  project: Project;
  clip: Layer;
  frame: number;
  sample: LayerSample;
  effects: readonly EffectSegment[];
  /** With a transition's share. */
  opacity: number;
}

function clipNode(moment: Moment): SceneLayer {
  const { project, clip, frame, sample, effects, opacity } = moment;
  const { durationInFrames, fps } = project;
  const { style } = sample;
  const placement = normalizePlacement(clip.placement, project);
  const { left, top, width, height } = layerBounds(clip, placement, project);
  const placed = parseTransform(placementTransform(placement), width, height);
  const moved = multiply(placed, parseTransform(style.transform, width, height));
  const toCentre = translate(left + width / 2, top + height / 2);
  const content = pictureRect(clip, width, height);
  const uv = pictureWindow(moment, viewOverride.get(clip.id) ?? style.view);
  const warps = sample.warps.map(({ scale, field }): SceneWarp => ({ scale, field }));
  const cell = spriteCell(clip, sample);
  const mesh = pinMeshAt(clip, effects, frame, durationInFrames, fps, { content, uv, cell }) ?? undefined;
  return {
    id: clip.id,
    shape: shapeStyleAt(clip.shape, effects, frame, durationInFrames, fps),
    shapeSize: clip.shape && {
      width: content.width * Math.abs(placement.scaleX ?? 1),
      height: content.height * Math.abs(placement.scaleY ?? 1),
    },
    children: undefined,
    width,
    height,
    // The box turns about its centre: by its motion first, then as it is placed.
    matrix: multiply(multiply(toCentre, moved), translate(-width / 2, -height / 2)),
    content,
    mesh,
    lamp: clip.lamp && (lampStyle(clip.lamp, secondsInto(moment)) ?? undefined),
    pendingLight: { lights: sample.lights, shadow: clip.shadow },
    uv,
    cell,
    homography: isNoCorners(clip.corners) ? undefined : cornerHomography(content, clip.corners),
    blurs: style.blurs?.map((pass) => {
      const onStage = { ...pass, x: pass.x * project.width, y: pass.y * project.height };
      return movementBlurPass(onStage, effects, frame, project);
    }),
    blur: style.blur ?? 0,
    grade: resolveGrade(style.grade, project),
    key: style.key,
    blend: clip.blend,
    mask: clip.mask,
    brushMask: clip.brushMask,
    opacity,
    warps,
    region: drawnRegion(width, height, warps, mesh),
    ...textFields(moment),
    videoTime: clip.video ? videoPreviewTime(framesInto(clip, frame, fps), fps, clip.video) : null,
  };
}

/** Where the picture lies in its box: as large as fits, in the middle. A framed group fills its box. */
function pictureRect(clip: Layer, width: number, height: number): Rect {
  if (clip.group && clip.frame) return { x: 0, y: 0, width, height };
  const size = clip.dimensions ?? { width, height };
  const fit = Math.min(width / size.width, height / size.height);
  const shown = { width: size.width * fit, height: size.height * fit };
  return { x: (width - shown.width) / 2, y: (height - shown.height) / 2, ...shown };
}

/** The part of the picture that its frame, a camera and its sprite sheet leave; nothing for the whole. */
function pictureWindow({ project, clip, sample }: Moment, view?: FrameZoomView): UvWindow | undefined {
  let uv: UvWindow | undefined = view && viewWindow(view);
  if (clip.group && clip.frame) uv = frameWindow(groupFrame(clip, project), project, uv);
  const cell = spriteCell(clip, sample);
  if (!cell) return uv;
  const [u, v, width, height] = cell;
  const [x, y, w, h] = uv ?? [0, 0, 1, 1];
  return [u + x * width, v + y * height, w * width, h * height];
}

function spriteCell({ sprite }: Layer, { style }: LayerSample): UvWindow | undefined {
  return sprite && spriteWindow(sprite, style.spriteFrame ?? 0);
}

/** The box with room for what waves and pins push out of it. */
function drawnRegion(
  width: number,
  height: number,
  warps: SceneWarp[],
  mesh: DeformedMesh | undefined,
): Rect {
  const reach = warps.reduce((sum, { scale }) => sum + scale, 0);
  const region = warps.length ? surfaceBounds(reach, width, height) : { x: 0, y: 0, width, height };
  if (!mesh?.positions.length) return region;
  const pad = 2 + warps.reduce((sum, { scale }) => sum + Math.abs(scale), 0);
  let [left, top, right, bottom] = [region.x, region.y, region.x + region.width, region.y + region.height];
  for (const [x, y] of mesh.render.positions) {
    left = Math.min(left, x - pad);
    top = Math.min(top, y - pad);
    right = Math.max(right, x + pad);
    bottom = Math.max(bottom, y + pad);
  }
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** How much of its way the clip has gone. */
function secondsInto({ project, clip, frame }: Moment): number {
  const { first } = clipMotionFrames(clip, project.durationInFrames, project.fps);
  return Math.max(0, frame - first) / project.fps;
}

function textFields(moment: Moment): Partial<SceneLayer> {
  const { project, clip, frame, effects } = moment;
  if (!clip.text) return {};
  const { durationInFrames, fps } = project;
  const { length } = clipMotionFrames(clip, durationInFrames, fps);
  const times = [secondsInto(moment), length / fps, fps] as const;
  return {
    text: textStyleAt(clip.text, effects, frame, durationInFrames, fps),
    textWords: revealWords(clip.text, ...times),
    textCount: countValue(clip.text, ...times),
  };
}

/** A correction with its colour table; nothing when the table is gone and the rest changes nothing. */
function resolveGrade(grade: Grade | undefined, project: Project): SceneGrade | undefined {
  if (!grade?.lut) return grade && { ...grade, lut: undefined };
  const lut = resolveLut(project, grade.lut) ?? undefined;
  const { lut: _id, ...values } = grade;
  return lut || !gradeIsIdentity(values) ? { ...values, lut } : undefined;
}

/** The whole picture, dimmed, where a camera window of it would place it. */
function ghostNode(node: SceneLayer, { zoom, x, y }: ViewOverride, uv: UvWindow | undefined): SceneLayer {
  const { id, shape, shapeSize, width, height, matrix, content, cell, opacity } = node;
  const { text, textWords, textCount } = node;
  return {
    id: `${id}#view`,
    sourceId: id,
    shape,
    shapeSize,
    width,
    height,
    matrix: [...matrix] as Matrix,
    content: {
      x: content.x + (0.5 - x * zoom) * content.width,
      y: content.y + (0.5 - y * zoom) * content.height,
      width: content.width * zoom,
      height: content.height * zoom,
    },
    uv,
    cell,
    opacity: opacity * GHOST_OPACITY,
    warps: [],
    region: { x: 0, y: 0, width, height },
    text,
    textWords,
    textCount,
    videoTime: null,
  };
}

/** A group's stage for its ghost. The copies have ids of their own, so that each clip is still found where it is. */
function wholeStage(stage: FrameScene): FrameScene {
  const layers = stage.layers.map(
    (node): SceneLayer => ({
      ...node,
      id: `${node.id}#view`,
      sourceId: node.sourceId ?? node.id,
      originId: node.originId ?? node.id,
      afterimage: true,
      children: node.children && wholeStage(node.children),
      videoTime: null,
    }),
  );
  return { ...stage, layers };
}

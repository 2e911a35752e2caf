/** Still clips of one stage as one picture: what there is to draw, and what the document holds afterwards. */

import { textStart } from '../base/text-start.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { automaticName, withName } from '../clips/names.ts';
import {
  atScale,
  axisScales,
  fitFactor,
  layerBounds,
  normalizePlacement,
  visualBounds,
} from '../clips/placement.ts';
import { trackById } from '../clips/project-index.ts';
import { leastOverlap, projectSeconds, type Span, timeRange } from '../clips/time-span.ts';
import { groupParent, isGroup } from '../document/group-model.ts';
import { reachesOut } from '../document/scene-model.ts';
import { defaultEffect, presetEffect } from '../effects/effect-defaults.ts';
import { shadowOffset } from '../effects/looks/shadow.ts';
import { sampleLayerEffects } from '../effects/sampling.ts';
import { CORNER_KEYS } from '../effects/warp/corner-pin.ts';
import { seenOutline } from '../graphics/contour-frame.ts';
import { isOpenPath, openLineBounds } from '../graphics/shape/shape-stroke.ts';
import { t } from '../language/i18n.ts';
import type { ShapeRecord } from '../records/graphics.ts';
import type { Asset, Layer, Project, Rect, Size } from '../records/project.ts';
import { occupiedTime, overlapEnd } from './occupied-time.ts';
import { roomInScene } from './scenes/scene-edit.ts';

/** The longest side of a merged picture, in pixels. */
const MAX_SIDE = 4096;
const NAMES_LENGTH = 80;

/** A shape that follows a clip's outline stands where that does. */
function followed({ layers }: Project, { followContour }: Layer): Layer | undefined {
  return followContour && layers.find(({ id }) => id === followContour.sourceId);
}

function standing(project: Project, clip: Layer): Layer {
  const source = followed(project, clip);
  if (!source) return clip;
  return { ...clip, ...seenOutline(clip, source), placement: source.placement, corners: source.corners };
}

/** Why these clips can't become one picture, for the person to read; null when they can. */
export function mergeProblem(project: Project, clips: readonly Layer[]): string | null {
  if (clips.some(isGroup)) {
    return t('그룹 클립은 내부 레이어를 펼쳐 개별 클립을 선택한 뒤 합치세요.');
  }
  if (clips.some((clip) => clip.video || followed(project, clip)?.video)) {
    return t('합치기는 이미지 클립만 됩니다. 영상이 섞여 있으면 그룹으로 묶어 함께 움직이세요.');
  }
  if (clips.some((clip) => clip.lamp || clip.focus)) {
    return t('조명과 초점 클립은 다른 클립을 바꾸므로 합칠 수 없습니다.');
  }
  // The picture would show them, or lose them.
  const isHidden = (clip: Layer) =>
    clip.visible === false || trackById(project.tracks, clipTrackId(clip))?.visible === false;
  if (clips.some(isHidden)) {
    return t('숨긴 클립은 합칠 수 없습니다. 트랙을 보이게 하거나 선택에서 빼세요.');
  }
  // Each group has a stage of its own.
  const groups = new Set(clips.map((clip) => groupParent(project, clip)?.id));
  return groups.size > 1 ? t('같은 그룹 안의 클립끼리만 합칠 수 있습니다.') : null;
}

export interface MergedPicture extends Size {
  /** What it covers, in canvas pixels of the clips' stage. */
  area: Rect;
  /** Its pixels for one of the canvas. */
  density: number;
}

/** How large the picture has to be so that the sharpest clip loses nothing. */
export function mergedPicture(project: Project, clips: readonly Layer[]): MergedPicture {
  const placed = clips.map((clip) => standing(project, clip));
  const boxes = placed.map((clip) => drawnBox(project, clip));
  const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
  const right = Math.max(...boxes.map((box) => box.right));
  const bottom = Math.max(...boxes.map((box) => box.bottom));
  const detail = placed.map((clip) => {
    const box = layerBounds(clip, clip.placement, project);
    return Math.min(clip.dimensions.width / box.width, clip.dimensions.height / box.height);
  });
  const density = Math.min(Math.max(1, ...detail), MAX_SIDE / (right - left), MAX_SIDE / (bottom - top));
  const [x, width] = wholePixels(left, right, density);
  const [y, height] = wholePixels(top, bottom, density);
  const area = { x: x / density, y: y / density, width: width / density, height: height / density };
  return { width, height, area, density };
}

/** The picture's pixels lie on those of the canvas where both are equally large: nothing is blurred. */
function wholePixels(from: number, to: number, density: number): [first: number, count: number] {
  const first = Math.floor(from * density + 1e-6);
  return [first, Math.max(1, Math.min(MAX_SIDE, Math.ceil(to * density - 1e-6) - first))];
}

/** The clip's visible box with room for its shadow, and for lines and corners that reach out of it. */
function drawnBox(project: Project, { shadow, corners, ...clip }: Layer) {
  const box = visualBounds(clip, clip.placement, project);
  const size = Math.max(box.width, box.height);
  let room = clip.shape && isOpenPath(clip.shape) ? lineReach(project, clip, clip.shape) : 0;
  if (shadow) {
    const { x, y } = shadowOffset(shadow);
    room += Math.hypot(x, y) + 3 * shadow.blur + (Math.max(0, shadow.size - 1) * size) / 2;
  }
  if (corners) room += size * Math.max(...CORNER_KEYS.flatMap((key) => corners[key].map(Math.abs)));
  return {
    left: box.left - room,
    top: box.top - room,
    right: box.right + room,
    bottom: box.bottom + room,
  };
}

/** How far the stroke of an open line and its heads reach out of the clip's box. */
function lineReach(project: Project, { placement, ...clip }: Layer, shape: ShapeRecord): number {
  const box = layerBounds({ ...clip, placement }, placement, project);
  const [stretchX, stretchY] = axisScales(placement);
  const layout = { width: box.width * Math.abs(stretchX), height: box.height * Math.abs(stretchY) };
  const { x, y, width, height } = openLineBounds(shape, layout);
  return Math.max(-x, -y, x + width - layout.width, y + height - layout.height);
}

/**
 * The clips alone, as they are placed and without what moves or changes them in time: its first frame is the picture. Sprites
 * show what they do at a `frame` of the project.
 */
export function mergeStage(project: Project, clips: readonly Layer[], frame = 0): Project {
  const { output: _, master: __, assets: ___, markers: ____, ...stage } = project;
  const layers = clips.map((clip) => {
    const { followContour, transitionIn, groupId, sceneId, sceneOverflow, ...alone } = standing(
      project,
      clip,
    );
    // The first half of a cut text shows but a part of the words that appear little by little.
    if (clip.text) delete alone.motion;
    const still = { effect: defaultEffect(), effects: [], timing: timeRange(0, null) };
    return { ...alone, ...still, ...stoppedSprite(project, clip, frame) };
  });
  return { ...stage, layers, tracks: [], scenes: [], durationInFrames: 1 };
}

/** A sprite that shows one of its cells all the time. */
function stoppedSprite(
  project: Project,
  clip: Layer,
  frame: number,
): Pick<Layer, 'sprite' | 'effects'> | null {
  const { durationInFrames, fps, tracks } = project;
  if (!clip.sprite) return null;
  const { spriteFrame: cell = 0 } = sampleLayerEffects(frame, durationInFrames, fps, clip, tracks).style;
  const shown = { id: 'shown', name: 'shown', from: cell, to: cell };
  const effect = { ...presetEffect('sprite'), spriteAction: shown.id };
  return {
    sprite: { ...clip.sprite, actions: [shown] },
    effects: [{ id: shown.id, start: 0, end: null, enabled: true, effect }],
  };
}

/** What is part of the picture by now, or belonged to the clip's old one. */
const DRAWN = [
  'text',
  'shape',
  'sprite',
  'followContour',
  'alphaSelection',
  'corners',
  'shadow',
  'blend',
  'mask',
  'brushMask',
  'light',
  'originalSrc',
  'assetId',
  'poster',
  'partOf',
  'motion',
  'trimmedEffects',
] as const satisfies readonly (keyof Layer)[];

/**
 * Puts the picture in the place of the clips, which come in the order of the document: the topmost keeps its id, its
 * track and its effects. Changes the project; the picture joins the library.
 */
export function mergeClips(
  project: Project,
  clips: readonly Layer[],
  { width, height, area }: MergedPicture,
  src: string,
): Layer {
  const top = clips.at(-1)!;
  const names = clips.map((clip) => clip.name).join(' + ');
  const name = automaticName('merged', textStart(names, NAMES_LENGTH));
  const asset: Asset = { id: `asset-${crypto.randomUUID()}`, ...name, src, dimensions: { width, height } };

  const centre = {
    x: area.x + area.width / 2 - project.width / 2,
    y: area.y + area.height / 2 - project.height / 2,
  };
  const scale = area.width / (width * fitFactor({ width, height }, project));
  const merged: Layer = {
    ...withName(top, name),
    src,
    dimensions: { width, height },
    placement: normalizePlacement(atScale(centre, scale), project),
  };
  for (const key of DRAWN) delete merged[key];
  // Clips that were only picked together are one now; members of a group stay on its stage.
  if (!groupParent(project, top)) delete merged.groupId;
  const span = commonSpan(project, clips);
  if (top.timing && span) merged.timing = timeRange(span.start, span.end);

  const gone = new Set(clips.map((clip) => clip.id));
  if (merged.transitionIn && gone.has(merged.transitionIn.from)) delete merged.transitionIn;
  project.layers = project.layers.flatMap((clip) =>
    clip === top ? [merged] : gone.has(clip.id) ? [] : [clip],
  );
  // What took over from one of them, or follows its outline, does so with their picture. Undo steps share these records.
  for (const clip of project.layers) {
    const { transitionIn, followContour } = clip;
    if (transitionIn && gone.has(transitionIn.from)) clip.transitionIn = { ...transitionIn, from: merged.id };
    if (followContour && gone.has(followContour.sourceId)) {
      clip.followContour = { ...followContour, sourceId: merged.id };
    }
  }
  project.assets = [...(project.assets ?? []), asset];
  return merged;
}

/** The time of all clips, when it is free on the topmost one's track and lies in its scene. */
function commonSpan(project: Project, clips: readonly Layer[]): Span | null {
  const seconds = projectSeconds(project);
  const start = Math.min(...clips.map(clipStart));
  const end = Math.max(...clips.map((clip) => clipEnd(clip, seconds)));
  const top = clips.at(-1)!;
  if (reachesOut(project, { start, end }, roomInScene(project, top))) return null;
  const track = clipTrackId(top);
  const others = project.layers.filter((clip) => clipTrackId(clip) === track && !clips.includes(clip));
  const taken = occupiedTime(others.map((clip) => ({ start: clipStart(clip), end: clipEnd(clip, seconds) })));
  return overlapEnd(taken, { start, end }, leastOverlap(project)) === null ? { start, end } : null;
}

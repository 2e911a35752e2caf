/** Putting a scene of the library onto the timeline, as a scene of its own that no longer depends on it. */

import { isFiniteNumber } from '../../base/checks.ts';
import { newId } from '../../base/ids.ts';
import { textStart } from '../../base/text-start.ts';
import { clipTrackId } from '../../clips/clips.ts';
import {
  clipSpan,
  frameTime,
  growProject,
  nearestFrame,
  projectSeconds,
  type Span,
  setSpan,
  spansOverlap,
  timeRange,
} from '../../clips/time-span.ts';
import { effectFollowsCopies, followCopies } from '../../document/clip-references.ts';
import { contentEnd, GROUP_SOURCE, groupParent } from '../../document/group-model.ts';
import { normalizeProject } from '../../document/project.ts';
import { MAX_SCENE_NAME, reachesOut } from '../../document/scene-model.ts';
import { normalizeEffect } from '../../effects/effects.ts';
import { addLuts } from '../../effects/looks/lut.ts';
import type { EffectSegment, TimeRange } from '../../records/effects.ts';
import type { Asset, Layer, Project, Rect, Scene, Size, Track } from '../../records/project.ts';
import { atOtherRate } from '../other-frame-rate.ts';
import { reframeProject } from '../reframe.ts';
import { transact } from '../transaction.ts';
import { sceneBounds } from './scene-area.ts';
import { besideScenes } from './scene-edit.ts';
import { resolveSceneProject } from './scene-library.ts';

/** The part of a library scene that is placed. */
const playedPart = (scene: Project): Span => scene.output ?? { start: 0, end: projectSeconds(scene) };

/** How long a library scene lies on the timeline. */
export function sceneSeconds(scene: Project, fps: number): number {
  const { start, end } = playedPart(scene);
  return Math.max(1, nearestFrame(end - start, fps)) / fps;
}

/** When a library scene lies on the timeline that is put there at a time in seconds. It throws where another one lies. */
export function sceneLanding(project: Project, scene: Project, at: number): Span {
  const { fps } = project;
  const start = Math.max(0, frameTime(at, fps));
  const span = besideScenes(project, { start, end: start + sceneSeconds(scene, fps) });
  if (project.scenes?.some((other) => spansOverlap(other, span))) throw new Error('Scenes cannot overlap');
  return span;
}

/**
 * Places a library scene at a time in seconds. Returns the id of the new scene. `check` may refuse the result by
 * throwing: lists may have grown past what a document holds, of fonts for example.
 */
export function placeSceneAsset(
  project: Project,
  assetId: string,
  at: number,
  check: (project: Project) => void = normalizeProject,
): string {
  return transact(project, (copy) => {
    const asset = copy.assets?.find((item) => item.id === assetId);
    const nested = resolveSceneProject(copy, asset);
    // Each time is brought to a frame of the document by itself.
    Object.assign(nested, atOtherRate(nested, nested.fps));
    const bounds = fitOntoCanvas(nested, asset!, copy);

    const frame = 1 / copy.fps;
    const quantise = (time: number) => frameTime(time, copy.fps);
    const span = sceneLanding(copy, nested, at);

    const scene: Scene = {
      id: newId('scene'),
      name: textStart(asset!.name, MAX_SCENE_NAME),
      ...span,
      assetId,
      bounds,
    };
    const offset = span.start - playedPart(nested).start;
    const timing = (time: Span): Span => {
      const from = quantise(time.start + offset);
      return { start: from, end: Math.max(from + frame, quantise(time.end + offset)) };
    };
    addFonts(copy, nested);
    addLuts(copy, nested.luts);
    placeClips(nested, scene, copy, timing);
    wrapEarlyClips(nested, scene, copy);

    copy.layers.push(...nested.layers);
    copy.tracks = [...(copy.tracks ?? []), ...(nested.tracks ?? [])];
    growProject(copy, Math.max(span.end, contentEnd(nested)));
    copy.scenes.push(scene);
    check(copy);
    return scene.id;
  });
}

/** Fits the area of a scene into the canvas and returns where it lies there. */
function fitOntoCanvas(nested: Project, asset: Asset, { width, height }: Project): Rect {
  const from = onCanvas(asset.bounds ?? sceneBounds(nested), nested);
  const k = Math.min(width / from.width, height / from.height);
  const to = {
    x: (width - from.width * k) / 2,
    y: (height - from.height * k) / 2,
    width: from.width * k,
    height: from.height * k,
  };
  reframeProject(nested, { width, height, from, to });
  return to;
}

/** Pixels by which rounding may carry an area over the canvas. */
const ROUNDING = 0.5;

/** Who lets a photo hang over the canvas has composed for all of it. An area beside the canvas stays as it is. */
function onCanvas(area: Rect, { width, height }: Size): Rect {
  const [right, bottom] = [area.x + area.width, area.y + area.height];
  const isSeen = area.x < width && area.y < height && right > 0 && bottom > 0;
  const reachesOver = Math.max(-area.x, -area.y, right - width, bottom - height) > ROUNDING;
  return isSeen && reachesOver ? { x: 0, y: 0, width, height } : area;
}

/** Adds the scene's fonts under new ids, except those that the document has already. */
function addFonts(project: Project, nested: Project): void {
  const fonts = project.fonts ?? [];
  const ids = new Map<string, string>();
  for (const font of nested.fonts ?? []) {
    let own = fonts.find((other) => other.src === font.src);
    if (!own) {
      own = { ...font, id: newId('userfont') };
      fonts.push(own);
    }
    ids.set(font.id, own.id);
  }
  for (const { text } of nested.layers) {
    if (!text) continue;
    for (const style of [text, ...(text.runs ?? [])]) {
      if (style.fontFamily) style.fontFamily = ids.get(style.fontFamily) ?? style.fontFamily;
    }
  }
  if (fonts.length) project.fonts = fonts;
}

/** Gives everything in the scene ids and times of the document's own. */
function placeClips(nested: Project, scene: Scene, project: Project, timing: (span: Span) => Span): void {
  const seconds = projectSeconds(nested);
  const tracks = nested.tracks ?? [];
  const topLevel = new Set(nested.layers.filter((clip) => !groupParent(nested, clip)));
  const clipIds = new Map(nested.layers.map((clip) => [clip.id, newId('sceneitem')]));
  const trackIds = new Map(tracks.map((track) => [track.id, newId('sceneitem')]));
  // Clips may also be grouped by an id alone, without a clip that holds them.
  const groupIds = new Map(clipIds);
  for (const { groupId } of nested.layers) {
    if (groupId && !groupIds.has(groupId)) groupIds.set(groupId, newId('group'));
  }
  for (const clip of nested.layers) {
    const id = clipIds.get(clip.id)!;
    const span = timing(clipSpan(clip, seconds));
    clip.trackId = trackIds.get(clipTrackId(clip)) ?? id;
    clip.id = id;
    if (clip.groupId) clip.groupId = groupIds.get(clip.groupId)!;
    // It took over from a clip that isn't in the scene, and may be in the film.
    if (clip.transitionIn && !clipIds.has(clip.transitionIn.from)) delete clip.transitionIn;
    followCopies(clip, clipIds);
    clip.timing = timeRange(span.start, span.end);
    if (topLevel.has(clip)) clip.sceneId = scene.id;
    clip.sceneOverflow = reachesOut(project, span, scene);
    if (clip.group) clip.groupOrigin = timing({ start: clip.groupOrigin ?? 0, end: 0 }).start;
    for (const range of clip.effects ?? []) placeRange(range, clip.timing);
  }
  const placed = new Map(nested.layers.map((clip) => [clip.id, clip.timing]));
  for (const track of tracks) {
    track.id = trackIds.get(track.id)!;
    if (track.groupId) track.groupId = groupIds.get(track.groupId)!;
    // Who listened to it alone when the scene was stored would silence the rest of this film.
    delete track.solo;
    for (const lane of track.effectTracks ?? []) {
      lane.id = newId('lane');
      for (const range of lane.effects) {
        effectFollowsCopies(range.effect, clipIds);
        if (range.clipId) range.clipId = clipIds.get(range.clipId) ?? range.clipId;
        placeRange(range, placed.get(range.clipId ?? ''));
      }
    }
  }

  /** Without times of its own, it has those of its clip. */
  function placeRange(range: Pick<EffectSegment, 'id' | 'start' | 'end'>, clip: TimeRange | undefined): void {
    range.id = newId('effect');
    const span = timing({ start: range.start, end: range.end ?? seconds });
    setSpan(
      range,
      clip && !isFiniteNumber(range.start) ? clip.start : span.start,
      clip && range.end == null ? clip.end : span.end,
    );
  }
}

/**
 * Puts a scene that would begin before the timeline into a group, in which what lies before it stays
 * editable.
 */
function wrapEarlyClips(nested: Project, scene: Scene, { width, height }: Project): void {
  const outer = nested.layers.filter((clip) => clip.sceneId === scene.id);
  if (outer.every((clip) => clip.timing!.start >= 0)) return;
  const id = newId('scenecontainer');
  const end = Math.max(scene.end, contentEnd(nested));
  for (const clip of outer) {
    clip.groupId = id;
    delete clip.sceneId;
  }
  const tracks: Track[] = nested.tracks ?? [];
  for (const track of tracks) track.groupId ??= id;
  nested.tracks = [...tracks, { id, name: scene.name, effectTracks: [] }];
  const container: Layer = {
    id,
    trackId: id,
    name: scene.name,
    src: GROUP_SOURCE,
    group: true,
    groupSpeed: 1,
    groupOrigin: 0,
    dimensions: { width, height },
    placement: { x: 0, y: 0, scale: 1 },
    effect: normalizeEffect({ preset: 'none' }),
    effects: [],
    visible: true,
    timing: { start: 0, end },
    sceneId: scene.id,
    sceneOverflow: scene.start > 0 || end > scene.end,
  };
  nested.layers.push(container);
}

/** What changes the canvas and where clips stand on it, and shapes that follow a picture's outline. */

import { isFiniteNumber, isRecord, roundTo } from '../base/checks.ts';
import { clone, definedOnly } from '../base/clone.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { clipTrackId } from '../clips/clips.ts';
import {
  BLANK_PNG,
  completePlacement,
  outsideRects,
  type ReframeRequest,
  rectClip,
  reframeProject,
} from '../edits/reframe.ts';
import { contourBox, contourSize } from '../graphics/contour-frame.ts';
import type { Layer, Placement, Project, Rect, Track } from '../records/project.ts';
import { type Edit, fail, findClip, findTrack, freshId, insertTrack, newId, shown } from './patch-records.ts';
import { soundOnly } from './stored-documents.ts';

/** Several of these share a track and a time: they lie beside each other on the canvas. */
export const COVER_NAME = 'Cover';

const CENTRED = { x: 0, y: 0, scale: 1 };

/**
 * Moves clips by canvas pixels, named by their own ids or by their tracks. All ids are looked up
 * before the first clip changes.
 */
export const shift: Edit = (project, { clips = [], tracks = [], x = 0, y = 0 }) => {
  if (!Array.isArray(clips) || !Array.isArray(tracks) || !(clips.length + tracks.length)) {
    fail('shift needs "tracks": [ids] or "clips": [ids]');
  }
  if (!isFiniteNumber(x) || !isFiniteNumber(y)) fail('x/y are canvas pixels');
  const moving = new Set(tracks.map((id) => findTrack(project, id).id));
  const named = new Set(clips.map((id) => findClip(project, id)));
  // Filtering the layers takes a clip once even if both it and its track are named: with x 10 it
  // moves by 10, not 20.
  const moved = project.layers.filter((clip) => named.has(clip) || moving.has(clipTrackId(clip)));
  for (const clip of moved) {
    // Where a text stands that says nothing of it depends on its picture, which the editor may not have drawn yet.
    const isUndrawn = clip.text && !clip.dimensions;
    const place: Partial<Placement> = isUndrawn
      ? { ...clip.placement }
      : completePlacement(clip, canvasConfig(project));
    // An axis with no shift is left alone, so a coordinate that an undrawn text lacks stays absent
    // instead of becoming 0. Rounding keeps sums such as 0.1 + 0.2 from leaving long fractions in
    // the document.
    if (x) place.x = roundTo((place.x ?? 0) + x, 1e6);
    if (y) place.y = roundTo((place.y ?? 0) + y, 1e6);
    clip.placement = place as Placement;
  }
  return `shifted ${moved.length} clips by ${shown(x)}, ${shown(y)} px`;
};

export const reframe: Edit = (project, operation) => {
  const { width, height, cover } = operation;
  // This has to come before addCover, which reads the new canvas from the project and needs `to`,
  // the place of the old area on it.
  const { k, from, to, notes } = reframeProject(project, operation as unknown as ReframeRequest);
  const lines = [
    `reframed the canvas to ${width}×${height}: old area ${JSON.stringify(from)} shown at ${JSON.stringify(to)} (×${k})`,
    ...notes.map((note) => `note: ${note}`),
  ];
  // Any other value asks for a cover; true takes all the defaults, and a record can replace them.
  if (cover === undefined || cover === false) return lines;
  return [...lines, addCover(project, to, isRecord(cover) ? cover : {})];
};

/** Hides what the new canvas shows around the reframed area. */
function addCover(project: Project, to: Rect, options: Record<string, unknown>): string {
  const { track = 'reframe-cover', name = 'Reframe cover', fill = '#000000' } = options;
  // The clips below must carry this id and not the requested one, which may be in use already.
  const id = freshId(project, `${track}`);
  insertTrack(project, { id, name } as Track, options);
  const canvas = canvasConfig(project);
  const end = projectEnd(project);
  // If the old area lands at y 420 with a height of 1080 on a canvas 1920 high, 420 pixels above
  // it and 420 below it are left to cover.
  const rects = outsideRects(canvas, to);
  for (const [number, rect] of rects.entries()) {
    const clip = {
      id: freshId(project, `${id}-${number}`),
      trackId: id,
      name: COVER_NAME,
      nameCustom: true,
      ...rectClip(canvas, { ...rect, fill: fill as string }),
      effect: { preset: 'none' },
      effects: [],
      visible: true,
      timing: { start: 0, end },
    };
    // Pushed within the loop, so that the search for the next fresh id sees this clip.
    project.layers.push(clip as unknown as Layer);
  }
  return `added track ${id} with ${rects.length} cover rectangles`;
}

/**
 * The film's length in seconds: 300 frames at 30 fps give 10. A frame count wins over a written
 * duration, and null means that the project states neither.
 */
function projectEnd(project: Project): number | null {
  const { durationInFrames, fps, duration } = project as Partial<Project> & { duration?: unknown };
  if (isFiniteNumber(durationInFrames)) return durationInFrames / (fps ?? canvasConfig().fps);
  return isFiniteNumber(duration) ? duration : null;
}

/** A shape that is drawn along the outline of a PNG's or a transparent video's opaque part. */
export const contour: Edit = (project, operation) => {
  const source = findClip(project, operation.clip);
  const { text, shape, group, lamp, focus, followContour, src, timing, groupId, sceneId, sceneOverflow } =
    source;
  // Clips of these kinds are refused even when they have a src, as contour itself gives its shape
  // a blank one.
  const isDrawn = text || shape || group || lamp || focus || followContour;
  if (isDrawn || typeof src !== 'string' || soundOnly(source)) {
    fail('contour needs a PNG or video clip (not text, shape, group, lamp, focus or another contour)', {
      reason: 'INVALID_SOURCE',
    });
  }
  const { style = 'silhouette', name = 'Contour shape', threshold = 8, tolerance = 1 } = operation;
  if (style !== 'silhouette' && style !== 'outline') {
    fail('style is "silhouette" (filled) or "outline" (line only)');
  }
  const size = contourSize(source.dimensions ?? canvasConfig());
  const id = newId(project, operation.id, `${source.name || source.id}-contour`, 'clip');
  const isOutline = style === 'outline';
  const looks = {
    fill: '#000000',
    fillEnabled: !isOutline,
    fillOpacity: 1,
    stroke: '#ffffff',
    strokeEnabled: isOutline,
    strokeOpacity: 1,
    strokeWidth: source.video ? 4 : 2,
  };
  // Only a missing or null field falls back to the usual look: false and a strokeWidth of 0 are
  // kept. A silhouette is thus filled without a line and an outline the reverse, unless the
  // operation says otherwise.
  const chosen = Object.entries(looks).map(([key, usual]) => [key, operation[key] ?? usual]);
  // The shape gets a track of its own, placed relative to the source's track. Track and clip both
  // take over the source's group, so that they belong to it together.
  const track = { id: freshId(project, `${id}-track`), ...(groupId && { groupId }) } as Track;
  insertTrack(project, track, { after: clipTrackId(source) });
  // Placement and timing are cloned, so a later change to one clip doesn't reach into the other.
  // The link to the source is its id in followContour, next to the threshold and tolerance for
  // tracing it.
  const clip = {
    id,
    trackId: track.id,
    name,
    nameCustom: true,
    src: BLANK_PNG,
    // Only a box of the source's size: what is drawn follows from the source's alpha.
    shape: { ...contourBox(size), ...Object.fromEntries(chosen) },
    dimensions: size,
    placement: clone(source.placement ?? CENTRED),
    effect: { preset: 'none' },
    effects: [],
    visible: true,
    ...(timing && { timing: clone(timing) }),
    ...definedOnly({ sceneId, sceneOverflow }),
    ...(groupId && { groupId }),
    followContour: { sourceId: source.id, threshold, tolerance },
  };
  project.layers.push(clip as unknown as Layer);
  return `added contour ${id} following clip ${source.id}`;
};

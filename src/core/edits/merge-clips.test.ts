/*
 * Merges still clips into one picture and checks its size, place and time, and what other clips
 * refer to afterwards. `mergedPicture` has to be asked before `mergeClips`, which takes its result
 * and replaces the clips in the project. What would be drawn is read from `sceneFrame`, either of
 * the project or of the stage that `mergeStage` makes. The middle of the canvas is at 640 across,
 * so a square placed at 0 spans 440 to 840.
 */
import { expect, test } from 'vitest';
import { visualBounds } from '../clips/placement.ts';
import { PNG, savable, testClip, testProject } from '../document/testing.ts';
import { normalizeLamp } from '../effects/looks/lamp.ts';
import { sceneFrame } from '../frame/scene.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { normalizeText } from '../graphics/text/text.ts';
import type { Layer } from '../records/project.ts';
import { createGroup } from './groups/group-edit.ts';
import { mergeClips, mergedPicture, mergeProblem, mergeStage } from './merge-clips.ts';

/** 1000 pixels square, 400 wide on the canvas. */
const square = (id: string, x: number, more: Partial<Omit<Layer, 'video'>> = {}) =>
  testClip(id, {
    ...{ trackId: id, dimensions: { width: 1000, height: 1000 }, timing: { start: 0, end: 2 } },
    placement: { x, y: 0, scale: 400 / 576 },
    ...more,
  });

test('the sharpest clip sets the resolution, and the picture covers what the clips did', () => {
  // The squares meet in the middle and cover 800 by 400 canvas pixels together. Each has 1000
  // pixels for 400, a density of 2.5, which makes a picture of 2000 by 1000.
  const project = testProject([square('a', -200), square('b', 200, { timing: { start: 1, end: 4 } })]);
  const picture = mergedPicture(project, project.layers);
  expect(picture).toMatchObject({ width: 2000, height: 1000, area: { width: 800, height: 400 } });
  const merged = mergeClips(project, project.layers, picture, PNG);
  expect(project.layers).toEqual([merged]);
  // The topmost clip gives the id, while the time runs from the earliest start to the latest end.
  // At a scale of 1 the picture would be 1024 wide, and 800 / 1024 is 0.78125.
  expect(merged).toMatchObject({
    ...{ id: 'b', name: '합친 이미지 (이미지 1 + 이미지 2)', timing: { start: 0, end: 4 } },
    placement: { x: 0, y: 0, scale: 0.78125 },
  });
  expect(project.assets!.at(-1)).toMatchObject({ name: merged.name, src: PNG });
  savable(project);
});

test('a turned and mirrored clip with a shadow has room, and nothing of it is applied twice', () => {
  // The room for a shadow is its offset plus three times its blur, here 30, on all sides; a size
  // of 1 adds nothing to that.
  const shadow = { color: '#000000', opacity: 1, blur: 10, distance: 50, angle: 0, size: 1 };
  const placement = { x: 10.3, y: 0, scale: 0.5, rotation: 30, flipX: true };
  const project = testProject([square('a', 0), square('b', 0, { placement, shadow })]);
  const picture = mergedPicture(project, project.layers);
  const merged = mergeClips(project, project.layers, picture, PNG);
  // Shadow, turn and mirroring are in the pixels of the picture by now. Left on the clip, they
  // would be applied to it once more.
  expect(merged).not.toHaveProperty('shadow');
  expect(Object.keys(merged.placement)).toEqual(['x', 'y', 'scale']);
  const { left, right } = visualBounds(merged, merged.placement, project);
  expect([left, right]).toEqual([expect.closeTo(picture.area.x, 6), expect.any(Number)]);
  expect(right).toBeGreaterThan(640 + 200 + 50);
});

test('a thick line along the edge of its box has room', () => {
  // The line runs down the left side of the box, so half of its stroke falls outside. Its reach is
  // added because the path is open.
  const line = [
    [0, 0],
    [0, 1000],
  ];
  const look = { type: 'path', closed: false, paths: [line], strokeWidth: 100 };
  const shape = normalizeShape({ ...look, width: 1000, height: 1000 });
  const project = testProject([square('a', 0), square('b', 0, { shape })]);
  // Without the line it begins at 440.
  expect(mergedPicture(project, project.layers).area.x).toBeLessThan(440 - 15);
});

test('the next clip takes over from the merged one, and outlines of its parts become those of the whole', () => {
  const over = (from: string) => ({ transitionIn: { from, type: 'dissolve' as const } });
  const line = [
    [0, 0],
    [9, 9],
  ];
  const shape = normalizeShape({ type: 'path', closed: false, width: 1000, height: 1000, paths: [line] });
  const outline = { shape, followContour: { sourceId: 'a', threshold: 8, tolerance: 1 } };
  const project = testProject([
    square('a', 0),
    square('b', 0, { timing: { start: 1, end: 3 }, ...over('a') }),
    square('c', 0, { timing: { start: 1, end: 4 }, ...over('a') }),
    square('d', 0, { timing: { start: 3, end: 4 }, ...outline }),
  ]);
  // The copies are shallow and still share nested records with the project. A merge that wrote
  // into those, instead of replacing them, would change this step too.
  const undoStep = project.layers.map((clip) => ({ ...clip }));
  const clips = project.layers.slice(0, 2);
  const merged = mergeClips(project, clips, mergedPicture(project, clips), PNG);
  // `b` took over from `a`, which is now part of the same picture, so there is nothing left to
  // dissolve from.
  expect(merged).not.toHaveProperty('transitionIn');
  // The merged clip lasts from 0 to 3 s and `c` from 1 to 4 s. Frame 60, at 2 s, is the middle of
  // their overlap, so `c` has come in by half.
  expect(sceneFrame(project, 60).layers.map(({ opacity }) => opacity)).toEqual([1, expect.closeTo(0.5)]);
  expect(project.layers.at(-1)!.followContour).toEqual({ ...outline.followContour, sourceId: 'b' });
  expect(undoStep.slice(1)).toMatchObject([over('a'), over('a'), { followContour: { sourceId: 'a' } }]);
  savable(project);
});

test('words that appear little by little are all in the picture, also those of a text that was cut', () => {
  const text = normalizeText({ content: 'one two 100', reveal: 'words', count: { to: 100 } });
  // `motion` says that 2 s followed this half before the cut. `mergeStage` takes it off a text, or
  // words that were due later would be missing.
  const half = square('a', 0, { text, motion: { before: 0, after: 2 } });
  const [drawn] = sceneFrame(mergeStage(testProject([half]), [half]), 0).layers;
  expect(drawn).toMatchObject({ textWords: 3, textCount: 100 });
});

test('a sprite is merged with the cell that shows', () => {
  const sprite = { columns: 4, rows: 1, count: 4, fps: 10, actions: [] };
  const project = testProject([square('a', 0, { sprite })]);
  // Frame 7 is 0.23 s in, which at 10 cells per second is the third cell of four: it begins at 2 /
  // 4 of the width. The stage has to hold that cell at its own frame 0.
  const cells = [sceneFrame(project, 7), sceneFrame(mergeStage(project, project.layers, 7), 0)];
  expect(cells.map(({ layers }) => layers[0]!.cell)).toEqual([
    [0.5, 0, 0.25, 1],
    [0.5, 0, 0.25, 1],
  ]);
});

test.each([
  ['a clip between them on the topmost one’s track', { trackId: 'b' }, {}],
  ['the topmost one’s scene', {}, { sceneId: 'scene' }],
])('%s keeps the merged one at its time', (_, between, top) => {
  // The common time would be 0 to 6 s. In the first case `c` occupies 3 to 4 s of the track, in
  // the second the scene ends at 3 s, so the merged clip falls back to the 0 to 2 s of `b`.
  const project = testProject(
    [
      square('a', 0, { timing: { start: 4, end: 6 } }),
      square('b', 0, top),
      square('c', 0, { ...between, timing: { start: 3, end: 4 } }),
    ],
    { scenes: [{ id: 'scene', name: 'Scene', start: 0, end: 3 }] },
  );
  const clips = project.layers.slice(0, 2);
  expect(mergeClips(project, clips, mergedPicture(project, clips), PNG).timing).toEqual({ start: 0, end: 2 });
  savable(project);
});

test('the merged clip lasts as long as both also where it only meets the next one, as after a change of the frame rate', () => {
  // This ends at frame 42.4, while the next clip on the track of `b` starts at frame 42. An
  // overlap of 0.4 frames is too short for the time to count as taken.
  const timing = { start: 0, end: 42.4 / 24 };
  const project = testProject(
    [
      square('a', 0, { timing }),
      square('b', 0, { timing: { start: 1, end: timing.end } }),
      square('c', 0, { trackId: 'b', timing: { start: 42 / 24, end: 4 } }),
    ],
    { fps: 24 },
  );
  const clips = project.layers.slice(0, 2);
  expect(mergeClips(project, clips, mergedPicture(project, clips), PNG).timing).toEqual(timing);
});

test('what can’t be one picture is refused', () => {
  const project = testProject([
    square('a', 0),
    square('b', 0),
    square('c', 0),
    testClip('film', { video: {} }),
    testClip('lamp', { lamp: normalizeLamp({}) }),
    square('hidden', 0, { visible: false }),
    square('behind', 0),
  ]);
  createGroup(project, ['b', 'c'], { id: 'group', name: 'group' });
  // A clip also counts as hidden through its track, though its own `visible` says nothing.
  project.tracks!.find(({ id }) => id === 'behind')!.visible = false;
  const refusals = [
    ['a', 'group'],
    ['a', 'film'],
    ['a', 'lamp'],
    ['a', 'b'],
    ['a', 'hidden'],
    ['a', 'behind'],
    ['b', 'c'],
  ].map((ids) =>
    mergeProblem(
      project,
      project.layers.filter(({ id }) => ids.includes(id)),
    ),
  );
  expect(refusals.map(Boolean)).toEqual([true, true, true, true, true, true, false]);
  // Five different messages and one null for the pair that can be merged: a hidden clip and a
  // hidden track share theirs.
  expect(new Set(refusals).size).toBe(6);
  const members = project.layers.filter(({ groupId }) => groupId);
  // The topmost clip has a group as its parent, so the merged one keeps `groupId` and stays on
  // that stage.
  expect(mergeClips(project, members, mergedPicture(project, members), PNG).groupId).toBe('group');
  savable(project);
});

/*
 * Exercises the scene commands without a page: dragging, stepping, creating, deleting, showing one
 * scene alone, saving it as an asset and preparing its export. The commands change the shared
 * `session`, and the tests read the outcome from its state, its history index and the collected
 * messages. Several tests end with `savable`, which runs the edited state through the document
 * check as well. The colours of the scene row are tested directly through their return values.
 */
import { beforeEach, expect, test } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { makeEmptyGroup } from '../../session/commands/group-commands.ts';
import { keepNewClipsInView } from '../../session/commands/shown-scene.ts';
import { commit, stepHistory } from '../../session/history/history.ts';
import { panels, type SceneLaneHandle } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import {
  activateScene,
  activeScene,
  boxedScene,
  forgetScene,
  sceneById,
  showSceneBox,
  toggleScene,
} from './lane-state.ts';
import { saveScene, sceneDocument, withSavedScene } from './scene-documents.ts';
import { dragScene, stepScene } from './scene-drag.ts';
import { createScene, deleteScene } from './scene-menu.ts';
import { sceneTint, textOn } from './scene-row.ts';

const under = {};
/**
 * A pointer that has moved by `delta` seconds since the press, with 0.1 s as its snapping reach.
 * `more` replaces single values, such as `altKey` to turn snapping off.
 */
const pointer = (delta: number, more = {}) => ({
  ...{ time: 0, delta, reach: 0.1, grid: 0, altKey: false, under },
  ...more,
});
/**
 * The edges as frame numbers at 30 per second, whatever the project's own rate. Rounding hides
 * floating-point remainders.
 */
const range = (id: string) => [sceneById(id)!.start, sceneById(id)!.end].map((time) => Math.round(time * 30));
const steps = () => session.historyIndex;

// `in` may not reach out of its scene and `wide` may. `peer` shares a track with `wide` and so
// blocks some moves, and `edge` offers a snap line at 4.05 s, between two frames. The chosen scene
// is reset too, so none carries over from an earlier test.
beforeEach(() => {
  activateScene(null);
  openProject(
    [
      clip('in', 1, 2, { sceneId: 'one', sceneOverflow: false }),
      clip('wide', 0, 3, { sceneId: 'one', sceneOverflow: true }),
      clip('peer', 6, 7, { trackId: 'wide' }),
      clip('edge', 4.05, 5),
    ],
    {
      scenes: [
        { id: 'one', name: 'One', start: 0, end: 2 },
        { id: 'two', name: 'Two', start: 8, end: 10 },
      ],
    },
  );
});

test('a scene takes its clips along, snaps with either edge, and stops at its neighbour', () => {
  const before = steps();
  const drag = dragScene('one', 'move')!;
  // The scene's end at 4 s is 0.05 s from the line and snaps. The reported line stays at 4.05,
  // while the scene lands on whole frames, 121 being about 4.033 s.
  expect(drag.move(pointer(2))).toEqual({ line: 4.05 });
  expect(range('one')).toEqual([61, 121]);
  // The same delta again gives 60 to 120, since each move counts from where the drag began and not
  // from the last position.
  expect(drag.move(pointer(2, { altKey: true }))).toEqual({ line: null });
  expect([range('one'), layer('in').timing]).toEqual([[60, 120], { start: 3, end: 4 }]);
  drag.end();
  // Two moves make one history step, recorded at the end of the drag.
  expect(steps()).toBe(before + 1);
  savable(session.state);
});

test('a move onto another clip is taken back, one that is given up too', () => {
  const before = structuredClone(session.state);
  const recorded = steps();
  const drag = dragScene('one', 'move')!;
  // This would put `wide` at 5 to 8 s, across `peer` at 6 to 7 s.
  drag.move(pointer(5, { altKey: true }));
  expect(messages.at(-1)).toBe('같은 트랙에 씬을 옮길 공간이 부족합니다.');
  expect(session.state).toEqual(before);
  drag.end();
  const other = dragScene('one', 'move')!;
  other.move(pointer(1));
  other.revert();
  expect([session.state, steps()]).toEqual([before, recorded]);
  // Only what reaches out is in the way. Whoever lost the pointer there is asked nothing, and no page is there to ask.
  const lost = dragScene('one', 'move')!;
  // The scene would lie at 4 to 6 s and just touch `peer`, but `wide` would reach to 7 s.
  lost.move(pointer(4, { altKey: true }));
  lost.lose!();
  lost.end();
  expect([session.state, steps()]).toEqual([before, recorded]);
});

// At 24 frames per second the first scene's end, 52/30 s, is frame 41.6, and its clip ends on
// frame 42 at 1.75 s. The second scene must still meet the scene's end, although its clip then
// overlaps the other by a sixtieth of a second, less than a frame.
test('after a change of the frame rate a scene comes back to its neighbour, whose last clip ends on the nearest frame', () => {
  openProject(
    [
      clip('a', 0, 42 / 24, { trackId: 't', sceneId: 'one' }),
      clip('b', 3, 4, { trackId: 't', sceneId: 'two' }),
    ],
    {
      fps: 24,
      scenes: [
        { id: 'one', name: 'One', start: 0, end: 52 / 30 },
        { id: 'two', name: 'Two', start: 3, end: 4 },
      ],
    },
  );
  const drag = dragScene('two', 'move')!;
  drag.move(pointer(-2));
  drag.end();
  expect([sceneById('two')!.start, layer('b').timing!.start]).toEqual([52 / 30, 52 / 30]);
  savable(session.state);
});

test('an edge stops at the clips that may not reach out', () => {
  const drag = dragScene('one', 'end')!;
  // The end would go to 0.5 s, but `in` lasts until 2 s and holds it there. `wide`, which reaches
  // out already, holds nothing.
  drag.move(pointer(-1.5, { altKey: true }));
  expect(range('one')).toEqual([0, 60]);
  drag.move(pointer(1, { altKey: true }));
  drag.end();
  expect([range('one'), layer('in').timing]).toEqual([[0, 90], { start: 1, end: 2 }]);
});

test('keys move a scene by a frame, but not past the timeline’s start', () => {
  const recorded = steps();
  stepScene('one', -1);
  expect(steps()).toBe(recorded);
  stepScene('one', 1);
  expect([range('one'), steps()]).toEqual([[1, 61], recorded + 1]);
});

test('a new scene takes the room at the playhead; one that is gone is selected no longer', async () => {
  createScene();
  expect(messages.at(-1)).toBe('재생 위치가 이미 씬 안에 있습니다.');
  // Frame 90 is 3 s, past the first scene. The new one ends at 8 s, where `two` begins.
  session.frame = 90;
  createScene();
  expect(session.state.scenes.at(-1)).toMatchObject({ name: '씬 3', start: 3, end: 8 });
  // The refusal is over.
  expect(messages.at(-1)).toBe('');
  toggleScene(session.state.scenes.at(-1)!.id);
  expect(activeScene()?.name).toBe('씬 3');
  stepHistory(-1);
  // Undoing takes effect later, so the state is polled before the selection is checked.
  await expect.poll(() => session.state.scenes.length).toBe(2);
  expect(activeScene()).toBeUndefined();
  toggleScene('two');
  deleteScene('one');
  // Deleting a scene keeps its clips and removes the `sceneId` key from them altogether.
  expect(layer('in')).not.toHaveProperty('sceneId');
  expect(activeScene()).toBeUndefined();
  savable(session.state);
});

test('clips that are made while a scene is shown alone join it, or end its view', () => {
  // Stands in for the timeline's lane. The getter asks for the active scene at each access, so it
  // follows every change the test makes.
  panels.sceneLane = {
    get activeId() {
      return activeScene()?.id ?? null;
    },
    showAll: forgetScene,
    deselect: () => showSceneBox(false),
  } as SceneLaneHandle;
  toggleScene('one');
  // Frame 30 is 1 s, inside the shown scene, so the group joins it. Frame 150 below is 5 s,
  // outside, so the group stays free and the view ends.
  session.frame = 30;
  makeEmptyGroup();
  const made = () => layer(session.selectedId!);
  expect([made().sceneId, made().sceneOverflow, activeScene()?.id]).toEqual(['one', true, 'one']);
  expect(boxedScene()).toBeUndefined();
  // What was dropped before the person turned to the scene.
  session.state.layers.push(clip('late', 5, 6));
  keepNewClipsInView(false);
  commit();
  expect(activeScene()?.id).toBe('one');
  session.frame = 150;
  makeEmptyGroup();
  expect([made().sceneId, activeScene()]).toEqual([undefined, undefined]);
  savable(session.state);
});

test('an updated scene keeps its id and its place in the library', async () => {
  const first = withSavedScene(session.state, 'one', false);
  const asset = first.assets!.at(-1)!;
  expect(asset).toMatchObject({ kind: 'scene', name: 'One', scenePath: 'scene/One' });
  expect(asset.scene!.output).toEqual({ start: 0, end: 2 });
  asset.folder = 'mine';
  // The new name must reach the asset, while `scenePath` keeps the name of the first save and
  // `folder` stays as set by hand.
  Object.assign(first.scenes[0]!, { name: 'Other' });
  first.layers.find(({ id }) => id === 'in')!.placement.rotation = 45;
  const second = savable(withSavedScene(first, 'one', true));
  const updated = second.assets!.filter(({ kind }) => kind === 'scene');
  // The expected array has one entry, so a second scene asset would fail here too.
  expect(updated).toMatchObject([{ id: asset.id, name: 'Other', scenePath: 'scene/One', folder: 'mine' }]);
  expect(updated[0]!.scene!.layers.some(({ placement }) => placement.rotation === 45)).toBe(true);
  // `two` was never saved, so there is no asset to update and the request is refused with a
  // message.
  await saveScene('two', true);
  expect(messages).toEqual(['이 씬의 에셋이 보관함에 없습니다. 새 씬 에셋으로 저장하세요.']);
});

test.each(['video', 'vbrv'] as const)('a scene that is exported as %s is as loud as in the film', (kind) => {
  const master = { gain: -6, limiter: false };
  session.state.master = master;
  expect(savable(sceneDocument(session.state, 'one', kind)).master).toEqual(master);
});

test('colours', () => {
  expect([textOn('#ffcc33'), textOn('#2233aa')]).toEqual(['#111', '#fff']);
  expect(sceneTint([], 10)).toBeNull();
  // Over 4 s, scene `one` ends at 50%, and `two`, from 8 to 10 s, is clamped to 100% at both ends.
  // Without a colour of their own they take `--faint`.
  const background = JSON.stringify(sceneTint(session.state.scenes, 4));
  expect(background).toContain('0%, color-mix(in srgb, var(--faint) 16%, transparent) 50%');
});

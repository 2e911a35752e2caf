/*
 * Runs the upkeep of tracks and the commands for them on small projects. The first tests hand
 * documents without tracks straight to `ensureTracks` and look at the tracks and effect lanes that
 * come out. The later ones open a project in the shared session, change it and let `finishEdit`
 * bring tracks, effects and groups in line with the clips. What they expect thus holds only after
 * that call, not right after a record is written.
 */
import { expect, test } from 'vitest';
import { savable, testClip } from '#core/document/testing.ts';
import { prepareLayer } from '#core/edits/editor-form.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { defaultEffect, presetEffect } from '#core/effects/effect-defaults.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { commit, stepHistory } from '../history/history.ts';
import { emptyProject } from '../initial-document.ts';
import { session } from '../session.ts';
import { clip, layer, messages, openProject, track } from '../testing.ts';
import { ensureTracks } from '../track-upkeep.ts';
import { finishEdit, removeClips } from './commands.ts';
import { addInnerTrack } from './group-commands.ts';
import { addAudioTrack, addMediaTrack, deleteMediaTrack, reorderProjectTrack } from './tracks.ts';

/** A document as older versions and other programs write it: no tracks, effects on the clips. */
function older(...layers: Partial<Layer>[]): Project {
  const whole = layers.map((record, index) => ({
    ...testClip(`c${index}`),
    name: `c${index}`,
    placement: { x: 0, y: 0, scale: 1 },
    effect: defaultEffect(),
    visible: true,
    dimensions: { width: 10, height: 10 },
    ...record,
  }));
  // The project holds the very records that are prepared next, not copies of them.
  const project = { ...emptyProject(120), layers: whole };
  for (const record of whole) prepareLayer(record);
  return project;
}

/**
 * One list for each track, in it one for each lane, in that a preset with its start and end for
 * each effect.
 */
const effects = (project: Project) =>
  project.tracks!.map(({ effectTracks = [] }) =>
    effectTracks.map((lane) => lane.effects.map(({ effect, start, end }) => [effect.preset, start, end])),
  );

test('every clip of an older document gets a track, named and of the right kind', () => {
  const wav = 'data:audio/wav;base64,AAAA';
  const video = { duration: 5, start: 0, end: 5, speed: 1 } as Layer['video'];
  // Four clips make three tracks, as the last two name the same one. That takes its name from the
  // first clip on it.
  const project = older(
    { name: '고양이' },
    { src: wav, video },
    { trackId: 'shared' },
    { trackId: 'shared' },
  );
  ensureTracks(project);
  expect(project.tracks!.map(({ id, name, kind }) => [id, name, kind])).toEqual([
    ['c0', '고양이', undefined],
    ['c1', '트랙 2', 'audio'],
    ['shared', 'c2', undefined],
  ]);
  // A second run must change nothing, since commands call this again on documents that are up to
  // date.
  const before = JSON.stringify(project);
  ensureTracks(project);
  expect(JSON.stringify(project)).toBe(before);
});

test('older entries, exits and effects move onto lanes, shortened to their clip', () => {
  const entry = {
    startAnimation: 'pop',
    endAnimation: 'fade',
    startDuration: 0.5,
    endDuration: 0.5,
  } as const;
  const timing = { start: 1, end: 1.7 };
  const float = (start: number, end: number | null) => ({
    id: `e${start}`,
    start,
    end,
    effect: presetEffect('float'),
    enabled: true,
  });
  // The first effect has no end and starts before the clip, so it is cut to 1 to 1.7. The second
  // lies wholly behind the clip and goes.
  const project = older({
    timing,
    effect: { ...defaultEffect(), ...entry },
    effects: [float(0, null), float(5, 6)],
  });
  ensureTracks(project);
  const [lanes] = effects(project);
  // Entry and exit want 0.5 s each, but the clip lasts only 0.7 s. With 1/3 s each they end at
  // 1.333 and start at 1.367, so they don't overlap.
  expect(lanes).toEqual([
    [
      ['enter', 1, expect.closeTo(4 / 3)],
      ['exit', expect.closeTo(1.7 - 1 / 3), 1.7],
    ],
    [['float', 1, 1.7]],
  ]);
  // What moved onto lanes must be gone from the clip, or the next run would move it again.
  expect(project.layers[0]).toMatchObject({
    effects: [],
    effect: { startAnimation: 'none', endFade: false },
  });
});

test('effects of equal ids that meet on a lane stay apart, also in a document that is brought up to date again', () => {
  const timing = (start: number) => ({ start, end: start + 1 });
  const float = (start: number) => ({
    ...{ id: 'effect-1', ...timing(start), effect: presetEffect('float'), enabled: true },
  });
  // The ranges are seconds of the timeline, not of their clip: the second effect stays at 1 to 2
  // on a clip that starts at 1.
  const project = older(
    { trackId: 'row', timing: timing(0), effects: [float(0)] },
    { trackId: 'row', timing: timing(1), effects: [float(1)] },
  );
  ensureTracks(project);
  expect(effects(savable(project))).toEqual([
    [
      [
        ['float', 0, 1],
        ['float', 1, 2],
      ],
    ],
  ]);
  // Another program fades a clip in, and later out.
  for (const fade of ['startFade', 'endFade'] as const) {
    project.layers[0]!.effect[fade] = true;
    ensureTracks(project);
  }
  // Flattened by tracks and lanes, this counts effects: the two from before and one for each fade.
  expect(effects(savable(project)).flat(2)).toHaveLength(4);
});

test('a clip with too many effects is refused and keeps them', () => {
  const ranges = Array.from({ length: 17 }, (_, index) => ({
    id: `e${index}`,
    start: 0,
    end: 4,
    effect: presetEffect('float'),
    enabled: true,
  }));
  const project = older({ effects: ranges });
  // The refusal has to come before anything is written: the clip still has all its effects, and no
  // track was made.
  expect(() => ensureTracks(project)).toThrow('기존 효과가 너무 많아 효과 트랙으로 변환할 수 없습니다.');
  expect(project.layers[0]!.effects).toHaveLength(17);
  expect(project.tracks).toEqual([]);
});

test('a clip takes its effect ranges along, once, also through undo', async () => {
  openProject([clip('a', 0, 4)]);
  const range = { id: 'e', clipId: 'a', start: 1, end: 2, effect: presetEffect('float'), enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [range] }];
  commit();
  const start = () => track('a').effectTracks![0]!.effects[0]!.start;
  // The clip moves by 2 s, so its effect goes from 1 to 3 once the edit is finished.
  layer('a').timing = { start: 2, end: 6 };
  finishEdit();
  expect(start()).toBe(3);
  stepHistory(-1);
  // Lets work that is already waiting run first, so that a late second shift would show.
  await new Promise((resolve) => setTimeout(resolve));
  expect(start()).toBe(1);
  finishEdit();
  expect(start()).toBe(1);
  // Opening, the commit and the move make three entries. Undo removes none, and finishing an edit
  // without changes adds none.
  expect(session.history).toHaveLength(3);
});

test('tracks are added in front, numbered and deleted with what is on them', () => {
  openProject([clip('a', 0, 4), clip('b', 0, 4)]);
  addAudioTrack();
  addMediaTrack();
  // Audio tracks are numbered among themselves, media tracks among all: three are there already,
  // so the next is 4. The end of the list is the front.
  expect(session.state.tracks!.map(({ name }) => name)).toEqual(['a', 'b', '오디오 트랙 1', '트랙 4']);
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  finishEdit();
  deleteMediaTrack('g');
  expect(session.state.layers).toEqual([]);
  expect(session.state.tracks!.map(({ name }) => name)).toEqual(['오디오 트랙 1', '트랙 4']);
  // Goes through a copy, because the list changes with each track that is deleted.
  for (const { id } of [...session.state.tracks!]) deleteMediaTrack(id);
  expect([session.selectedTrackId, session.selectedId]).toEqual([null, null]);
});

test('after a track is deleted, nothing inside a closed group is selected', () => {
  openProject(['a', 'b', 'c', 'd'].map((id) => clip(id, 0, 4)));
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  addInnerTrack('g', 'media');
  // The new inner track is the selected one, which is where its id comes from.
  layer('a').trackId = session.selectedTrackId!;
  session.expandedGroups.clear();
  finishEdit();
  deleteMediaTrack('d');
  // The selection goes to the last track in sight. While the group is closed, that is `c` and not
  // the track inside it.
  expect([session.selectedTrackId, session.selectedId]).toEqual(['c', 'c']);
  session.expandedGroups.add('g');
  deleteMediaTrack('c');
  expect(session.selectedId).toBe('a');
});

test('a deleted group leaves a document that can be saved', async () => {
  openProject([clip('a', 0, 4), clip('b', 0, 4), clip('c', 0, 4)]);
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  finishEdit();
  removeClips(['g']);
  finishEdit();
  // Removing the clip of a group takes the tracks of its members along but leaves its own, now
  // empty. `deleteMediaTrack` would take that too.
  expect(session.state.tracks!.map(({ id }) => id)).toEqual(['g', 'c']);
  // The call is the check itself: it must not throw.
  savable(session.state);
});

test('a track changes its place only inside its group, and its clips follow', () => {
  openProject([clip('a', 0, 4), clip('b', 0, 4), clip('c', 0, 4)]);
  reorderProjectTrack('a', 'c');
  // Before `c` as the timeline shows it, front first, means after `c` in the list.
  expect(session.state.layers.map(({ id }) => id)).toEqual(['b', 'c', 'a']);
  createGroup(session.state, ['b', 'c'], { id: 'g' });
  finishEdit();
  reorderProjectTrack('a', 'b');
  expect(messages.at(-1)).toBe('같은 그룹 안에서만 트랙 순서를 바꿀 수 있습니다.');
});

test('a group grows over a member that was moved out of it', () => {
  openProject([clip('a', 0, 2), clip('b', 0, 2)]);
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  finishEdit();
  layer('a').timing = { start: 1, end: 5 };
  finishEdit();
  // Nobody set the time of the group: it follows from the members, 1 to 5 and 0 to 2.
  expect(layer('g').timing).toEqual({ start: 0, end: 5 });
});

/*
 * Runs the clip commands on small projects and checks the clips, tracks and effect ranges that
 * result, together with the selection, the last message and the number of undo steps. A test opens
 * a project, selects by id, sets session.frame where the playhead matters, and then calls the
 * command. Unless a project says otherwise it has 30 frames a second, so frame 90 is 3 s. Undo
 * finishes later than the call that asks for it, which is why its results are polled.
 */
import { beforeEach, expect, test } from 'vitest';
import { savable, WAV } from '#core/document/testing.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { wholeTransition } from '#core/effects/transition.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { changeLiveGroupSpeed, changeLiveVideo } from '../films-in-step.ts';
import { apply } from '../history/apply.ts';
import { stepHistory } from '../history/history.ts';
import { panels, type SceneLaneHandle } from '../panels.ts';
import { select, selectAlone, selectFirstRange, toggleMulti } from '../selection.ts';
import { session } from '../session.ts';
import { blindStage, clip, layer, messages, openProject, track } from '../testing.ts';
import {
  closeGapBefore,
  moveTrack,
  removeSelected,
  resetClip,
  rippleDelete,
  setLayerName,
  splitAtPlayhead,
  stepMarker,
} from './clip-commands.ts';
import { holdFrame } from './clip-parts.ts';
import { finishEdit } from './commands.ts';
import { makeGroup } from './group-commands.ts';
import { moveToTrack } from './move-to-track.ts';
import { deleteLane, deleteMediaTrack } from './tracks.ts';

/**
 * Eight seconds of a film of sixty, at normal speed. The tests on reset and speed derive clip
 * lengths from these numbers.
 */
const film = { video: { duration: 60, start: 0, end: 8, speed: 1, loop: false } as Layer['video'] };
/**
 * The range belongs to clip a; tests that need another owner override clipId.
 */
const range = (id: string, start: number, end: number): EffectSegment => ({
  id,
  clipId: 'a',
  start,
  end,
  effect: presetEffect('float'),
  enabled: true,
});
const rangesOf = (id: string) => track(id).effectTracks!.flatMap((lane) => lane.effects);
/**
 * Compared before and after a command, this tells whether it recorded an undo step.
 */
const steps = () => session.historyIndex;

/**
 * The ranges of clip a lie in two lanes because two of them overlap between 4 and 5 s. One ends
 * before 3 s, one runs across it and one begins after it, which are the three cases of a split
 * there.
 */
function open(...layers: Layer[]): void {
  openProject(layers, {
    tracks: [
      {
        id: 'a',
        name: 'a',
        effectTracks: [
          { id: 'l1', name: '', effects: [range('left', 0, 1), range('across', 1, 5)] },
          { id: 'l2', name: '', effects: [range('right', 4, 6)] },
        ],
      },
    ],
  });
  panels.stage = blindStage();
}

// On the track of b and c there are gaps from 0 to 2 and from 6 to 7, which the tests on closing
// gaps use.
beforeEach(() => open(clip('a', 0, 8, film), clip('b', 2, 6), clip('c', 7, 9, { trackId: 'b' })));

test('a split deals the effects to both parts and selects the second', () => {
  select('a');
  session.frame = 90;
  splitAtPlayhead();
  const [left, right] = session.state.layers;
  expect([left!.timing, right!.timing]).toEqual([
    { start: 0, end: 3 },
    { start: 3, end: 8 },
  ]);
  expect(session.selectedId).toBe(right!.id);
  expect(right!.id).toMatch(/^layer-[0-9a-f-]{36}$/);
  // Ranges that go to the second part get a new id with a varying ending, which is replaced here
  // so that the rows can be compared.
  const dealt = rangesOf('a').map(({ id, clipId, start, end }) => [
    id.replace(/--p\w+$/, '…'),
    clipId === 'a',
    start,
    end,
  ]);
  // The range from 1 to 5 is cut at 3 and continues in the second part; the one from 4 to 6 moves
  // there whole.
  expect(dealt).toEqual([
    ['left', true, 0, 1],
    ['across', true, 1, 3],
    ['across…', false, 3, 5],
    ['right…', false, 4, 6],
  ]);
  savable(session.state);
});

test('a film and its sound are cut together where they stand in a group', () => {
  const member = { groupId: 'g' };
  open(
    clip('g', 0, 8, { group: true }),
    clip('film', 0, 8, { ...film, ...member }),
    clip('sound', 0, 8, { ...film, ...member, src: WAV }),
  );
  select('g');
  splitAtPlayhead();
  expect(messages.at(-1)).toBe('클립 안에 재생 위치를 놓고 분할하세요.');
  // Rounded to microseconds, the group begins a little before its frame.
  layer('g').timing!.start = 0.033333;
  // Frame 1 lies at 0.0333333… s, a third of a microsecond after that start. Compared in seconds
  // the playhead would be inside the group, and the cut would leave a first part without a frame.
  session.frame = 1;
  splitAtPlayhead();
  expect(messages.at(-1)).toBe('클립 안에 재생 위치를 놓고 분할하세요.');
  layer('g').timing!.start = 0;
  session.frame = 90;
  splitAtPlayhead();
  const halves = session.state.layers.filter(({ group }) => group);
  expect(halves.map(({ timing }) => timing)).toEqual([
    { start: 0, end: 3 },
    { start: 3, end: 8 },
  ]);
  expect(session.selectedId).toBe(halves[1]!.id);
  for (const { id } of halves) {
    // Both members are cut along with the group, so each half holds a piece of the film and a
    // piece of the sound.
    expect(session.state.layers.filter(({ groupId }) => groupId === id)).toHaveLength(2);
  }
  savable(session.state);
});

test.each<[string, Partial<Layer>]>([
  ['film', film],
  ['group', { group: true }],
])('after a change of the frame rate a %s is not cut where that leaves nothing of it to see', (_, more) => {
  // At 24 fps the clip runs from 24.8 to 58.4 frames, so it shows frames 25 to 57. In seconds,
  // frames 25 and 58 both lie inside it, yet a cut at either would leave one part with no frame.
  openProject([clip('a', 31 / 30, 73 / 30, more)], { fps: 24 });
  select('a');
  // Its first frame, and the one behind its last.
  for (session.frame of [25, 58]) {
    splitAtPlayhead();
    expect(session.state.layers).toHaveLength(1);
    expect(messages.at(-1)).toBe('클립 안에 재생 위치를 놓고 분할하세요.');
  }
});

test.each<[string, Partial<Layer>]>([
  ['film', film],
  ['group', { group: true }],
])(
  'a transition follows the second part of a %s that was cut, and an undo leads it back',
  async (_, more) => {
    open(clip('a', 0, 8, more), clip('b', 7, 12, { transitionIn: { from: 'a', type: 'dissolve' } }));
    select('a');
    session.frame = 90;
    splitAtPlayhead();
    // Clip b overlaps the end of the film, which now belongs to the second part. Left on a, the
    // transition would start from a clip that ends at 3, long before b begins at 7.
    expect(layer('b').transitionIn!.from).toBe(session.selectedId);
    // The first part remembers the 5 s that were cut off behind it.
    expect(layer('a').motion).toEqual({ before: 0, after: 5 });
    stepHistory(-1);
    await expect.poll(() => session.state.layers.length).toBe(2);
    expect(layer('b').transitionIn!.from).toBe('a');
  },
);

test.each<[string, Partial<Layer>]>([
  ['film', film],
  ['group', { group: true }],
])('a transition runs on as before through a %s that is cut within it', (_, more) => {
  open(clip('a', 0, 8), clip('b', 7, 12, { ...more, transitionIn: { from: 'a', type: 'dissolve' } }));
  select('b');
  // Frame 225 is 7.5 s, the middle of the transition, which is the overlap of both clips from 7 to
  // 8.
  session.frame = 225;
  splitAtPlayhead();
  const parts = session.state.layers.filter(({ id }) => id !== 'a');
  // Each part reports the whole transition, not the half that falls into its own time.
  expect(parts.map((part) => wholeTransition(session.state, part))).toEqual(
    Array(2).fill({ start: 7, end: 8 }),
  );
});

test('a split that is refused says why and changes nothing', () => {
  select('a');
  const before = structuredClone(session.state);
  splitAtPlayhead();
  layer('a').video!.loop = true;
  session.frame = 90;
  splitAtPlayhead();
  // The test set this itself, so it is taken back before the state is compared with the copy.
  layer('a').video!.loop = false;
  expect(messages.slice(-2)).toEqual([
    '클립 안에 재생 위치를 놓고 분할하세요.',
    '반복을 끈 뒤 영상 구간 안에서 분할하세요.',
  ]);
  expect(session.state).toEqual(before);
});

test('tracks change places with those of their kind only', () => {
  open(clip('a', 0, 2), clip('s', 0, 2, { src: WAV, ...film }), clip('b', 0, 2));
  const order = () => session.state.tracks!.map(({ id }) => id);
  const before = order();
  select('a');
  moveTrack(1);
  // The two picture tracks swap, and the sound track between them keeps its place, as do all other
  // ids.
  expect(order()).toEqual(before.map((id) => ({ a: 'b', b: 'a' })[id] ?? id));
  const recorded = steps();
  moveTrack(1);
  // No further track of its kind follows, so the move does nothing and leaves no undo step.
  expect(steps()).toBe(recorded);
});

test('a deleted group takes its members along, and undo brings them all back', async () => {
  select('b');
  toggleMulti('a');
  makeGroup();
  // Three clips and the new group. The group is itself a layer, and its members stay in the list.
  expect(session.state.layers).toHaveLength(4);
  removeSelected();
  expect(session.state.layers.map(({ id }) => id)).toEqual(['c']);
  savable(session.state);
  stepHistory(-1);
  await expect.poll(() => session.state.layers.length).toBe(4);
});

test('the Delete key’s clip goes alone, also while others are picked', () => {
  select('b');
  toggleMulti('a');
  removeSelected();
  // The clip picked last is the selected one, and only that is deleted. Picked clips without a
  // group aren't taken along, unlike the members of a group.
  expect(session.state.layers.map(({ id }) => id)).toEqual(['b', 'c']);
  expect(messages.at(-1)).toBe('"a"만 삭제했습니다. 함께 선택한 클립은 그대로입니다.');
});

test('while the timeline shows one scene, neither Delete nor undo selects a clip outside of it', async () => {
  const inScene = { trackId: 'row', sceneId: 's' };
  openProject([clip('a', 0, 1, inScene), clip('b', 1, 2, inScene), clip('out', 3, 4, { trackId: 'row' })], {
    scenes: [{ id: 's', name: 's', start: 0, end: 2 }],
  });
  select('out');
  layer('out').placement.x = 9;
  // This step is recorded while the clip outside is selected, so the undo back to it below could
  // bring that selection with it.
  finishEdit();
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  select('a');
  removeSelected();
  expect(session.selectedId).toBe('b');
  removeSelected();
  // The row still holds a clip, but one outside the scene, so nothing is selected rather than
  // that.
  expect(session.selectedId).toBeNull();
  stepHistory(-1);
  stepHistory(-1);
  await expect.poll(steps).toBe(1);
  expect(session.selectedId).toBeNull();
  // On the stage it can be picked all the same, and undo leaves it selected.
  select('out');
  // Two edits, so that one undo leads back to 10 with the clip still selected.
  for (const x of [10, 11]) {
    layer('out').placement.x = x;
    finishEdit();
  }
  stepHistory(-1);
  await expect.poll(() => layer('out').placement.x).toBe(10);
  expect(session.selectedId).toBe('out');
  // Nor do a track and its lanes take along what isn't seen.
  const effects = [{ ...range('of-out', 3, 4), clipId: 'out' }, range('of-a', 0, 1)];
  // The range outside the scene comes first in the list, so simply taking the first entry would
  // select the wrong one.
  const lane = { id: 'lane', name: 'lane', effects };
  track('row').effectTracks = [lane];
  finishEdit();
  selectFirstRange(lane);
  expect(session.selectedEffectId).toBe('of-a');
  deleteLane(track('row'), track('row').effectTracks![0]!);
  expect(track('row').effectTracks![0]!.effects.map(({ id }) => id)).toEqual(['of-out']);
  deleteMediaTrack('row');
  expect(session.state.layers.map(({ id }) => id)).toEqual(['out']);
});

test('while the timeline shows one scene, what comes after that stays where gaps close and films change', () => {
  const row = (id: string, start: number, end: number, sceneId: string) =>
    clip(id, start, end, { trackId: 'row', sceneId });
  openProject([row('a', 0, 1, 's'), row('b', 1, 2, 's'), row('c', 3, 4, 's'), row('later', 6, 7, 'z')], {
    scenes: [
      { id: 's', name: 's', start: 0, end: 4 },
      { id: 'z', name: 'z', start: 5, end: 8 },
    ],
  });
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  closeGapBefore(layer('c'));
  rippleDelete(['a']);
  const starts = () => session.state.layers.map(({ timing }) => timing!.start);
  // Closing the gap brings c from 3 to 2, and deleting a moves b and c up by one second more. The
  // clip of the other scene stays at 6.
  expect(starts()).toEqual([0, 1, 6]);
  for (const id of ['b', 'later']) Object.assign(layer(id), film);
  changeLiveVideo('b', { end: 1, speed: 2 });
  // One second of film at double speed lasts half a second, so c moves up from 1 to 0.5.
  expect(starts()).toEqual([0, 0.5, 6]);
  holdFrame(layer('b'), 0.2, 1);
  // The film is cut at 0.2, the held frame fills the second up to 1.2, and the remaining 0.3 s
  // follow. That pushes c to 1.5, still within its scene.
  expect(starts()).toEqual([0, 0.2, 1.2, 1.5, 6]);
  layer('c').group = true;
  changeLiveGroupSpeed('c', 0.5);
  // At half speed the second from 1.5 to 2.5 becomes two and ends at 3.5.
  expect([layer('c').timing!.end, ...starts()]).toEqual([3.5, 0, 0.2, 1.2, 1.5, 6]);
  // It can be picked on the stage, which shows all scenes.
  changeLiveVideo('later', { end: 1, speed: 2 });
  expect(layer('later').timing).toEqual({ start: 6, end: 6.5 });
});

test('while the timeline shows one scene, a track passes the next one that is seen', () => {
  const scenes = ['s', 'z'].map((id, index) => ({ id, name: id, start: index * 2, end: index * 2 + 2 }));
  const inScene = (id: string, sceneId: string, start: number) => clip(id, start, start + 2, { sceneId });
  openProject([inScene('a', 's', 0), inScene('out', 'z', 2), inScene('b', 's', 0)], { scenes });
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  select('a');
  moveTrack(1);
  // The track in between shows nothing in this scene. Passing only that one would look as if the
  // command had done nothing, so a changes places with b.
  expect(session.state.tracks!.map(({ id }) => id)).toEqual(['b', 'out', 'a']);
  // That of a clip which is picked on the stage passes all.
  selectAlone(layer('out'));
  moveTrack(1);
  expect(session.state.tracks!.map(({ id }) => id)).toEqual(['b', 'a', 'out']);
});

test('a track that changes its place in one scene covers nothing else in another', () => {
  const scenes = ['s', 'z'].map((id, index) => ({ id, name: id, start: index * 2, end: index * 2 + 2 }));
  const inScene = (id: string, sceneId: string, start: number, trackId = id) =>
    clip(id, start, start + 2, { sceneId, trackId });
  openProject(
    [
      inScene('film', 's', 0),
      inScene('later', 'z', 2, 'film'),
      inScene('title', 'z', 2),
      inScene('b', 's', 0),
    ],
    { scenes },
  );
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  select('film');
  const order = () => session.state.tracks!.map(({ id }) => id);
  moveTrack(1);
  // A plain swap would have put the film's track behind the title's and changed what covers what
  // in the later scene. Here b goes in front of both instead, so those two keep their order.
  expect(order()).toEqual(['b', 'film', 'title']);
  moveTrack(-1);
  expect(order()).toEqual(['film', 'b', 'title']);
});

test('gaps close behind removed clips and before a clip; a refusal removes nothing', () => {
  rippleDelete(['b']);
  // Only the 4 s of the deleted clip are closed: c moves from 7 to 3, and the gaps that were there
  // before remain until the next call.
  expect(layer('c').timing).toEqual({ start: 3, end: 5 });
  closeGapBefore(layer('c'));
  expect(layer('c').timing).toEqual({ start: 0, end: 2 });
  const count = session.state.layers.length;
  // The clip already begins at 0, so there is no gap left to close.
  closeGapBefore(layer('c'));
  rippleDelete(['gone']);
  expect(session.state.layers).toHaveLength(count);
  expect(messages.at(-1)).toBe('프로젝트에 없는 항목입니다. 그사이 삭제되었을 수 있습니다.');
});

test('what is in the way of a ripple is called by its name, until another edit is done', () => {
  open(clip('a', 0, 2), clip('layer-1', 1, 9, { name: 'Sea' }), clip('b', 3, 4, { trackId: 'a' }));
  // The other track's clip from 1 to 9 reaches across the end of the deleted span, 0 to 2, so it
  // can neither stay nor move with the rest.
  rippleDelete(['a'], true);
  expect(messages.at(-1)).toBe(
    '“Sea” 클립이 지울 구간에 걸쳐 있어 뒤 클립을 당길 수 없습니다. 그 부분도 함께 선택하세요. 더 긴 클립은 먼저 나누세요.',
  );
  expect(session.state.layers).toHaveLength(3);
  layer('b').placement.x = 5;
  finishEdit();
  expect(messages.at(-1)).toBe('');
});

test('clips that close a gap keep their effects at the same moments', () => {
  for (const close of [() => rippleDelete(['b']), () => closeGapBefore(layer('c'))]) {
    // Both commands move c by 2 s, from 4 to 2: one removes the clip before it, the other closes
    // the gap from 2 to 4.
    open(clip('b', 0, 2), clip('c', 4, 9, { trackId: 'b' }));
    const late = { ...range('late', 7, 8), clipId: 'c' };
    track('b').effectTracks = [{ id: 'l', name: '', effects: [late] }];
    finishEdit();
    close();
    expect(layer('c').timing!.start).toBe(2);
    // The range began 3 s into its clip, at 7 with the clip at 4, and still does, at 5 with the
    // clip at 2.
    expect(rangesOf('b')).toMatchObject([{ start: 5, end: 6 }]);
  }
});

test('a reset clip has its own length and no effects', () => {
  select('a');
  Object.assign(layer('a').placement, { x: 50, rotation: 20 });
  layer('a').timing = { start: 1, end: 3 };
  resetClip();
  expect(layer('a').placement).toEqual({ x: 0, y: 0, scale: 1 });
  // The start stays where it was; the end follows from the film's 8 s at normal speed.
  expect(layer('a').timing).toEqual({ start: 1, end: 9 });
  expect(rangesOf('a')).toEqual([]);
  savable(session.state);

  const box = { width: 512, height: 144 };
  openProject([clip('title', 0, 4, { dimensions: box, text: { content: 'Title', box } as never })]);
  resetClip();
  // Its letters are as large as their size says.
  expect(layer('title').placement).toMatchObject({ x: 0, y: 0, scale: 0.5 });
});

test('a reset group shows all that it holds, where that is', () => {
  open(clip('a', 5, 15, film), clip('b', 5, 9));
  select('a');
  toggleMulti('b');
  makeGroup();
  const group = session.selectedId!;
  // Cut at the start and drawn out at the end, it is as long as what it holds.
  layer(group).timing = { start: 7, end: 12 };
  finishEdit();
  // Now 10 s long like its content, but 2 s too late. Comparing lengths alone would find nothing
  // to reset.
  layer(group).timing = { start: 7, end: 17 };
  finishEdit();
  resetClip();
  expect([layer(group).timing, layer('a').timing]).toEqual([
    { start: 5, end: 15 },
    { start: 5, end: 15 },
  ]);
});

test('a reset clip keeps off its neighbours', () => {
  open(
    clip('a', 1, 2),
    clip('b', 3, 4, { trackId: 'a' }),
    clip('c', 6, 7, { ...film, trackId: 'a' }),
    clip('d', 8, 9, { trackId: 'a' }),
  );
  // The order counts: b first grows to fill the space from 2 to 6, and a, reset last, must then
  // end where b now begins.
  const spans = ['b', 'c', 'a'].map((id) => {
    select(id);
    resetClip();
    return layer(id).timing;
  });
  // A clip without a length of its own fills the free space on both sides. The film keeps its
  // start and would run for 8 s, but stops at its neighbour at 8.
  expect(spans).toEqual([
    { start: 2, end: 6 },
    { start: 6, end: 8 },
    { start: 0, end: 2 },
  ]);
});

test('a reset clip stays in its scene', () => {
  const inScene = { sceneId: 'scene' };
  openProject([clip('a', 2, 3, { ...film, ...inScene }), clip('b', 2, 3, inScene)], {
    scenes: [{ id: 'scene', name: 'Scene', start: 1, end: 5 }],
  });
  const spans = ['a', 'b'].map((id) => {
    select(id);
    resetClip();
    return layer(id).timing;
  });
  // The scene's limits act like neighbours: the film would last until 10 and ends at 5, while the
  // other clip fills the scene from 1 to 5.
  expect(spans).toEqual([
    { start: 2, end: 5 },
    { start: 1, end: 5 },
  ]);
});

test('a name is cut to its room; the same or none changes nothing', () => {
  const recorded = steps();
  setLayerName(layer('a'), '  ');
  setLayerName(layer('a'), ' a ');
  // A blank name is ignored, and the other one equals the present name once its spaces are
  // trimmed.
  expect([steps(), layer('a').name]).toEqual([recorded, 'a']);
  setLayerName(layer('a'), `x${'🎬'.repeat(100)}`, '클립');
  // An emoji takes two UTF-16 units, so the x and 74 of them make 149, and one more would make
  // 151. The name ends between two emojis and never with half of one.
  expect([steps(), layer('a').name]).toEqual([recorded + 1, `x${'🎬'.repeat(74)}`]);
  setLayerName(layer('a'), '새 이름', '클립');
  expect(messages.at(-1)).toBe('클립 이름을 "새 이름"(으)로 바꿨습니다.');

  // While it was typed an undo has made all records anew.
  const held = layer('a');
  apply(session.state);
  // The held object is no longer the one in the state, so the name has to reach the record that
  // has the same id.
  setLayerName(held, '그 뒤');
  expect(layer('a').name).toBe('그 뒤');
});

test('a lane gets its name though all records are made anew meanwhile and another track has a lane of its id', () => {
  const effectTracks = [{ id: 'fx', name: 'Effects', effects: [] }];
  const tracks = ['a', 'b'].map((id) => ({ id, name: id, effectTracks }));
  openProject([clip('a', 0, 2), clip('b', 0, 2)], { tracks });
  const held = track('b').effectTracks![0]!;
  apply(session.state);
  // The lane's id exists on both tracks, so the track's id has to be passed along to tell them
  // apart.
  setLayerName(held, 'Other', '효과 트랙', 'b');
  expect(['a', 'b'].map((id) => track(id).effectTracks![0]!.name)).toEqual(['Effects', 'Other']);
});

test('the marker under the playhead is passed over', () => {
  session.state.markers = [
    { id: 'm', time: 1 },
    { id: 'n', time: 2 },
  ];
  session.frame = 30;
  stepMarker(1);
  expect(session.frame).toBe(60);
  stepMarker(1);
  // With no marker ahead the playhead stays and the message says why; the next step that succeeds
  // clears it.
  expect([session.frame, messages.at(-1)]).toEqual([60, '다음 마커가 없습니다.']);
  stepMarker(-1);
  expect([session.frame, messages.at(-1)]).toEqual([30, '']);
});

test('after a change of the frame rate a marker leads to the first frame of the clip that begins there, and on', () => {
  const time = 5 / 24;
  openProject([clip('a', time, 4)], {
    fps: 60,
    markers: [
      { id: 'm', time },
      { id: 'n', time: 2 },
    ],
  });
  const stops = [1, 1, -1, -1].map((direction) => {
    stepMarker(direction as 1 | -1);
    return session.frame;
  });
  // At 60 fps the marker falls on 12.5 frames and leads to frame 13, which lies a little after it.
  // Compared in seconds, a step back from 13 would find the same marker again; it counts as the
  // one under the playhead.
  expect(stops).toEqual([13, 120, 13, 13]);
});

test('after a change of the frame rate a film that is reset still ends where the next one begins', () => {
  const [start, end] = [31 / 30, 72 / 30];
  const video = { ...film.video!, end: end - start };
  openProject([clip('a', start, end, { video }), clip('b', end, 4, { trackId: 'a' })], { fps: 24 });
  select('a');
  resetClip();
  // The end lies at 57.6 frames of this rate. Rounded to frame 58 it would pass the start of the
  // next clip, so the exact times have to survive.
  expect(layer('a').timing).toEqual({ start, end });
});

test('after a change of the frame rate a clip goes to another track with its effects', () => {
  // At 60 fps both ends fall halfway between frames, at 62.5 and 122.5, and the range must still
  // be found and moved with its clip.
  const effects = [range('r', 25 / 24, 49 / 24)];
  openProject([clip('a', 14 / 24, 4)], {
    fps: 60,
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'x', name: 'x', effects }] }],
  });
  moveToTrack('a', null);
  expect(layer('a').trackId).not.toBe('a');
  expect(rangesOf(layer('a').trackId!)).toMatchObject([{ id: 'r' }]);
});

test('the row of the selected clip stays the tall one on another track', () => {
  openProject([clip('a', 0, 2, { trackId: 'row' }), clip('b', 2, 4, { trackId: 'row' })]);
  select('a');
  moveToTrack('a', null);
  expect(layer('a').trackId).not.toBe('row');
  // Clip b keeps the old row in place, so an id that wasn't updated would still name an existing
  // track and go unnoticed.
  expect(session.rowSelTrackId).toBe(layer('a').trackId);
});

import { beforeEach, expect, test } from 'vitest';
import { resizeGroupFrame } from '#core/clips/group-frame.ts';
import { groupParent, isGroup, playedSpan } from '#core/document/group-model.ts';
import { savable } from '#core/document/testing.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayerAt } from '#core/frame/scene-tree.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import type { MenuCommand } from '../../kit/menu/menu-entry.ts';
import { stepHistory } from '../history/history.ts';
import { effPlacement } from '../live-clips.ts';
import { panels, type SceneLaneHandle } from '../panels.ts';
import { select, toggleMulti } from '../selection.ts';
import { clipsInSight } from '../selection-sets.ts';
import { session } from '../session.ts';
import { blindStage, clip, layer, messages, openProject } from '../testing.ts';
import { splitAtPlayhead } from './clip-commands.ts';
import { recordEdit } from './commands.ts';
import {
  addInnerTrack,
  groupTargets,
  innerTrackMenu,
  makeEmptyGroup,
  makeGroup,
  relocateMembers,
  ungroup,
} from './group-commands.ts';
import { keepFraming } from './group-frame.ts';
import { alignClips, mirrorPicked, resetPlacement, turnPicked } from './placements.ts';

const at = (x: number, y: number, more = {}) => ({ placement: { x, y, scale: 0.1, ...more } });
const parentOf = (id: string) => groupParent(session.state, layer(id))?.id;
const places = () => session.state.layers.map(({ placement: { x, y } }) => [x, y].map(Math.round));

beforeEach(() => {
  openProject([clip('a', 0, 2, at(-200, 0)), clip('b', 1, 4, at(100, 50)), clip('c', 0, 5, at(0, 200))]);
  panels.stage = blindStage();
});

function pick(...ids: string[]): void {
  select(ids[0]!);
  for (const id of ids.slice(1)) toggleMulti(id);
}

test('a group covers its members’ time; dissolved, it leaves them where they are seen', async () => {
  pick('a', 'b');
  makeGroup();
  const group = session.selectedId!;
  expect(group).toMatch(/^group-/);
  expect(layer(group).timing).toEqual({ start: 0, end: 4 });
  savable(session.state);

  layer(group).placement = { x: 100, y: 0, scale: 0.5 };
  ungroup();
  expect(session.state.layers.some(isGroup)).toBe(false);
  expect(layer('a').placement).toMatchObject({ x: 0, y: 0, scale: 0.05 });
  expect(session.selectedId).toBe('a');
  savable(session.state);

  stepHistory(-1);
  await expect.poll(() => session.state.layers.some(isGroup)).toBe(true);
  expect(parentOf('a')).toBe(group);
});

test('a group grows with its members, but shows nothing again that was cut off of it', () => {
  pick('a', 'b');
  makeGroup();
  const group = session.selectedId!;
  session.frame = 60;
  splitAtPlayhead();
  expect(layer(group).timing).toEqual({ start: 0, end: 2 });
  layer('b').timing = { start: 1, end: 7 };
  recordEdit();
  expect(layer(group).timing).toEqual({ start: 0, end: 2 });
  layer('a').timing = { start: 1, end: 3 };
  recordEdit();
  expect(layer(group).timing).toEqual({ start: 0, end: 3 });
  // The other half began right behind it, on the same track.
  const other = session.state.layers.find((half) => isGroup(half) && half.id !== group)!;
  const rowOf = ({ trackId }: Layer) => session.state.tracks!.findIndex(({ id }) => id === trackId);
  expect([rowOf(layer(group)) - rowOf(other), other.timing]).toEqual([1, { start: 2, end: 4 }]);
  savable(session.state);
});

test.each([
  ['its end', [0, 4], [1, 3], [1, 3]],
  ['its start', [3, 8], [4, 6], [4, 6]],
  ['all of it', [5, 8], [1, 3], null],
] as const)(
  'what moves into a group of which an outer one hides %s is seen, and nothing else again',
  (_, [start, end], outer, seen) => {
    openProject([
      clip('a', start, end),
      clip('b', start, end),
      clip('c', 0, 8),
      clip('new', 3.5, 4.5),
      clip('late', 0, 1),
    ]);
    createGroup(session.state, ['a', 'b'], { id: 'inner' });
    createGroup(session.state, ['inner', 'c'], { id: 'outer' });
    recordEdit();
    layer('outer').timing = { start: outer[0], end: outer[1] };
    recordEdit();
    relocateMembers(['new'], 'inner');
    const spanOf = (id: string) => {
      const span = playedSpan(session.state, layer(id), 10);
      return span ? [span.start, span.end] : null;
    };
    expect(['new', 'a', 'b', 'c'].map(spanOf)).toEqual([[3.5, 4.5], seen, seen, outer]);
    savable(session.state);
  },
);

test('a group of which the start is cut off may grow into the next clip, with an effect at its former start', () => {
  openProject([clip('a', 0, 4), clip('b', 0, 4), clip('next', 5, 6)]);
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  layer('next').trackId = layer('g').trackId!;
  placeEffect(session.state, layer('g'), presetEffect('float'), { at: 0, span: 2 });
  recordEdit();
  layer('g').timing = { start: 1, end: 8 };
  expect(recordEdit(), messages.at(-1)).toBe(true);
  const { effects } = session.state.tracks!.find(({ id }) => id === layer('g').trackId)!.effectTracks![0]!;
  expect(layer('g').trackId).not.toBe(layer('next').trackId);
  expect(effects).toMatchObject([{ start: 1, end: 2 }]);
  savable(session.state);
});

test('a film that is cut inside its trimmed group stays as long as it was seen', () => {
  openProject([
    clip('a', 0, 20, { video: { duration: 60, start: 0, end: 20, speed: 1, loop: false } as never }),
    clip('b', 0, 20),
  ]);
  panels.stage = blindStage();
  pick('a', 'b');
  makeGroup();
  const group = session.selectedId!;
  layer(group).timing = { start: 0, end: 8 };
  recordEdit();
  session.expandedGroups.add(group);
  select('a');
  session.frame = 90;
  splitAtPlayhead();
  expect([layer('a').timing, layer(group).timing]).toEqual([
    { start: 0, end: 3 },
    { start: 0, end: 8 },
  ]);
});

test.each([
  ['with the group dissolved', ungroup],
  ['taken out of the group', () => relocateMembers(['title'], null)],
])('a title of a cut group counts to the same number as before %s', (_, leave) => {
  const text = normalizeText({ content: '1', count: { to: 100 } });
  openProject([clip('title', 0, 8, { text }), clip('b', 0, 8)]);
  createGroup(session.state, ['title', 'b'], { id: 'g' });
  recordEdit();
  select('g');
  session.frame = 90;
  splitAtPlayhead();
  select('g');
  leave();
  expect(layer('title')).toMatchObject({ timing: { start: 0, end: 3 }, motion: { before: 0, after: 5 } });
});

test('a group that lies before the timeline inside of another one stays there when its members change', () => {
  const early = { start: -5, end: -2, preRoll: true } as const;
  openProject([
    clip('outer', 0, 5, { group: true }),
    clip('inner', 0, 5, { group: true, groupId: 'outer', timing: early }),
    clip('a', 0, 5, { groupId: 'inner', timing: early }),
    clip('b', 0, 5, { groupId: 'outer', timing: early }),
  ]);
  panels.stage = blindStage();
  layer('a').timing = { ...early, start: -4 };
  recordEdit();
  expect(layer('inner').timing).toEqual(early);
  savable(session.state);

  session.expandedGroups = new Set(['outer', 'inner']);
  pick('inner', 'b');
  makeGroup();
  expect(messages.at(-1)).toBe('타임라인이 시작하기 전에 시작하는 클립은 묶을 수 없습니다.');
});

test('groups that are picked together are dissolved together', () => {
  session.state.layers.push(clip('d', 0, 5, at(0, 0)));
  const groups = [
    ['a', 'b'],
    ['c', 'd'],
  ].map((ids) => {
    pick(...ids);
    makeGroup();
    return session.selectedId!;
  });
  pick(...groups);
  ungroup();
  expect(session.state.layers.some(isGroup)).toBe(false);
  savable(session.state);
});

test('members leave one level at a time', () => {
  pick('a', 'b');
  makeGroup();
  const inner = session.selectedId!;
  pick(inner, 'c');
  makeGroup();
  const outer = session.selectedId!;
  session.expandedGroups = new Set([inner, outer]);
  session.selectedId = 'a';
  ungroup();
  expect([parentOf('a'), parentOf('b'), parentOf(inner)]).toEqual([outer, inner, outer]);
  ungroup();
  expect(parentOf('a')).toBeUndefined();
  savable(session.state);
});

test('members that leave a group together keep their own sizes', () => {
  layer('b').placement.scale = 0.4;
  pick('a', 'b');
  makeGroup();
  const group = session.selectedId!;
  layer(group).placement.scale = 0.5;
  session.expandedGroups = new Set([group]);
  pick('a', 'b');
  // The key is pressed where the focus is, which may be in the inspector.
  session.bulkEdit = 'clip';
  ungroup();
  expect(['a', 'b'].map((id) => layer(id).placement.scale)).toEqual([0.05, 0.2]);
});

test('an empty group starts on a frame, also inside another one, and takes clips and tracks', () => {
  makeEmptyGroup(2.345);
  const group = session.selectedId!;
  expect(layer(group).timing!.start).toBeCloseTo(70 / 30, 6);
  expect(layer(group).timing!.end).toBeCloseTo(70 / 30 + 5, 6);
  makeEmptyGroup(3, group);
  const inner = session.selectedId!;
  expect(parentOf(inner)).toBe(group);

  addInnerTrack(group, 'audio');
  const added = session.state.tracks!.find(({ id }) => id === session.selectedTrackId);
  expect(added).toMatchObject({ groupId: group, kind: 'audio', name: '오디오 트랙 6' });

  const targets = (id: string) =>
    (groupTargets([id]).slice(1) as MenuCommand[]).map(({ label, description }) => [label, description]);
  // Only where names don't tell them apart.
  const times = ['3초 ~ 8초', '2.33초 ~ 8초'];
  expect(targets('c')).toEqual(times.map((time) => ['그룹', time]));
  expect([targets(inner), targets(group)]).toEqual([[['그룹', undefined]], []]);
  relocateMembers(['c'], inner);
  expect(parentOf('c')).toBe(inner);
  savable(session.state);
  const steps = session.historyIndex;
  relocateMembers([group], inner);
  expect([session.historyIndex, messages.at(-1)]).toEqual([steps, 'A group cannot contain itself']);
});

test('a track offers to move into a group only when there is one', () => {
  const offer = () => {
    let entries: MenuCommand[] = [];
    panels.menu = { open: (_x: number, _y: number, all: MenuCommand[]) => (entries = all) } as never;
    const track = session.state.tracks!.find(({ id }) => id === layer('a').trackId)!;
    innerTrackMenu(track, { preventDefault() {}, stopPropagation() {}, view: { document: {} } } as never);
    return entries.find(({ label }) => label === '트랙을 그룹으로 이동…')!.disabled;
  };
  expect(offer()).toBe('옮겨 넣을 그룹이 없습니다.');
  makeEmptyGroup(0);
  expect(offer()).toBe(false);
});

test('without a GPU there are no groups', () => {
  panels.stage = blindStage(false);
  pick('a', 'b');
  makeGroup();
  expect(messages.at(-1)).toBe('그룹 합성에는 WebGL2가 필요합니다.');
  expect(session.state.layers).toHaveLength(3);
});

test('picked clips line up, turn and mirror as one piece', () => {
  layer('a').placement.rotation = 30;
  pick('a', 'b', 'c');
  alignClips('left');
  // The turned clip is the leftmost: its edge has come to the canvas's.
  const [[left], [middle], [right]] = places() as [number[], number[], number[]];
  expect([left! < -570, middle! - left!, right! - left!]).toEqual([true, 300, 200]);
  alignClips('centerX');
  alignClips('top');
  const placed = places();
  const turns = () => session.state.layers.map(({ placement }) => placement.rotation ?? 0);
  // As a button of the inspector does it, whose other edits reach all picked clips alike.
  session.bulkEdit = 'clip';
  turnPicked(90);
  expect(turns()).toEqual([120, 90, 90]);
  for (const degrees of [90, -90, -90]) turnPicked(degrees);
  expect(turns()).toEqual([30, 0, 0]);
  mirrorPicked('x');
  expect(places()).not.toEqual(placed);
  mirrorPicked('x');
  expect(places()).toEqual(placed);
  savable(session.state);
});

test('what effects have carried away lines up, turns and mirrors where it is seen', () => {
  const move = { ...presetEffect('move'), moveAngle: 0, moveDistance: 100 };
  const zoom = { ...presetEffect('zoom'), zoomFrom: 2, zoomTo: 2, zoomAnchor: 'top-left' } as const;
  for (const effect of [move, zoom]) placeEffect(session.state, layer('a'), effect, { span: 2 });
  session.frame = 30;
  const seen = () => ['a', 'b'].map((id) => effPlacement(layer(id)));
  pick('a');
  alignClips('center');
  expect(seen()[0]).toMatchObject({ x: expect.closeTo(0), y: expect.closeTo(0), scale: 0.2 });

  pick('a', 'b');
  const [a, b] = seen() as [Placement, Placement];
  const apart = Math.hypot(b.x - a.x, b.y - a.y);
  turnPicked(90);
  mirrorPicked('y');
  const [turnedA, turnedB] = seen() as [Placement, Placement];
  expect(Math.hypot(turnedB.x - turnedA.x, turnedB.y - turnedA.y)).toBeCloseTo(apart);
  savable(session.state);
});

test('the members of a turning group stay where they are seen, whichever part of it shows', () => {
  pick('a', 'b');
  makeGroup();
  const group = layer(session.selectedId!);
  for (const effect of [{ ...presetEffect('rotate'), rotateTo: 90 }, presetEffect('frameZoom')]) {
    placeEffect(session.state, group, effect, { span: 2 });
  }
  const seen = () =>
    [0, 30, 59].map((frame) => [...sceneLayerAt(sceneFrame(session.state, frame), 'a')!.matrix]);
  const before = seen().map((matrix) => matrix.map((value) => expect.closeTo(value, 2)));
  const showPart = keepFraming(group);
  for (const way of [-500, -200]) {
    const whole = { placement: { x: 0, y: 0, scale: 1 }, frame: null };
    const { placement, frame } = resizeGroupFrame(whole, 'e', way, 0, session.state);
    showPart(group, frame);
    group.placement = placement;
    expect(seen()).toEqual(before);
  }
  resetPlacement(group);
  expect(seen()).toEqual(before);
  savable(session.state);
});

test('an outline is where the picture is that it follows', () => {
  const size = layer('b').dimensions;
  const paths = [[[0, 0], [9, 0], [0, 9]]]; // biome-ignore format: one line
  layer('b').shape = normalizeShape({ type: 'path', paths, ...size });
  layer('b').followContour = { sourceId: 'a', threshold: 8, tolerance: 1 };
  pick('a', 'b');
  alignClips('centerX');
  expect(layer('a').placement.x).toBeCloseTo(0);
  expect(effPlacement(layer('b'))).toEqual(layer('a').placement);
});

test('what moves into a group inside a closed one stays in sight', () => {
  makeEmptyGroup(0);
  const outer = session.selectedId!;
  makeEmptyGroup(0, outer);
  const inner = session.selectedId!;
  session.expandedGroups.clear();
  relocateMembers(['a'], inner);
  expect(clipsInSight()).toContain(layer('a'));
});

test('while the timeline shows one scene, a track moves into a group without what others have on it', () => {
  const scenes = ['s', 'z'].map((id, index) => ({ id, name: id, start: index * 4, end: index * 4 + 4 }));
  const onRow = { trackId: 'row' };
  const inScene = { sceneId: 's' };
  openProject(
    [
      clip('a', 0, 2, { ...onRow, ...inScene }),
      clip('out', 4, 6, { ...onRow, sceneId: 'z' }),
      ...['c', 'd'].map((id) => clip(id, 0, 2, inScene)),
    ],
    { scenes },
  );
  createGroup(session.state, ['c', 'd'], { id: 'g' });
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  relocateMembers(['row'], 'g', true);
  expect([parentOf('a'), parentOf('out'), layer('out').trackId]).toEqual(['g', undefined, 'row']);
});

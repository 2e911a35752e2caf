/*
 * Drives the selection commands on the one shared `session` and reads back what is picked, for
 * clips, for effect ranges and for joint drags in time. Each test starts from a freshly opened
 * project; a plain pick comes first, since extending by Ctrl or Shift builds on it. Some tests
 * write to `session` directly, to stand for an undo or a command that changed the selection behind
 * the back of the picked sets. `timeGroup` then turns `session.timePick` into the clips, limits
 * and snapping targets of a drag.
 */
import { beforeEach, expect, test } from 'vitest';
import { WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { commit } from './history/history.ts';
import { panels, type SceneLaneHandle, type TimelineHandle } from './panels.ts';
import { syncControls } from './refresh.ts';
import {
  clearSelection,
  pickEffect,
  rangeEffect,
  rangeSelect,
  seedTimePick,
  select,
  selectAlone,
  timePickSize,
  toggleEffect,
  toggleMulti,
} from './selection.ts';
import { effectSelection, selectionSet } from './selection-sets.ts';
import { session } from './session.ts';
import { clip, layer, messages, openProject, track } from './testing.ts';
import { timeGroup } from './time-group.ts';

const sound = (id: string, start: number, end: number) =>
  clip(id, start, end, { src: WAV, video: { duration: 60 } as never });

beforeEach(() => {
  openProject([clip('a', 0, 2), clip('b', 1, 3), clip('c', 2, 5), clip('far', 8, 9), sound('s', 0, 4)]);
  panels.timeline = {
    toggleGroup(id: string) {
      // `delete` answers false when the group was not expanded, and only then is it added. The
      // flip must really happen here, because whether a group counts as closed is read from
      // `session.expandedGroups`.
      if (!session.expandedGroups.delete(id)) session.expandedGroups.add(id);
    },
    deselectScene() {},
    rememberExpanded() {},
    render() {},
  } as unknown as TimelineHandle;
});

test('Ctrl extends a plain pick; taking the primary out leaves the later one', () => {
  select('a');
  expect(selectionSet()).toEqual([]);
  toggleMulti('b');
  toggleMulti('c');
  expect([selectionSet(), session.selectedId]).toEqual([['a', 'b', 'c'], 'c']);
  // Taking out c, the primary, hands that role to b, the later of the two that remain, and the
  // selected track follows it.
  toggleMulti('c');
  expect([selectionSet(), session.selectedId, session.selectedTrackId]).toEqual([['a', 'b'], 'b', 'b']);
  toggleMulti('s');
  expect(messages.at(-1)).toBe('음성 클립은 함께 선택할 수 없습니다.');
  expect(selectionSet()).toEqual(['a', 'b']);
  // Undo, or a command, changed the primary clip: the set is gone.
  session.selectedId = 'c';
  // Reading the set checks that the primary is still in it: c is not among a and b, so the set is
  // emptied for good, not just hidden.
  expect(selectionSet()).toEqual([]);
});

test('Shift picks a rectangle of tracks and time, always from the same corner', () => {
  select('a');
  rangeSelect('c');
  expect(selectionSet()).toEqual(['a', 'b', 'c']);
  // The corner stays at a although c has become the primary. Had it moved along, this would pick b
  // and c.
  rangeSelect('b');
  expect([selectionSet(), session.selectedId]).toEqual([['a', 'b'], 'b']);
  rangeSelect('s');
  expect(messages.at(-1)).toBe('음성 클립은 함께 선택할 수 없습니다.');
});

test('how many clips are selected is said for as long as they are', () => {
  select('a');
  rangeSelect('c');
  syncControls();
  expect(messages.at(-1)).toBe('클립 3개를 선택했습니다.');
  select('b');
  expect(messages.at(-1)).toBe('');
});

test.each([
  ['a gap was closed to microseconds', 10 / 3, 3.333334],
  ['a clip was put on the nearest frame after a change of the frame rate', 42 / 24, 42.4 / 24],
])('Shift leaves out what only meets the rectangle, also where %s', (_, next, end) => {
  // In the first row `next` starts about 0.7 microseconds before b ends, in the second 0.4 of a
  // frame (42 against 42.4 at 24 fps). A plain comparison of times would count both as
  // overlapping.
  openProject([clip('a', 0, 1), clip('next', next, 5), clip('b', 1, end)], { fps: 24 });
  select('a');
  rangeSelect('b');
  expect(selectionSet()).toEqual(['a', 'b']);
});

test('Shift picks nothing that the timeline hides', () => {
  const scene = { id: 'scene', name: 'scene', start: 0, end: 9 };
  openProject(
    [
      clip('a', 4, 5, { sceneId: 'scene' }),
      clip('film', 0, 8.5, { sceneId: 'scene' }),
      clip('title', 0, 1, { sceneId: 'scene' }),
      clip('other', 4, 9),
      clip('z', 6, 7, { sceneId: 'scene' }),
    ],
    { scenes: [scene] },
  );
  // Both ranges lie at 5 to 6, inside the time from 4 to 7 that is picked below, so only being
  // hidden can keep them out.
  for (const id of ['film', 'other']) addRange(id, `of-${id}`, 5, 6);
  createGroup(session.state, ['film', 'title'], { id: 'g' });
  commit();
  // The group ends before its film does.
  layer('g').timing = { start: 0, end: 2 };
  commit();
  select('a');
  rangeSelect('z');
  // The film spans the whole rectangle by its own times but sits in a closed group, and the group
  // itself ends at 2. The clip `other` belongs to no scene and drops out only once one scene is
  // shown alone.
  expect(selectionSet()).toEqual(['a', 'other', 'z']);
  // Nor does anything click onto it.
  session.timePick.clips = new Set(['a', 'z']);
  expect(timeGroup().targets).not.toContain(8.5);
  panels.sceneLane = { activeId: 'scene', deselect() {} } as unknown as SceneLaneHandle;
  rangeSelect('z');
  expect(selectionSet()).toEqual(['a', 'z']);

  addRange('a', 'of-a', 4, 5);
  addRange('z', 'of-z', 6, 7);
  pickEffect('of-a');
  rangeEffect(key('z', 'of-z'));
  expect(effectSelection()).toEqual([key('a', 'of-a'), key('z', 'of-z')]);
});

test('a closed group is picked as one; picking a member folds every other group', () => {
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  createGroup(session.state, ['c', 'far'], { id: 'h' });
  commit();
  select('a');
  expect(session.selectedId).toBe('g');
  session.expandedGroups = new Set(['g', 'h']);
  select('a');
  expect([session.selectedId, [...session.expandedGroups]]).toEqual(['a', ['g']]);
  // A group that is picked takes its members along.
  toggleMulti('g');
  toggleMulti('h');
  expect(selectionSet()).toEqual(['g', 'h']);
  // The result says whether there was anything to clear, so a second call answers false. Clearing
  // also folds the groups.
  expect([clearSelection(), session.expandedGroups.size]).toEqual([true, 0]);
  expect(clearSelection()).toBe(false);
});

/**
 * Writes straight into the live document without a commit. The range goes to the first lane of the
 * clip's track, made only if there is none, so `key` fits only while that lane was made for the
 * same clip.
 */
function addRange(clipId: string, id: string, start: number, end: number): EffectSegment {
  const range = { id, clipId, start, end, effect: presetEffect('float'), enabled: true };
  const { effectTracks } = track(layer(clipId).trackId!);
  effectTracks![0] ??= { id: `lane-${clipId}`, name: 'lane', effects: [] };
  effectTracks![0].effects.push(range);
  return range;
}

/** A range on the lane that `addRange` makes. */
const key = (clipId: string, id: string) => `${layer(clipId).trackId}/lane-${clipId}/${id}`;

test('effect ranges are picked one by one and as a rectangle, also where lanes use the same ids', () => {
  addRange('a', 'e1', 0, 1);
  addRange('a', 'e2', 1, 2);
  addRange('c', 'e1', 2, 5);
  addRange('far', 'e2', 8, 9);
  const [first, second, third] = [key('a', 'e1'), key('a', 'e2'), key('c', 'e1')];
  const selected = () => [session.selectedId, session.selectedEffectId];
  pickEffect(first);
  expect([selected(), session.selectionKind]).toEqual([['a', 'e1'], 'effect']);
  toggleEffect(third);
  expect([effectSelection(), selected()]).toEqual([
    [first, third],
    ['c', 'e1'],
  ]);
  toggleEffect(first);
  expect(selected()).toEqual(['c', 'e1']);
  // The corner is now the third range, so the rectangle runs from 1 to 5. The first range ends at
  // 1, only touches it and stays out.
  rangeEffect(second);
  expect([effectSelection(), selected()]).toEqual([
    [second, third],
    ['a', 'e2'],
  ]);
  // With both ranges taken out no effect is selected, but the clip of the last one, c, stays
  // selected.
  toggleEffect(second);
  toggleEffect(third);
  expect(selected()).toEqual(['c', null]);
});

test('a joint drag stops at the first neighbour that stays, and ranges stay on clips that stay', () => {
  openProject([
    clip('a', 1, 2, { trackId: 't' }),
    clip('next', 4, 6, { trackId: 't' }),
    clip('b', 3, 5),
    clip('c', 0, 8),
  ]);
  addRange('a', 'of-a', 1, 2);
  addRange('c', 'of-c', 2, 7.5);
  session.timePick.clips = new Set(['a', 'b']);
  session.timePick.effects = new Set([key('a', 'of-a')]);
  // Clip a can go back 1 second to zero and forward 2, from its end at 2 to `next` at 4. Its own
  // range is not listed, since it travels with the clip.
  expect(timeGroup()).toMatchObject({ lo: -1, hi: 2, count: 2, effects: [] });
  session.timePick.effects.add(key('c', 'of-c'));
  const plan = timeGroup();
  const effects = [{ key: key('c', 'of-c'), start: 2, end: 7.5 }];
  // Clip c stays, so its range must remain within it: from 7.5 to the clip's end at 8 leaves 0.5,
  // which is now the tightest limit.
  expect(plan).toMatchObject({ lo: -1, hi: 0.5, count: 3, effects });
  expect(plan.clips[0]!.original).toEqual(layer('a'));
  expect(plan.targets).toEqual(expect.arrayContaining([0, 4, 6, 8]));
  // The end of a range that is being dragged is no target for the drag itself.
  expect(plan.targets).not.toContain(7.5);
});

test('a group that is picked with one of its members takes both along, past their neighbours inside', () => {
  openProject([clip('a', 1, 2, { trackId: 't' }), clip('next', 2, 4, { trackId: 't' }), clip('b', 1, 3)]);
  createGroup(session.state, ['a', 'next'], { id: 'g' });
  commit();
  addRange('a', 'of-a', 1, 2);
  session.timePick.clips = new Set(['g', 'a', 'b']);
  session.timePick.effects = new Set([key('a', 'of-a')]);
  const plan = timeGroup();
  // The group already carries a, so a is not moved a second time, nor is the range on it.
  expect(plan.clips.map(({ id }) => id).sort()).toEqual(['b', 'g']);
  expect(plan).toMatchObject({ lo: -1, count: 2, effects: [] });
  // Inside the group `next` begins right where a ends; counted as a neighbour it would leave no
  // room at all.
  expect(plan.hi).toBeGreaterThan(100);
});

test('what was picked plainly moves along once more is picked', () => {
  select('a');
  seedTimePick();
  expect([...session.timePick.clips]).toEqual(['a']);
  session.timePick.clips.add('b');
  toggleMulti('b');
  // Seeding again keeps what the pick already holds, as its primary b is part of it.
  seedTimePick();
  expect([...session.timePick.clips]).toEqual(['a', 'b']);
  // It ends with another selection, as after undo.
  session.selectedId = 'c';
  expect(timePickSize()).toBe(0);
});

test('who selects one of several picked clips alone no longer moves the others', () => {
  // Makes b the primary beforehand, so selecting b leaves `selectedId` unchanged. The commands
  // must end the joint pick themselves, as a comparison with the primary would notice nothing.
  const pickBoth = () => {
    session.timePick.clips = new Set(['a', 'b']);
    session.selectedId = 'b';
    expect(timePickSize()).toBe(2);
  };
  pickBoth();
  select('b');
  expect(timePickSize()).toBe(0);
  pickBoth();
  selectAlone(layer('b'));
  expect(timePickSize()).toBe(0);
});

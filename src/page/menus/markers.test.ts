/*
 * Tests markers and transitions through the commands of their menus, without a page: a menu is
 * built as plain entries, one is picked by its label and run, and the session is read afterwards.
 * Refusals are checked by the message or by the reason that a disabled command gives. Every test
 * starts from the same small project, and several open another one in its place. Many cases sit
 * right at a limit, such as half a frame or two clips that just touch.
 */
import { beforeEach, expect, test } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { MenuCommand, MenuEntry } from '../kit/menu/menu-entry.ts';
import { jumpToMarker } from '../session/commands/clip-commands.ts';
import { session } from '../session/session.ts';
import { clip, layer, messages, openProject, track } from '../session/testing.ts';
import { markerMenu, rulerMenu, toggleMarkerAtPlayhead } from './markers.ts';
import { transitionMenu, transitionProblem, transitionSource } from './transition-menu.ts';

/**
 * Skips separators and titles, which have no label. The label must match to the letter; if none
 * does, the result is undefined and the test fails at its first use.
 */
const command = (entries: readonly MenuEntry[], label: string) =>
  entries.find((entry): entry is MenuCommand => entry !== '-' && 'label' in entry && entry.label === label)!;
/**
 * Undefined, not an empty list, when the project has no markers.
 */
const markers = () => session.state.markers?.map(({ time }) => time);

// Clips a (0–2) and b (4–6) share a track; c (1–5) lies on its own and overlaps both.
beforeEach(() => {
  openProject([clip('a', 0, 2), clip('b', 4, 6, { trackId: 'a' }), clip('c', 1, 5)], {
    durationInFrames: 300,
  });
});

test('the key sets a marker, or takes the one within half a frame', () => {
  command(rulerMenu(1.013), '여기에 마커 추가').run();
  // Frame 30 is second 1, so half a frame is about 0.0167 s. The marker at 1.013 is near enough
  // and gets removed; the one at 1.02 isn't, so a new one is set at 1 beside it.
  session.frame = 30;
  toggleMarkerAtPlayhead();
  expect(markers()).toBeUndefined();
  command(rulerMenu(1.02), '여기에 마커 추가').run();
  toggleMarkerAtPlayhead();
  expect(markers()).toEqual([1, 1.02]);
});

test('after a change of the frame rate the key takes the marker to which the playhead has jumped', () => {
  // At 60 frames per second these times fall on frames 12.5, 122.5 and 482.5. The playhead can
  // only stand on a whole frame, so it ends up exactly half a frame away, where rounding errors
  // could decide.
  for (const time of [5 / 24, 49 / 24, 193 / 24]) {
    openProject([clip('a', 0, 20)], { fps: 60, markers: [{ id: 'm', time }] });
    jumpToMarker('m');
    toggleMarkerAtPlayhead();
    expect(markers(), `${time}`).toBeUndefined();
  }
});

test('a clip moves to a marker past others, but never onto one', () => {
  const move = (time: number) =>
    command(markerMenu({ id: 'm', time }), '선택한 클립을 이 마커로 옮기기').run();
  session.selectedId = null;
  expect(command(markerMenu({ id: 'm', time: 0 }), '선택한 클립을 이 마커로 옮기기').disabled).toBeTruthy();
  session.selectedId = 'a';
  // The clip is 2 seconds long and would cover 3–5, which runs into b at 4. At 6 it begins just
  // where b ends, which is allowed.
  move(3);
  expect(messages.at(-1)).toBe('그 자리에 다른 클립이 있어 옮길 수 없습니다.');
  expect(layer('a').timing).toEqual({ start: 0, end: 2 });
  move(6);
  expect(layer('a').timing).toEqual({ start: 6, end: 8 });

  // A film with its sound is a group.
  openProject([clip('photo', 0, 2), clip('film', 4, 6, { trackId: 'photo', group: true })]);
  // Groups block a place like other clips: 3–5 would run into the film at 4.
  session.selectedId = 'photo';
  move(3);
  expect(layer('photo').timing).toEqual({ start: 0, end: 2 });
});

test('a clip takes over from the latest one that it overlaps', () => {
  // Clip a is the first and has nothing before it. At 4, where b begins, a is long over and only c
  // still runs.
  expect(transitionSource(layer('a'))).toBeUndefined();
  expect(transitionSource(layer('c'))?.id).toBe('a');
  expect(transitionSource(layer('b'))?.id).toBe('c');
  command(transitionMenu(layer('b')), '디졸브').run();
  expect(layer('b').transitionIn).toEqual({ from: 'c', type: 'dissolve' });
  // Built again, since the check mark is settled when the menu is made.
  const menu = transitionMenu(layer('b'));
  expect(command(menu, '디졸브').checked).toBe(true);
  command(menu, '트랜지션 해제').run();
  expect(layer('b').transitionIn).toBeUndefined();
});

test('a picture never takes over from a title that lies over the cut, a title does from the title before it', () => {
  const text = normalizeText({ content: 'To the sea' });
  openProject([
    ...[clip('road', 0, 3), clip('sea', 2, 6), clip('photo', 5.5, 8)],
    ...[clip('first', 1, 4, { text }), clip('second', 3.5, 5.8, { text })],
  ]);
  // The photo starts at 5.5, while the second title still runs, and yet takes over from the sea.
  // The second title passes over the sea, though that began later than the first title.
  const sources = ['sea', 'photo', 'first', 'second'].map((id) => transitionSource(layer(id))?.id);
  expect(sources).toEqual(['road', 'sea', 'road', 'first']);
  // With the first title hidden, the second turns to the picture below it.
  track('first').visible = false;
  expect(transitionSource(layer('second'))?.id).toBe('sea');
});

test('after a change of the frame rate no clip takes over from one that it only meets', () => {
  // Clip a ends at frame 42.4 and b starts at frame 42. An overlap of 0.4 frames, less than half
  // of one, counts as merely meeting.
  openProject([clip('a', 0, 42.4 / 24), clip('b', 42 / 24, 4)], { fps: 24 });
  expect(transitionProblem(layer('b'))).toBe('먼저 앞 클립과 겹치게 위 트랙에 놓으세요');
});

test('a clip without an end of its own can be taken over from', () => {
  // The null end lets a run on past the start of b at 1, so the two overlap.
  openProject([clip('a', 0, null), clip('b', 1, 3)], { durationInFrames: 150 });
  command(transitionMenu(layer('b')), '위로 밀어내기').run();
  expect(layer('b').transitionIn?.from).toBe('a');
});

test('inside of a group a clip can be taken over from that starts before the timeline', () => {
  const early = { start: -1, end: 2, preRoll: true } as const;
  openProject([
    clip('g', 0, 4, { group: true }),
    clip('a', 0, 2, { groupId: 'g', timing: early }),
    clip('b', 1, 4, { groupId: 'g' }),
  ]);
  // The command may change b only: the start of a at -1 and its preRoll must still be there in
  // what gets saved.
  command(transitionMenu(layer('b')), '디졸브').run();
  expect(savable(session.state).layers.find(({ id }) => id === 'a')!.timing).toEqual(early);
});

test('beside a video with sound, which is a group, a clip is told of the effect that does it', () => {
  // Clip a is itself a group and b overlaps it, so both are pointed to the effect. Clip c overlaps
  // nothing and gets the usual advice.
  openProject([clip('a', 0, 2, { group: true }), clip('b', 1, 3), clip('c', 4, 5)], {
    durationInFrames: 150,
  });
  const effect = expect.stringContaining('“트랜지션 인” 효과');
  expect(['a', 'b', 'c'].map((id) => transitionProblem(layer(id)))).toEqual([
    effect,
    effect,
    '먼저 앞 클립과 겹치게 위 트랙에 놓으세요',
  ]);
});

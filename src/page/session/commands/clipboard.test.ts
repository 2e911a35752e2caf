/*
 * Runs copying, cutting, pasting and duplicating against a small project and checks the document,
 * the selection and the status text that result. Fresh clips come before each test, but the
 * clipboard and the copy marks are module state that outlives a project, so a test must copy
 * before it relies on what a paste brings. Selections are made through the selection functions or
 * written straight into the session, whose kind decides whether a range, an asset or clips are
 * copied.
 */
import { beforeEach, expect, test } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import type { EffectTrack } from '#core/records/effects.ts';
import { fileSignature, isOwnPaste } from '../../menus/system-clipboard.ts';
import { commit } from '../history/history.ts';
import { type LibraryHandle, panels } from '../panels.ts';
import { clearSelection, select, toggleMulti } from '../selection.ts';
import { clipsInSight } from '../selection-sets.ts';
import { active, session } from '../session.ts';
import { clip, layer, messages, openProject, track } from '../testing.ts';
import { timeGroup } from '../time-group.ts';
import { clipboardKind, copySelection, duplicateSelection, pasteClipboard } from './clipboard.ts';
import { marks } from './copy-mark.ts';

/**
 * The ids are fixed because pickRange names this lane and this effect by them.
 */
const lane = (clipId: string, start: number, end: number | null): EffectTrack => ({
  id: 'lane',
  name: 'Loops',
  effects: [
    { id: 'shake', clipId, start, end, enabled: true, effect: { ...defaultEffect(), preset: 'shake' } },
  ],
});

beforeEach(() => {
  openProject([clip('a', 0, 3), clip('b', 0, 2)], {
    durationInFrames: 300,
    tracks: [
      { id: 'a', name: 'Front', effectTracks: [lane('a', 1, 2)] },
      { id: 'b', name: 'Back', effectTracks: [] },
    ],
  });
});

/**
 * The kind matters as much as the ids: copySelection looks for a range only while it is 'effect',
 * and would otherwise take the selected clip.
 */
function pickRange(): void {
  Object.assign(session, {
    selectedId: 'a',
    selectedTrackId: 'a',
    selectedEffectTrackId: 'lane',
    selectedEffectId: 'shake',
    selectionKind: 'effect',
  });
}

// Clip a fills 0 to 3, so a paste at 1 lands at 3. Its effect keeps its distance of 1 second from
// the clip's start and so begins at 4.
test('clips are pasted behind what takes their place, with their effects', () => {
  select('a');
  copySelection();
  pasteClipboard({ at: 1 });
  expect(active()).toMatchObject({ trackId: 'a', timing: { start: 3, end: 6 } });
  expect(track('a').effectTracks!.flatMap(({ effects }) => effects.map(({ start }) => start))).toEqual([
    1, 4,
  ]);
  expect(messages.at(-1)).toBe('1.00초가 차 있어서 바로 뒤 3.00초에 붙여 넣었습니다 (Front).');
  // Copying commits nothing, so the paste alone adds to the entry that the opened project has.
  expect(session.history).toHaveLength(2);
  // The clipboard keeps what it holds.
  pasteClipboard({ at: 7 });
  expect(active()!.timing).toEqual({ start: 7, end: 10 });
  // The row of the new clip is the tall one.
  pasteClipboard({ at: 7, track: 'b' });
  expect(session).toMatchObject({ selectedTrackId: 'b', rowSelTrackId: 'b' });
});

// The clip ends at 1.775 seconds, between two frames. The copy has to start there within the
// tolerance of leastOverlap, or the message would claim that the place was taken.
test('after a change of the frame rate nothing is said to be taken where a copy meets its original', () => {
  openProject([clip('a', 0, 42.6 / 24)], { fps: 24 });
  select('a');
  duplicateSelection();
  expect(active()!.timing!.start).toBeCloseTo(42.6 / 24, 9);
  expect(messages.at(-1)).toBe('클립 1개를 a의 1.78초에 붙여 넣었습니다.');
});

// Only the member is on the clipboard, not its group, so pasteInto doesn't filter the copy out and
// selects it.
test('a clip that is pasted into the closed group it came from is seen there', () => {
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  commit();
  session.expandedGroups.add('g');
  select('a');
  copySelection();
  clearSelection();
  pasteClipboard({ at: 1 });
  expect(active()!.groupId).toBe('g');
  expect(clipsInSight()).toContain(active());
});

test('the copies of several clips are dragged along the timeline together', () => {
  select('a');
  toggleMulti('b');
  duplicateSelection();
  expect(timeGroup().clips.map(({ id }) => id)).toEqual([...session.multiSelection]);
  expect(timeGroup().count).toBe(2);
});

// The range lasts 1 second and clip b ends at 2, so a paste at 5 is drawn back to 1, the latest
// start that fits.
test('an effect goes onto another clip, and keeps inside it', () => {
  pickRange();
  copySelection(true);
  expect(track('a').effectTracks![0]!.effects).toEqual([]);
  select('b');
  pasteClipboard({ at: 5 });
  const [pasted] = track('b').effectTracks!.flatMap(({ effects }) => effects);
  expect(pasted).toMatchObject({ clipId: 'b', start: 1, end: 2, effect: { preset: 'shake' } });
  expect(session).toMatchObject({ selectedId: 'b', selectedEffectId: pasted!.id, selectionKind: 'effect' });

  // It has to be null: with undefined the default would step in and take the selected clip b.
  pasteClipboard({ clip: null });
  expect(messages.at(-1)).toBe('효과를 붙여 넣을 클립을 선택하세요.');
});

// Duplicating an effect goes through the clipboard and replaces the copied clip there. Duplicating
// clips hands a payload of its own to pasteInto, so the effect is still held at the end.
test('duplicates of clips leave the clipboard alone, those of an effect take it', () => {
  select('b');
  copySelection();
  pickRange();
  duplicateSelection();
  expect(clipboardKind()).toBe('effect');
  expect(track('a').effectTracks![0]!.effects.map(({ start }) => start)).toEqual([1, 2]);
  select('a');
  session.selectionKind = 'clip';
  duplicateSelection();
  expect(active()!.timing).toEqual({ start: 3, end: 6 });
  expect(clipboardKind()).toBe('effect');
});

test('cutting several clips takes exactly them', () => {
  select('a');
  session.multiSelection = new Set(['a', 'b']);
  copySelection(true);
  expect(session.state.layers).toEqual([]);
  pasteClipboard({ at: 0 });
  expect(session.state.layers.map(({ name }) => name)).toHaveLength(2);
  expect(session.multiSelection.size).toBe(2);
});

test('an asset is placed by the library, and cutting it removes nothing', () => {
  const placed: unknown[] = [];
  const library: Partial<LibraryHandle> = { placeAsset: (...place) => placed.push(place), takeStage() {} };
  const cat = { id: 'cat', name: 'Cat', src: layer('a').src, dimensions: { width: 8, height: 8 } };
  openProject([clip('a', 0, 1)], { assets: [cat] });
  panels.library = library as LibraryHandle;
  Object.assign(session, { selectionKind: 'asset', selectedAssetId: 'cat' });
  copySelection(true);
  expect(session.state.assets).toHaveLength(1);
  pasteClipboard({ at: 2 });
  expect(placed).toEqual([['cat', { at: 2, auto: true }]]);

  // Another project doesn't have it.
  openProject([clip('a', 0, 1)], { assets: [] });
  // The clipboard still holds the id, but copied() finds no such asset in this project and gives
  // null, so the library isn't called again.
  pasteClipboard();
  expect([placed.length, messages.at(-1)]).toEqual([1, '붙여 넣을 내용이 없습니다. 먼저 복사하세요.']);
});

// The marks are set by hand here, so that the order of the two copies doesn't hang on how fast the
// clock ticks.
test('the newer of two copies wins: the editor’s, or files from elsewhere', () => {
  const picture = new File(['x'], 'photo.png', { type: 'image/png', lastModified: 1 });
  const signature = fileSignature([picture]);
  // Duplicating an effect leaves no mark.
  marks.token = '';
  pickRange();
  duplicateSelection();
  expect(isOwnPaste('', signature)).toBe(false);
  session.selectionKind = 'clip';
  select('a');
  copySelection();
  expect(isOwnPaste(marks.token, '')).toBe(true);
  expect(isOwnPaste('', signature)).toBe(false);
  // The picture was pasted; since then the editor copied, but its mark never reached the system.
  Object.assign(marks, { files: signature, filesAt: marks.copiedAt + 1 });
  expect(isOwnPaste('', signature)).toBe(false);
  // The same files now count as older: if the first copy was at 10, they came at 11 and this one
  // is at 12.
  marks.copiedAt = marks.filesAt + 1;
  expect(isOwnPaste('', signature)).toBe(true);
});

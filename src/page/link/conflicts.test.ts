/*
 * Checks the words and the frame by which a conflict is shown to the person. Labels, texts and the
 * preview frame are read from the shared session, so each of those tests calls openProject before
 * it asks. The last table hands both values straight to conflictValues and needs no project.
 */
import { expect, test } from 'vitest';
import type { StoredConflict } from '#core/desktop/project-service.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { conflictValues } from './conflict-value.ts';
import { conflictLabel, conflictTexts, previewFrame } from './conflicts.ts';

test('an effect is named after its clip, since many clips lie on one track', () => {
  const range = {
    id: 'shake',
    clipId: 'second',
    start: 2,
    end: 4,
    effect: { preset: 'shake' },
    enabled: true,
  };
  const lane = { id: 'lane', name: 'Effects', effects: [range as EffectSegment] };
  const clips = [clip('first', 0, 2, { trackId: 'row' }), clip('second', 2, 4, { trackId: 'row' })];
  openProject(clips, { tracks: [{ id: 'row', name: 'Row', effectTracks: [lane] }] });
  const path = ['tracks', 'row', 'effectTracks', 'lane', 'effects', 'shake', 'effect', 'speed'];
  const conflict: StoredConflict = { key: '', path, clipId: 'second', source: 'agent', at: '' };
  // With a clipId the second step is looked up among the layers, so "second" stands where the
  // track's name "Row" would.
  expect(conflictLabel(conflict)).toBe('second › Effects › 셰이크 › 효과 › 속도');
  // The person has deleted another one.
  const gone = {
    ...conflict,
    path: path.slice(0, 6).with(5, 'zoom'),
    theirs: { effect: { preset: 'zoom' } },
  };
  // No effect "zoom" is in the open document, so the last step takes its name from the preset in
  // theirs.
  expect(conflictLabel(gone)).toBe('second › Effects › 스케일');
});

test('clips that are the value itself are told by their names', () => {
  openProject([clip('title', 0, 4), ...['1', '2'].map((id) => clip(id, 0, 4, { name: `Box ${id}` }))]);
  const conflict: StoredConflict = { key: '', path: ['layers', 'title', 'groupId'], source: 'agent', at: '' };
  expect(conflictLabel(conflict)).toBe('title › 그룹');
  expect(conflictTexts({ ...conflict, mine: '1', theirs: '2' })).toEqual(['Box 1', 'Box 2']);
  // A missing id becomes null, which reads as "none" and not as a deletion.
  expect(conflictTexts({ ...conflict, mine: '1' })).toEqual(['Box 1', '없음']);
  const box = { ...clip('1', 0, 4), text: { content: 'Sea' } };
  // The effects are dropped before clips are compared, and the expected words leave out behind as
  // well: only the text tells the two apart.
  const kept = { ...box, text: { content: 'Sky' }, effects: [{ id: 'shake' }], behind: ['title'] };
  const texts = conflictTexts({ ...conflict, path: ['layers', '1'], mine: box, theirs: kept });
  expect(texts).toEqual(['텍스트 문구 Sea', '텍스트 문구 Sky']);
  const order = { ...conflict, path: ['layers', '$order'], mine: ['1', '2'], theirs: ['2', '1'] };
  expect([conflictLabel(order), ...conflictTexts(order)]).toEqual([
    '클립 › 순서',
    'Box 1, Box 2',
    'Box 2, Box 1',
  ]);
});

test.each([
  ['moved', { start: 1, end: 5 }, 15],
  ['made longer', { start: 0, end: 8 }, 135],
  ['trimmed', { start: 1, end: 4 }, 15],
])('a clip that the other side has %s is compared where only one shows it', (_, timing, frame) => {
  openProject([clip('title', 0, 4)], { durationInFrames: 300 });
  // At 30 frames a second this is second 2, where both sides show the clip, so the playhead can't
  // stay. Made longer, only 4 to 8 s differs: first frame 120, plus half a second, gives 135.
  session.frame = 60;
  const path = ['layers', 'title', '$times'];
  expect(previewFrame({ key: '', path, theirs: { timing }, source: 'agent', at: '' })).toBe(frame);
});

// Equal summaries fall back to the times, then to single fields. The two scenes both read as five
// settings, so their times are told and the colour goes unmentioned.
test.each([
  [{ start: 0, end: 4 }, { start: 0, end: 6 }, ['0–4초', '0–6초']],
  [
    { timing: { start: 1, end: 3 }, video: { start: 0, speed: 1 } },
    { timing: { start: 1, end: 3 }, video: { start: 2, speed: 2 } },
    ['미디어 시작 0, 미디어 속도 1', '미디어 시작 2, 미디어 속도 2'],
  ],
  [
    { id: 'a', name: 'Scene', start: 0, end: 4, color: 'red' },
    { id: 'a', name: 'Scene', start: 1, end: 4, color: 'blue' },
    ['0–4초', '1–4초'],
  ],
  [
    [{ time: 0 }, { time: 1, volume: 1 }],
    [{ time: 0 }, { time: 1, volume: 0.5 }],
    ['#2 볼륨 1', '#2 볼륨 0.5'],
  ],
  [{ name: 'sea.png', src: `media/${'0'.repeat(64)}.png` }, undefined, ['sea.png', '없음 (삭제)']],
  [{ name: 'sea.png', src: 'media/345e-891e4741.jpg' }, undefined, ['sea.png', '없음 (삭제)']],
  [{ name: 'Star', src: `media/${'0'.repeat(24)}.png` }, undefined, ['Star', '없음 (삭제)']],
])('%j and %j are told by what differs', (mine, theirs, texts) => {
  expect(conflictValues(mine, theirs)).toEqual(texts);
});

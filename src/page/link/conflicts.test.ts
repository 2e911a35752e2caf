import { expect, test } from 'vitest';
import type { StoredConflict } from '#core/desktop/project-service.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { conflictValues } from './conflict-value.ts';
import { conflictLabel, previewFrame } from './conflicts.ts';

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
  expect(conflictLabel(conflict)).toBe('second › Effects › 셰이크 › effect › speed');
});

test.each([
  ['moved', { start: 1, end: 5 }, 15],
  ['made longer', { start: 0, end: 8 }, 135],
  ['trimmed', { start: 1, end: 4 }, 15],
])('a clip that the other side has %s is compared where only one shows it', (_, timing, frame) => {
  openProject([clip('title', 0, 4)], { durationInFrames: 300 });
  session.frame = 60;
  const path = ['layers', 'title', '$times'];
  expect(previewFrame({ key: '', path, theirs: { timing }, source: 'agent', at: '' })).toBe(frame);
});

test.each([
  [{ start: 0, end: 4 }, { start: 0, end: 6 }, ['end 4', 'end 6']],
  [
    { timing: { start: 1, end: 3 }, video: { start: 0, speed: 1 } },
    { timing: { start: 1, end: 3 }, video: { start: 2, speed: 2 } },
    ['video start 0, video speed 1', 'video start 2, video speed 2'],
  ],
  [{ name: 'sea.png', src: `media/${'0'.repeat(64)}.png` }, undefined, ['sea.png', '없음 (삭제)']],
  [{ name: 'sea.png', src: 'media/345e-891e4741.jpg' }, undefined, ['sea.png', '없음 (삭제)']],
  [{ name: 'Star', src: `media/${'0'.repeat(24)}.png` }, undefined, ['Star', '없음 (삭제)']],
])('%j and %j are told by what differs', (mine, theirs, texts) => {
  expect(conflictValues(mine, theirs)).toEqual(texts);
});

/*
 * Compares finished sentences in Korean, English and Japanese. Each call names its language, so
 * the results don't depend on the current locale.
 */
import { expect, test } from 'vitest';
import { clipsLabel, movementSummary, rotationSummary, transitionLabel } from './editor-copy.ts';

// An unknown motion is worded like "slide", from or to the bottom, and an unknown language such as
// "fr" gets English.
test.each([
  ['slide-left', false, 'ko', '왼쪽으로 사라지기'],
  ['slide-top', false, 'ko', '위로 사라지기'],
  ['slide-top', true, 'ko', '위에서 나타나기'],
  ['slide-top', true, 'ja', '上からスライドイン'],
  ['pop', false, 'en', 'Pop out'],
  ['unknown', true, 'en', 'Slide in from the bottom'],
  ['fade', true, 'fr', 'Fade in'],
])('%s, entering %s, in %s', (motion, entering, language, text) => {
  expect(transitionLabel(motion, entering, language)).toBe(text);
});

test('a rotation is told with the right particle, number and ending', () => {
  const turn = { pivot: '이미지 밖의 점', clockwise: true, turns: 1, degrees: 360, duration: '2.00' };
  // 점 ends in a consonant, so the particle is 을.
  expect(rotationSummary({ ...turn, hold: true }, 'ko')).toBe(
    '이미지 밖의 점을 중심으로 시계 방향 1바퀴(360°)를 2.00초 동안 돕니다. 다 돈 뒤 그 각도로 멈춰 있어요.',
  );
  // 데 ends in a vowel, so the particle is 를.
  expect(rotationSummary({ ...turn, pivot: '이미지 가운데', hold: true }, 'ko')).toContain('가운데를 중심');
  // The pivot's name is lowercased because it stands inside the sentence.
  expect(rotationSummary({ ...turn, pivot: 'Image center', hold: false }, 'en')).toBe(
    'Rotate 1 turn clockwise (360°) around the image center over 2.00 s. Return to the previous angle when the effect ends.',
  );
});

test('moves and counts', () => {
  const move = { direction: 'Right', angle: 0, distance: 200, duration: '1.00', hold: false };
  expect(movementSummary(move, 'en')).toBe(
    'Move 200 px to the right (0°) over 1.00 s. Return to the previous position when the effect ends.',
  );
  // Zero takes the plural in English.
  expect([0, 1, 2].map((count) => clipsLabel(count, 'en'))).toEqual(['0 clips', '1 clip', '2 clips']);
});

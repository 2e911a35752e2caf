import { expect, test } from 'vitest';
import { type PressedKey, shortcutFor } from './shortcuts.ts';
import type { ZoomTarget } from './zoom-target.ts';

const plain = { metaKey: false, ctrlKey: false, altKey: false, shiftKey: false };
const ctrl = { ctrlKey: true };
const shift = { shiftKey: true };

test.each<[string, Partial<PressedKey>, ZoomTarget | null, string | null]>([
  // The browser zooms its page while neither area was used.
  ['=', ctrl, null, null],
  ['0', ctrl, null, null],
  ['=', ctrl, 'timeline', 'timelineIn'],
  ['-', { metaKey: true }, 'stage', 'stageOut'],
  ['0', ctrl, 'stage', 'stageFit'],
  ['=', {}, 'stage', null],
  ['G', { ...ctrl, ...shift }, null, 'ungroup'],
  ['z', ctrl, null, 'undo'],
  ['Z', { ...ctrl, ...shift }, null, 'redo'],
  ['s', ctrl, null, null],
  // A Korean input method writes another letter with the key M.
  ['ㅡ', { code: 'KeyM' }, null, 'marker'],
  ['F', { code: 'KeyF', ...shift }, null, 'present'],
  ['f', { code: 'KeyF', ...ctrl }, null, null],
  ['i', { code: 'KeyI', altKey: true }, null, null],
  // Digits take Shift on French keyboards.
  ['à', { code: 'Digit0', ...ctrl }, 'stage', 'stageFit'],
  ['я', { code: 'KeyZ', ...ctrl }, null, 'undo'],
  // A French keyboard has M and the comma elsewhere.
  ['m', { code: 'Semicolon' }, null, 'marker'],
  [',', { code: 'KeyM' }, null, 'previousFrame'],
  ['[', {}, null, 'previousMarker'],
  ['.', { altKey: true }, null, 'nextFrame'],
  ['.', ctrl, null, null],
])('%s with %o on %s: %s', (key, more, target, name) => {
  expect(shortcutFor({ key, code: '', ...plain, ...more }, target)).toBe(name);
});

/*
 * Lays out real texts and checks which of them get a note, and which stay without one because they
 * fit or wait wholly outside the canvas. Where a distance depends on how the letters are measured,
 * only its sign is compared.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { textNotes } from './text-notes.ts';

test('texts are noted that break words or reach past the canvas', () => {
  const text = (id: string, scale: number, content = 'Hello') => {
    const placement = { x: 0, y: 0, scale };
    return testClip(id, {
      text: normalizeText({ content }),
      dimensions: { width: 400, height: 60 },
      placement,
    });
  };
  // At scale 1 a wide picture takes 80 % of the canvas.
  const project = testProject([text('fits', 1.2), text('wide', 1.3), text('long', 1, 'Hello '.repeat(20))]);
  // At 80 % of the canvas, scale 1.2 gives 96 % and fits, while 1.3 gives 104 % and is too wide.
  expect(textNotes(project)).toEqual([
    { id: 'wide', wide: true },
    { id: 'long', broken: expect.arrayContaining([expect.stringMatching(/^H.*\/.*o$/)]) },
  ]);

  // The words are some 60 pixels high, and come in from outside the canvas or are cut off by its edge.
  const at = (id: string, y: number) => ({ ...text(id, 0.4), placement: { x: 0, y, scale: 0.4 } });
  const placed = testProject([at('inside', 300), at('below', 350), at('above', -350), at('outside', 450)]);
  expect(textNotes(placed)).toEqual([
    { id: 'below', cut: expect.any(Number) },
    { id: 'above', cut: expect.any(Number) },
  ]);
  // Positive is past the bottom edge, negative past the top.
  expect(textNotes(placed).map(({ cut }) => Math.sign(cut!))).toEqual([1, -1]);

  const beside = (id: string, x: number) => ({ ...text(id, 0.4), placement: { x, y: 0, scale: 0.4 } });
  const inRow = testProject([
    beside('left', -500),
    beside('right', 500),
    beside('inside', 300),
    beside('far', 900),
  ]);
  // The far text is beyond the edge altogether, so it counts as one that comes in later.
  expect(textNotes(inRow).map(({ id, aside }) => [id, Math.sign(aside!)])).toEqual([
    ['left', -1],
    ['right', 1],
  ]);
});

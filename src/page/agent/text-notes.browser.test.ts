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
  expect(textNotes(project)).toEqual([
    { id: 'wide', wide: true },
    { id: 'long', broken: expect.arrayContaining([expect.stringMatching(/^H.*\/.*o$/)]) },
  ]);
});

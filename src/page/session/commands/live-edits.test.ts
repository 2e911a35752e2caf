import { expect, test, vi } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { stepHistory } from '../history/history.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
import { addFont, removeFont, updateShape, updateTexts } from './live-edits.ts';

const typed = (content: string) => ({ ...layer('t'), text: normalizeText({ content }) });

test('what is typed in one go is one step, and undo takes back all of it', async () => {
  vi.useFakeTimers();
  openProject([clip('t', 0, 2, { text: normalizeText({ content: 'a' }) })]);
  for (const text of ['ab', 'abc', 'abcd']) {
    updateTexts([typed(text)]);
    vi.advanceTimersByTime(400);
  }
  expect(session.history).toHaveLength(1);
  stepHistory(-1);
  await vi.runAllTimersAsync();
  expect([layer('t').text!.content, session.history.length]).toEqual(['a', 2]);
  vi.useRealTimers();
});

test('a shape that is drawn twice as wide and high is so on the canvas', () => {
  openProject([clip('s', 0, 2, { dimensions: { width: 100, height: 100 } })]);
  const { placement } = layer('s');
  updateShape({ ...layer('s'), dimensions: { width: 200, height: 200 }, placement: { ...placement, x: 9 } });
  expect(layer('s').placement).toMatchObject({ x: 9, scale: placement.scale * 2 });
});

test('a font that the document refuses changes nothing', () => {
  openProject([clip('a', 0, 2)]);
  const font = { id: 'userfont-1', name: 'Mine', src: 'data:font/ttf;base64,AAAA' };
  addFont(font);
  expect(() => addFont(font)).toThrow();
  expect(session.state.fonts).toEqual([font]);
  removeFont(font.id);
  expect(session.state).not.toHaveProperty('fonts');
});

import { expect, test, vi } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { commitLater, stepHistory } from '../history/history.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
import { addFont, removeFont } from './live-edits.ts';

test('what is typed in one go is one step, and undo takes back all of it', async () => {
  vi.useFakeTimers();
  openProject([clip('t', 0, 2, { text: normalizeText({ content: 'a' }) })]);
  for (const content of ['ab', 'abc', 'abcd']) {
    layer('t').text = normalizeText({ content });
    commitLater();
    vi.advanceTimersByTime(400);
  }
  expect(session.history).toHaveLength(1);
  stepHistory(-1);
  await vi.runAllTimersAsync();
  expect([layer('t').text!.content, session.history.length]).toEqual(['a', 2]);
  vi.useRealTimers();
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

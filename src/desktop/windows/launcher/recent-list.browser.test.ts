/*
 * Draws a long path in a narrow list and measures where the browser puts each character. Their
 * left edges must rise in reading order, with the first one cut off and the last one in sight.
 */
import { expect, test } from 'vitest';
import '../windows.css';
import './launcher.css';
import { showRecent } from './recent-list.ts';
import { launcherTexts } from './texts.ts';

test('a path is cut at its start, and reads from left to right up to its end', () => {
  document.body.innerHTML = '<p id="empty"></p><ul id="recent" style="width: 400px"></ul>';
  // The 150 characters in the middle overflow 400 pixels. The `!` has no direction of its own, so
  // it would show a wrong order at the end.
  const root = `/home/${'long/'.repeat(30)}Trip!`;
  const projects = [{ root, name: 'Trip', exists: true, thumbnail: null }];
  showRecent({ projects, search: '', language: 'en', texts: launcherTexts.en, report() {} });
  const path = document.querySelector('#recent bdi')!;
  const text = document.createTreeWalker(path, NodeFilter.SHOW_TEXT).nextNode() as Text;
  const lefts = Array.from({ length: text.length }, (_, at) => {
    const range = document.createRange();
    range.setStart(text, at);
    range.setEnd(text, at + 1);
    return range.getBoundingClientRect().left;
  });
  expect(lefts).toEqual(lefts.toSorted((a, b) => a - b));
  const { left, right } = path.getBoundingClientRect();
  expect(lefts[0]).toBeLessThan(left);
  expect(lefts.at(-1)).toBeGreaterThan(left);
  expect(lefts.at(-1)).toBeLessThan(right);
});

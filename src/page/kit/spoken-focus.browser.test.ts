/*
 * Moves the real focus and opens a real dialog, then reads the descriptions that the focusin
 * listener has set.
 */
import { beforeAll, expect, test } from 'vitest';
import { askConsent } from './ask-choice.ts';
import { installSpokenFocus } from './spoken-focus.ts';

beforeAll(installSpokenFocus);

// A title is cut after the name and its separators; a further word, as in "Save or share", gives
// null.
test.each([
  ['<button title="Save">Save</button>', ''],
  ['<button aria-label="Save" title="Save (Ctrl+S)">💾</button>', '(Ctrl+S)'],
  ['<button title="Save · writes a file">Save</button>', 'writes a file'],
  ['<button title="Save or share">Save</button>', null],
  ['<button title="Save" aria-description="3 files">Save</button>', '3 files'],
])('%s is described by %s', (markup, wanted) => {
  document.body.innerHTML = `${markup}<input>`;
  const button = document.querySelector('button')!;
  // Null but for the last case, whose own description must outlast the focus.
  const own = button.ariaDescription;
  button.focus();
  expect(button.ariaDescription).toBe(wanted);
  document.querySelector('input')!.focus();
  expect(button.ariaDescription).toBe(own);
});

test('a question is heard as a whole', () => {
  void askConsent({ title: 'Delete?', text: 'Two clips use it.', detail: 'film.mp4' }, 'Delete');
  const dialog = document.querySelector('dialog')!;
  expect([dialog.ariaLabel, dialog.ariaDescription]).toEqual(['Delete?', 'Two clips use it. film.mp4']);
  // Left open, the modal question would stay in the page for later tests.
  dialog.close();
});

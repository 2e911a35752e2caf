/*
 * Plays key presses and clipboard events to the installed handlers in a real browser, then looks
 * at the number of clips and the names of imported files. A paste by key is `press('v')` followed
 * by `send('paste')`, in the order a browser uses; leaving out the event tests the waiting timer.
 * The project, page and library are new for each test, while the handlers and `marks` live on
 * between them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { marks } from '../session/commands/copy-mark.ts';
import { type LibraryHandle, panels } from '../session/panels.ts';
import { select } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { installClipboard } from './system-clipboard.ts';

/**
 * The fixed date keeps the file's signature the same in each run: `photo.png:1:image/png:5`.
 */
const picture = new File(['x'], 'photo.png', { type: 'image/png', lastModified: 5 });
let imported: string[];
/**
 * The handlers listen on the document, which outlives the replaced body, so one installation
 * serves all tests.
 */
let isInstalled = false;

beforeEach(() => {
  openProject([clip('a', 0, 1)], { durationInFrames: 300 });
  imported = [];
  const library: Partial<LibraryHandle> = {
    takeStage() {},
    importFiles: (files) => void imported.push(...files.map(({ name }) => name)),
  };
  panels.library = library as LibraryHandle;
  document.body.innerHTML = '<button>Bar</button><input>';
  if (!isInstalled) installClipboard();
  isInstalled = true;
});

function send(
  type: 'copy' | 'paste',
  { text = '', files = [] as File[] } = {},
  to = 'button',
): ClipboardEvent {
  const clipboardData = new DataTransfer();
  if (text) clipboardData.setData('text/plain', text);
  for (const file of files) clipboardData.items.add(file);
  const event = new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true });
  // The event has to bubble to reach the document, and be cancelable for `defaultPrevented` to
  // tell whether a handler took it.
  document.querySelector(to)!.dispatchEvent(event);
  return event;
}

function press(key: string, to = 'button'): void {
  const event = new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true });
  document.querySelector(to)!.dispatchEvent(event);
}

const clips = () => session.state.layers.length;

test('the copy that is newer is pasted, once', async () => {
  select('a');
  press('c');
  // The browser's own copy takes the mark along.
  const { clipboardData } = send('copy');
  // `markCopy` writes the token because the key press just before made the editor's copy, well
  // within `MARK_TIME`.
  expect(clipboardData!.getData('text/plain')).toBe(marks.token);

  press('v');
  send('paste', { files: [picture] });
  // The picture comes without the token and with a new signature, so it is imported and the count
  // stays at 1.
  expect([imported, clips()]).toEqual([['photo.png'], 1]);
  press('v');
  send('paste', { text: marks.token });
  expect(clips()).toBe(2);
  // Neither key pastes a second time after its event.
  await new Promise((done) => setTimeout(done, 100));
  // 100 ms is longer than the 60 of `EVENT_TIME`, so a timer that the paste event had failed to
  // clear would have shown by now.
  expect([imported.length, clips()]).toEqual([1, 2]);
  // No event comes while a bar has the focus.
  press('v');
  // With no event to clear it, the timer pastes by itself and the count goes from 2 to 3.
  await vi.waitFor(() => expect(clips()).toBe(3), 20_000);
});

test('fields keep their own copying and pasting', () => {
  select('a');
  press('c');
  press('x', 'input');
  expect(clips()).toBe(1);
  // Not prevented means that the browser goes on with the field's own copy.
  expect(send('copy', {}, 'input').defaultPrevented).toBe(false);
  expect(send('paste', { files: [picture] }, 'input').defaultPrevented).toBe(false);
  expect(imported).toEqual([]);
});

test('what lies behind a dialog is neither cut nor pasted into', () => {
  select('a');
  press('c');
  document.body.insertAdjacentHTML('beforeend', '<dialog><button>Close</button></dialog>');
  // A modal dialog makes the rest of the page inert; the button inside it and the body behind it
  // are both tried.
  document.querySelector('dialog')!.showModal();
  press('x', 'dialog button');
  send('paste', { text: marks.token }, 'body');
  expect(clips()).toBe(1);
});

/*
 * Runs createListening against the real markup of both dialogs in a browser, with the
 * transcription replaced by functions that the tests control. One helper sets up a clip whose
 * listening lasts until it is aborted, which serves the tests of stopping by button and by a
 * change of project. The last test instead lets listening finish while the clip changes its file.
 * The markup has to be in the document before createListening looks up its elements.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { normalizeVideo } from '#core/clips/playback.ts';
import { control } from '../kit/elements.ts';
import { ignoreSecondClicks } from '../kit/second-click.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import subtitles from './auto-subtitles.dialog.html?raw';
import { createListening } from './listening.ts';
import script from './script.dialog.html?raw';
import { knownTranscript, type Transcript, transcribeClip } from './transcription.ts';

// Spying keeps the real functions until a test replaces one.
vi.mock('./transcription.ts', { spy: true });

// Without this, the second click of a double click could find nothing running any more and close
// the dialog.
beforeAll(ignoreSecondClicks);

/** Listens to a clip until that is stopped. */
function listenForever(prefix: 'autoSubtitle' | 'script', name: string, markup: string) {
  document.body.innerHTML = markup;
  vi.mocked(transcribeClip).mockImplementation(
    (_, { signal }) =>
      new Promise((_resolve, reject) => {
        // Rejecting with the reason of the signal lets listen reach its catch and finally, as a
        // stopped transcription would.
        signal.addEventListener('abort', () => reject(signal.reason));
      }),
  );
  // begins accepts a clip only with sound and without a loop.
  const talk = clip('talk', 0, 2, { video: normalizeVideo({ duration: 2, loop: false, hasAudio: true }) });
  openProject([talk]);
  const close = control<HTMLButtonElement>(prefix + name);
  const listening = createListening({ prefix, close, loopText: () => '', onChange() {} });
  expect(listening.begins(talk)).toBe(true);
  listening.dialog.showModal();
  return { listening, close, heard: listening.listen(() => {}) };
}

test.each([
  ['autoSubtitle', 'Cancel', subtitles],
  ['script', 'Close', script],
] as const)(
  'a double click that stops listening leaves the dialog open: %s',
  async (prefix, name, markup) => {
    const { listening, close, heard } = listenForever(prefix, name, markup);
    await page.elementLocator(close).dblClick();
    // Resolves although listening was aborted, because listen shows failures instead of passing
    // them on.
    await heard;
    expect([listening.isRunning, listening.dialog.open]).toEqual([false, true]);
    await page.elementLocator(close).click();
    expect(listening.dialog.open).toBe(false);
  },
);

test('listening ends once another project has opened', async () => {
  const { listening } = listenForever('script', 'Close', script);
  listening.dialog.close();
  // The close event comes later than the call of close, so its handler already finds the clip gone
  // and aborts.
  openProject([]);
  await expect.poll(() => listening.isRunning).toBe(false);
});

test('a clip that has got another file meanwhile is listened to again', async () => {
  document.body.innerHTML = script;
  const talk = clip('talk', 0, 2, { video: normalizeVideo({ duration: 2, loop: false, hasAudio: true }) });
  openProject([talk]);
  const close = control<HTMLButtonElement>('scriptClose');
  const listening = createListening({ prefix: 'script', close, loopText: () => '', onChange() {} });
  listening.begins(talk);
  const heard: string[] = [];
  const transcript = {} as Transcript;
  vi.mocked(transcribeClip).mockImplementation(async ({ src }) => {
    heard.push(src);
    // The first round hears the old file, but the clip now has another, for which nothing is
    // known, so listen goes round again. The second round hears that one and hands it over.
    session.state.layers[0]!.src = 'other.m4a';
    return transcript;
  });
  vi.mocked(knownTranscript).mockImplementation(({ src }) => (heard.includes(src) ? transcript : null));
  const used: string[] = [];
  await listening.listen(({ src }) => used.push(src));
  expect([heard, used]).toEqual([[talk.src, 'other.m4a'], ['other.m4a']]);
});

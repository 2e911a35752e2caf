/*
 * Drives the scene player through its own button and slider in a real browser, and watches what it
 * asks of the audio element and the frame renderer. The player moves on by animation frames, so
 * the tests wait for the slider or a spy to change. Each test disposes its player at the end, or
 * its ticks would go on.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { wavBytes } from '#core/formats/wav.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { createFrameRenderer } from '../export/frame-renderer.ts';
import { createScenePreview } from './scene-preview.ts';

// The real renderer still runs; its calls are recorded so that a test can reach the player's own
// one.
vi.mock('../export/frame-renderer.ts', { spy: true });

const PATIENT = { timeout: 20_000 };

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
  forgetMedia([]);
});

test('a sound at another pitch runs ahead of the picture, and one that has ended doesn’t start over', async () => {
  const file = wavBytes({ pcm: new Int16Array(20 * 8000), rate: 8000, channels: 1 });
  const src = registerMedia(new Blob([file], { type: 'audio/wav' }));
  const song = testClip('song', { src, video: { duration: 20, muted: false, loop: false, pitch: 3 } });
  const player = await createScenePreview(testProject([song]), document.body);
  const [button, slider] = [document.querySelector('button')!, document.querySelector('input')!];
  // Elements that never get under way go only where the player puts them.
  const plays = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  button.click();
  await vi.waitUntil(() => plays.mock.contexts.length > 0 && Number(slider.value) > 0.2, PATIENT);
  const element = plays.mock.contexts[0] as HTMLAudioElement;
  // The processor may be loaded later than the sound.
  await vi.waitUntil(() => element.currentTime > Number(slider.value) + 0.03, PATIENT);

  // With play mocked the element stays paused, so ticks keep calling play until ended is true.
  // Nothing is awaited before the count is read, so no tick comes between.
  Object.defineProperty(element, 'ended', { value: true });
  const [count, now] = [plays.mock.calls.length, Number(slider.value)];
  await vi.waitUntil(() => Number(slider.value) > now + 0.1, PATIENT);
  expect(plays).toHaveBeenCalledTimes(count);
  player.dispose();
});

test('ends with the last picture of its scene, not with what goes on behind that', async () => {
  const scene = testProject([], { output: { start: 1, end: 2 } });
  const player = await createScenePreview(scene, document.body);
  const renderer = await vi.mocked(createFrameRenderer).mock.results.at(-1)!.value;
  const render = vi.spyOn(renderer, 'render');
  const slider = document.querySelector('input')!;
  slider.value = '2';
  slider.dispatchEvent(new Event('input'));
  // Frame 30 is the scene's first picture, at 1 s. Its end at 2 s would give frame 60, which
  // already lies behind the scene, so the player holds 59.
  await vi.waitUntil(() => render.mock.lastCall && render.mock.lastCall[0] !== 30, PATIENT);
  expect(render).toHaveBeenLastCalledWith(59);
  player.dispose();
});

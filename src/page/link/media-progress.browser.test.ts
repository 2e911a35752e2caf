/*
 * Plays a cancel and then two error updates through the panel in a real document, telling a
 * canceled job from a failed one.
 */
import { expect, test, vi } from 'vitest';
import { bridgeProgress } from './media-progress.ts';

test('what the person cancels is no failure, and its panel goes', () => {
  const cancel = vi.fn(async () => {});
  const progress = bridgeProgress({ cancel });
  const panel = document.querySelector<HTMLElement>('.work-panel')!;
  const job = { path: 'film.mp4' };
  progress.update({ ...job, phase: 'scrub', progress: 0.1 });
  // The last phase was no error, so this click reaches the client's cancel instead of just hiding
  // the panel.
  panel.querySelector('button')!.click();
  expect(cancel).toHaveBeenCalledOnce();
  progress.update({ ...job, phase: 'error', error: 'The operation was aborted' });
  expect(panel.hidden).toBe(true);
  progress.update({ ...job, phase: 'error', error: 'Media conversion failed' });
  expect(panel.hidden).toBe(false);
  progress.close();
});

/*
 * Checks with a simulated clock when a standstill is reported. The window is never presented, so
 * the opener that rejects isn't called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLoadingWindow } from './loading-window.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('an opening may take long while it gets on, and is given up when it stands still', () => {
  const giveUp = vi.fn();
  const loading = createLoadingWindow(
    '/film',
    () => Promise.reject(new Error('No window')),
    () => {},
  );
  loading.onStandstill(180_000, giveUp);
  for (let fraction = 0; fraction < 1; fraction += 0.1) {
    // Ten seconds short of the limit, and each update starts the wait anew.
    vi.advanceTimersByTime(170_000);
    loading.update({ phase: 'convert', fraction });
  }
  expect(giveUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(180_000);
  expect(giveUp).toHaveBeenCalledOnce();

  loading.onStandstill(180_000, giveUp);
  loading.showFailure('Broken');
  // Ignored after the failure, so it starts no new wait and the count stays at one.
  loading.update({ phase: 'media' });
  vi.advanceTimersByTime(180_000);
  expect(giveUp).toHaveBeenCalledOnce();
});

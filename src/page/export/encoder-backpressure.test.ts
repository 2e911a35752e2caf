import { expect, test } from 'vitest';
import { createEncoderBackpressure } from './encoder-backpressure.ts';

class Encoder extends EventTarget {
  /**
   * One above the limit of six, so a wait begun at once stays pending.
   */
  encodeQueueSize = 7;
  state: CodecState = 'configured';
  drain(size: number) {
    this.encodeQueueSize = size;
    this.dispatchEvent(new Event('dequeue'));
  }
}
const waiting = (options?: { signal: AbortSignal }) => {
  const encoder = new Encoder();
  const bound = createEncoderBackpressure(encoder as unknown as VideoEncoder, options);
  return { encoder, bound, wait: bound.wait() };
};

test('waits until six pictures or fewer are queued', async () => {
  const { encoder, bound, wait } = waiting();
  // Callers that wait at the same time share one promise.
  expect(bound.wait()).toBe(wait);
  let isOver = false;
  void wait.then(() => {
    isOver = true;
  });
  encoder.encodeQueueSize = 9;
  encoder.drain(8);
  // Lets the `then` callback run if the wait had wrongly ended at 8.
  await Promise.resolve();
  expect(isOver).toBe(false);
  encoder.drain(6);
  await wait;
  await bound.wait();
});

test('every way in which no more progress comes ends the wait', async () => {
  const failed = waiting();
  failed.bound.fail(new Error('broken'));
  await expect(failed.wait).rejects.toThrow('broken');
  // The failure lasts: a wait begun afterwards rejects as well.
  await expect(failed.bound.wait()).rejects.toThrow('broken');

  const closed = waiting();
  closed.encoder.state = 'closed';
  // The queue stays at 7, so only the closed state can end this wait; the event makes it noticed.
  closed.encoder.drain(7);
  await expect(closed.wait).rejects.toMatchObject({ code: 'ENCODER_CLOSED' });

  const controller = new AbortController();
  const canceled = waiting({ signal: controller.signal });
  controller.abort();
  await expect(canceled.wait).rejects.toMatchObject({ name: 'AbortError' });

  const disposed = waiting();
  disposed.bound.dispose();
  await expect(disposed.wait).rejects.toMatchObject({ name: 'AbortError' });
});

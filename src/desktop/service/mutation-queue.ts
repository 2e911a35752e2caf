/** The one chain of work through which every change of a project passes. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { RequestError } from '../system/request-error.ts';

export type Mutate = <T>(change: () => T | Promise<T>) => Promise<T>;

export function createMutationQueue() {
  const queue = createSerialQueue();
  let closing = false;

  const mutate: Mutate = (change) => {
    if (closing) return Promise.reject(new RequestError(503, 'The project is closing'));
    return queue.run(change);
  };

  return {
    /** Runs the change once everything queued before it has settled. */
    mutate,
    /** Takes no more work, and ends with what is queued. */
    async close(): Promise<void> {
      closing = true;
      await queue.idle();
    },
  };
}

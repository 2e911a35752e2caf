/** The one chain of work through which every change of a project passes. */
import { RequestError } from '../system/request-error.ts';

export type Mutate = <T>(change: () => T | Promise<T>) => Promise<T>;

export function createMutationQueue() {
  let last: Promise<unknown> = Promise.resolve();
  let closing = false;

  const mutate: Mutate = (change) => {
    if (closing) return Promise.reject(new RequestError(503, 'The project is closing'));
    const result = last.then(change);
    last = result.catch(() => {});
    return result;
  };

  return {
    /** Runs the change once everything queued before it has settled. */
    mutate,
    /** Takes no more work, and ends with what is queued. */
    async close(): Promise<void> {
      closing = true;
      await last;
    },
  };
}

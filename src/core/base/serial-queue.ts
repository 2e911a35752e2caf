/** Work that must not overlap. */

export interface SerialQueue {
  /** Runs a job once all before it have ended, whatever became of them. */
  run<T>(job: () => T | PromiseLike<T>): Promise<T>;
  /** Resolves when everything asked for so far has ended. */
  idle(): Promise<void>;
}

export function createSerialQueue(): SerialQueue {
  let last: Promise<void> = Promise.resolve();
  return {
    run(job) {
      const result = last.then(job);
      last = result.then(
        () => {},
        () => {},
      );
      return result;
    },
    idle: () => last,
  };
}

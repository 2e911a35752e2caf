/** Lets a few jobs run at once. The others wait for their turn, in the order in which they came. */
export function createGate(most: number) {
  let running = 0;
  const waiting: (() => void)[] = [];

  function turn(signal: AbortSignal | undefined): Promise<void> {
    if (running < most) {
      running++;
      return Promise.resolve();
    }
    return new Promise((resolve, reject) => {
      const begin = () => {
        signal?.removeEventListener('abort', leave);
        resolve();
      };
      function leave() {
        waiting.splice(waiting.indexOf(begin), 1);
        reject(signal!.reason);
      }
      waiting.push(begin);
      signal?.addEventListener('abort', leave, { once: true });
    });
  }

  return async <T>(job: () => T | PromiseLike<T>, signal?: AbortSignal): Promise<T> => {
    signal?.throwIfAborted();
    await turn(signal);
    try {
      return await job();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}

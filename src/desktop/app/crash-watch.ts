const PAUSE_MS = 60_000;

/** Is to be asked at each crash whether to bring things back. What crashes again so soon would do so each time. */
export function createCrashWatch(): () => boolean {
  let last = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    const isRare = now - last > PAUSE_MS;
    last = now;
    return isRare;
  };
}

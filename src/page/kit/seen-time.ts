/** Time that goes on only while somebody sees the page: elsewhere the browser may put off what is waited for. */
import { afterAwakeTime } from '#core/base/awake-time.ts';

/** Calls back after so many milliseconds in which the machine was awake and the page seen. */
export const afterSeenTime = (milliseconds: number, act: () => void) =>
  afterAwakeTime(milliseconds, act, () => !document.hidden);

/** Resolves when the page is seen, at once where it is. */
export function whenSeen(): Promise<void> {
  return new Promise((resolve) => {
    if (document.hidden) document.addEventListener('visibilitychange', () => resolve(), { once: true });
    else resolve();
  });
}

/**
 * Screen readers speak a status line whenever it changes. One that counts on, as progress does, is spoken as it begins and
 * when it says something else.
 */

/** Counts that come further apart than this are news of their own. In milliseconds. */
const PAUSE = 3000;

const words = (region: Element) => region.textContent?.replace(/[\d.,]+/g, '0') ?? '';

export function countQuietly(region: HTMLElement): void {
  let said = words(region);
  let last = Number.NEGATIVE_INFINITY;
  new MutationObserver(() => {
    const now = performance.now();
    const says = words(region);
    const counts = says === said && now - last < PAUSE;
    [said, last] = [says, now];
    const live = counts ? 'off' : 'polite';
    if (region.ariaLive !== live) region.ariaLive = live;
  }).observe(region, { childList: true, characterData: true, subtree: true });
}

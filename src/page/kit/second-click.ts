/**
 * Many people click twice where one click is meant. Where a button has removed or moved its row, the second click would hit
 * the next one, which lies there now. Such buttons have `data-once`.
 */
import { isElement, listen } from './elements.ts';

/** The page's entry calls it once. */
export function ignoreSecondClicks(): void {
  listen(
    document,
    'click',
    (event) => {
      const { target, detail } = event;
      if (detail < 2 || !isElement(target) || !target.closest('[data-once]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

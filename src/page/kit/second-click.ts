/**
 * Many people click twice where one click is meant. What has `data-once`, or lies in it, takes that for one: it would add a
 * thing twice, or delete its row and then the next one, which lies there now.
 */
import { isElement, listen } from './elements.ts';

/** Milliseconds. No system lets a double click last longer. */
const PAUSE = 1000;
let clicked: Pick<Event, 'target' | 'timeStamp'> | null = null;

/** The page's entry calls it once, ahead of all that reacts to presses. */
export function ignoreSecondClicks(): void {
  for (const type of ['pointerdown', 'mousedown', 'click'] as const) listen(window, type, ignore, true);
}

function ignore(event: MouseEvent): void {
  const { type, target, detail, timeStamp } = event;
  if (!isElement(target) || !target.closest('[data-once]')) return;
  const isAgain = clicked?.target === target && timeStamp - clicked.timeStamp < PAUSE;
  if (type === 'click') clicked = { target, timeStamp };
  // A press alone counts no clicks. A text that the first one has added would take it for a press elsewhere.
  if (type === 'pointerdown' ? !isAgain : detail < 2) return;
  // The focus stays where the first click has put it.
  event.preventDefault();
  event.stopImmediatePropagation();
}

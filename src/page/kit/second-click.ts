/**
 * Many people click twice where one click is meant. What has `data-once`, or lies in it, takes that for one: it would add a
 * thing twice, or delete its row and then the next one, which lies there now. So does a menu, a dialog or a toolbar that goes with
 * the first click: the second one would hit what lies behind.
 */
import { isElement, listen } from './elements.ts';

/** Milliseconds. What is pressed later is meant, as by who drags a clip right after a command of its menu. */
const PAUSE = 500;
/** Pixels between two clicks at one place. */
const REACH = 4;

interface Click extends Pick<MouseEvent, 'clientX' | 'clientY' | 'timeStamp' | 'view'> {
  target: Element;
  onPopup: boolean;
}

let first: Click | null = null;

/** The page's entry calls it once, ahead of all that reacts to presses. */
export function ignoreSecondClicks(): void {
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const) {
    listen(window, type, ignore, true);
  }
}

function ignore(event: MouseEvent): void {
  const { target, type, detail, clientX, clientY, timeStamp, view } = event;
  if (!isElement(target)) return;
  if (first && isSecond(first, event, target)) {
    // The focus stays where the first click has put it.
    event.preventDefault();
    event.stopImmediatePropagation();
  } else if (type === 'click' && detail > 0) {
    // Entries of menus click on buttons themselves, which counts as none.
    const onPopup = target.closest('dialog, [role="menu"], [role="toolbar"]') !== null;
    first = { target, clientX, clientY, timeStamp, view, onPopup };
  }
}

function isSecond(before: Click, event: MouseEvent, target: Element): boolean {
  const isPress = event.type === 'pointerdown';
  // Each window counts time from its own opening.
  if (event.view !== before.view) return false;
  // Browsers count no clicks with a press.
  if (isPress ? event.timeStamp - before.timeStamp > PAUSE : event.detail < 2) return false;
  if (!before.onPopup || before.target.checkVisibility()) {
    return target.closest('[data-once]') !== null && (!isPress || before.target === target);
  }
  return Math.hypot(event.clientX - before.clientX, event.clientY - before.clientY) < REACH;
}

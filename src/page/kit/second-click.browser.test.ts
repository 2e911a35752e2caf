/*
 * Sends made-up events through the listeners of ignoreSecondClicks: a click removes its popup,
 * then two presses hit what lay behind.
 */
import { beforeAll, expect, test } from 'vitest';
import { ignoreSecondClicks } from './second-click.ts';

beforeAll(ignoreSecondClicks);

test.each(['menu', 'toolbar'])('what lies behind a %s takes the first press after a double click', (role) => {
  document.body.innerHTML = `<div role="${role}"><button>Copy</button></div><p>Clip</p>`;
  const [popup, clip] = [...document.body.children] as [HTMLElement, HTMLElement];
  popup.addEventListener('click', () => popup.remove());
  let presses = 0;
  clip.addEventListener('pointerdown', () => presses++);
  // An own property hides the event's read-only time, so the test needn't wait.
  const send = (element: Element, event: MouseEvent, timeStamp: number) =>
    element.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
  send(popup.firstElementChild!, new MouseEvent('click', { bubbles: true, detail: 1 }), 1000);
  for (const [pause, heard] of [
    [200, 0],
    [600, 1],
  ] as const) {
    // Both presses lie at the click's coordinates, so only the pause decides: 200 is within PAUSE,
    // 600 beyond.
    send(clip, new PointerEvent('pointerdown', { bubbles: true }), 1000 + pause);
    expect(presses, `${pause} ms`).toBe(heard);
  }
});

import { expect, test } from 'vitest';
import { ignoreSecondClicks } from './second-click.ts';

test('what lies behind a menu takes the first press that belongs to no double click', () => {
  ignoreSecondClicks();
  document.body.innerHTML = '<div role="menu"><button>Copy</button></div><p>Clip</p>';
  const [menu, clip] = [...document.body.children] as [HTMLElement, HTMLElement];
  menu.addEventListener('click', () => menu.remove());
  let presses = 0;
  clip.addEventListener('pointerdown', () => presses++);
  const send = (element: Element, event: MouseEvent, timeStamp: number) =>
    element.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
  send(menu.firstElementChild!, new MouseEvent('click', { bubbles: true, detail: 1 }), 1000);
  for (const [pause, heard] of [
    [200, 0],
    [600, 1],
  ] as const) {
    send(clip, new PointerEvent('pointerdown', { bubbles: true }), 1000 + pause);
    expect(presses, `${pause} ms`).toBe(heard);
  }
});

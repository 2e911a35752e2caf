/** A text that has no room is read in a tooltip, while the pointer is over it. */
import { isElement, listen, styleOf } from './elements.ts';

export function installCutText(): void {
  let read: HTMLElement | null = null;
  listen(
    document,
    'pointerover',
    ({ target, buttons }) => {
      read?.removeAttribute('title');
      read = null;
      if (buttons || !isElement(target) || target.closest('[title]:not([title=""])') || !isCut(target))
        return;
      target.title = target.textContent;
      read = target;
    },
    true,
  );
}

/** Few texts can be cut, and only those are measured: that lays the page out. */
const isCut = (element: HTMLElement) =>
  styleOf(element).textOverflow === 'ellipsis' && element.scrollWidth > element.clientWidth;

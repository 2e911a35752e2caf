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
      if (buttons || !isElement(target) || !isCut(target) || target.closest('[title]:not([title=""])'))
        return;
      target.title = target.textContent;
      read = target;
    },
    true,
  );
}

const isCut = (element: HTMLElement) =>
  element.scrollWidth > element.clientWidth && styleOf(element).textOverflow === 'ellipsis';

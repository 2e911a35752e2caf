/** Keeps the inspector where it was scrolled to while its controls are written anew. */
import { qsa } from './elements.ts';

/** Remembers the scroll positions; the returned function restores them. */
export function captureScroll(): () => void {
  const boxes = qsa('.inspector, .panels');
  const offsets = boxes.map((box) => box.scrollTop);
  const { scrollX, scrollY } = window;
  return () => {
    for (const [index, box] of boxes.entries()) {
      if (box.scrollTop !== offsets[index]) box.scrollTop = offsets[index]!;
    }
    if (window.scrollX !== scrollX || window.scrollY !== scrollY) window.scrollTo(scrollX, scrollY);
  };
}

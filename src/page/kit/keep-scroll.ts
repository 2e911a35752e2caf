/** Keeps the inspector where it was scrolled to while its controls are written anew. */
import { qs } from './elements.ts';

/** Remembers the scroll positions; the returned function restores them. */
export function captureScroll(): () => void {
  const inspector = qs('.inspector');
  const boxes = inspector ? [inspector, ...inspector.querySelectorAll('.panel')] : [];
  const offsets = boxes.map((box) => box.scrollTop);
  const { scrollX, scrollY } = window;
  return () => {
    for (const [index, box] of boxes.entries()) {
      if (box.scrollTop !== offsets[index]) box.scrollTop = offsets[index]!;
    }
    if (window.scrollX !== scrollX || window.scrollY !== scrollY) window.scrollTo(scrollX, scrollY);
  };
}

/** Keeps the texts, switches and tools of bars on the part of their bar that is in view. */
import { control } from '../../kit/elements.ts';
import { MIN_CLIP_TOGGLE } from './bar-chips.ts';

/** A bar that shows less of itself, in pixels, has no room for its tools. */
const MIN_GROUP_TOOLS = 110;
/** A scroll shows so many pixels before the page hears of it. */
const AHEAD = 60;

const isNear = (bar: DOMRect, view: DOMRect) =>
  bar.bottom > view.top - AHEAD && bar.top < view.bottom + AHEAD;

/** A text that takes all of its bar has nowhere to move. */
function hasRoom(bar: HTMLElement): boolean {
  const text = bar.querySelector('.bar-text');
  return text !== null && text.scrollWidth <= text.clientWidth;
}

/** Measures every bar and chip, and returns what then moves them. */
export function stickToView(): () => void {
  const root = control('effectTimeline');
  const bars = root.querySelectorAll<HTMLElement>('.timeline-bar');
  const chips = root.querySelectorAll<HTMLElement>('.group-clip-toggle');
  const tools = root.querySelectorAll<HTMLElement>('.group-clip-tools');
  // All track cells share one place and width.
  const cell = Array.from(bars).find((bar) => bar.parentElement?.clientWidth)?.parentElement;
  if (!cell) return () => {};
  const names = root.querySelector('.timeline-names-body')?.getBoundingClientRect();
  const box = root.getBoundingClientRect();
  const viewLeft = names?.right ?? box.left;
  const viewRight = box.left + root.clientWidth;
  const { left, width } = cell.getBoundingClientRect();

  // Each held text costs the browser two layers, and every drawn frame compares those with thousands of bars.
  const texts = Array.from(bars, (bar) => {
    const [from, to] = ['--at', '--to'].map((end) => left + Number(bar.style.getPropertyValue(end)) * width);
    const isCut = from! < viewLeft + AHEAD && to! > viewLeft;
    return { bar, isHeld: isCut && isNear(bar.getBoundingClientRect(), box) && hasRoom(bar) };
  });
  const barOf = ({ dataset }: HTMLElement) => {
    const from = Number(dataset.from ?? Number.NaN) * width;
    const to = Number(dataset.to ?? Number.NaN) * width;
    const seen = Math.max(0, Math.min(left + to, viewRight) - Math.max(left + from, viewLeft));
    return { from, to, seen };
  };
  const places = Array.from(chips, (chip) => {
    const { from, to, seen } = barOf(chip);
    const start = from + Number(chip.dataset.inset ?? 4);
    const isHidden = seen < MIN_CLIP_TOGGLE;
    if (isHidden) return { chip, isHidden, x: start };
    if (chip.dataset.anchor === 'left') return { chip, isHidden, x: Math.max(start, viewLeft - left) };
    const end = Math.min(to, viewRight - left) - chip.offsetWidth - Number(chip.dataset.gap ?? 6);
    return { chip, isHidden, x: Math.max(start, end) };
  });
  const strips = Array.from(tools, (strip) => ({ strip, isHidden: !(barOf(strip).seen >= MIN_GROUP_TOOLS) }));

  return () => {
    for (const { bar, isHeld } of texts) {
      if (bar.classList.contains('begins-earlier') !== isHeld) bar.classList.toggle('begins-earlier');
    }
    for (const { chip, isHidden, x } of places) {
      if (!Number.isFinite(x)) continue;
      // Out of sight they keep their width, by which they are placed when there is room again.
      const visibility = isHidden ? 'hidden' : '';
      if (chip.style.visibility !== visibility) chip.style.visibility = visibility;
      const place = `${x}px`;
      if (!isHidden && chip.style.left !== place) chip.style.left = place;
    }
    for (const { strip, isHidden } of strips) if (strip.hidden !== isHidden) strip.hidden = isHidden;
  };
}

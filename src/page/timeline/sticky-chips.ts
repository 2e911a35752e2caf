/** Keeps the switches and tools of bars on the part of their bar that is in view. */
import { control } from '../kit/elements.ts';

/** A bar that shows less of itself, in pixels, has no room for them. */
export const MIN_CLIP_TOGGLE = 96;
export const MIN_GROUP_TOOLS = 110;

export function stickGroupToggles(): void {
  const root = control('effectTimeline');
  const chips = root.querySelectorAll<HTMLElement>('.group-clip-toggle');
  const tools = root.querySelectorAll<HTMLElement>('.group-clip-tools');
  if (!chips.length && !tools.length) return;
  // Every box is read before any style is written. All track cells share one place and width.
  const names = root.querySelector('.timeline-names-body')?.getBoundingClientRect();
  const box = root.getBoundingClientRect();
  const viewLeft = names?.right ?? box.left;
  const viewRight = box.left + root.clientWidth;
  const cell = [...chips, ...tools].find((part) => part.parentElement?.clientWidth)?.parentElement;
  const { left = 0, width = 0 } = cell?.getBoundingClientRect() ?? {};

  const barOf = ({ dataset }: HTMLElement) => {
    const from = Number(dataset.from ?? Number.NaN) * width;
    const to = Number(dataset.to ?? Number.NaN) * width;
    const seen = Math.max(0, Math.min(left + to, viewRight) - Math.max(left + from, viewLeft));
    return { from, to, seen };
  };
  const places = Array.from(chips, (chip) => {
    const { from, to, seen } = barOf(chip);
    const start = from + Number(chip.dataset.inset ?? 4);
    if (chip.dataset.anchor === 'left') return { chip, seen, x: Math.max(start, viewLeft - left) };
    const end = Math.min(to, viewRight - left) - chip.offsetWidth - Number(chip.dataset.gap ?? 6);
    return { chip, seen, x: Math.max(start, end) };
  });
  const strips = Array.from(tools, (strip) => ({ strip, hidden: !(barOf(strip).seen >= MIN_GROUP_TOOLS) }));

  let isNew = false;
  for (const { chip, seen, x } of places) {
    if (!cell || !Number.isFinite(x)) continue;
    const hidden = seen < MIN_CLIP_TOGGLE;
    if (chip.hidden && !hidden) isNew = true;
    if (chip.hidden !== hidden) chip.hidden = hidden;
    const place = `${x}px`;
    if (!hidden && chip.style.left !== place) chip.style.left = place;
  }
  for (const { strip, hidden } of strips) if (strip.hidden !== hidden) strip.hidden = hidden;
  // A hidden chip has no width; now that it shows it can be placed by its end.
  if (isNew) stickGroupToggles();
}

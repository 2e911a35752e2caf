/** Who works by keys goes on at the neighbour of a bar that goes. */
import { control } from '../../kit/elements.ts';

/** The next clip or effect on the bar's row, else the one before, else one on the nearest row that has any. */
export function nearestBar(bar: HTMLElement): HTMLElement | null {
  const own = bar.getBoundingClientRect();
  const isOnRow = (other: HTMLElement) => other.closest('.timeline-track') === bar.closest('.timeline-track');
  const bars = Array.from(
    control('effectTimeline').querySelectorAll<HTMLElement>('.timeline-body [data-range-id]:enabled'),
    (element) => {
      const { left, top } = element.getBoundingClientRect();
      const cost = [isOnRow(element) ? 0 : 1, Math.abs(top - own.top), left < own.left ? 1 : 0];
      return { element, cost: [...cost, Math.abs(left - own.left)] };
    },
  ).filter(({ element }) => element !== bar && element.checkVisibility());
  return bars.sort((a, b) => compare(a.cost, b.cost))[0]?.element ?? null;
}

/** By the first number that differs. */
function compare(a: readonly number[], b: readonly number[]): number {
  const place = a.findIndex((value, index) => value !== b[index]);
  return place < 0 ? 0 : a[place]! - b[place]!;
}

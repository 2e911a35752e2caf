/** Timing curves. */

/** How a value travels from one point in time to the next. */
export type CurveName = 'linear' | 'smooth' | 'easeIn' | 'easeOut';

export const CURVE_NAMES: readonly CurveName[] = ['linear', 'smooth', 'easeIn', 'easeOut'];

/** Shapes a progress, clamped to 0 to 1, by a timing curve. */
export function ease(t: number, curve?: string): number {
  const x = Math.min(1, Math.max(0, t));
  switch (curve) {
    case 'smooth':
      return x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2;
    case 'easeIn':
      return x ** 3;
    case 'easeOut':
      return 1 - (1 - x) ** 3;
    default:
      return x;
  }
}

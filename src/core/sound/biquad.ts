/** Second-order filters, for the equaliser and the loudness meter. The audio thread loads this file too. */

/** [b0, b1, b2, a1, a2], divided by a0. */
export type BiquadCoefficients = readonly [b0: number, b1: number, b2: number, a1: number, a2: number];

export const PASS_THROUGH: BiquadCoefficients = [1, 0, 0, 0, 0];

export interface Biquad {
  /** Takes effect without a jump: what the filter remembers stays. */
  set(coefficients: BiquadCoefficients): void;
  /** Filters the first `count` samples in place. */
  run(samples: Float64Array, count: number): void;
}

/** Below this a decaying filter is at rest. Smaller numbers would soon slow every multiplication down. */
const REST = 1e-30;

export function createBiquad(coefficients: BiquadCoefficients = PASS_THROUGH): Biquad {
  // Typed arrays hold their numbers in place; in variables, every new one would be allocated.
  const c = Float64Array.from(coefficients);
  const past = new Float64Array(4);
  return {
    set(next) {
      for (let i = 0; i < 5; i++) c[i] = next[i]!;
    },
    run(samples, count) {
      const b0 = c[0]!;
      const b1 = c[1]!;
      const b2 = c[2]!;
      const a1 = c[3]!;
      const a2 = c[4]!;
      let x1 = past[0]!;
      let x2 = past[1]!;
      let y1 = past[2]!;
      let y2 = past[3]!;
      for (let i = 0; i < count; i++) {
        const x = samples[i]!;
        const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        samples[i] = y;
      }
      past[0] = x1;
      past[1] = x2;
      past[2] = Math.abs(y1) < REST ? 0 : y1;
      past[3] = Math.abs(y2) < REST ? 0 : y2;
    },
  };
}

export type BiquadType = 'highpass' | 'peaking' | 'lowshelf' | 'highshelf';

/** The coefficients of the common audio equaliser formulas. `gain` is in decibels. */
export function biquadDesign(
  type: BiquadType,
  frequency: number,
  rate: number,
  gain = 0,
  q = Math.SQRT1_2,
): BiquadCoefficients {
  const a = 10 ** (gain / 40);
  const w = (2 * Math.PI * Math.min(frequency, 0.45 * rate)) / rate;
  const c = Math.cos(w);
  const alpha = Math.sin(w) / (2 * q);
  const r = 2 * Math.sqrt(a) * alpha;
  const over = (
    a0: number,
    [b0, b1, b2, a1, a2]: [number, number, number, number, number],
  ): BiquadCoefficients => [b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0];
  switch (type) {
    case 'highpass':
      return over(1 + alpha, [(1 + c) / 2, -(1 + c), (1 + c) / 2, -2 * c, 1 - alpha]);
    case 'peaking':
      return over(1 + alpha / a, [1 + alpha * a, -2 * c, 1 - alpha * a, -2 * c, 1 - alpha / a]);
    case 'lowshelf':
      return over(a + 1 + (a - 1) * c + r, [
        a * (a + 1 - (a - 1) * c + r),
        2 * a * (a - 1 - (a + 1) * c),
        a * (a + 1 - (a - 1) * c - r),
        -2 * (a - 1 + (a + 1) * c),
        a + 1 + (a - 1) * c - r,
      ]);
    default:
      return over(a + 1 - (a - 1) * c + r, [
        a * (a + 1 + (a - 1) * c + r),
        -2 * a * (a - 1 + (a + 1) * c),
        a * (a + 1 + (a - 1) * c - r),
        2 * (a - 1 - (a + 1) * c),
        a + 1 - (a - 1) * c - r,
      ]);
  }
}

/**
 * How loud sound is to people, after ITU-R BS.1770 and EBU R128: now (400 ms), lately (3 s) and as a whole, and its
 * highest sample. The audio thread loads this file too.
 */
import { type BiquadCoefficients, createBiquad } from './biquad.ts';

export interface LoudnessMeter {
  /** Measures the first `count` samples of both sides. */
  push(left: Float32Array, right: Float32Array, count?: number): void;
  /** LUFS; −Infinity while there is too little to measure, or only silence. */
  readonly momentary: number;
  readonly shortTerm: number;
  readonly integrated: number;
  /** The highest sample as a gain factor. */
  readonly peak: number;
  /** Returns the peak, and starts it anew. */
  resetPeak(): number;
}

/** The two filters that weigh sound as the head and the ear do: a high shelf, then a high pass. */
export function kWeighting(rate: number): [shelf: BiquadCoefficients, highPass: BiquadCoefficients] {
  return [shelf(rate), highPass(rate)];
}

function shelf(rate: number): BiquadCoefficients {
  const k = Math.tan((Math.PI * 1681.974450955533) / rate);
  const q = 0.7071752369554196;
  const vh = 10 ** (3.999843853973347 / 20);
  const vb = vh ** 0.4996667741545416;
  const a0 = 1 + k / q + k * k;
  return [
    (vh + (vb * k) / q + k * k) / a0,
    (2 * (k * k - vh)) / a0,
    (vh - (vb * k) / q + k * k) / a0,
    (2 * (k * k - 1)) / a0,
    (1 - k / q + k * k) / a0,
  ];
}

function highPass(rate: number): BiquadCoefficients {
  const k = Math.tan((Math.PI * 38.13547087602444) / rate);
  const q = 0.5003270373238773;
  const a0 = 1 + k / q + k * k;
  return [1, -2, 1, (2 * (k * k - 1)) / a0, (1 - k / q + k * k) / a0];
}

const OFFSET = -0.691;
/** The filters ring on for a while in silence, far below what 24 bits can hold. */
const SILENCE = 1e-15;
const loudness = (power: number) => (power > SILENCE ? OFFSET + 10 * Math.log10(power) : -Infinity);
const power = (lufs: number) => 10 ** ((lufs - OFFSET) / 10);

/** Quieter passages count as silence. */
const ABSOLUTE_GATE = power(-70);
/** Passages so much quieter than the rest (10 LU) don't count for the whole. */
const RELATIVE_GATE = 0.1;
/** Tenths of a second in the two sliding readings. */
const MOMENTARY_BLOCKS = 4;
const SHORT_TERM_BLOCKS = 30;
/** How many readings fit before the list of them grows for the first time: those of half an hour. */
const FIRST_ROOM = 18_000;
const PIECE = 128;

export function createLoudnessMeter({ rate }: { rate: number }): LoudnessMeter {
  const blockLength = Math.round(rate / 10);
  const [shelfCurve, passCurve] = kWeighting(rate);
  const filters = [0, 1].map(() => [createBiquad(shelfCurve), createBiquad(passCurve)] as const);
  const piece = new Float64Array(PIECE);
  const recent = new Float64Array(SHORT_TERM_BLOCKS);
  let gated = new Float64Array(FIRST_ROOM);
  const state = { sum: 0, filled: 0, blocks: 0, gatedCount: 0, peak: 0 };

  /** The mean power of the last blocks. */
  function mean(count: number): number {
    let sum = 0;
    for (let back = 1; back <= count; back++) sum += recent[(state.blocks - back) % SHORT_TERM_BLOCKS]!;
    return sum / count;
  }

  function endBlock(): void {
    recent[state.blocks % SHORT_TERM_BLOCKS] = state.sum / blockLength;
    state.blocks++;
    state.sum = 0;
    state.filled = 0;
    if (state.blocks < MOMENTARY_BLOCKS) return;
    if (state.gatedCount === gated.length) {
      const more = new Float64Array(gated.length * 2);
      more.set(gated);
      gated = more;
    }
    gated[state.gatedCount++] = mean(MOMENTARY_BLOCKS);
  }

  function weigh(samples: Float32Array, from: number, count: number, side: 0 | 1): void {
    let { sum, peak } = state;
    for (let i = 0; i < count; i++) {
      const sample = samples[from + i]!;
      piece[i] = sample;
      peak = Math.max(peak, Math.abs(sample));
    }
    const [first, second] = filters[side]!;
    first.run(piece, count);
    second.run(piece, count);
    for (let i = 0; i < count; i++) sum += piece[i]! * piece[i]!;
    state.sum = sum;
    state.peak = peak;
  }

  /** The mean power of the gated readings above a threshold; 0 without any. */
  function meanAbove(threshold: number): number {
    let sum = 0;
    let count = 0;
    for (let i = 0; i < state.gatedCount; i++) {
      if (gated[i]! <= threshold) continue;
      sum += gated[i]!;
      count++;
    }
    return count ? sum / count : 0;
  }

  return {
    push(left, right, count = left.length) {
      for (let at = 0; at < count; ) {
        const length = Math.min(PIECE, count - at, blockLength - state.filled);
        weigh(left, at, length, 0);
        weigh(right, at, length, 1);
        at += length;
        state.filled += length;
        if (state.filled === blockLength) endBlock();
      }
    },
    get momentary() {
      return state.blocks < MOMENTARY_BLOCKS ? -Infinity : loudness(mean(MOMENTARY_BLOCKS));
    },
    get shortTerm() {
      return state.blocks < SHORT_TERM_BLOCKS ? -Infinity : loudness(mean(SHORT_TERM_BLOCKS));
    },
    get integrated() {
      const audible = meanAbove(ABSOLUTE_GATE);
      return audible ? loudness(meanAbove(Math.max(ABSOLUTE_GATE, audible * RELATIVE_GATE))) : -Infinity;
    },
    get peak() {
      return state.peak;
    },
    resetPeak() {
      const { peak } = state;
      state.peak = 0;
      return peak;
    },
  };
}

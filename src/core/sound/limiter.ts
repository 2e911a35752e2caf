/**
 * Keeps the sum of all sound under a ceiling without distorting it: it looks a few milliseconds ahead and eases the
 * level down before a peak arrives. What is quieter passes unchanged, only late. The audio thread loads this file too.
 */
import { dbToGain, LIMITER_CEILING } from './audio-dsp.ts';

export interface LimiterOptions {
  /** Samples a second. */
  rate: number;
  /** Decibels of full scale. */
  ceiling?: number;
  /** Seconds. */
  lookahead?: number;
  /** Seconds in which the level mostly recovers. */
  release?: number;
}

export interface Limiter {
  /** How many samples late the sound comes out. */
  readonly latency: number;
  /** Limits the first `count` samples of both sides in place. */
  process(left: Float32Array, right: Float32Array, count?: number): void;
  /** The lowest gain since the last call; 1 when nothing was limited. */
  takeReduction(): number;
}

/** A sum of gains this close to a full window means that all of them are 1. */
const ROUNDING = 1e-9;
/** Seconds by which limited sound is late. */
export const LIMITER_LOOKAHEAD = 0.005;

export function createLimiter({
  rate,
  ceiling = LIMITER_CEILING,
  lookahead = LIMITER_LOOKAHEAD,
  release = 0.1,
}: LimiterOptions): Limiter {
  const window = Math.max(2, Math.round(rate * lookahead));
  const limit = dbToGain(ceiling);
  const recovery = Math.exp(-1 / (rate * release));

  const delayedLeft = new Float32Array(window);
  const delayedRight = new Float32Array(window);
  const envelopes = new Float64Array(window).fill(1);
  // The lowest gain that the window needs is at the head of this ring: each entry is lower than those behind it.
  const capacity = window + 1;
  const gains = new Float64Array(capacity);
  const owners = new Float64Array(capacity);
  const state = { index: 0, head: 0, tail: 0, sum: window, envelope: 1, lowest: 1 };

  return {
    latency: window - 1,
    process(left, right, count = left.length) {
      let { index, head, tail, sum, envelope, lowest } = state;
      let slot = index % window;
      for (let i = 0; i < count; i++) {
        const l = left[i]!;
        const r = right[i]!;
        const peak = Math.max(Math.abs(l), Math.abs(r));
        const need = peak > limit ? limit / peak : 1;

        while (tail !== head) {
          const last = tail === 0 ? capacity - 1 : tail - 1;
          if (gains[last]! < need) break;
          tail = last;
        }
        gains[tail] = need;
        owners[tail] = index;
        tail = tail + 1 === capacity ? 0 : tail + 1;
        while (owners[head]! <= index - window) head = head + 1 === capacity ? 0 : head + 1;
        const hold = gains[head]!;

        envelope = hold < envelope ? hold : hold + (envelope - hold) * recovery;
        sum += envelope - envelopes[slot]!;
        envelopes[slot] = envelope;
        delayedLeft[slot] = l;
        delayedRight[slot] = r;

        slot = slot + 1 === window ? 0 : slot + 1;
        index++;
        const gain = sum >= window - ROUNDING ? 1 : Math.min(1, sum / window);
        if (gain < lowest) lowest = gain;
        if (gain === 1) {
          left[i] = delayedLeft[slot]!;
          right[i] = delayedRight[slot]!;
        } else {
          left[i] = Math.max(-limit, Math.min(limit, delayedLeft[slot]! * gain));
          right[i] = Math.max(-limit, Math.min(limit, delayedRight[slot]! * gain));
        }
      }
      state.index = index;
      state.head = head;
      state.tail = tail;
      state.sum = sum;
      state.envelope = envelope;
      state.lowest = lowest;
    },
    takeReduction() {
      const { lowest } = state;
      state.lowest = 1;
      return lowest;
    },
  };
}

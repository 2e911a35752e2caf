/**
 * The effects that shape a clip's sound where it is: noise gate, equaliser and compressor. Each works on short pieces,
 * and gives only as much of itself as `mix` says for each sample. The audio thread loads this file too.
 */
import { dbToGain } from './audio-dsp.ts';
import { FX_DEFAULTS, type FxSettings } from './audio-fx.ts';
import { biquadDesign, createBiquad, PASS_THROUGH } from './biquad.ts';

/** The longest piece that a unit takes. */
export const FX_PIECE = 128;

/**
 * `run` changes both sides in place, from `from` on, while `mix` is read from index 0. `count` may
 * be at most `FX_PIECE`: the scratch arrays end there, writes behind them are lost, and reads give
 * undefined, which turns samples into NaN.
 */
export interface FxUnit {
  set(settings: FxSettings): void;
  run(left: Float32Array, right: Float32Array, from: number, count: number, mix: Float64Array): void;
}

/** What is left of a distance after one sample, on the way to a value reached within about `seconds`. */
function follow(rate: number, seconds: number): number {
  // After `seconds` about 37 % of the distance is left: at 48 kHz and 1 ms the factor is
  // exp(-1/48) ≈ 0.979, and 48 samples multiply to 1/e.
  return Math.exp(-1 / (rate * Math.max(0.0001, seconds)));
}

function applyGains(
  samples: Float32Array,
  from: number,
  count: number,
  gains: Float64Array,
  mix: Float64Array,
): void {
  for (let i = 0; i < count; i++) {
    const dry = samples[from + i]!;
    // A mix of 0 keeps the sample, 1 gives the full effect. With a gain of 0.5 and a mix of 0.5, a
    // sample of 1 becomes 0.75.
    samples[from + i] = dry + (dry * gains[i]! - dry) * mix[i]!;
  }
}

/**
 * One envelope and one gain serve both sides, so the gate never shifts the stereo balance. They
 * live in `state`, since a sound reaches the unit in many pieces.
 */
export function createGate(rate: number): FxUnit {
  const [rise, fall] = [follow(rate, 0.001), follow(rate, 0.1)];
  const [open, close] = [follow(rate, 0.001), follow(rate, 0.08)];
  const holdSamples = Math.round(0.05 * rate);
  const gains = new Float64Array(FX_PIECE);
  const state = { threshold: 0, range: 0, envelope: 0, gain: 1, hold: 0 };
  return {
    // A setting left out goes back to its default; it doesn't keep the value of the call before.
    set({ gateThreshold = FX_DEFAULTS.gate.gateThreshold, gateRange = FX_DEFAULTS.gate.gateRange }) {
      state.threshold = dbToGain(gateThreshold);
      state.range = dbToGain(gateRange);
    },
    run(left, right, from, count, mix) {
      const { threshold, range } = state;
      let { envelope, gain, hold } = state;
      for (let i = 0; i < count; i++) {
        const peak = Math.max(Math.abs(left[from + i]!), Math.abs(right[from + i]!));
        envelope = peak + (envelope - peak) * (peak > envelope ? rise : fall);
        // At or above the threshold the hold is filled up again, 2400 samples at 48 kHz. Below it
        // the count runs down first, so short dips between words or beats don't close the gate.
        if (envelope >= threshold) hold = holdSamples;
        else if (hold > 0) hold--;
        const wanted = hold > 0 ? 1 : range;
        // The gain glides to its target, quickly when opening and slowly when closing; a jump
        // would be heard as a click.
        gain = wanted + (gain - wanted) * (wanted > gain ? open : close);
        gains[i] = gain;
      }
      state.envelope = envelope;
      state.gain = gain;
      state.hold = hold;
      // All gains are computed before either side is overwritten, because the peak is taken from
      // both.
      applyGains(left, from, count, gains, mix);
      applyGains(right, from, count, gains, mix);
    },
  };
}

export function createCompressor(rate: number): FxUnit {
  const [rise, fall] = [follow(rate, 0.005), follow(rate, 0.12)];
  const gains = new Float64Array(FX_PIECE);
  // Until `set` is called these values give a gain of 1 throughout.
  const state = { threshold: 1, exponent: 0, makeup: 1, envelope: 0 };
  return {
    set({
      compThreshold = FX_DEFAULTS.compressor.compThreshold,
      compRatio = FX_DEFAULTS.compressor.compRatio,
      compMakeup = FX_DEFAULTS.compressor.compMakeup,
    }) {
      state.threshold = dbToGain(compThreshold);
      // With a ratio of 4 the exponent is -0.75. An envelope at 4 times the threshold, 12 dB above
      // it, gets 4 ** -0.75 ≈ 0.354, or -9 dB, and 3 dB remain. A ratio of 1 gives 0, so nothing
      // is reduced.
      state.exponent = 1 / compRatio - 1;
      state.makeup = dbToGain(compMakeup);
    },
    run(left, right, from, count, mix) {
      const { threshold, exponent, makeup } = state;
      let { envelope } = state;
      for (let i = 0; i < count; i++) {
        const peak = Math.max(Math.abs(left[from + i]!), Math.abs(right[from + i]!));
        envelope = peak + (envelope - peak) * (peak > envelope ? rise : fall);
        // A power of the factor above the threshold is the same as a share of the decibels above it.
        gains[i] = envelope > threshold ? (envelope / threshold) ** exponent * makeup : makeup;
      }
      state.envelope = envelope;
      applyGains(left, from, count, gains, mix);
      applyGains(right, from, count, gains, mix);
    },
  };
}

const LOW_SHELF_HZ = 120;
const BELL_HZ = 1000;
const BELL_Q = 0.9;
const HIGH_SHELF_HZ = 6000;

export function createEqualizer(rate: number): FxUnit {
  // Each side has four filters of its own, because a filter carries its past samples from one run
  // to the next.
  const chains = [0, 1].map(() => [0, 1, 2, 3].map(() => createBiquad()));
  // Both sides can share this array, as one is finished before the other begins.
  const wet = new Float64Array(FX_PIECE);
  // No setting is NaN, so the first call designs the filters.
  const designed = { lowCut: Number.NaN, low: 0, mid: 0, high: 0 };

  function filterSide(
    side: 0 | 1,
    samples: Float32Array,
    from: number,
    count: number,
    mix: Float64Array,
  ): void {
    for (let i = 0; i < count; i++) wet[i] = samples[from + i]!;
    for (const filter of chains[side]!) filter.run(wet, count);
    for (let i = 0; i < count; i++) {
      const dry = samples[from + i]!;
      samples[from + i] = dry + (wet[i]! - dry) * mix[i]!;
    }
  }

  return {
    set({
      eqLowCut = FX_DEFAULTS.eq.eqLowCut,
      eqLow = FX_DEFAULTS.eq.eqLow,
      eqMid = FX_DEFAULTS.eq.eqMid,
      eqHigh = FX_DEFAULTS.eq.eqHigh,
    }) {
      const { lowCut, low, mid, high } = designed;
      // Unchanged settings return here, so repeating a call costs neither the design nor new
      // arrays.
      if (lowCut === eqLowCut && low === eqLow && mid === eqMid && high === eqHigh) return;
      designed.lowCut = eqLowCut;
      designed.low = eqLow;
      designed.mid = eqMid;
      designed.high = eqHigh;
      // The order must match the filters of a chain, which are paired with the curves by index. A
      // low cut of 0 still fills its place.
      const curves = [
        eqLowCut > 0 ? biquadDesign('highpass', eqLowCut, rate) : PASS_THROUGH,
        biquadDesign('lowshelf', LOW_SHELF_HZ, rate, eqLow),
        biquadDesign('peaking', BELL_HZ, rate, eqMid, BELL_Q),
        biquadDesign('highshelf', HIGH_SHELF_HZ, rate, eqHigh),
      ];
      for (const chain of chains) for (const [index, filter] of chain.entries()) filter.set(curves[index]!);
    },
    run(left, right, from, count, mix) {
      filterSide(0, left, from, count, mix);
      filterSide(1, right, from, count, mix);
    },
  };
}

/**
 * The sound effects of one clip in their order. Each fades in and out over 20 ms where its bar begins and ends, and
 * a reverb rings on after its bar. What no effect touches passes unchanged. The audio thread loads this file too.
 */
import { type ActiveFx, FX_DEFAULTS, FX_TYPES, type FxSettings, type FxType } from './audio-fx.ts';
import { createCompressor, createEqualizer, createGate, FX_PIECE } from './fx-units.ts';
import { createReverb } from './reverb.ts';

export interface SoundFx {
  /**
   * Processes the first `count` samples of both sides in place. What is active holds for the whole call: give it at
   * most 128 samples, so that effects begin and end on time.
   */
  process(left: Float32Array, right: Float32Array, count: number, active: ActiveFx): void;
}

const FADE_SECONDS = 0.02;
const RING_SECONDS = 4;
/** By how many samples (at 44.1 kHz) the echoes of the right side are later. */
const SPREAD = 23;

export function createSoundFx({ rate }: { rate: number }): SoundFx {
  const fadeStep = 1 / Math.max(1, Math.round(FADE_SECONDS * rate));
  const units = { gate: createGate(rate), eq: createEqualizer(rate), compressor: createCompressor(rate) };
  const rooms = [createReverb(rate, 0), createReverb(rate, SPREAD)] as const;
  /** How much of each effect is heard, 0 to 1. */
  const amounts: Record<FxType, number> = { gate: 0, eq: 0, compressor: 0, reverb: 0 };
  const mix = new Float64Array(FX_PIECE);
  const send = new Float64Array(FX_PIECE);
  const ring = { left: 0 };

  /** Moves an effect's amount towards its target, sample by sample. */
  function fade(type: FxType, target: 0 | 1, count: number): void {
    let amount = amounts[type];
    for (let i = 0; i < count; i++) {
      amount = target ? Math.min(1, amount + fadeStep) : Math.max(0, amount - fadeStep);
      mix[i] = amount;
    }
    amounts[type] = amount;
  }

  function echo(side: 0 | 1, samples: Float32Array, from: number, count: number): void {
    for (let i = 0; i < count; i++) send[i] = samples[from + i]! * mix[i]!;
    rooms[side].run(send, samples, from, count);
  }

  function reverb(
    left: Float32Array,
    right: Float32Array,
    from: number,
    count: number,
    settings?: FxSettings | null,
  ) {
    if (settings) {
      const {
        reverbSize = FX_DEFAULTS.reverb.reverbSize,
        reverbDamp = FX_DEFAULTS.reverb.reverbDamp,
        reverbMix = FX_DEFAULTS.reverb.reverbMix,
      } = settings;
      for (const room of rooms) room.set(reverbSize, reverbDamp, reverbMix);
    }
    if (settings || amounts.reverb > 0) ring.left = RING_SECONDS * rate;
    else if (ring.left <= 0) return;
    else ring.left -= count;
    fade('reverb', settings ? 1 : 0, count);
    echo(0, left, from, count);
    echo(1, right, from, count);
  }

  return {
    process(left, right, count, active) {
      for (let from = 0; from < count; from += FX_PIECE) {
        const length = Math.min(FX_PIECE, count - from);
        for (const type of FX_TYPES) {
          const settings = active[type];
          if (type === 'reverb') {
            reverb(left, right, from, length, settings);
            continue;
          }
          if (!settings && !amounts[type]) continue;
          if (settings) units[type].set(settings);
          fade(type, settings ? 1 : 0, length);
          units[type].run(left, right, from, length, mix);
        }
      }
    },
  };
}

/** How loud a sound is along its length, finely enough to find the moment between two words. */
import { WHISPER_RATE } from './whisper-models.ts';

export interface LoudnessEnvelope {
  /** One for each `step`; lower is quieter. */
  values: Float32Array;
  /** The source second of the first value. */
  start: number;
  /** Seconds. */
  step: number;
}

const STEP = 0.01;
/** Everything below −100 dB is equally silent. */
const SILENCE = 1e-10;

/**
 * The level of each hundredth of a second, in decibels. Whole ones: a cut needn't move for what nobody hears.
 */
export function loudness(samples: Float32Array, { start }: { start: number }): LoudnessEnvelope {
  const width = STEP * WHISPER_RATE;
  const values = new Float32Array(Math.ceil(samples.length / width));
  for (let i = 0; i < values.length; i++) {
    const end = Math.min(samples.length, (i + 1) * width);
    let energy = 0;
    for (let at = i * width; at < end; at++) energy += samples[at]! ** 2;
    values[i] = Math.round(10 * Math.log10(energy / (end - i * width) + SILENCE));
  }
  return { values, start, step: STEP };
}

/** The quietest moment within `snap` seconds of a time, the nearest one of equals. */
export function quietest(time: number, envelope: LoudnessEnvelope | null, snap: number): number {
  if (!envelope || snap === 0) return time;
  const { values, start, step } = envelope;
  const first = Math.max(0, Math.ceil((time - snap - start) / step));
  const last = Math.min(values.length - 1, Math.floor((time + snap - start) / step));
  let lowest = Number.POSITIVE_INFINITY;
  let best = time;
  for (let i = first; i <= last; i++) {
    const value = values[i]!;
    const moment = start + (i + 0.5) * step;
    const isNearer = Math.abs(moment - time) < Math.abs(best - time);
    if (value < lowest - 1e-9 || (value <= lowest + 1e-9 && isNearer)) {
      lowest = Math.min(lowest, value);
      best = moment;
    }
  }
  return best;
}

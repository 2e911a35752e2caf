/** Long sound in blocks for the speech model, cut where it is quietest, so that progress can be told. */
import { WHISPER_RATE } from './whisper-models.ts';

export interface BlockOptions {
  /** Samples a second. */
  rate?: number;
  /** The longest block but the last, in seconds. */
  block?: number;
  /** How many seconds before that a cut may fall. */
  search?: number;
}

/** Where the blocks of a sound begin, as sample offsets, and where the last one ends. */
export function speechBlocks(
  samples: Float32Array,
  { rate = WHISPER_RATE, block = 240, search = 20 }: BlockOptions = {},
): number[] {
  const window = Math.round(rate / 10);
  const cuts = [0];
  for (let last = 0; samples.length - last > (block + search) * rate; cuts.push(last)) {
    const end = last + block * rate;
    let quietest = Number.POSITIVE_INFINITY;
    let cut = end;
    for (let from = last + (block - search) * rate; from + window <= end; from += window) {
      let energy = 0;
      for (let i = from; i < from + window; i++) energy += samples[i]! ** 2;
      if (energy < quietest) {
        quietest = energy;
        cut = from + window / 2;
      }
    }
    last = Math.round(cut);
  }
  cuts.push(samples.length);
  return cuts;
}

/** The window of the given length in which most is heard: its samples. */
export function loudestWindow(samples: Float32Array, seconds: number, rate = WHISPER_RATE): Float32Array {
  const length = Math.min(samples.length, Math.round(seconds * rate));
  let energy = 0;
  let loudest = 0;
  let start = 0;
  for (let end = 0; end < samples.length; end++) {
    energy += samples[end]! ** 2;
    if (end >= length) energy -= samples[end - length]! ** 2;
    if (energy > loudest) {
      loudest = energy;
      start = Math.max(0, end + 1 - length);
    }
  }
  return samples.subarray(start, start + length);
}

/** For tests: made sound, and what can be measured of it. */

export interface Stereo {
  left: Float32Array<ArrayBuffer>;
  right: Float32Array<ArrayBuffer>;
}

export function sine(frequency: number, length: number, level = 1, rate = 48_000): Float32Array<ArrayBuffer> {
  return Float32Array.from({ length }, (_, i) => level * Math.sin((2 * Math.PI * frequency * i) / rate));
}

/** The same noise in every run. */
export function noise(length: number, level = 1, seed = 1): Float32Array<ArrayBuffer> {
  let state = seed;
  return Float32Array.from({ length }, () => {
    state = Math.imul(state, 1_664_525) + 1_013_904_223;
    return (level * (state | 0)) / 2 ** 31;
  });
}

export function largest(samples: Float32Array, from = 0, to = samples.length): number {
  return samples.subarray(from, to).reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
}

/** The largest difference of two sounds, the second one `shift` samples late. */
export function difference(a: Float32Array, b: Float32Array, shift = 0): number {
  let most = 0;
  for (let i = 0; i + shift < b.length && i < a.length; i++) {
    most = Math.max(most, Math.abs(a[i]! - b[i + shift]!));
  }
  return most;
}

/** Runs a sound through a processor in pieces, as the audio thread does. */
export function inPieces(
  { left, right }: Stereo,
  size: number,
  process: (left: Float32Array, right: Float32Array, from: number) => void,
): Stereo {
  const out = { left: left.slice(), right: right.slice() };
  for (let from = 0; from < left.length; from += size) {
    process(out.left.subarray(from, from + size), out.right.subarray(from, from + size), from);
  }
  return out;
}

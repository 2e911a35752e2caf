const RATE = 48_000;

/** In stereo sound at 48 kHz: the level of a tone around a time, in decibels under full scale. */
export function toneAt(samples: Int16Array, seconds: number, frequency: number): number {
  let [sine, cosine] = [0, 0];
  const count = RATE / 10;
  for (let at = 0; at < count; at++) {
    const angle = (at * frequency * 2 * Math.PI) / RATE;
    const sample = samples[2 * (Math.round(seconds * RATE) + at)]! / 32_768;
    sine += sample * Math.sin(angle);
    cosine += sample * Math.cos(angle);
  }
  return 20 * Math.log10((2 * Math.hypot(sine, cosine)) / count);
}

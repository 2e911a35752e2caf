/** The echo of a room, for one side: damped echoes side by side, blurred by two all-pass filters. */

export interface Reverb {
  /** Room size, damping of high tones and level of the echo, each from 0 to 1. */
  set(size: number, damping: number, level: number): void;
  /** Adds the echo of the first `count` samples of `send` to `out`. */
  run(send: Float64Array, out: Float32Array, from: number, count: number): void;
}

/** Lengths of the delay lines in samples at 44.1 kHz. */
const COMBS = [1116, 1188, 1277, 1356];
const ALL_PASSES = [556, 441];
const DESIGN_RATE = 44_100;
const SEND = 0.015;
const RETURN = 3;
const PIECE = 128;

/** `spread` makes the delays of the two sides differ. */
export function createReverb(rate: number, spread: number): Reverb {
  const line = (length: number) => ({
    samples: new Float32Array(Math.max(2, Math.round(((length + spread) * rate) / DESIGN_RATE))),
    at: 0,
    damped: 0,
  });
  const combs = COMBS.map(line);
  const allPasses = ALL_PASSES.map(line);
  const sum = new Float64Array(PIECE);
  const settings = { feedback: 0.7, damping: 0, wet: 0 };

  return {
    set(size, damping, level) {
      settings.feedback = 0.7 + 0.28 * size;
      settings.damping = 0.4 * damping;
      settings.wet = level * RETURN;
    },
    run(send, out, from, count) {
      const { feedback, damping, wet } = settings;
      sum.fill(0, 0, count);
      for (const comb of combs) {
        const { samples } = comb;
        let { at, damped } = comb;
        for (let i = 0; i < count; i++) {
          const echo = samples[at]!;
          damped = echo * (1 - damping) + damped * damping;
          samples[at] = send[i]! * SEND + damped * feedback;
          at = at + 1 === samples.length ? 0 : at + 1;
          sum[i]! += echo;
        }
        comb.at = at;
        comb.damped = damped;
      }
      for (const pass of allPasses) {
        const { samples } = pass;
        let { at } = pass;
        for (let i = 0; i < count; i++) {
          const echo = samples[at]!;
          const input = sum[i]!;
          samples[at] = input + echo * 0.5;
          at = at + 1 === samples.length ? 0 : at + 1;
          sum[i] = echo - input;
        }
        pass.at = at;
      }
      for (let i = 0; i < count; i++) out[from + i]! += sum[i]! * wet;
    },
  };
}

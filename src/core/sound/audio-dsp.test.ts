/*
 * Checks the sound arithmetic at points that can be worked out by hand: curves between two keys,
 * ducking, fades, the pitch limit and pan matrices. The functions keep no state, so the cases
 * don't depend on their order.
 */
import { describe, expect, it } from 'vitest';
import { chainPan, clipGain, clipPitch, duckGain, envelopeAt, panMatrix } from './audio-dsp.ts';

const at = (from: object, to: object, time: number, field: 'volume' | 'pitch' = 'volume') =>
  envelopeAt(
    [
      { time: 0, ...from },
      { time: 2, ...to },
    ],
    time,
    field,
  );

it('moves volumes along the fader scale', () => {
  // Silence counts as 0.01 on the way, so the middle is the root of 0.01, not 0.5.
  expect(at({ volume: 1 }, { volume: 0 }, 1)).toBeCloseTo(0.1);
  expect(at({ volume: 1 }, { volume: 2 }, 1)).toBeCloseTo(Math.SQRT2);
  expect(at({ volume: 0 }, { volume: 1 }, 1e-9)).toBeCloseTo(0.01);
  expect(at({ volume: 0 }, { volume: 1 }, 2)).toBe(1);
  expect(at({ pitch: -2 }, { pitch: 4 }, 1, 'pitch')).toBe(1);
});

it('bends segments upwards with a positive bend, whichever way they run', () => {
  expect(at({ pitch: 0, bend: 1 }, { pitch: 1 }, 1, 'pitch')).toBe(1 - 0.5 ** 16);
  // Falling, the progress is `u ** 16`, which keeps the value near 1 for longer.
  expect(at({ pitch: 1, bend: 1 }, { pitch: 0 }, 1, 'pitch')).toBe(1 - 0.5 ** 16);
  expect(at({ pitch: 0, bend: 1, curve: 'smooth' }, { pitch: 1 }, 0.5, 'pitch')).toBe(0.15625);
});

describe('ducking', () => {
  // Half of the 0.3 s attack gives half of -12 dB, and -6 dB is a factor of 0.501.
  it.each([
    [1.7, 1],
    [1.85, 0.501],
    [2, 0.251],
    [5, 0.251],
    [5.3, 0.501],
    [5.6, 1],
  ])('at %f s gives %f', (time, gain) => {
    expect(duckGain({ ranges: [[2, 5]] }, time)).toBeCloseTo(gain, 3);
  });

  it('lets the deepest of overlapping passages count', () => {
    // -12 dB counts alone; a sum would be -18 dB.
    expect(
      duckGain(
        {
          ranges: [
            [0, 2, -6],
            [1, 3],
          ],
        },
        1.5,
      ),
    ).toBeCloseTo(0.251, 3);
    expect(duckGain({ enabled: false, ranges: [[0, 2]] }, 1)).toBe(1);
    expect(duckGain({ ranges: [[1, 2, -12, 0]] }, 1)).toBeCloseTo(0.251, 3);
  });
});

it('fades in and out and limits the pitch', () => {
  const faded = { fadeIn: 1, fadeOut: 2 };
  expect([-1, 0.25, 2, 9, 11].map((time) => clipGain(faded, time, 10))).toEqual([0, 0.25, 1, 0.5, 0]);
  expect(clipPitch({ pitch: 10, pitchKeys: [{ time: 0, pitch: 5 }] }, 1)).toBe(12);
});

it('pans as the browser does', () => {
  const [left, middle, right] = [panMatrix(-1), panMatrix(0), panMatrix(1)];
  left.forEach((part, index) => {
    expect(part).toBeCloseTo([1, 1, 0, 0][index]!);
  });
  // The middle is the identity matrix, so chaining it on either side changes nothing.
  expect(chainPan(middle, right)).toEqual(right);
  expect(chainPan(left, middle)).toEqual(left);
});

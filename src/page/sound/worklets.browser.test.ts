/*
 * Plays made sounds through the real audio processors in an offline context and compares what
 * comes out with the same maths called directly. The direct calls get the sound in pieces as long
 * as the browser's own, because some decisions fall once per piece; only then can the two agree to
 * the last bit. Messages reach a processor while the rendering is suspended, so that they take
 * effect at a known sample, and the meter's readings are collected beside the sound.
 */
import { expect, test } from 'vitest';
import { type FxBar, fxActiveAt } from '#core/sound/audio-fx.ts';
import { createPitchShifter } from '#core/sound/audio-pitch.ts';
import { createSoundFx } from '#core/sound/fx-chain.ts';
import { createLimiter } from '#core/sound/limiter.ts';
import { difference, inPieces, largest, noise, type Stereo, sine } from '#core/sound/testing/signals.ts';
import type { MeterReading } from '#core/sound/types.ts';
import type { WorkletName } from './preview-mixer.ts';
import type { FxMessage, MasterMessage } from './worklets.ts';
import workletAddress from './worklets.ts?worker&url';

/**
 * The browser hands a processor this many samples per call. Bars are looked up once per call, so
 * another size would switch effects at other samples.
 */
const QUANTUM = 128;
const RATE = 44_100;

interface Rendering {
  /** What is sent to the processor when the rendering reaches these sample numbers. */
  messages?: Record<number, MasterMessage | FxMessage>;
  prepare?: (node: AudioWorkletNode) => void;
  rate?: number;
}

/** Runs a sound through a processor exactly as long as it lasts. */
async function rendered(
  name: WorkletName,
  sound: Stereo | Float32Array<ArrayBuffer>,
  { messages = {}, prepare, rate = RATE }: Rendering = {},
) {
  const sides = 'left' in sound ? [sound.left, sound.right] : [sound];
  const context = new OfflineAudioContext(2, sides[0]!.length, rate);
  await context.audioWorklet.addModule(workletAddress);
  const source = context.createBufferSource();
  source.buffer = context.createBuffer(sides.length, sides[0]!.length, rate);
  for (const [side, samples] of sides.entries()) source.buffer.copyToChannel(samples, side);
  // The processors write to a second output channel unasked. Without this count, a mono input
  // would give them an output of one channel.
  const node = new AudioWorkletNode(context, name, { outputChannelCount: [2] });
  const readings: MeterReading[] = [];
  node.port.onmessage = ({ data }) => readings.push(data);
  prepare?.(node);
  source.connect(node).connect(context.destination);
  source.start();
  // Suspensions have to be booked before the rendering starts, and they fall on quantum
  // boundaries. The wait of 50 ms lets the message arrive on the audio thread before the sound
  // goes on.
  for (const [at, message] of Object.entries(messages)) {
    void context.suspend(Number(at) / rate).then(async () => {
      node.port.postMessage(message);
      await new Promise((resolve) => setTimeout(resolve, 50));
      await context.resume();
    });
  }
  const buffer = await context.startRendering();
  // The last readings may still be on their way when the rendering is done.
  await new Promise((resolve) => setTimeout(resolve, 50));
  return { left: buffer.getChannelData(0), right: buffer.getChannelData(1), readings };
}

test('the master stage limits and measures as the export does', async () => {
  const sound = { left: noise(RATE, 1.5), right: sine(300, RATE, 0.5, RATE) };
  const limiter = createLimiter({ rate: RATE });
  const expected = inPieces(sound, QUANTUM, (left, right) => limiter.process(left, right));
  const heard = await rendered('vimbrel-master', sound);
  expect(difference(expected.left, heard.left)).toBe(0);
  expect(difference(expected.right, heard.right)).toBe(0);
  // One reading after the first quantum, then one for each 35 quanta.
  expect(heard.readings).toHaveLength(1 + Math.floor((Math.ceil(RATE / QUANTUM) - 1) / 35));
  // The sixth reading comes after 1 + 5 × 35 = 176 quanta, about 0.51 s: enough for the momentary
  // window of 0.4 s, too early for the short-term one of 3 s. The first has peaks of 0 because the
  // limiter delays the sound.
  const [first, , , , , later] = heard.readings;
  expect(first).toMatchObject({ momentary: -Infinity, peaks: [0, 0], reduction: expect.any(Number) });
  expect(later!.reduction).toBeCloseTo(limiter.takeReduction(), 1);
  expect(later!.peaks[0]).toBeCloseTo(10 ** (-1 / 20), 4);
  expect(later!.momentary).toBeGreaterThan(-10);
  expect(later!.shortTerm).toBe(-Infinity);
});

test('without its limiter the master stage passes everything at once; a reset starts the loudness anew', async () => {
  const sound = sine(1000, RATE, 1.2, RATE);
  // Rounds 30,870 down to 30,848, the start of a quantum. Reading 6 comes at 0.61 s, before the
  // reset at 0.7 s; reading 8 comes about 0.12 s after it, too soon for a new momentary value.
  const reset = 0.7 * RATE - ((0.7 * RATE) % QUANTUM);
  const heard = await rendered('vimbrel-master', sound, {
    messages: { 0: { limiter: false }, [reset]: { reset: true } },
  });
  expect(difference(sound, heard.left)).toBe(0);
  expect(difference(sound, heard.right)).toBe(0);
  const momentary = heard.readings.map((reading) => reading.momentary);
  // A sine of 1.2 on both sides lies 20 · log10(1.2) = 1.58 dB above one at full scale.
  expect(momentary[6]).toBeCloseTo(1.58, 1);
  expect(momentary[8]).toBe(-Infinity);
  expect(heard.readings.map((reading) => reading.reduction)).toEqual(heard.readings.map(() => 1));
});

test('the master stage rests in silence, with its last reading at zero, and wakes with the first sound', async () => {
  const sound = new Float32Array(8 * RATE);
  sound.set(sine(1000, RATE, 0.5, RATE));
  sound.set(sine(1000, RATE, 0.5, RATE), 7 * RATE);
  const { left, readings } = await rendered('vimbrel-master', sound);
  // 1 s of sound, 3.5 s until it rests, 1 s of sound.
  expect(readings.length).toBeGreaterThan(50);
  // About 1896 of the 2757 quanta are worked on, which makes 55 readings; without the rest there
  // would be 79. Reading 43 falls some 3.4 s into the silence, when the short-term window has
  // emptied too.
  expect(readings.length).toBeLessThan(60);
  expect(readings[43]).toMatchObject({ momentary: -Infinity, shortTerm: -Infinity, peaks: [0, 0] });
  expect(readings.at(-1)!.momentary).toBeGreaterThan(-10);
  expect(largest(left.subarray(7.1 * RATE))).toBeCloseTo(0.5, 2);
});

test('the pitch follows its curve sample by sample', async () => {
  const sound = { left: sine(440, RATE, 0.5, RATE), right: noise(RATE, 0.1) };
  const shifter = createPitchShifter({ rate: RATE });
  const semitones = Float32Array.from({ length: RATE }, (_, at) => (12 * at) / RATE);
  const expected = inPieces(sound, QUANTUM, (left, right, from) =>
    shifter.process(left, right, left, right, left.length, semitones.subarray(from)),
  );
  const heard = await rendered('vimbrel-pitch', sound, {
    prepare: (node) => node.parameters.get('semitones')!.setValueAtTime(0, 0).linearRampToValueAtTime(12, 1),
  });
  // The browser's ramp is rounded otherwise.
  expect(difference(expected.left, heard.left)).toBeLessThan(0.002);
  expect(difference(expected.right, heard.right)).toBeLessThan(0.002);
  // Nobody moves the parameter here, so it stays at 0 semitones and the sound comes out as it was,
  // only later by the shifter's latency.
  const still = await rendered('vimbrel-pitch', sound);
  expect(difference(sound.left, still.left, shifter.latency)).toBeLessThan(1e-6);
});

test('effects begin and end with their bars, in the clip’s own time', async () => {
  const sound = noise(RATE, 0.5);
  const bars: FxBar[] = [
    { type: 'compressor', start: 5.1, end: 5.3 },
    { type: 'reverb', start: 5.2, end: 5.4 },
  ];
  const fx = createSoundFx({ rate: RATE });
  const expected = inPieces({ left: sound, right: sound }, QUANTUM, (left, right, from) =>
    fx.process(left, right, left.length, fxActiveAt(bars, 5 + from / RATE)),
  );
  // Clip time 5 is set at context time 0, so the compressor's bar begins 0.1 s in, at sample 4410.
  // It is noticed at the next quantum, which starts at 4480.
  const heard = await rendered('vimbrel-fx', sound, {
    messages: { 0: { bars, clock: { clipTime: 5, at: 0 } } },
  });
  expect(difference(expected.left, heard.left)).toBe(0);
  expect(difference(expected.right, heard.right)).toBe(0);
  // Without this, two sounds that no effect had touched would pass as well.
  expect(difference(sound, heard.left)).toBeGreaterThan(0.1);
});

test('an effect whose clip has stopped fades out', async () => {
  const sound = sine(100, RATE, 0.001, RATE);
  const bars: FxBar[] = [{ type: 'compressor', start: 0, end: 9 }];
  const stop = 100 * QUANTUM;
  const heard = await rendered('vimbrel-fx', sound, {
    messages: { 0: { bars, clock: { clipTime: 0, at: 0 } }, [stop]: { clock: null } },
  });
  // The compressor lifts so soft a sound by 6 dB, from 0.001 to about 0.002. The 2000 samples hold
  // several waves of 441 samples, so a crest is among them.
  expect(largest(heard.left, stop - 2000, stop)).toBeCloseTo(0.001 * 10 ** (6 / 20), 5);
  // After 900 samples, about 20 ms, the fade must be over and the input pass unchanged.
  expect(difference(sound.subarray(stop + 900), heard.left.subarray(stop + 900))).toBe(0);
});

test.each([Number.NaN, 1e30])(
  'a broken sample (%d) is silent, and all behind it is heard and measured',
  async (sample) => {
    const sound = sine(1000, RATE, 0.5, RATE);
    // A broken sample is replaced by 0 before any filter sees it, so the result must equal that of
    // a sound with 0 in its place. NaN fails every comparison, and 1e30 is finite but too loud;
    // both have to be caught.
    const whole = sound.with(1000, 0);
    const broken = sound.with(1000, sample);
    const bars: FxBar[] = [
      { type: 'eq', start: 0, end: 9, eqLow: 6 },
      { type: 'reverb', start: 0, end: 9 },
    ];
    const messages = { 0: { bars, clock: { clipTime: 0, at: 0 } } };
    const heard = (samples: Float32Array<ArrayBuffer>) =>
      Promise.all([
        rendered('vimbrel-fx', samples, { messages }),
        rendered('vimbrel-pitch', samples),
        rendered('vimbrel-master', samples),
      ]);
    const [expected, actual] = [await heard(whole), await heard(broken)];
    for (const [index, { left, readings }] of actual.entries()) {
      expect(difference(expected[index]!.left, left)).toBe(0);
      // Only the master stage sends readings; for the other two, both sides are undefined.
      expect(readings.at(-1)).toEqual(expected[index]!.readings.at(-1));
    }
  },
);

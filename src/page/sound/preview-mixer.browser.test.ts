/*
 * Runs the preview mixer in a browser's own audio graph and checks what comes out. Where samples
 * matter, the graph belongs to an offline context whose buffer sources stand behind the media
 * elements, and the rendered result is compared with the same mix computed from the core sound
 * functions. Other tests spy on audio parameters, message ports or the console instead of
 * rendering. The processors load asynchronously after the first attach, so a test that needs them
 * waits for `metering` first. The last test uses a live context, because it is about suspending
 * and resuming.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { chainPan, dbToGain, panMatrix } from '#core/sound/audio-dsp.ts';
import { createPitchShifter } from '#core/sound/audio-pitch.ts';
import { createLimiter } from '#core/sound/limiter.ts';
import { difference, inPieces, largest, noise, type Stereo, sine } from '#core/sound/testing/signals.ts';
import type { PreviewMixer } from '../session/mixer-handle.ts';
import { createPreviewMixer } from './preview-mixer.ts';

const RATE = 44_100;
/**
 * 100 render blocks of 128 frames, about 0.29 s. Half of it is 50 whole blocks, so a suspension at
 * the middle falls exactly on a block's edge.
 */
const LENGTH = 12_800;
const PATIENT = { timeout: 20_000 };

afterEach(() => {
  // Several tests spy on shared prototypes such as `AudioParam` and `MessagePort`; a spy left in
  // place would carry its calls into the next test.
  vi.restoreAllMocks();
});

/** A mixer whose elements play the given sounds, and whose output is rendered instead of heard. */
function silentMixer() {
  const context = new OfflineAudioContext(2, LENGTH, RATE);
  const sounds = new Map<HTMLMediaElement, AudioBufferSourceNode>();
  // An offline context has no `createMediaElementSource`, so this one supplies it. As a mock it
  // also records how often an element is wrapped.
  const wrap = vi.fn((element: HTMLMediaElement) => sounds.get(element)!);
  Object.assign(context, { createMediaElementSource: wrap });
  const mixer = createPreviewMixer({ createContext: () => context as unknown as AudioContext });

  function element(...sides: Float32Array<ArrayBuffer>[]): HTMLAudioElement {
    const source = context.createBufferSource();
    source.buffer = context.createBuffer(sides.length, LENGTH, RATE);
    for (const [side, samples] of sides.entries()) source.buffer.copyToChannel(samples, side);
    // Starts at time 0 of a context that isn't rendering yet, so sounds made before `heard` all
    // begin at the first sample.
    source.start();
    const made = new Audio();
    sounds.set(made, source);
    return made;
  }
  async function heard(): Promise<Stereo> {
    // Without this wait the rendering could finish before the limiter is in the path. The mixer
    // sets its meter and wires the waiting clips without a pause between, so once this is true the
    // clips have their processors too.
    await vi.waitUntil(() => mixer.metering, PATIENT);
    // An offline context renders only once, so `heard` can be called once for each mixer.
    const buffer = await context.startRendering();
    return { left: buffer.getChannelData(0), right: buffer.getChannelData(1) };
  }
  return { context, mixer, element, heard, wrap };
}

/** One clip as the export mixes it. */
function mixed(sound: Stereo, gain: number, pan: number, track: { gain: number; pan: number }): Stereo {
  // The four factors are named by source side, then target side: `rl` is how much of the right
  // input reaches the left output.
  const [ll, rl, lr, rr] = chainPan(panMatrix(pan), panMatrix(track.pan));
  // The clip's gain is a factor, the track's is in decibels: 1.5 at -6 dB gives about 1.5 × 0.5 =
  // 0.75.
  const level = gain * dbToGain(track.gain);
  return {
    left: sound.left.map((left, at) => (ll * left + rl * sound.right[at]!) * level),
    right: sound.left.map((left, at) => (lr * left + rr * sound.right[at]!) * level),
  };
}

test('sounds exactly as the export mixes it', async () => {
  const { mixer, element, heard } = silentMixer();
  const stereo = { left: noise(LENGTH, 0.5, 1), right: noise(LENGTH, 0.5, 2) };
  const mono = sine(500, LENGTH, 0.8, RATE);
  const music = { gain: -6, pan: -0.3 };
  const voice = { gain: 3, pan: 0 };
  mixer.setMaster({ gain: 2 });
  // Set before the track has a bus, so the values are kept and used when `attach` builds it. The
  // voice track is set after its attach, which takes the other path and changes a live bus.
  mixer.setTrack('music', music);
  mixer.attach('song', element(stereo.left, stereo.right), 'music');
  mixer.attach('speech', element(mono), 'voice');
  mixer.setTrack('voice', voice);
  mixer.setGain('song', 1.5);
  mixer.setPan('song', 0.6);
  mixer.setGain('speech', 1);
  mixer.setPan('speech', -0.25);
  const out = await heard();

  const song = mixed(stereo, 1.5, 0.6, music);
  // The mono tone counts as the same samples on both sides, since the mixer's panners spread
  // everything to two channels.
  const speech = mixed({ left: mono, right: mono }, 1, -0.25, voice);
  const sum = {
    left: song.left.map((left, at) => (left + speech.left[at]!) * dbToGain(2)),
    right: song.right.map((right, at) => (right + speech.right[at]!) * dbToGain(2)),
  };
  const limiter = createLimiter({ rate: RATE });
  // Fed in pieces of 128 samples, the block size in which the audio graph calls its processors.
  const expected = inPieces(sum, 128, (left, right) => limiter.process(left, right));
  expect(difference(expected.left, out.left)).toBeLessThan(1e-6);
  expect(difference(expected.right, out.right)).toBeLessThan(1e-6);
  expect(limiter.takeReduction()).toBeLessThan(0.9);
});

test('a pitch curve given before the processors are loaded takes effect with them, and can end', async () => {
  const { mixer, element, heard } = silentMixer();
  // Quiet enough for the limiter even where panning adds up both sides: a message that switches it off may come late.
  const tone = sine(440, LENGTH, 0.4, RATE);
  for (const id of ['moved', 'plain']) {
    mixer.attach(id, element(tone), id);
    mixer.setGain(id, 1);
    // Zero semitones is still a curve and keeps a processor in the path; only null takes it out.
    mixer.setPitch(id, 0);
  }
  expect(mixer.delay('moved')).toBe(0);
  await vi.waitUntil(() => mixer.metering, PATIENT);
  const { latency } = createPitchShifter({ rate: RATE });
  expect(mixer.delay('moved')).toBe(latency / RATE);
  mixer.setPitch('plain', null);
  expect(mixer.delay('plain')).toBe(0);
  // Hard left and hard right put each clip on a side of its own, so the shifted one can be
  // compared with the plain one within a single rendering.
  mixer.setPan('moved', -1);
  mixer.setPan('plain', 1);
  const { left, right } = await heard();
  // The shifted clip is silent for the length of the shifter's latency, then matches the plain one
  // that many samples later.
  expect(largest(left, 0, latency)).toBeLessThan(1e-7);
  expect(difference(right, left, latency)).toBeLessThan(1e-6);
});

test('values that don’t change schedule nothing', () => {
  const { mixer, element } = silentMixer();
  mixer.attach('clip', element(noise(LENGTH)), 'track');
  const drive = () => {
    mixer.setGain('clip', 0.5, { smooth: true });
    mixer.setPan('clip', 0.1);
    mixer.setTrack('track', { gain: -3 });
    mixer.setPitch('clip', null);
    mixer.setFx('clip', null);
  };
  // The first round schedules the real changes. The spies come after it, so they see only the
  // repeat, which the mixer's comparisons with its stored values should stop.
  drive();
  const jumps = vi.spyOn(AudioParam.prototype, 'setValueAtTime');
  const glides = vi.spyOn(AudioParam.prototype, 'setTargetAtTime');
  drive();
  expect(jumps).not.toHaveBeenCalled();
  expect(glides).not.toHaveBeenCalled();
});

test('an element is wrapped once, whichever clip it plays', () => {
  const { mixer, element, wrap } = silentMixer();
  const [first, second] = [element(noise(LENGTH)), element(noise(LENGTH))];
  expect(mixer.attach('clip', first, 'a')).toBe(true);
  expect(mixer.attach('clip', first, 'b')).toBe(true);
  expect(mixer.attach('clip', second, 'b')).toBe(true);
  mixer.detachAll();
  expect(mixer.has('clip')).toBe(false);
  expect(mixer.attach('other', first, undefined)).toBe(true);
  // Browsers refuse to wrap an element twice, so the first one must get its old source back even
  // after `detachAll` has removed its clip.
  expect(wrap.mock.calls).toEqual([[first], [second]]);
});

test('a clip that goes on in another element keeps its level; the first is heard until the second plays', async () => {
  const { mixer, element, heard } = silentMixer();
  const [first, second] = [noise(LENGTH, 0.2, 1), noise(LENGTH, 0.2, 2)];
  const goOn = (id: string, pan: number, next: HTMLAudioElement) => {
    mixer.attach(id, element(first), 'track');
    mixer.setGain(id, 0.5);
    mixer.setPan(id, pan);
    mixer.attach(id, next, 'track');
  };
  const playing = element(second);
  // This replacement is silent and never reports that it plays, so the left side must still carry
  // the first sound.
  goOn('waits', -1, element(new Float32Array(LENGTH)));
  goOn('plays', 1, playing);
  // Sent by hand, since these elements play nothing themselves. It has to follow the second
  // attach, which adds the listener that disconnects the first source.
  playing.dispatchEvent(new Event('playing'));
  const { left, right } = await heard();
  const level = (samples: Float32Array<ArrayBuffer>) =>
    mixed({ left: samples, right: samples }, 0.5, -1, { gain: 0, pan: 0 }).left;
  const late = createLimiter({ rate: RATE }).latency;
  expect(difference(level(first), left, late)).toBeLessThan(1e-6);
  expect(difference(level(second), right, late)).toBeLessThan(1e-6);
});

/** Has the clips' processors answer once they have read where their clip is, and with that all that was said before. */
const ANSWERING = `{
  const register = registerProcessor;
  globalThis.registerProcessor = (name, Processor) => register(name, class extends Processor {
    constructor() {
      super();
      const { port } = this;
      const read = port.onmessage;
      port.onmessage = (event) => {
        read(event);
        if (event.data.clock) port.postMessage('read');
      };
    }
  });
}`;

test('the next part of a cut sound goes on in its reverb and filters', async () => {
  const sound = noise(LENGTH, 0.1);
  const bars = [
    { type: 'reverb' as const, start: 0, end: Infinity, reverbMix: 0.6 },
    { type: 'eq' as const, start: 0, end: Infinity, eqLow: 12, eqHigh: -12 },
  ];
  const half = LENGTH / 2 / RATE;
  const heardThrough = async (isCut: boolean) => {
    const { context, mixer, element, heard } = silentMixer();
    const module = new Blob([ANSWERING], { type: 'text/javascript' });
    // Must be loaded before the first attach, which makes the mixer load its own processors: they
    // have to register through the replaced function.
    await context.audioWorklet.addModule(URL.createObjectURL(module));
    mixer.attach('first', element(sound), 'track');
    await vi.waitUntil(() => mixer.metering, PATIENT);
    const said = vi.spyOn(MessagePort.prototype, 'postMessage');
    const play = (id: string, time: number) => {
      mixer.setGain(id, 1);
      mixer.setFx(id, bars);
      mixer.setFxClock(id, time);
      // `setFxClock` posts last, so the latest call's context is the port of this clip's effects
      // processor.
      const port = said.mock.contexts.at(-1) as MessagePort;
      return new Promise((resolve) => {
        port.onmessage = resolve;
      });
    };
    await play('first', 0);
    // Holds the rendering at the middle until the processor has answered, so the clock message
    // takes effect at the same sample in both runs.
    void context.suspend(half).then(async () => {
      // The exchange moves the whole chain to the new id. The gain and bars that `play` then sets
      // are unchanged and do nothing, so the processor keeps its reverb tail.
      if (isCut) mixer.exchange('first', 'next');
      await play(isCut ? 'next' : 'first', half);
      await context.resume();
    });
    return heard();
  };
  const [whole, cut] = [await heardThrough(false), await heardThrough(true)];
  expect(difference(whole.left, cut.left)).toBeLessThan(1e-6);
  // Shows that the effects are audible; otherwise two dry renderings would pass as equal.
  expect(difference(whole.left, sound)).toBeGreaterThan(0.05);
});

test('a refused element is left to play on its own', () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const refuse = (): AudioContext => {
    throw new Error('No audio here');
  };
  const mixer: PreviewMixer = createPreviewMixer({ createContext: refuse });
  expect(mixer.attach('clip', new Audio(), 'track')).toBe(false);
  expect(mixer.has('clip')).toBe(false);
  expect(warned).toHaveBeenCalledWith(
    expect.stringContaining('the element plays on its own'),
    expect.any(Error),
  );
});

test('dropped processors end', async () => {
  const { mixer, element } = silentMixer();
  mixer.attach('clip', element(noise(LENGTH)), 'track');
  await vi.waitUntil(() => mixer.metering, PATIENT);
  mixer.setPitch('clip', 3);
  const posted = vi.spyOn(MessagePort.prototype, 'postMessage');
  mixer.setFx('clip', [{ type: 'gate', start: 0, end: 1 }]);
  mixer.detach('clip');
  // One for the pitch processor and one for the effects. The message with the bars is recorded as
  // well, but has no `ended`.
  expect(posted.mock.calls.filter(([message]) => message.ended)).toHaveLength(2);
});

test('the audio graph sleeps once nothing has played for a while, and wakes for the next playback', async () => {
  const mixer = createPreviewMixer();
  mixer.attach('clip', new Audio(), 'track');
  const context = mixer.context!;
  await vi.waitUntil(() => mixer.metering && context.state === 'running', PATIENT);
  const changes = [vi.spyOn(context, 'suspend'), vi.spyOn(context, 'resume')];
  const settled = () => Promise.all(changes.flatMap(({ mock }) => mock.results.map(({ value }) => value)));
  // Faked only after the wait above, which needs real timers. The 30 seconds until the rest then
  // pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    mixer.restSoon();
    mixer.resume();
    vi.runAllTimers();
    expect(changes[0]).not.toHaveBeenCalled();
    mixer.restSoon();
    vi.runAllTimers();
    // Comes while the suspension may still be under way and the state may still say running, so
    // the mixer has to resume without relying on the state.
    mixer.resume();
    await settled();
    expect(context.state).toBe('running');
    mixer.restSoon();
    vi.runAllTimers();
    await settled();
    expect(context.state).toBe('suspended');
    mixer.resume();
    await settled();
    expect(context.state).toBe('running');
  } finally {
    vi.useRealTimers();
    mixer.dispose();
  }
});

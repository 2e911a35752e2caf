/**
 * The preview's processors on the audio thread: the sound maths of the export, so that both sound the same. This file
 * is bundled on its own and imports nothing of the page.
 */
import { LOUDEST } from '#core/sound/audio-dsp.ts';
import { type ActiveFx, type FxBar, fxActiveAt } from '#core/sound/audio-fx.ts';
import { createPitchShifter } from '#core/sound/audio-pitch.ts';
import { createSoundFx } from '#core/sound/fx-chain.ts';
import { createLimiter } from '#core/sound/limiter.ts';
import { createLoudnessMeter } from '#core/sound/loudness.ts';
import type { ClipClock, MeterReading } from '#core/sound/types.ts';

// What the audio thread has besides the language itself.
declare const sampleRate: number;
declare const currentTime: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

/** The channels of each input or output. */
type Ports = Float32Array[][];

const rate = sampleRate;

/** Fills both sides of the output, which begins silent. A mono input reaches both. */
function copyInput(inputs: Ports, left: Float32Array, right: Float32Array): void {
  const first = inputs[0]?.[0];
  if (!first) return;
  left.set(first);
  right.set(inputs[0]![1] ?? first);
  silenceFaults(left);
  silenceFaults(right);
}

/** Some programs write sound files with broken samples. One of them would silence a filter for good, or let an echo roar. */
function silenceFaults(samples: Float32Array): void {
  for (let i = 0; i < samples.length; i++) if (!(Math.abs(samples[i]!) < LOUDEST)) samples[i] = 0;
}

function highest(samples: Float32Array, before: number): number {
  let peak = before;
  for (let i = 0; i < samples.length; i++) peak = Math.max(peak, Math.abs(samples[i]!));
  return peak;
}

export interface MasterMessage {
  limiter?: boolean;
  reset?: true;
}

function isSilent([left, right]: Float32Array[] = []): boolean {
  const isZero = (sample: number) => sample === 0;
  return (left?.every(isZero) ?? true) && (right?.every(isZero) ?? true);
}

/** Seconds of silence after which every reading but the integrated one is at rest, and the limiter too. */
const REST = 3.5;

/** Limits everything that is heard, and measures it. While nothing plays it rests. */
class MasterProcessor extends AudioWorkletProcessor {
  private readonly limiter = createLimiter({ rate });
  private limits = true;
  private meter = createLoudnessMeter({ rate });
  private leftPeak = 0;
  private rightPeak = 0;
  private untilReading = 0;
  private silence = 0;

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<MasterMessage>) => {
      if (data.limiter !== undefined) this.limits = data.limiter;
      if (!data.reset) return;
      this.meter = createLoudnessMeter({ rate });
      // The readings that are shown are those of before.
      this.silence = 0;
    };
  }

  process(inputs: Ports, outputs: Ports): boolean {
    const left = outputs[0]![0]!;
    const right = outputs[0]![1]!;
    this.silence = isSilent(inputs[0]) ? this.silence + left.length : 0;
    if (this.silence > REST * rate) return true;
    copyInput(inputs, left, right);
    if (this.limits) this.limiter.process(left, right);
    this.meter.push(left, right);
    this.leftPeak = highest(left, this.leftPeak);
    this.rightPeak = highest(right, this.rightPeak);
    this.untilReading -= left.length;
    if (this.untilReading <= 0) this.report();
    return true;
  }

  private report(): void {
    this.untilReading = Math.round(rate / 10);
    const { momentary, shortTerm, integrated } = this.meter;
    const reading: MeterReading = {
      momentary,
      shortTerm,
      integrated,
      peaks: [this.leftPeak, this.rightPeak],
      reduction: this.limiter.takeReduction(),
    };
    this.port.postMessage(reading);
    this.leftPeak = 0;
    this.rightPeak = 0;
  }
}

export interface ClipMessage {
  /** The node was dropped. Only then may its processor end; the browser would run it for good otherwise. */
  ended?: true;
}

/** Moves the pitch of one clip along its curve. */
class PitchProcessor extends AudioWorkletProcessor {
  static get parameterDescriptors() {
    return [{ name: 'semitones', defaultValue: 0, minValue: -12, maxValue: 12, automationRate: 'a-rate' }];
  }

  private readonly shifter = createPitchShifter({ rate });
  private ended = false;

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<ClipMessage>) => {
      this.ended = data.ended === true;
    };
  }

  process(inputs: Ports, outputs: Ports, { semitones }: { semitones: Float32Array }): boolean {
    const left = outputs[0]![0]!;
    const right = outputs[0]![1]!;
    copyInput(inputs, left, right);
    const pitch = semitones.length > 1 ? semitones : semitones[0]!;
    this.shifter.process(left, right, left, right, left.length, pitch);
    return !this.ended;
  }
}

export interface FxMessage extends ClipMessage {
  bars?: readonly FxBar[] | null;
  clock?: ClipClock | null;
}

/** Puts one clip's sound through its effects while their bars last. */
class FxProcessor extends AudioWorkletProcessor {
  private readonly fx = createSoundFx({ rate });
  private bars: readonly FxBar[] = [];
  private clock: ClipClock | null = null;
  private readonly active: ActiveFx = {};
  private ended = false;

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<FxMessage>) => {
      if (data.bars) this.bars = data.bars;
      if ('clock' in data) this.clock = data.clock ?? null;
      if (data.ended) this.ended = true;
    };
  }

  process(inputs: Ports, outputs: Ports): boolean {
    const left = outputs[0]![0]!;
    const right = outputs[0]![1]!;
    copyInput(inputs, left, right);
    // Without a clock the clip is nowhere, so no bar is on.
    const time = this.clock ? this.clock.clipTime + currentTime - this.clock.at : -Infinity;
    this.fx.process(left, right, left.length, fxActiveAt(this.bars, time, this.active));
    return !this.ended;
  }
}

registerProcessor('vimbrel-master', MasterProcessor);
registerProcessor('vimbrel-pitch', PitchProcessor);
registerProcessor('vimbrel-fx', FxProcessor);

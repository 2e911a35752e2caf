/** One clip's part of the export mix: decodes its sound stretch by stretch and adds it, as it is heard, to the sum. */
import { clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { trackById } from '#core/clips/project-index.ts';
import { groupAncestors } from '#core/document/group-model.ts';
import { type ClipPlacement, clipFxBars, clipPlacement } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { chainPan, clipGain, clipPitch, dbToGain, gainsWithin, panMatrix } from '#core/sound/audio-dsp.ts';
import { type ActiveFx, fxActiveAt } from '#core/sound/audio-fx.ts';
import { createPitchShifter, type PitchShifter } from '#core/sound/audio-pitch.ts';
import { createSoundFx, type SoundFx } from '#core/sound/fx-chain.ts';
import type { AudioDecoder } from './audio-decoder.ts';
import { createStretchJoint, type Stretch } from './stretch-joint.ts';

/** Planar stereo; full scale is 1. */
export interface StereoSum {
  left: Float32Array<ArrayBuffer>;
  right: Float32Array<ArrayBuffer>;
}

export interface VoiceOptions {
  rate: number;
  decode: AudioDecoder;
  /** The decoder seeks inexactly, so that its stretches have to be matched to each other. */
  alignChunks: boolean;
  /** Throws once the mix was canceled. */
  check(): void;
}

export interface ClipVoice {
  /** Adds what the clip sounds like from output sample `at` on. */
  add(sum: StereoSum, at: number): Promise<void>;
}

const FULL_SCALE = 32_768;
const FX_PIECE = 128;
/** Short, so that fades and ducking are reckoned only about where they are. */
const GAIN_PIECE = 4096;

export function createClipVoice(project: Project, clip: Layer, options: VoiceOptions): ClipVoice {
  const { rate, check } = options;
  const placement = clipPlacement(clip, project, rate);
  const { start, end, period, loop, volume, video } = placement;
  const { first, last } = soundingSpan(project, clip, placement, rate);
  const track = trackById(project.tracks, clipTrackId(clip));
  const level = dbToGain(track?.gain ?? 0) * volume;
  const [ll, rl, lr, rr] = chainPan(panMatrix(video.pan), panMatrix(track?.pan)).map(
    (part) => part * level,
  ) as [number, number, number, number];
  const bars = clipFxBars(project, clip);
  const hasPitchCurve = isAudioSource(clip.src) && Boolean(video.pitchKeys?.length);
  const source = hasPitchCurve
    ? curvedSource(clip, placement, options)
    : plainSource(clip, placement, options);

  const active: ActiveFx = {};
  /** The effects go on while each stretch begins where the last one ended. */
  let fx: { chain: SoundFx; end: number } | null = null;

  function applyFx(left: Float32Array, right: Float32Array, at: number): void {
    if (fx?.end !== at) fx = { chain: createSoundFx({ rate }), end: at };
    for (let from = 0; from < left.length; from += FX_PIECE) {
      const to = Math.min(left.length, from + FX_PIECE);
      fxActiveAt(bars, (at - start + from) / rate, active);
      fx.chain.process(left.subarray(from, to), right.subarray(from, to), to - from, active);
    }
    fx.end = at + left.length;
  }

  function mix(sum: StereoSum, to: number, { samples, skip }: Stretch, frames: number, at: number): void {
    const count = Math.min(frames, Math.max(0, samples.length / 2 - skip));
    const left = new Float32Array(count);
    const right = new Float32Array(count);
    for (let i = 0; i < count; i++) {
      left[i] = samples[(skip + i) * 2]! / FULL_SCALE;
      right[i] = samples[(skip + i) * 2 + 1]! / FULL_SCALE;
    }
    if (bars.length) applyFx(left, right, at);
    const local = at - start;
    const length = (end - start) / rate;
    const changing = gainsWithin(video, local / rate, (local + count) / rate, length);
    for (let from = 0; changing && from < count; from += GAIN_PIECE) {
      const until = Math.min(count, from + GAIN_PIECE);
      const gains = gainsWithin(changing, (local + from) / rate, (local + until) / rate, length);
      if (!gains) continue;
      for (let i = from; i < until; i++) {
        const gain = clipGain(gains, (local + i) / rate, length);
        left[i]! *= gain;
        right[i]! *= gain;
      }
    }
    for (let i = 0; i < count; i++) {
      const l = left[i]!;
      const r = right[i]!;
      sum.left[to + i]! += ll * l + rl * r;
      sum.right[to + i]! += lr * l + rr * r;
    }
  }

  return {
    async add(sum, at) {
      const until = Math.min(at + sum.left.length, last);
      for (let cursor = Math.max(at, first); cursor < until; ) {
        check();
        const local = (cursor - start) % period;
        // No stretch goes on past the end of the source: a loop starts over there.
        const frames = Math.min(until - cursor, loop ? period - local : Infinity);
        const stretch = await source(cursor, local, frames);
        check();
        mix(sum, cursor - at, stretch, frames, cursor);
        cursor += frames;
      }
    },
  };
}

/** The output samples between which a clip sounds: its own time, and that of every group around it. */
export function soundingSpan(
  project: Project,
  clip: Layer,
  { start, end, period, loop }: ClipPlacement,
  rate: number,
): { first: number; last: number } {
  let first = start;
  let last = loop ? end : Math.min(end, start + period);
  for (const { timing } of groupAncestors(project, clip)) {
    first = Math.max(first, Math.round((timing?.start ?? 0) * rate));
    last = Math.min(last, Math.round((timing?.end ?? Infinity) * rate));
  }
  return { first, last };
}

/** Gives the clip's sound from output sample `cursor` on, which is its own sample `local`. */
type Source = (cursor: number, local: number, frames: number) => Promise<Stretch>;

function plainSource(
  clip: Layer,
  { start, source, speed }: ClipPlacement,
  { rate, decode, alignChunks }: VoiceOptions,
): Source {
  const request = (from: number, samples: number) =>
    decode(clip, { start: from, length: samples / rate, speed, rate });
  const sourceTime = (local: number) => source.start + (local / rate) * speed;
  if (!alignChunks) {
    return async (_, local, frames) => ({ samples: await request(sourceTime(local), frames), skip: 0 });
  }
  const joint = createStretchJoint(rate);
  let end = Number.NaN;
  return async (cursor, local, frames) => {
    const from = sourceTime(local);
    const isRestart = local === 0 && cursor > start;
    const goesOn = end === cursor && !isRestart;
    end = cursor + frames;
    if (!goesOn) return joint.begin(await request(from, frames + joint.overlap), frames);
    const early = Math.max(0, from - (joint.before / rate) * speed);
    const lead = Math.round(((from - early) / speed) * rate);
    return joint.goOn(await request(early, frames + lead + joint.after), lead, frames);
  };
}

/** Sound whose pitch follows a curve. The shifter is late, so each run of it is fed that much ahead. */
function curvedSource(
  clip: Layer,
  { start, period, source, speed, video }: ClipPlacement,
  { rate, decode }: VoiceOptions,
): Source {
  interface Run {
    shifter: PitchShifter;
    /** The output and clip samples at which the next stretch must begin to go on. */
    next: number;
    nextLocal: number;
    /** The clip's next sample to decode. */
    raw: number;
    fed: number;
    drop: number;
    /** The clip time, in samples, at which the run began. */
    base: number;
  }
  let run: Run | null = null;

  return async (cursor, local, frames) => {
    if (run?.next !== cursor || run.nextLocal !== local) {
      const shifter = createPitchShifter({ rate });
      const base = cursor - start;
      run = { shifter, next: cursor, nextLocal: local, raw: local, fed: 0, drop: shifter.latency, base };
    }
    const { shifter, raw, fed, drop, base } = run;
    const count = frames + drop;
    const left = new Float32Array(count);
    const right = new Float32Array(count);
    const take = Math.max(0, Math.min(count, period - raw));
    if (take > 0) {
      const from = source.start + (raw / rate) * speed;
      const samples = await decode(clip, { start: from, length: take / rate, speed, rate, pitch: 0 });
      for (let i = 0; i < Math.min(take, samples.length / 2); i++) {
        left[i] = samples[i * 2]! / FULL_SCALE;
        right[i] = samples[i * 2 + 1]! / FULL_SCALE;
      }
    }
    const semitones = Float32Array.from(left, (_, k) =>
      clipPitch(video, (base + fed + k - shifter.latency) / rate),
    );
    shifter.process(left, right, left, right, count, semitones);
    const samples = new Int16Array(frames * 2);
    for (let i = 0; i < frames; i++) {
      samples[i * 2] = toSample(left[drop + i]!);
      samples[i * 2 + 1] = toSample(right[drop + i]!);
    }
    Object.assign(run, {
      next: cursor + frames,
      nextLocal: local + frames,
      raw: raw + count,
      fed: fed + count,
      drop: 0,
    });
    return { samples, skip: 0 };
  };
}

function toSample(value: number): number {
  return Math.max(-FULL_SCALE, Math.min(FULL_SCALE - 1, Math.round(value * FULL_SCALE)));
}

/** One sound of the export mix: decodes it stretch by stretch and adds it, as it is heard through its clips, to the sum. */
import { clipTrackId } from '#core/clips/clips.ts';
import { trackById } from '#core/clips/project-index.ts';
import { clipFxBars } from '#core/mix/clip-sound.ts';
import type { Duck, DuckRange, Project, VideoSettings } from '#core/records/project.ts';
import {
  chainPan,
  clipGain,
  clipPitch,
  dbToGain,
  gainsWithin,
  LOUDEST,
  panMatrix,
  SOFT_CUT,
} from '#core/sound/audio-dsp.ts';
import { type ActiveFx, fxActiveAt } from '#core/sound/audio-fx.ts';
import { createPitchShifter, type PitchShifter } from '#core/sound/audio-pitch.ts';
import { createSoundFx, type SoundFx } from '#core/sound/fx-chain.ts';
import type { AudioDecoder, DecodeRequest } from './audio-decoder.ts';
import { type HeardClip, hasPitchCurve } from './sound-runs.ts';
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
  /** A break when the page needs one. Throws once the mix was canceled. */
  rest(): Promise<void>;
}

export interface ClipVoice {
  /** Adds what the clips sound like from output sample `at` on. */
  add(sum: StereoSum, at: number): Promise<void>;
}

const FULL_SCALE = 32_768;
/**
 * A stretch that reaches full scale is decoded lower, too. The preview plays louder peaks whole, and only its limiter lowers
 * them: surround sound, mixed to two sides, can be 2.4 times as loud as full scale, and sound in decimals has no limit.
 */
const ROOM = [1, 1 / 4, 1 / LOUDEST];
const FX_PIECE = 128;
/** Short, so that the page answers in between, and that fades and ducking are reckoned only about where they are. */
const PIECE = 4096;

/** One sound of the mix, through all clips of its run. */
export function createClipVoice(
  project: Project,
  run: readonly HeardClip[],
  options: VoiceOptions,
): ClipVoice {
  const { rate, rest } = options;
  const begin = run[0]!;
  const { start, period, loop } = begin.placement;
  const { last } = run.at(-1)!;
  const parts = run.map((heard) => {
    const edges = { isFirst: heard === begin, isLast: heard === run.at(-1) };
    return createPart(project, heard, { duck: sharedDuck(run, heard, rate), ...edges }, rate);
  });
  const hasFx = parts.some(({ bars }) => bars.length);
  const source = hasPitchCurve(begin) ? curvedSource(run, options) : plainSource(begin, options);

  const active: ActiveFx = {};
  /** The effects go on while each stretch begins where the last one ended. */
  let fx: { chain: SoundFx; end: number } | null = null;

  function applyFx(left: Float32Array, right: Float32Array, at: number): void {
    if (fx?.end !== at) fx = { chain: createSoundFx({ rate }), end: at };
    for (let from = 0; from < left.length; from += FX_PIECE) {
      const to = Math.min(left.length, from + FX_PIECE);
      const part = parts.findLast(({ first }) => first <= at + from) ?? parts[0]!;
      // In the middle of a sample, where no rounding error of a bar's edge counts.
      fxActiveAt(part.bars, (at + from + 0.5 - part.start) / rate, active);
      fx.chain.process(left.subarray(from, to), right.subarray(from, to), to - from, active);
    }
    fx.end = at + left.length;
  }

  /** Adds `count` samples from `skip` on, which begin at output sample `at`. */
  function mix(sum: StereoSum, to: number, { samples, skip }: Stretch, count: number, at: number): void {
    const left = new Float32Array(count);
    const right = new Float32Array(count);
    for (let i = 0; i < count; i++) {
      left[i] = samples[(skip + i) * 2]!;
      right[i] = samples[(skip + i) * 2 + 1]!;
    }
    if (hasFx) applyFx(left, right, at);
    for (const part of parts) {
      const [from, until] = [Math.max(0, part.first - at), Math.min(count, part.last - at)];
      if (until <= from) continue;
      const side = (samples: Float32Array<ArrayBuffer>) => samples.subarray(from, until);
      part.add(sum, to + from, { left: side(left), right: side(right) }, at + from);
    }
  }

  return {
    async add(sum, at) {
      const until = Math.min(at + sum.left.length, last);
      for (let cursor = Math.max(at, begin.first); cursor < until; ) {
        await rest();
        const local = loop ? (cursor - start) % period : cursor - start;
        // No stretch goes on past the end of the source: a loop starts over there.
        const frames = Math.min(until - cursor, loop ? period - local : Infinity);
        const { samples, skip } = await source(cursor, local, frames);
        const count = Math.min(frames, Math.max(0, samples.length / 2 - skip));
        for (let from = 0; from < count; from += PIECE) {
          await rest();
          const piece = { samples, skip: skip + from };
          mix(sum, cursor - at + from, piece, Math.min(PIECE, count - from), cursor + from);
        }
        cursor += frames;
      }
    },
  };
}

/** A clip goes down before speech that begins in the next one of its run, and comes up after speech that ended in the last. */
function sharedDuck(run: readonly HeardClip[], { placement }: HeardClip, rate: number): Duck | undefined {
  const { duck } = placement.video;
  if (!duck || duck.enabled === false || run.length === 1) return duck;
  const ranges = run.flatMap(({ placement: { start, video } }) => {
    const { duck: other } = video;
    if (!other || other.enabled === false) return [];
    const way = (start - placement.start) / rate;
    return other.ranges.map(
      ([from, to, amount, attack, release]): DuckRange => [
        ...([from + way, to + way] as const),
        ...([amount ?? other.amount, attack ?? other.attack, release ?? other.release] as const),
      ],
    );
  });
  return { ...duck, ranges };
}

/** What one clip of a run makes of the sound: its effects, its level and its place. */
function createPart(
  project: Project,
  { clip, placement, first, last }: HeardClip,
  { duck, isFirst, isLast }: { duck: Duck | undefined; isFirst: boolean; isLast: boolean },
  rate: number,
) {
  const { start, end, volume } = placement;
  const video: VideoSettings = { ...placement.video, ...(duck && { duck }) };
  const length = (end - start) / rate;
  // A fade that was cut begins or ends hard where no other part goes on with it.
  const { fadeFrom, fadeTo } = video;
  const softEdges = {
    ...(isFirst && fadeFrom && { fadeIn: SOFT_CUT }),
    ...(isLast && fadeTo && { fadeOut: SOFT_CUT }),
  };
  const track = trackById(project.tracks, clipTrackId(clip));
  const level = dbToGain(track?.gain ?? 0) * volume;
  const [ll, rl, lr, rr] = chainPan(panMatrix(video.pan), panMatrix(track?.pan)).map(
    (part) => part * level,
  ) as [number, number, number, number];

  function applyGains({ left, right }: StereoSum, local: number): void {
    for (const levels of [video, softEdges]) {
      const gains = gainsWithin(levels, local / rate, (local + left.length) / rate, length);
      if (!gains) continue;
      for (let i = 0; i < left.length; i++) {
        const gain = clipGain(gains, (local + i) / rate, length);
        left[i]! *= gain;
        right[i]! *= gain;
      }
    }
  }

  return {
    ...{ start, first, last },
    bars: clipFxBars(project, clip),
    /** Adds a stretch of the sound, which begins at output sample `at`; changes it. */
    add(sum: StereoSum, to: number, sound: StereoSum, at: number): void {
      applyGains(sound, at - start);
      for (let i = 0; i < sound.left.length; i++) {
        const l = sound.left[i]!;
        const r = sound.right[i]!;
        sum.left[to + i]! += ll * l + rl * r;
        sum.right[to + i]! += lr * l + rr * r;
      }
    },
  };
}

/**
 * Decodes a stretch with all its peaks, as interleaved stereo; full scale is 1. What is out of all measure is a broken sample of
 * the file, and silent as in the preview.
 */
async function decodeWhole(
  decode: AudioDecoder,
  clip: HeardClip['clip'],
  request: DecodeRequest,
): Promise<Float32Array> {
  let whole = new Float32Array();
  for (const gain of ROOM) {
    const samples = await decode(clip, gain === 1 ? request : { ...request, gain });
    if (!whole.length) whole = new Float32Array(samples.length);
    let isCutOff = false;
    for (let i = 0; i < samples.length; i++) {
      const sample = samples[i]!;
      if (whole[i]) continue;
      if (sample < FULL_SCALE - 1 && sample > -FULL_SCALE) whole[i] = sample / (FULL_SCALE * gain);
      else isCutOff = true;
    }
    if (!isCutOff) break;
  }
  return whole;
}

/** Gives the clip's sound from output sample `cursor` on, which is its own sample `local`. */
type Source = (cursor: number, local: number, frames: number) => Promise<Stretch>;

/** Without a pitch the sound has the clip's own. */
function plainSource(
  { clip, placement: { start, source, speed } }: HeardClip,
  { rate, decode, alignChunks }: VoiceOptions,
  pitch?: number,
): Source {
  const request = (from: number, samples: number) => {
    const asked = { start: from, length: samples / rate, speed, rate };
    return decodeWhole(decode, clip, pitch === undefined ? asked : { ...asked, pitch });
  };
  const sourceTime = (local: number) => source.start + (local / rate) * speed;
  if (!alignChunks) {
    return async (_, local, frames) => ({ samples: await request(sourceTime(local), frames), skip: 0 });
  }
  const joint = createStretchJoint(rate);
  let end = Number.NaN;
  return async (cursor, local, frames) => {
    const from = sourceTime(local);
    const isRestart = local === 0 && cursor > start;
    const isNext = end === cursor && !isRestart;
    end = cursor + frames;
    if (!isNext) return joint.begin(await request(from, frames + joint.overlap), frames);
    const early = Math.max(0, from - (joint.before / rate) * speed);
    const lead = Math.round(((from - early) / speed) * rate);
    return joint.goOn(await request(early, frames + lead + joint.after), lead, frames);
  };
}

/** Sound whose pitch follows a curve. The shifter is late, so each run of it is fed that much ahead. */
function curvedSource(run: readonly HeardClip[], options: VoiceOptions): Source {
  const { rate, rest } = options;
  const { start } = run[0]!.placement;
  const { placement: end } = run.at(-1)!;
  const length = end.start + end.period - start;
  const unshifted = plainSource(run[0]!, options, 0);
  /** The pitch at a sample of the output. */
  const pitchAt = (sample: number) => {
    const { video, start: begun } = (run.findLast(({ first }) => first <= sample) ?? run[0]!).placement;
    return clipPitch(video, (sample - begun) / rate);
  };
  interface Run {
    shifter: PitchShifter;
    /** The output and clip samples at which the next stretch must begin to go on. */
    next: number;
    nextLocal: number;
    /** The clip's next sample to decode. */
    raw: number;
    fed: number;
    drop: number;
    /** The output sample at which it began. */
    base: number;
  }
  let going: Run | null = null;

  return async (cursor, local, frames) => {
    if (going?.next !== cursor || going.nextLocal !== local) {
      const shifter = createPitchShifter({ rate });
      const drop = shifter.latency;
      going = { shifter, next: cursor, nextLocal: local, raw: local, fed: 0, drop, base: cursor };
    }
    const { shifter, raw, fed, drop, base } = going;
    const count = frames + drop;
    const left = new Float32Array(count);
    const right = new Float32Array(count);
    const take = Math.max(0, Math.min(count, length - raw));
    if (take > 0) {
      const { samples, skip } = await unshifted(base + fed, raw, take);
      for (let i = 0; i < Math.min(take, samples.length / 2 - skip); i++) {
        left[i] = samples[(skip + i) * 2]!;
        right[i] = samples[(skip + i) * 2 + 1]!;
      }
    }
    const semitones = left.map((_, k) => pitchAt(base + fed + k - shifter.latency));
    shifter.feed(left, right, count, semitones);
    for (let at = 0; at < count; at += PIECE) {
      await rest();
      const to = Math.min(count, at + PIECE);
      shifter.take(left.subarray(at, to), right.subarray(at, to), to - at);
    }
    const samples = new Float32Array(frames * 2);
    for (let i = 0; i < frames; i++) {
      samples[i * 2] = left[drop + i]!;
      samples[i * 2 + 1] = right[drop + i]!;
    }
    Object.assign(going, {
      next: cursor + frames,
      nextLocal: local + frames,
      raw: raw + count,
      fed: fed + count,
      drop: 0,
    });
    return { samples, skip: 0 };
  };
}

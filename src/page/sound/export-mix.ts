/**
 * The sound of a project's output range as exact samples, some seconds at a time: memory holds one window and one
 * decoded stretch of each clip, however long the timeline is.
 */

import { withProjectIndex } from '#core/clips/project-index.ts';
import { groupAncestors } from '#core/document/group-model.ts';
import { t } from '#core/language/i18n.ts';
import { audibleClips, masterSettings } from '#core/mix/clip-sound.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { dbToGain } from '#core/sound/audio-dsp.ts';
import { createLimiter } from '#core/sound/limiter.ts';
import { createLoudnessMeter } from '#core/sound/loudness.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import type { AudioChunk } from '#core/sound/types.ts';
import { createBreaks } from '../kit/next-frame.ts';
import { type AudioDecoder, decodeAudioRange } from './audio-decoder.ts';
import { createClipVoice, type StereoSum } from './clip-voice.ts';
import { heardClip, soundRuns } from './sound-runs.ts';

export interface LoudnessOptions {
  /** Samples a second. */
  rate?: number;
  /** Seconds of the timeline; the project's output range when left out. */
  start?: number;
  end?: number;
  signal?: AbortSignal | undefined;
  /** Samples mixed so far, and in all. */
  onProgress?: ((done: number, count: number) => void) | undefined;
  decode?: AudioDecoder;
  /** Matches the decoded stretches of a clip to each other; a decoder of one's own is taken to be exact. */
  alignChunks?: boolean;
}

export interface MixOptions extends LoudnessOptions {
  /** How long each chunk is. */
  seconds?: number;
  /** Leaves the project's master gain and limiter out when false. */
  master?: boolean;
}

const CHANNELS = 2;
/** Samples that are limited before the page may answer. */
const LIMITED_PIECE = 2 ** 15;

/** The sum of all clips, without the master stage. */
async function* mixClips(project: Project, options: MixOptions): AsyncGenerator<StereoSum> {
  const {
    rate = SAMPLE_RATE,
    seconds = 5,
    start = project.output?.start ?? 0,
    end = project.output?.end ?? project.durationInFrames / project.fps,
    signal,
    onProgress,
    decode = decodeAudioRange,
    alignChunks = decode === decodeAudioRange,
  } = options;
  const takeBreak = createBreaks();
  const rest = async () => {
    await takeBreak();
    if (signal?.aborted) throw new DOMException(t('출력을 취소했습니다.'), 'AbortError');
  };
  const voices = withProjectIndex(() => {
    const heard = audibleClips(project).map((clip) => heardClip(project, clip, rate));
    const decoding = { rate, decode, alignChunks, rest };
    return soundRuns(heard, rate).map((run) => createClipVoice(project, run, decoding));
  });
  const first = Math.round(start * rate);
  const last = Math.round(end * rate);
  const step = Math.max(1, Math.round(seconds * rate));
  for (let at = first; at < last; at += step) {
    await rest();
    const count = Math.min(step, last - at);
    const sum = { left: new Float32Array(count), right: new Float32Array(count) };
    for (const voice of voices) await voice.add(sum, at);
    onProgress?.(at + count - first, last - first);
    yield sum;
  }
}

/** The finished mix. Every chunk but the last is equally long. */
export async function* mixAudioChunks(
  project: Project,
  options: MixOptions = {},
): AsyncGenerator<AudioChunk, void> {
  const { rate = SAMPLE_RATE, master: hasMaster = true } = options;
  const master = masterSettings(project);
  const gain = hasMaster ? dbToGain(master.gain) : 1;
  const limiter = hasMaster && master.limiter ? createLimiter({ rate }) : null;
  const late = limiter?.latency ?? 0;
  const chunks = createChunker(rate, late);
  const takeBreak = createBreaks();
  for await (const sum of mixClips(project, options)) {
    if (gain !== 1) scale(sum, gain);
    for (let at = 0; limiter && at < sum.left.length; at += LIMITED_PIECE) {
      await takeBreak();
      limiter.process(sum.left.subarray(at, at + LIMITED_PIECE), sum.right.subarray(at, at + LIMITED_PIECE));
    }
    chunks.expect(sum.left.length);
    yield* chunks.add(sum);
  }
  if (!limiter) return;
  const rest = { left: new Float32Array(late), right: new Float32Array(late) };
  limiter.process(rest.left, rest.right);
  yield* chunks.add(rest);
}

function scale({ left, right }: StereoSum, gain: number): void {
  for (let i = 0; i < left.length; i++) {
    left[i]! *= gain;
    right[i]! *= gain;
  }
}

/** Makes chunks of the sizes that were mixed out of sound that comes `late` samples late. */
function createChunker(rate: number, late: number) {
  const sizes: number[] = [];
  let toDrop = late;
  let held: StereoSum = { left: new Float32Array(0), right: new Float32Array(0) };
  return {
    expect(size: number): void {
      sizes.push(size);
    },
    *add({ left, right }: StereoSum): Generator<AudioChunk> {
      const dropped = Math.min(toDrop, left.length);
      toDrop -= dropped;
      held = { left: joined(held.left, left, dropped), right: joined(held.right, right, dropped) };
      while (sizes.length && held.left.length >= sizes[0]!) {
        const size = sizes.shift()!;
        yield toChunk(held, size, rate);
        held = { left: held.left.slice(size), right: held.right.slice(size) };
      }
    },
  };
}

function joined(before: Float32Array, after: Float32Array, from: number): Float32Array<ArrayBuffer> {
  const all = new Float32Array(before.length + after.length - from);
  all.set(before);
  all.set(after.subarray(from), before.length);
  return all;
}

function toChunk({ left, right }: StereoSum, frames: number, rate: number): AudioChunk {
  const pcm = new Int16Array(frames * CHANNELS);
  const sample = (value: number) => Math.max(-32_768, Math.min(32_767, Math.round(value * 32_767)));
  for (let i = 0; i < frames; i++) {
    pcm[i * CHANNELS] = sample(left[i]!);
    pcm[i * CHANNELS + 1] = sample(right[i]!);
  }
  return { pcm, rate, channels: CHANNELS };
}

export interface Loudness {
  /** LUFS of the whole; −Infinity when nothing is loud enough to count. */
  integrated: number;
  /** The highest sample of both sides as a gain factor. */
  peak: number;
}

/** How loud the whole mix is before the master stage. */
export async function measureMixLoudness(project: Project, options: LoudnessOptions = {}): Promise<Loudness> {
  const meter = createLoudnessMeter({ rate: options.rate ?? SAMPLE_RATE });
  for await (const { left, right } of mixClips(project, options)) meter.push(left, right);
  return { integrated: meter.integrated, peak: meter.peak };
}

/** How loud the finished mix is: what the limiter holds back, or full scale cuts off, is missing from it. */
export async function measureFinishedLoudness(
  project: Project,
  options: LoudnessOptions = {},
): Promise<number> {
  const meter = createLoudnessMeter({ rate: options.rate ?? SAMPLE_RATE });
  for await (const { pcm } of mixAudioChunks(project, options)) {
    const side = (first: 0 | 1) =>
      Float32Array.from({ length: pcm.length / CHANNELS }, (_, at) => pcm[at * CHANNELS + first]! / 32_767);
    meter.push(side(0), side(1));
  }
  return meter.integrated;
}

/** How loud one clip is at full volume: its source as it is trimmed, played and coloured by effects. */
export function measureClipLoudness(
  project: Project,
  clip: Layer,
  options: Omit<LoudnessOptions, 'start' | 'end'> = {},
): Promise<Loudness> {
  const { first, last } = heardClip(project, clip, SAMPLE_RATE);
  const from = first / SAMPLE_RATE;
  const to = Math.max(last / SAMPLE_RATE, from + 1 / project.fps);
  return measureMixLoudness(soloProject(project, clip), { ...options, start: from, end: to });
}

/** The clip alone, as long as its groups let it be heard. Its effects may lie on lanes of any track, so all tracks stay. */
function soloProject(project: Project, clip: Layer): Project {
  const { volumeKeys, fadeIn, fadeOut, duck, ...played } = clip.video!;
  const video: VideoSettings = { ...played, volume: 1, muted: false };
  return {
    ...project,
    layers: [
      { ...clip, visible: true, video },
      ...groupAncestors(project, clip).map(({ audioMuted, ...group }) => group),
    ],
    tracks: project.tracks?.map(({ gain, pan, solo, ...track }) => ({ ...track, visible: true })),
  };
}

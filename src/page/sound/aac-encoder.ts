/** Sound of films: AAC at 192 kb/s from the page's FFmpeg, also as one seamless stream out of many pieces. */
import { type AacFrames, parseAdts } from '#core/formats/adts.ts';
import { t } from '#core/language/i18n.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import type { AacSegment, AudioChunk } from '#core/sound/types.ts';
import { runWithFiles } from '../media/engine.ts';

/** Samples a channel in one AAC frame. */
export const AAC_FRAME = 1024;
/** Samples a channel that are encoded at once, about 5 s. */
export const AAC_BLOCK = 235 * AAC_FRAME;
/** An encoder puts one frame before the first real sample. */
const PRIMING = AAC_FRAME;

/** Takes interleaved 16-bit samples. */
export async function encodePcmToAac(pcm: Int16Array, rate: number, channels: number): Promise<AacFrames> {
  const { code, outputs } = await runWithFiles({
    files: [{ name: 'mix.pcm', data: new Int16Array(pcm) }],
    args: [
      ...['-hide_banner', '-f', 's16le', '-ar', String(rate), '-ac', String(channels), '-i', 'mix.pcm'],
      ...['-c:a', 'aac', '-b:a', '192k', '-f', 'adts', 'mix.aac'],
    ],
    outputs: ['mix.aac'],
  });
  const made = outputs['mix.aac'];
  if (code !== 0 || !made) throw new Error(t('AAC 오디오 인코딩에 실패했습니다.'));
  return parseAdts(new Uint8Array(made instanceof Blob ? await made.arrayBuffer() : made));
}

/** One chunk on its own. */
export async function encodeAac({ pcm, rate, channels }: AudioChunk): Promise<AacSegment> {
  const encoded = await encodePcmToAac(pcm, rate, channels);
  return { ...encoded, rate, channels, priming: PRIMING, samples: pcm.length / channels };
}

export interface AacStreamOptions {
  rate?: number;
  channels?: number;
  /** Samples a channel of each encoder run; whole frames. */
  block?: number;
  encode?: (pcm: Int16Array) => Promise<AacFrames>;
}

export interface AacStream {
  push(chunk: AudioChunk): Promise<AacSegment[]>;
  /** The rest. Nothing can follow it. */
  finish(): Promise<AacSegment>;
}

/**
 * Frames that are encoded before each block, and dropped: silence first, since a run that begins in the middle of loud
 * sound stays coarse to its end, and then the sound before the block, from which the encoder settles.
 */
const SILENT_FRAMES = 8;
const SOUNDING_FRAMES = 4;
const DROPPED_FRAMES = SILENT_FRAMES + SOUNDING_FRAMES;

/**
 * Encodes a long sound block by block into the frames that one long run would make. Players cut off the priming of a
 * film's first frame only, so pieces that were encoded on their own would leave a gap at each joint.
 */
export function createAacStream({
  rate = SAMPLE_RATE,
  channels = 2,
  block = AAC_BLOCK,
  encode = (pcm) => encodePcmToAac(pcm, rate, channels),
}: AacStreamOptions = {}): AacStream {
  const frame = AAC_FRAME * channels;
  /** Starts each run: silence, and the end of what is encoded already. */
  const before = new Int16Array(DROPPED_FRAMES * frame);
  let pending = new Int16Array(0);
  let pushed = 0;
  let config: AacSegment['config'] | undefined;

  /** Encodes the first `length` samples of `sound`. The frame that follows them there is heard in the last one. */
  async function encodeBlock(
    sound: Int16Array,
    length: number,
    isLast: boolean,
  ): Promise<AacSegment['frames']> {
    const input = joined(before, sound.subarray(0, length + frame));
    const encoded = await encode(input);
    config ??= encoded.config;
    before.set(input.subarray(length + SILENT_FRAMES * frame, length + before.length), SILENT_FRAMES * frame);
    // Each frame holds half of the frame of sound before it, so one more completes the end.
    return encoded.frames.slice(DROPPED_FRAMES, DROPPED_FRAMES + length / frame + (isLast ? 1 : 0));
  }

  const segment = (frames: AacSegment['frames'], samples: number): AacSegment => ({
    config: config!,
    frames,
    rate,
    channels,
    priming: PRIMING,
    samples,
  });

  return {
    async push({ pcm }) {
      pushed += pcm.length / channels;
      pending = joined(pending, pcm);
      const segments: AacSegment[] = [];
      const length = block * channels;
      while (pending.length >= length + frame) {
        segments.push(segment(await encodeBlock(pending, length, false), block));
        pending = pending.slice(length);
      }
      return segments;
    },
    async finish() {
      const length = Math.ceil(pending.length / frame) * frame;
      const samples = pending.length / channels;
      const padded = new Int16Array(length + frame);
      padded.set(pending);
      pending = new Int16Array(0);
      const frames = await encodeBlock(padded, length, true);
      return { ...segment(frames, samples), totalSamples: pushed };
    },
  };
}

function joined(first: Int16Array, second: Int16Array): Int16Array<ArrayBuffer> {
  const all = new Int16Array(first.length + second.length);
  all.set(first);
  all.set(second, first.length);
  return all;
}

/** How loud a source is along its length, measured once while the page lives: for waveforms, speech and silence. */
import { clamp } from '#core/base/checks.ts';
import { isRemote, localMediaFor, mediaBlob, sourceBlob } from '#core/media/media-store.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import { engineEnding } from '#core/sound/sound-files.ts';
import { decimal, FIRST_SOUND, FROM_START, TWO_SIDES } from '#core/sound/sound-filters.ts';
import { runWithFiles } from '../media/engine.ts';
import { onNewContent } from '../media/kept-files.ts';

/** Samples a second. A lower rate would filter out so much that voices look far softer than they are. */
const WAVE_RATE = 8000;
/** Seconds decoded at a time, so that a long source needs little memory. */
const PIECE = 30;

/** Seconds for which a long source has a peak of its own: the pauses between its words would be lost in longer ones. */
const FINE = 0.05;
/** The project service gives no more of them. */
const MOST = 10_000;

export const peakCount = (duration = 0, least = 2000) => clamp(Math.ceil(duration / FINE), least, MOST);

const measured = new Map<string, Promise<Peaks | null>>();
onNewContent((source) => measured.delete(source));
const listeners = new Set<() => void>();

/** Calls back each time that a source has been measured, whoever asked for it. */
export function onWaveform(listener: () => void): void {
  listeners.add(listener);
}

/** Whether a source has been asked about and answered, or soon will be, so that its waveform costs nothing more. */
export function hasWaveform(url: string): boolean {
  return measured.has(url);
}

/**
 * The greatest sample in each of `buckets` equal parts of a source, from 0 to 1; null when it can't be read. The first
 * question decides on the number of parts. `duration` is the source's length in seconds, where the caller knows it.
 */
export function waveformPeaks(url: string, buckets?: number, duration?: number): Promise<Peaks | null> {
  let peaks = measured.get(url);
  if (!peaks) {
    peaks = measure(url, buckets ?? peakCount(duration), duration).catch(() => {
      // The network or the decoder failed, not the file: the next question tries again.
      measured.delete(url);
      return null;
    });
    measured.set(url, peaks);
    void peaks.then(() => {
      for (const listener of listeners) listener();
    });
  }
  return peaks;
}

async function measure(url: string, buckets: number, duration = 0): Promise<Peaks | null> {
  const local = localMediaFor(url);
  if (local) {
    const peaks = await local.waveform(buckets);
    return peaks && { values: Float32Array.from(peaks.values), duration: peaks.duration };
  }
  const isRegistered = mediaBlob(url) !== null || isRemote(url);
  if (isRegistered && duration > 0 && Number.isFinite(duration)) return decodePieces(url, buckets, duration);
  return decodeWhole(url, buckets);
}

async function decodePieces(url: string, buckets: number, duration: number): Promise<Peaks | null> {
  const values = new Float32Array(buckets);
  const data = await sourceBlob(url);
  const input = `wave.${engineEnding(data.type)}`;
  for (let at = 0; at < duration; at += PIECE) {
    const length = Math.min(PIECE, duration - at);
    const { code, outputs } = await runWithFiles({
      files: [{ name: input, data }],
      args: [
        ...['-hide_banner', '-ss', String(at), '-i', input, '-t', decimal(length)],
        ...[
          ...FIRST_SOUND,
          '-af',
          `${FROM_START},${TWO_SIDES}`,
          '-ac',
          '1',
          '-ar',
          String(WAVE_RATE),
          '-f',
          's16le',
          'wave.pcm',
        ],
      ],
      outputs: ['wave.pcm'],
    });
    const answer = outputs['wave.pcm'];
    if (code !== 0 || !answer) return null;
    const bytes = answer instanceof Blob ? await answer.arrayBuffer() : answer;
    const samples = new Int16Array(bytes, 0, bytes.byteLength >> 1);
    for (const [index, sample] of samples.entries()) {
      const bucket = Math.min(buckets - 1, Math.floor(((at + index / WAVE_RATE) / duration) * buckets));
      values[bucket] = Math.max(values[bucket]!, Math.abs(sample) / 32768);
    }
  }
  return { values, duration };
}

/** The browser's own decoder takes what it can play, whole. */
async function decodeWhole(url: string, buckets: number): Promise<Peaks> {
  const response = await fetch(url);
  const context = new AudioContext();
  try {
    const sound = await context.decodeAudioData(await response.arrayBuffer());
    const step = Math.max(1, Math.floor(sound.length / buckets));
    const values = new Float32Array(Math.ceil(sound.length / step));
    for (let channel = 0; channel < sound.numberOfChannels; channel++) {
      const samples = sound.getChannelData(channel);
      for (let bucket = 0; bucket < values.length; bucket++) {
        const end = Math.min(samples.length, (bucket + 1) * step);
        // A quarter of the samples tells enough.
        for (let index = bucket * step; index < end; index += 4) {
          values[bucket] = Math.max(values[bucket]!, Math.abs(samples[index]!));
        }
      }
    }
    return { values, duration: sound.duration };
  } finally {
    void context.close();
  }
}

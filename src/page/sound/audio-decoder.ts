/**
 * Decodes a stretch of a clip's source as the clip plays it, at its speed and fixed pitch. On the desktop FFmpeg reads
 * the file on disk, elsewhere the page's own engine the source's bytes; both through the same filters.
 */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import type { WasmProbe } from '#core/media/engine-probe.ts';
import { localMediaFor, sourceBlob } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { atSourceEnd, checkedPcm, restoreMonoLevel } from '#core/sound/decoded-sound.ts';
import { engineEnding } from '#core/sound/sound-files.ts';
import { decimal, FROM_START, soundFrom, stretchFilters } from '#core/sound/sound-filters.ts';
import { runWithFiles } from '../media/engine.ts';
import { probeFile } from '../media/import-engine.ts';
import { exportedSource } from '../media/kept-files.ts';

export interface DecodeRequest {
  /** The source second at which the stretch begins. */
  start: number;
  /** Seconds of output. */
  length: number;
  speed: number;
  /** Samples a second of the output. */
  rate: number;
  /** Semitones; the clip's own fixed pitch when left out. */
  pitch?: number;
  /** Lowers the samples, so that 16 bits hold what is louder than full scale. */
  gain?: number;
}

export type SoundClip = Pick<Layer, 'id' | 'src'> & Partial<Pick<Layer, 'name' | 'originalSrc' | 'video'>>;

/** Gives interleaved 16-bit stereo samples; fewer than asked for where the source ends. */
export type AudioDecoder = (clip: SoundClip, request: DecodeRequest) => Promise<Int16Array>;

/** Seconds of the source decoded before a stretch: filters need them to settle. */
const LEAD = 0.15;

export async function decodeAudioRangeRaw(clip: SoundClip, request: DecodeRequest): Promise<Int16Array> {
  const { start, length, speed, rate, gain } = request;
  const { src, originalSrc, video } = clip;
  const pitch = isAudioSource(src) ? (request.pitch ?? video?.pitch ?? 0) : 0;
  const lead = Math.min(LEAD, Math.max(0, start - (video?.start ?? 0)));

  const local = localMediaFor(originalSrc) ?? localMediaFor(src);
  if (local) {
    // The service has checked that an empty answer means the end of the sound.
    return checkedPcm(await local.audio({ start, length, speed, rate, pitch, lead, gain }), true);
  }
  const decode = (source: string) => decodeInPage(source, clip, { ...request, pitch, lead });
  const own = exportedSource({ src, originalSrc });
  if (own === src) return decode(src);
  // The desktop has also made copies of files that the page's engine can't read.
  return decode(own).catch((error) => {
    if ((error as Error)?.name === 'AbortError') throw error;
    return decode(src);
  });
}

interface PageRequest extends DecodeRequest {
  pitch: number;
  /** Seconds of the source before the stretch. */
  lead: number;
}

async function decodeInPage(
  source: string,
  { name, video }: SoundClip,
  { start, length, lead, ...stretch }: PageRequest,
): Promise<Int16Array> {
  const data = await sourceBlob(source);
  const input = `clip.${engineEnding(data.type)}`;
  const { audio, video: pictures } = await soundFacts(data, input);
  const decode = async (seek: string[], seconds: number, filters: string) => {
    const { code, outputs } = await runWithFiles({
      files: [{ name: input, data }],
      args: [
        ...['-hide_banner', ...seek, '-i', input, '-map', `0:a:${audio?.track ?? 0}`],
        ...['-af', filters, '-t', decimal(seconds), '-ac', '2', '-f', 's16le', 'clip.pcm'],
      ],
      outputs: ['clip.pcm'],
    });
    const answer = outputs['clip.pcm'];
    if (code !== 0 || !answer) throw new Error(t('{0}: 음성을 처리하지 못했습니다.', name));
    return answer;
  };
  // FFmpeg counts from where a file begins, and browsers from 0.
  const { seek, before } = soundFrom(start - lead + (pictures?.early ?? 0));
  const answer = await decode(seek, length, stretchFilters({ ...stretch, lead, before }));
  // A film's sound may be shorter than its pictures: where its beginning can be read, nothing more means silence.
  const isOver = async () => !isEmpty(await decode([], LEAD, FROM_START));
  const mayBeEmpty =
    atSourceEnd(start, video?.duration) || (isEmpty(answer) && start > lead && (await isOver()));
  const samples = checkedPcm(answer, mayBeEmpty);
  return audio?.mono ? restoreMonoLevel(samples) : samples;
}

const facts = new WeakMap<Blob, Promise<WasmProbe>>();

/** A mix asks for a file again for each of its stretches. */
function soundFacts(file: Blob, name: string): Promise<WasmProbe> {
  const known = facts.get(file);
  if (known) return known;
  const reading = probeFile(file, name, undefined);
  facts.set(file, reading);
  reading.catch(() => facts.delete(file));
  return reading;
}

const isEmpty = (file: ArrayBuffer | File): boolean =>
  (file instanceof ArrayBuffer ? file.byteLength : file.size) === 0;

/** An error that says which stretch of which file could not be decoded. */
export interface DecodeError extends Error {
  code: 'AUDIO_DECODE_FAILED';
  diagnostic: { asset: string; clipId: string; start: number; length: number; speed: number };
}

export async function decodeAudioRange(clip: SoundClip, request: DecodeRequest): Promise<Int16Array> {
  try {
    return await decodeAudioRangeRaw(clip, request);
  } catch (error) {
    const { name, message = String(error) } = error as Partial<Error>;
    if (name === 'AbortError') throw error;
    throw decodeError(clip, request, message, error);
  }
}

function decodeError(
  clip: SoundClip,
  { start, length, speed }: DecodeRequest,
  message: string,
  cause: unknown,
): DecodeError {
  const { id, name, src, originalSrc } = clip;
  const path = (localMediaFor(originalSrc) ?? localMediaFor(src))?.path ?? originalSrc ?? src;
  const asset = path.startsWith('data:') ? 'embedded audio' : path;
  const stretch = `${start.toFixed(3)}–${(start + length * speed).toFixed(3)}s`;
  const text = `${name || 'Audio'} (#${id}) · ${asset} · source ${stretch}: ${message}`;
  return Object.assign(new Error(text, { cause }), {
    code: 'AUDIO_DECODE_FAILED' as const,
    diagnostic: { asset, clipId: id, start, length, speed },
  });
}

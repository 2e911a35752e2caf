/** Imports a sound: the file itself where the browser plays it, else a converted one. */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { DEFAULT_CANVAS } from '#core/clips/canvas.ts';
import { packedMediaExtension } from '#core/files/package.ts';
import { isUneven } from '#core/formats/mpeg-sound.ts';
import { t } from '#core/language/i18n.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import type { WasmProbe } from '#core/media/engine-probe.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { AUDIO_MIME, SAMPLE_RATE } from '#core/sound/sound-files.ts';
import { AS_FLAC, FIRST_SOUND, FROM_START, fitsFlac, isExact, TWO_SIDES } from '#core/sound/sound-filters.ts';
import { runWithFiles, type SharedRun } from './engine.ts';
import { inTurn } from './film-loading.ts';
import { type ImportOptions, loadImportEngine, probeFile } from './import-engine.ts';
import { diskPart, removeWithMedia } from './private-disk.ts';
import { releaseVideo, waitVideo } from './video-lifecycle.ts';

const TRIAL_MS = 15_000;
/** Of other layouts browsers leave out channels, or lower some. */
const MIXED_ALIKE = [1, 2, 6];
/** Bytes. */
const TOLD_BY = 2 ** 16;

export async function importSound(
  file: File,
  ending: string,
  options: ImportOptions = {},
): Promise<ImportedFile> {
  const bytes = typed(file, ending);
  const duration = await playedLength(bytes);
  // The browser takes an uneven one for shorter or longer than it is, and seeks to elsewhere in it.
  const isHeardWhole = Number.isFinite(duration) && !(await isUneven(bytes)) && (await isMixedAlike(bytes));
  return isHeardWhole ? imported(bytes, duration, options) : convertSound(file, ending, options);
}

/** Takes the sound out of any file. */
export async function convertSound(
  file: File,
  ending: string,
  options: ImportOptions = {},
): Promise<ImportedFile> {
  const { onStatus, signal } = options;
  onStatus?.(t`${file.name} · 음성 변환 중…`);
  await loadImportEngine(options);
  const form = copyForm(await probeFile(file, inputFile(ending), signal));
  const made = await soundTo(form, file, ending, { signal });
  if (!made) throw new Error(t`${file.name}: 읽을 수 없는 음성 파일입니다.`);
  try {
    const media = imported(made, await playedLength(made), options);
    removeWithMedia(made, [media.src]);
    // Films are made from the file itself where packages take it along, and else from the copy.
    const isKept = form === M4A && AUDIO_MIME.has(ending);
    return isKept ? { ...media, originalSrc: registerMedia(typed(file, ending)) } : media;
  } catch (error) {
    removeWithMedia(made, []);
    throw error;
  }
}

function imported(bytes: Blob, duration: number, { fps = DEFAULT_CANVAS.fps }: ImportOptions): ImportedFile {
  if (!(duration > 0 && duration <= MAX_SECONDS)) throw new Error(t('음성 길이를 확인할 수 없습니다.'));
  return {
    src: registerMedia(bytes),
    dimensions: { width: 16, height: 16 },
    video: {
      ...{ duration, fps, start: 0, end: duration, speed: 1, loop: false },
      ...{ muted: false, volume: 1, hasAudio: true, oneShot: true },
    },
  };
}

/** Browsers and packages go by the type, and systems give some sounds one of their own. */
function typed(file: File, ending: string): Blob {
  const { type } = file;
  const isPlain = type.startsWith('audio/') && !/x-|vnd/.test(type) && !!packedMediaExtension(type);
  return isPlain ? file : diskPart(file, AUDIO_MIME.get(ending) ?? 'audio/mpeg');
}

/** Whether the browser mixes the channels to two sides as exports do. A small part of the file tells how many there are. */
async function isMixedAlike(bytes: Blob): Promise<boolean> {
  const start = await bytes.slice(0, TOLD_BY).arrayBuffer();
  const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE);
  return decoder.decodeAudioData(start).then(
    ({ numberOfChannels }) => MIXED_ALIKE.includes(numberOfChannels),
    // Some kinds can't be decoded in part. Few of them hold more than two channels.
    () => true,
  );
}

/** The length in seconds that the browser finds, or NaN where it can't play the bytes. */
async function playedLength(bytes: Blob): Promise<number> {
  const address = URL.createObjectURL(bytes);
  const audio = new Audio();
  audio.preload = 'metadata';
  const action = () => {
    audio.src = address;
  };
  try {
    await inTurn(() => waitVideo(audio, 'loadedmetadata', { action, timeout: TRIAL_MS }));
    return audio.duration;
  } catch {
    return Number.NaN;
  } finally {
    releaseVideo(audio);
    URL.revokeObjectURL(address);
  }
}

const inputFile = (ending: string) => `in.${ending || 'bin'}`;

const WINDOWS_MEDIA = /^(?:wma|wmv|asf)$/;

/**
 * Windows Media begins a sound one piece early. Since its files know no times below zero, all comes that much late in them;
 * beside pictures that doesn't matter, for they do, too.
 */
const onTime = ({ video, audio }: WasmProbe) =>
  !video && /^wmav[12]$/.test(audio?.codec ?? '') ? 'asetpts=PTS-S/SR/TB,' : '';

interface SoundForm {
  name: string;
  type: string;
  codec: string[];
}
const M4A: SoundForm = { name: 'out.m4a', type: 'audio/mp4', codec: ['-c:a', 'aac', '-b:a', '192k'] };
const FLAC: SoundForm = { name: 'out.flac', type: 'audio/flac', codec: AS_FLAC };
const FLOATS: SoundForm = {
  name: 'out.wav',
  type: 'audio/wav',
  codec: ['-c:a', 'pcm_f32le', '-rf64', 'auto'],
};

function copyForm({ audio }: WasmProbe): SoundForm {
  if (!audio || !isExact(audio)) return M4A;
  if (fitsFlac(audio)) return FLAC;
  // Any layout fits into a WAV, so that the filters would leave it open which one is meant.
  return audio.surround ? { ...FLOATS, codec: [...FLOATS.codec, '-ac', '2'] } : FLOATS;
}

/** The sound of any file that FFmpeg reads, a film's too. Null where it finds none. */
export const soundToM4a = (file: Blob, ending: string, options: Conversion = {}) =>
  soundTo(M4A, file, ending, options);

type Conversion = Pick<SharedRun, 'onProgress' | 'signal'>;

async function soundTo(
  { name, type, codec }: SoundForm,
  file: Blob,
  ending: string,
  options: Conversion,
): Promise<Blob | null> {
  const input = inputFile(ending);
  const start = WINDOWS_MEDIA.test(ending) ? onTime(await probeFile(file, input, options.signal)) : '';
  const { code, outputs } = await runWithFiles({
    files: [{ name: input, data: file }],
    args: [
      ...['-hide_banner', '-i', input, ...FIRST_SOUND],
      ...['-af', `${start}${FROM_START},${TWO_SIDES}`, ...codec, name],
    ],
    outputs: [name],
    disk: true,
    ...options,
  });
  const made = outputs[name];
  if (code !== 0 || !made) return null;
  return made instanceof Blob ? diskPart(made, type) : new Blob([made], { type });
}

/** Makes imported videos usable in the page: as they are where the browser plays them, else converted. */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { hasOpenGroups, hasReorderedFragments } from '#core/formats/mp4-faults.ts';
import { hasLooseAlpha } from '#core/formats/webm-reader.ts';
import { t } from '#core/language/i18n.ts';
import type { WasmProbe } from '#core/media/engine-probe.ts';
import { exactFrameRate } from '#core/media/frame-rate.ts';
import { copiedLength } from '#core/media/media-probe.ts';
import { registerMedia } from '#core/media/media-store.ts';
import {
  alphaDecoder,
  copyFilters,
  keptPictures,
  showsSomething,
  TRANSPARENT_VP8,
  VISIBILITY_PASSES,
  wholePictures,
} from '#core/media/picture-filters.ts';
import type { Layer, Size, VideoSettings } from '#core/records/project.ts';
import { AFTER_PADDING, AS_FLAC, fitsFlac, keptSound, TWO_SIDES } from '#core/sound/sound-filters.ts';
import { withVideo } from './decode.ts';
import { type Engine, loadProresEngine, runWithFiles, startDedicatedEngine } from './engine.ts';
import type { EngineReplies, EngineRun } from './engine-protocol.ts';
import { type ImportOptions, inputName, percent, prepareEngine, probeFile } from './import-engine.ts';
import { diskPart, removeWithMedia } from './private-disk.ts';
import { encoderCount } from './prores-pool.ts';
import { isDamaged } from './video-lifecycle.ts';
import { byteSource } from './video-sequence.ts';

const LONGEST_SIDE = 8192;
const USUAL_FPS = 30;
const SECONDS_PER_ENGINE = 2;
const MOST_ENGINES = 4;

/** What importing one file yields and a library asset takes over. */
export interface ImportedMedia {
  src: string;
  /** The untouched file behind a lossy editing copy; exports read it. */
  originalSrc?: string;
  dimensions: Size;
  poster?: Layer['poster'];
  video: Pick<
    VideoSettings,
    'duration' | 'fps' | 'start' | 'loop' | 'muted' | 'volume' | 'hasAudio' | 'alpha'
  >;
}

interface Source {
  file: File;
  extension: string;
  /** How FFmpeg's arguments name the file. */
  name: string;
  probe: WasmProbe;
  /** The browser shows its pictures as they are. */
  showsPictures: boolean;
  signal: AbortSignal | undefined;
  status(text: string, done?: number): void;
}

function register(data: ArrayBuffer | Blob, type: string): string {
  if (!(data instanceof Blob)) return registerMedia(new Blob([data], { type }));
  const source = registerMedia(data.type === type ? data : diskPart(data, type));
  removeWithMedia(data, [source]);
  return source;
}

/** Seconds before time 0. Browsers leave out what comes before, and FFmpeg begins with it: the film's sound would be so late. */
const EARLIEST_START = 0.015;

/** A file that should be a film has no pictures, but a sound that can be used. */
export class SoundAlone extends Error {}

export async function browserVideo(
  file: File,
  extension: string,
  options: ImportOptions = {},
): Promise<ImportedMedia> {
  const { onStatus, signal } = options;
  const say = (text: string, done?: number) => onStatus?.(text, done);
  await prepareEngine(file, options);
  const name = inputName(extension);
  const probe = await probeFile(file, name, signal);
  if (!probe.video) {
    const message = t`${file.name}: 영상 트랙을 찾지 못했습니다.`;
    throw probe.audio ? new SoundAlone(message) : new Error(message);
  }
  const hasLength = probe.duration > 0 && probe.duration <= MAX_SECONDS;
  if (!hasLength)
    throw new Error(t('파일에 길이가 적혀 있지 않습니다. 다른 프로그램에서 MP4로 저장해 가져오세요.'));
  if (Math.max(probe.width, probe.height) > LONGEST_SIDE) {
    throw new Error(t('영상이 너무 큽니다. 가로·세로 8192px까지 사용할 수 있습니다.'));
  }
  const playable = playableType(extension);
  const source: Source = { file, extension, name, probe, showsPictures: false, signal, status: say };
  if (playable === 'video/webm' && probe.hasAlpha && !(await hasVisibleParts(source))) {
    return convertOpaque({ ...source, probe: { ...probe, hasAlpha: false } });
  }
  const { early = 0, interlaced, isHdr, leavesColours } = probe.video;
  const isExact = playable !== null && !isHdr && !interlaced && (await seeksWell(file));
  const showsPictures = isExact && (await playsFile(file, playable));
  const isOnTime = !probe.late && early < EARLIEST_START;
  if (showsPictures && isHeard(probe) && !leavesColours && isOnTime) {
    return imported(register(file, playable), probe, probe.fps > 0 ? probe.fps : USUAL_FPS, probe.hasAlpha);
  }
  const known = { ...source, showsPictures };
  return probe.hasAlpha ? convertTransparent(known) : convertOpaque(known);
}

/**
 * Some programs write an alpha channel that is empty from beginning to end. Nobody would see such a film, and its pictures
 * are meant.
 */
async function hasVisibleParts({ file, name, probe, signal }: Source): Promise<boolean> {
  for (const [input, output] of VISIBILITY_PASSES) {
    const { code, log } = await runWithFiles({
      files: [{ name, data: file }],
      args: ['-hide_banner', ...input, ...decoderOf(probe), '-i', name, ...output],
      signal,
    });
    if (showsSomething({ code, log: log.join('\n') })) return true;
  }
  return false;
}

/** Whether the browser plays what the film will have. Of several tracks an export takes the first. */
const isHeard = ({ audio }: WasmProbe) => !audio || (audio.plays && audio.track === 0);

/** The pictures, and the sound that browsers play. */
const playedTracks = ({ audio }: WasmProbe) => [
  ...['-map', '0:V:0', ...(audio ? ['-map', `0:a:${audio.track}`] : [])],
];

function playableType(extension: string): string | null {
  if (/^(mp4|m4v|mov|qt)$/.test(extension)) return 'video/mp4';
  return extension === 'webm' ? 'video/webm' : null;
}

function imported(src: string, probe: WasmProbe, fps: number, alpha: boolean): ImportedMedia {
  const { width, height, duration, audio } = probe;
  return {
    src,
    dimensions: { width, height },
    video: {
      duration,
      fps,
      start: 0,
      loop: true,
      muted: true,
      volume: 1,
      hasAudio: audio !== null,
      ...(alpha ? { alpha: true } : {}),
    },
  };
}

/** Whether a browser that seeks to a picture of a film shows it. */
async function seeksWell(file: Blob): Promise<boolean> {
  const { read, size } = (await byteSource({ blob: file }))!;
  const troubles = [hasReorderedFragments, hasOpenGroups, hasLooseAlpha];
  for (const hasTrouble of troubles) if (await hasTrouble(read, size)) return false;
  return true;
}

/** Whether the browser shows the first picture of a file. Fails when it doesn't come to say. */
async function playsFile(file: Blob, type: string): Promise<boolean> {
  const address = URL.createObjectURL(new Blob([file], { type }));
  try {
    return await withVideo(address, ({ videoWidth }) => videoWidth > 0);
  } catch (error) {
    if (isDamaged(error)) return false;
    throw error;
  } finally {
    URL.revokeObjectURL(address);
  }
}

const frameRate = (...rates: number[]) => rates.find((rate) => rate > 0) ?? USUAL_FPS;

/** Matroska and Flash tell the times of pictures in whole milliseconds. */
const ROUNDS_TIMES = /^(?:mkv|webm|flv)$/;

/** Pictures that can stay as they are in another file: browsers don't open this one, or don't seek or play in it rightly. */
function canRewrap({ extension, probe, showsPictures }: Source): boolean {
  const { video, width, height } = probe;
  // FFmpeg in the page can't decode AV1.
  if (showsPictures || video?.codec === 'av1') return true;
  if (video?.interlaced) return false;
  const isPlain = video?.codec === 'h264' && !video.isHdr && width % 2 === 0 && height % 2 === 0;
  const isKept = isPlain && video.pixelFormat === 'yuv420p';
  if (ROUNDS_TIMES.test(extension)) return isKept;
  if (/^(?:ts|m2?ts)$/.test(extension)) return isKept && video.steady;
  return playableType(extension) === 'video/mp4' && isPlain && video.steady;
}

/** An MP4 for editing. */
async function convertOpaque(source: Source): Promise<ImportedMedia> {
  const { file, extension, probe, signal } = source;
  const made = (canRewrap(source) && (await makeMp4(source, true))) || (await makeMp4(source, false));
  if (!made) {
    throw new Error(t`${file.name}: 영상을 변환하지 못했습니다. 파일이 손상되지 않았는지 확인하세요.`);
  }
  const result = await probeFile(made, 'out.mp4', signal);
  // Reckoned from rounded times, a rate of 30 would be 30.01. These files name their rate themselves.
  const facts =
    ROUNDS_TIMES.test(extension) && probe.fps > 0 ? { ...result, ...timesOf(probe, result) } : result;
  return imported(register(made, 'video/mp4'), facts, frameRate(facts.fps, probe.fps), false);
}

const timesOf = (probe: WasmProbe, copy: WasmProbe) => ({
  fps: probe.fps,
  duration: copiedLength(probe, copy.duration),
});

/** Null when it failed, or when the browser doesn't show the pictures that were kept. */
async function makeMp4(
  { file, name, probe, showsPictures, signal, status }: Source,
  isRewrap: boolean,
): Promise<Blob | null> {
  const video = isRewrap
    ? keptPictures(probe.video!)
    : [...copyFilters(probe.video!), ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20']];
  status(`${file.name} · ${isRewrap ? t('영상 정리 중…') : t('편집용으로 변환 중… 0%')}`);
  const { code, outputs, discard } = await runWithFiles({
    files: [{ name, data: file }],
    args: [
      ...['-hide_banner', ...(isRewrap ? wholePictures(probe.video!) : [])],
      ...['-i', name, ...playedTracks(probe), ...video],
      ...(probe.audio && fitsFlac(probe.audio)
        ? ['-af', TWO_SIDES, ...AS_FLAC, '-strict', 'experimental']
        : keptSound(isRewrap && showsPictures ? probe.audio : null)),
      ...['-movflags', '+faststart', 'out.mp4'],
    ],
    outputs: ['out.mp4'],
    disk: true,
    onProgress: (fraction) => status(t`${file.name} · 편집용으로 변환 중… ${percent(fraction)}%`, fraction),
    signal,
  });
  const answer = outputs['out.mp4'];
  if (code !== 0 || !answer) return null;
  const made = answer instanceof Blob ? answer : new Blob([answer], { type: 'video/mp4' });
  const isKept =
    !isRewrap || showsPictures || ((await seeksWell(made)) && (await playsFile(made, 'video/mp4')));
  if (isKept) return made;
  discard?.();
  return null;
}

const decoderOf = ({ hasAlpha, video }: WasmProbe) => alphaDecoder({ alpha: hasAlpha, video });

async function convertTransparent(source: Source): Promise<ImportedMedia> {
  const { file, extension, name, probe, signal, status } = source;
  const report = (fraction: number) =>
    status(t`${file.name} · 투명 영상으로 변환 중… ${percent(fraction)}%`, fraction);
  report(0);
  const isCopy = source.showsPictures && extension === 'webm';
  let made = isCopy ? null : await inParts.run(() => convertInParts(source, report));
  if (!made) {
    const pictures = isCopy ? ['-c:v', 'copy'] : alphaEncode(probe);
    const { code, outputs } = await runWithFiles({
      files: [{ name, data: file }],
      args: [
        ...['-hide_banner', ...decoderOf(probe), '-i', name],
        ...[...playedTracks(probe), ...pictures, ...VORBIS, 'out.webm'],
      ],
      outputs: ['out.webm'],
      disk: true,
      onProgress: report,
      signal,
    });
    made = code === 0 ? (outputs['out.webm'] ?? null) : null;
  }
  if (!made) throw new Error(t`${file.name}: 투명 영상을 변환하지 못했습니다.`);

  const result = await probeFile(new Blob([made]), 'out.webm', signal);
  const facts: WasmProbe = {
    ...result,
    width: result.width || probe.width,
    height: result.height || probe.height,
    duration: Number.isFinite(result.duration) ? result.duration : probe.duration,
  };
  const fps = frameRate(result.fps, probe.fps);
  const media = imported(register(made, 'video/webm'), facts, fps, true);
  const isLossyCopy = !isCopy && /^(mov|qt)$/.test(extension);
  return isLossyCopy ? { ...media, originalSrc: register(file, 'video/quicktime') } : media;
}

const VORBIS = [...AFTER_PADDING, '-c:a', 'libvorbis', '-b:a', '128k'];

/** Without a ceiling that grows with the picture, the encoder falls to a rate that spoils colours and edges. */
export function alphaBitrate({ width, height, fps }: WasmProbe): number {
  const pixels = (width || 1280) * (height || 720);
  return Math.round(Math.max(8_000_000, pixels * (fps > 0 ? fps : USUAL_FPS) * 0.5));
}

/** VP8, since this FFmpeg fails on VP9. */
export function alphaEncode(probe: WasmProbe): string[] {
  return [
    ...copyFilters(probe.video!, { format: 'yuva420p' }),
    ...TRANSPARENT_VP8,
    ...['-b:v', String(alphaBitrate(probe)), '-crf', '10', '-deadline', 'realtime', '-cpu-used', '16'],
    ...['-threads', '1'],
  ];
}

/** How many engines a transparent film is converted in at once. */
export function alphaParts({ duration }: WasmProbe, engines = encoderCount()): number {
  const seconds = Number.isFinite(duration) ? duration : 0;
  return Math.max(1, Math.min(MOST_ENGINES, engines, Math.floor(seconds / SECONDS_PER_ENGINE)));
}

export function frameSplits(frames: number, parts: number): [first: number, count: number][] {
  const start = (part: number) => Math.floor((part * frames) / parts);
  return Array.from({ length: parts }, (_, part): [number, number] => [
    start(part),
    start(part + 1) - start(part),
  ]).filter(([, count]) => count > 0);
}

/** Films that are imported together take turns: each uses as many engines as the machine takes. */
const inParts = createSerialQueue();

/** Null when the film is too short for it, or when it failed and one piece must do. */
async function convertInParts(
  source: Source,
  report: (fraction: number) => void,
): Promise<File | ArrayBuffer | null> {
  // A picture that stays would be missing from the part after it.
  const parts = source.probe.video?.steady ? alphaParts(source.probe) : 1;
  if (parts < 2) return null;
  const engines: Engine[] = [];
  try {
    const shared = await loadProresEngine();
    const started = await Promise.allSettled(Array.from({ length: parts - 1 }, () => startDedicatedEngine()));
    for (const start of started) if (start.status === 'fulfilled') engines.push(start.value);
    const failed = started.find((start) => start.status === 'rejected');
    if (failed) throw failed.reason;
    return await convertWith([shared, ...engines], source, report);
  } catch (error) {
    source.signal?.throwIfAborted();
    console.warn('Parallel transparent conversion failed; converting in one piece.', error);
    return null;
  } finally {
    for (const engine of engines) engine.terminate();
  }
}

async function convertWith(
  engines: readonly Engine[],
  { file, name, probe, signal }: Source,
  report: (fraction: number) => void,
): Promise<File | ArrayBuffer> {
  const fps = exactFrameRate(frameRate(probe.fps));
  const pieces = frameSplits(Math.max(1, Math.round(probe.duration * fps)), engines.length);
  const progress = pieces.map(() => 0);
  const films = await Promise.all(
    pieces.map(async ([first, count], index) => {
      // A little early: a rounded time just after the picture's own would begin with the next one.
      const start = Math.max(0, (first - 0.05) / fps);
      const run: EngineRun = {
        files: [{ name, data: file }],
        args: [
          ...['-hide_banner', ...decoderOf(probe), '-ss', start.toFixed(6), '-i', name],
          ...['-map', '0:V:0', '-frames:v', String(count), '-an', ...alphaEncode(probe), 'part.webm'],
        ],
        outputs: ['part.webm'],
      };
      const onProgress = (fraction: number) => {
        progress[index] = fraction;
        report((progress.reduce((sum, value) => sum + value, 0) / pieces.length) * 0.95);
      };
      const reply = await engines[index]!.call({ type: 'run', ...run }, [], onProgress, signal);
      return producedBy(reply, 'part.webm', `part ${index}`);
    }),
  );

  const names = films.map((_, index) => `part${index}.webm`);
  const list = new TextEncoder().encode(names.map((part) => `file '${part}'\n`).join(''));
  const joined = await runWithFiles({
    files: [
      { name: 'list.txt', data: list },
      ...films.map((data, index) => ({ name: names[index]!, data })),
      { name, data: file },
    ],
    args: [
      ...['-hide_banner', '-f', 'concat', '-safe', '0', '-i', 'list.txt', '-i', name],
      ...['-map', '0:V:0', ...(probe.audio ? ['-map', `1:a:${probe.audio.track}`] : [])],
      ...['-c:v', 'copy', ...VORBIS, 'out.webm'],
    ],
    outputs: ['out.webm'],
    disk: true,
    signal,
  });
  const made = producedBy(joined, 'out.webm', 'join');
  report(1);
  return made;
}

function producedBy(
  { code, outputs, log }: EngineReplies['run'],
  name: string,
  step: string,
): File | ArrayBuffer {
  const made = outputs[name];
  if (code !== 0 || !made) throw new Error(`${step}: ${log.slice(-3).join(' ')}`);
  return made;
}

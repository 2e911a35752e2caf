/**
 * The media of one project folder as the editor needs them: facts, playable copies, single frames, frame streams
 * and sound, made by FFmpeg and kept in the user's cache.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { copyFile, mkdir, open, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import type { LocalScrubCopy, MediaIdentity, PreparedMedia } from '#core/desktop/project-service.ts';
import { extensionOf } from '#core/files/package.ts';
import { earliestKey, hasOpenGroups, hasReorderedFragments } from '#core/formats/mp4-faults.ts';
import type { ReadBytes } from '#core/formats/mp4-index.ts';
import { hasLooseAlpha } from '#core/formats/webm-reader.ts';
import { displaySize } from '#core/media/display-size.ts';
import { exactFrameRate } from '#core/media/frame-rate.ts';
import { KEY_LIST, listsNoKeys, withKeyDistance } from '#core/media/key-pictures.ts';
import { copiedLength, parseMediaProbe } from '#core/media/media-probe.ts';
import {
  alphaDecoder,
  copyFilters,
  framesFrom,
  keptPictures,
  scrubArgs,
  scrubSize,
  showsSomething,
  TRANSPARENT_VP8,
  VISIBILITY_PASSES,
  wholePictures,
} from '#core/media/picture-filters.ts';
import type { FrameRequest, FrameStreamRequest, LocalProbe } from '#core/media/types.ts';
import { AFTER_PADDING, decimal, keptSound, TWO_SIDES } from '#core/sound/sound-filters.ts';
import { randomHex } from '../system/digest.ts';
import { mediaCacheRoot } from './find-ffmpeg.ts';
import { exists, mediaInputArgs, resultFile } from './job-files.ts';
import { createLocalSound, soundOf } from './local-sound.ts';
import { createMediaJobs, type JobContext, type MediaJobsOptions } from './media-jobs.ts';

export type LocalMediaOptions = Pick<MediaJobsOptions, 'root' | 'inside' | 'ffmpeg'> &
  Partial<Pick<MediaJobsOptions, 'cache' | 'onStatus'>> & {
    /** Hears what FFmpeg said of a conversion that failed. */
    log?: (line: string) => void;
  };

type MediaFacts = LocalProbe & MediaIdentity;

/** Sets results apart from those of older rules, which took some colours, rates and pixels for others. */
const DISPLAY = 10;
/** The same for what is told of a file. */
const FACTS = 4;
const MAX_SIDE = 8192;
const SMALL_SIDE = 640;
const KILL_MS = 500;
/** FFmpeg's exit code after a signal that it could still answer. */
const ENDED_BY_SIGNAL = 255;
const USUAL_FPS = 30;
/** The codecs that may store pictures in another order than they are shown in. */
const REORDERED = /^(?:h264|hevc|mpeg)/;
/** Seconds that are read before a picture where its file stores pictures in another order, and at most. */
const LEAD = 0.5;
const LONGEST_LEAD = 30;
/** Seconds that are surely enough for the last picture of a film. */
const LAST_LEAD = 5;
const MAX_FPS = 1000;

const PLAYABLE_VIDEO = { codecs: 'h264 hevc av1 vp8 vp9', extensions: 'mp4 m4v mov qt webm' };
const PLAYABLE_SOUND = {
  codecs: 'aac mp3 opus vorbis flac pcm_s16le pcm_s24le',
  extensions: 'm4a mp3 ogg oga opus wav wave flac weba',
};

const even = (value: number) => Math.floor(value / 2) * 2;
const isSide = (value: number, least: number) =>
  Number.isInteger(value) && value >= least && value <= MAX_SIDE;

export type LocalMedia = ReturnType<typeof createLocalMedia>;

export function createLocalMedia(options: LocalMediaOptions) {
  const { root, inside, ffmpeg, cache = mediaCacheRoot(), onStatus = () => {}, log = () => {} } = options;
  const jobs = createMediaJobs({ root, inside, cache, ffmpeg, onStatus });
  const streams = new Set<() => void>();

  function probe(relative: string): Promise<MediaFacts> {
    const options = { op: 'probe', display: DISPLAY, facts: FACTS };
    return jobs.task(relative, options, async ({ file, id, size, folder, run }) => {
      const stored = join(folder, 'probe.json');
      try {
        return { ...(JSON.parse(await readFile(stored, 'utf8')) as LocalProbe), id, size };
      } catch {
        // Not probed yet, or the record was cut off.
      }
      onStatus({ phase: 'probe', path: relative });
      const { log } = await run(['-hide_banner', ...mediaInputArgs(file)]);
      const seen = await withoutEmptyAlpha(parseMediaProbe(log), file, run);
      const told = listsNoKeys(log) ? await withKeys(seen, file, run) : await withLead(seen, file);
      if (!told.video && !told.audio) throw new Error('No usable video or audio stream');
      const facts = await withLength(told, GUESSED_LENGTH.test(log), file, run);
      await writeFile(stored, JSON.stringify(facts));
      onStatus({ phase: 'ready', path: relative, progress: 1 });
      return { ...facts, id, size };
    });
  }

  const sound = createLocalSound({ jobs, probe, onStatus });

  async function prepare(
    relative: string,
    { forceProxy = false }: { forceProxy?: boolean } = {},
  ): Promise<PreparedMedia> {
    const facts = await probe(relative);
    const { video, alpha } = facts;
    if (!(facts.duration > 0)) throw new Error('Media needs a known positive duration');
    if (video && Math.max(video.width, video.height) > MAX_SIDE) {
      throw new Error('Media needs dimensions up to 8192 pixels');
    }
    const answer = { ...facts, ready: true, local: true, path: relative, original: relative } as const;
    const file = await inside(root, relative);
    const fitsMp4 = video !== null && !alpha && video.codec !== 'vp8';
    const isMatroska = extensionOf(relative) === 'mkv' && isPlainH264(video);
    const isPlayable =
      !forceProxy &&
      !video?.interlaced &&
      playsNatively(facts, isMatroska ? 'mp4' : extensionOf(relative)) &&
      !(facts.late && !fitsMp4) &&
      !(video?.codec === 'h264' && (await readIn(file, hasOpenGroups))) &&
      !(alpha && (await readIn(file, hasLooseAlpha)));
    const isHeard = facts.audio?.plays !== false;
    const isRewrap =
      isPlayable &&
      fitsMp4 &&
      (isMatroska ||
        !isHeard ||
        facts.late ||
        video.leavesColours ||
        (await readIn(file, hasReorderedFragments)));
    if (isPlayable && isHeard && !isRewrap) return { ...answer, proxy: false };

    const name = video ? (alpha ? 'proxy.webm' : 'proxy.mp4') : 'proxy.m4a';
    const result = { op: 'proxy', display: DISPLAY, alpha, video: Boolean(video) };
    const options = isRewrap ? { ...result, isRewrap } : result;
    const { key, path, copy, length } = await jobs.task(relative, options, async (job) => {
      const noted = join(job.folder, 'length.json');
      const copy = await resultFile(job, name, async (temporary) => {
        const make = (args: string[], reading = alphaDecoder(facts)) =>
          convert(job, 'convert', relative, facts, [
            ...reading,
            ...[...mediaInputArgs(job.file), ...args, '-progress', 'pipe:2', temporary],
          ]);
        if (isRewrap) await make(rewrapArgs(facts), wholePictures(video!));
        // Fragments don't tell of open groups before they are joined.
        if (!isRewrap || (await readIn(temporary, hasOpenGroups))) await make(proxyArgs(facts));
        const { log } = await job.run(['-hide_banner', ...mediaInputArgs(temporary)]);
        await writeFile(noted, String(parseMediaProbe(log).duration));
      });
      const path = `media/${job.key}-proxy.${extensionOf(name)}`;
      await copyIntoProject(copy, path);
      onStatus({ phase: 'ready', path: relative, progress: 1 });
      const length = Number(await readFile(noted, 'utf8').catch(() => '')) || facts.duration;
      return { key: job.key, path, copy, length };
    });
    // Somebody may have deleted it since, as a file that they don't know.
    await copyIntoProject(copy, path);
    const converted = video && {
      ...video,
      width: even(video.width * video.pixelShape),
      height: even(video.height),
      ...{ squarePixels: true, pixelShape: 1 },
    };
    const duration = copiedLength(facts, length);
    return { ...answer, duration, path, proxy: true, key, name, video: isRewrap ? video : converted };
  }

  async function convert(
    { run }: JobContext,
    phase: 'convert' | 'scrub',
    path: string,
    { duration }: LocalProbe,
    args: string[],
  ): Promise<void> {
    onStatus({ phase, path, progress: 0 });
    const onProgress = (seconds: number) =>
      onStatus({ phase, path, progress: Math.min(1, seconds / duration) });
    const result = await run(['-hide_banner', '-y', ...args], { onProgress });
    if (result.code === 0) return;
    log(`${phase} ${path}: ${result.log.slice(-1500)}`);
    throw new Error('Media conversion failed');
  }

  /** The page streams proxies as files of the project, so each project gets its own copy. */
  async function copyIntoProject(copy: string, path: string): Promise<void> {
    const target = await inside(root, path);
    if (await exists(target)) return;
    await mkdir(dirname(target), { recursive: true });
    const temporary = `${target}.${randomHex(6)}.tmp`;
    try {
      await copyFile(copy, temporary);
      await rename(temporary, target);
    } finally {
      await rm(temporary, { force: true });
    }
  }

  /** A copy of key frames only, in which a paused seek costs one frame. */
  async function scrub(relative: string): Promise<LocalScrubCopy> {
    const facts = await probe(relative);
    if (!facts.video) throw new Error('Scrub proxies need a video stream');
    if (facts.alpha) return { ready: false, reason: 'alpha' };
    if (Math.max(...displaySize(facts.video)) <= SMALL_SIDE) return { ready: false, reason: 'small' };
    const [width, height] = scrubSize(facts.video);
    // Where the page plays a copy of the film, that may show its pictures at other times.
    const { path } = await prepare(relative);
    const { video } = await probe(path);
    const name = 'scrub.mp4';
    const copy = await jobs.task(path, { op: 'scrub', display: DISPLAY, height }, async (job) => {
      await resultFile(job, name, (temporary) =>
        convert(job, 'scrub', relative, facts, [
          ...mediaInputArgs(job.file),
          ...scrubArgs(video!),
          ...['-progress', 'pipe:2', temporary],
        ]),
      );
      onStatus({ phase: 'ready', path: relative, progress: 1 });
      return { ready: true, key: job.key, name, width, height } as const;
    });
    // Another file of the same bytes may have asked first.
    return { ...copy, path: relative };
  }

  async function frame(relative: string, request: FrameRequest & { raw?: boolean }): Promise<string> {
    const { time, width = 0, height = 0, raw = false } = request;
    if (!Number.isFinite(time) || time < 0 || !isSide(width, 0) || !isSide(height, 0)) {
      throw new Error('Invalid frame request');
    }
    const facts = await probe(relative);
    const fps = exactFrameRate(facts.video?.fps || USUAL_FPS);
    const last = Math.max(0, facts.duration - 1 / fps);
    const sampled = Math.min(last, Math.floor(time * fps + 0.000001) / fps);
    const options = { op: 'frame', display: DISPLAY, time: sampled, width, height, raw };
    const format = raw ? ['-f', 'rawvideo'] : ['-c:v', 'png'];
    return jobs.task(relative, options, (job) =>
      resultFile(job, raw ? 'frame.rgba' : 'frame.png', async (temporary) => {
        const extract = (start: number, video = facts.video) => {
          const { seek, filters } = framesFrom(video, start * fps, fps, { width, height });
          return job.run([
            ...['-hide_banner', '-y', ...alphaDecoder(facts), ...seek, ...mediaInputArgs(job.file)],
            ...['-map', '0:V:0', '-frames:v', '1', '-vf', filters, ...format, '-pix_fmt', 'rgba', temporary],
          ]);
        };
        let result = await extract(sampled);
        // The sound may go on after the last picture, which then stays.
        const ended = result.code === 0 && !(await holdsData(temporary));
        const end = ended ? await lastFrameTime(job, sampled) : null;
        if (end !== null) {
          const lead = Math.max(LAST_LEAD, facts.video?.lead ?? 0);
          result = await extract(end, facts.video && { ...facts.video, lead });
        }
        if (result.code !== 0 || !(await holdsData(temporary))) {
          throw new Error(`Frame extraction failed: ${result.log.slice(-500)}`);
        }
      }),
    );
  }

  function frames(relative: string, request: FrameStreamRequest) {
    const { start, width, height, fps = 1 } = request;
    const isValid = Number.isFinite(start) && start >= 0 && fps > 0 && fps <= MAX_FPS;
    if (!isValid || !isSide(width, 1) || !isSide(height, 1)) {
      return Promise.reject(new Error('Invalid frames request'));
    }
    return streamFrames(relative, request);
  }

  async function streamFrames(
    relative: string,
    { start, width, height, fps: wanted, signal }: FrameStreamRequest,
  ): Promise<{ fps: number; stream: Readable; stop: () => void; isWhole: Promise<boolean> }> {
    const facts = await probe(relative);
    const { file } = await jobs.identity(relative);
    const program = await jobs.program(signal ?? new AbortController().signal);
    const fps = exactFrameRate(wanted || facts.video?.fps || USUAL_FPS);
    // The first frame at or after the start, whose time may be rounded either way.
    const first = Math.ceil(start * fps - 0.1);
    const { seek, filters } = framesFrom(facts.video, first, fps, { width, height });
    const threads = Math.max(1, Math.min(2, Math.floor((availableParallelism() - 1) / 4)));
    const child = spawn(
      program,
      [
        ...['-hide_banner', '-nostdin', '-loglevel', 'error', '-threads', String(threads)],
        ...['-filter_threads', '1', ...alphaDecoder(facts), ...seek, ...mediaInputArgs(file)],
        ...['-map', '0:V:0', '-vf', filters, '-f', 'rawvideo', '-pix_fmt', 'rgba', 'pipe:1'],
      ],
      { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true },
    );
    const stop = stoppable(child, signal);
    const isWhole = new Promise<boolean>((resolve) => {
      // Behind the frames that a damaged film has, the decoder fails too. That is its end all the same.
      const ranOut = (code: number | null) => code !== null && code >= 0 && code !== ENDED_BY_SIGNAL;
      child.on('close', (code) => resolve(child.stdout.readableEnded && ranOut(code)));
    });
    return { fps, stream: child.stdout, stop, isWhole };
  }

  /** Ends a decoder at most once: kindly, then by force. */
  function stoppable(child: ChildProcess, signal: AbortSignal | undefined): () => void {
    let kill: NodeJS.Timeout | undefined;
    function stop(): void {
      if (!streams.delete(stop)) return;
      child.stdout?.destroy();
      if (child.exitCode !== null || child.signalCode !== null) return;
      child.kill();
      kill = setTimeout(() => child.kill('SIGKILL'), KILL_MS).unref();
    }
    streams.add(stop);
    child.on('error', () => {});
    child.on('close', () => {
      streams.delete(stop);
      clearTimeout(kill);
      signal?.removeEventListener('abort', stop);
    });
    if (signal?.aborted) stop();
    else signal?.addEventListener('abort', stop, { once: true });
    return stop;
  }

  function cacheFile(key: string, name: string): string {
    if (!/^[0-9a-f]{64}$/.test(key) || !/^(?:proxy|scrub)\.(?:mp4|webm|m4a)$/.test(name)) {
      throw new Error('Invalid cache file');
    }
    return join(cache, 'media', key, name);
  }

  function cancel(): void {
    for (const stop of [...streams]) stop();
    jobs.cancel();
  }

  return {
    ...sound,
    identity: jobs.identity,
    placeOf: jobs.placeOf,
    noteMove: jobs.noteMove,
    probe,
    prepare,
    scrub,
    frame,
    frames,
    cacheFile,
    /** The FFmpeg that makes all this. */
    program: () => jobs.program(new AbortController().signal),
    cancel,
    close: cancel,
  };
}

/** Some programs write an alpha channel that is empty from beginning to end. Nobody would see such a film. */
async function withoutEmptyAlpha(
  facts: LocalProbe,
  file: string,
  run: JobContext['run'],
): Promise<LocalProbe> {
  if (!facts.alpha || !/^vp[89]$/.test(facts.video?.codec ?? '')) return facts;
  for (const [input, output] of VISIBILITY_PASSES) {
    const args = ['-hide_banner', ...input, ...alphaDecoder(facts), ...mediaInputArgs(file), ...output];
    if (showsSomething(await run(args))) return facts;
  }
  return { ...facts, alpha: false, emptyAlpha: true };
}

/** FFmpeg then reckons it from the first moments of a sound. */
const GUESSED_LENGTH = /Estimating duration from bitrate/;

/** Films that store their pictures in another order may begin so many seconds late. */
const LONGEST_ORDER = 0.5;

/** Where the banner may be wrong, a file is read to its end to learn its length. */
async function withLength(
  facts: LocalProbe,
  isGuessed: boolean,
  file: string,
  run: JobContext['run'],
): Promise<LocalProbe> {
  const { duration, video, late = 0 } = facts;
  const isLate = late > LONGEST_ORDER;
  if (!isGuessed && !isLate) return facts;
  let end = 0;
  const onProgress = (seconds: number) => {
    end = seconds;
  };
  const track = ['-map', isLate && video ? '0:V:0' : '0:a:0'];
  const output = [...track, '-c', 'copy', '-f', 'null', '-progress', 'pipe:2', '-'];
  await run(['-hide_banner', ...mediaInputArgs(file), ...output], { onProgress });
  if (!end) return facts;
  // Some files count their length from time 0, others from where they begin.
  if (isLate) return duration - end > late / 2 ? { ...facts, duration: duration - late } : facts;
  return Math.abs(duration - end) < 0.1 ? facts : { ...facts, duration: end, uneven: true };
}

/** FFmpeg looks for pictures by the order in which MP4 files store them, and loses some that follow where it begins. */
async function withLead(facts: LocalProbe, file: string): Promise<LocalProbe> {
  const { video } = facts;
  if (!video || !REORDERED.test(video.codec)) return facts;
  const most = await readIn(file, earliestKey);
  // Recorders' clocks differ by less from one picture to the next.
  if (most * (video.fps || USUAL_FPS) < 0.5) return facts;
  return { ...facts, video: { ...video, lead: Math.min(LONGEST_LEAD, most + LEAD) } };
}

async function withKeys(facts: LocalProbe, file: string, run: JobContext['run']): Promise<LocalProbe> {
  if (!facts.video) return facts;
  const { data } = await run(['-hide_banner', ...mediaInputArgs(file), ...KEY_LIST, 'pipe:1']);
  return withKeyDistance(facts, String(data));
}

/** When the last picture before a time begins, looked for in growing stretches. */
async function lastFrameTime({ file, run }: JobContext, before: number): Promise<number | null> {
  for (const stretch of [5, 60, before]) {
    const start = Math.max(0, before - stretch);
    const { log } = await run([
      ...['-hide_banner', '-ss', decimal(start), ...mediaInputArgs(file)],
      ...['-map', '0:V:0', '-vf', 'showinfo', '-f', 'null', '-'],
    ]);
    const times = log.match(/pts_time:[\d.]+/g);
    if (times) return start + Number(times.at(-1)!.slice('pts_time:'.length));
  }
  return null;
}

const holdsData = (file: string) =>
  stat(file).then(
    ({ size }) => size > 0,
    () => false,
  );

/** Puts pictures into a new file as they are. Of the sounds that QuickTime files hold, MP4 takes some only. */
const rewrapArgs = (facts: LocalProbe) => [
  ...['-map', '0:V:0', ...(facts.audio ? soundOf(facts) : []), ...keptPictures(facts.video!)],
  ...[...keptSound(facts.audio), '-movflags', '+faststart'],
];

async function readIn<T>(path: string, look: (read: ReadBytes, size: number) => Promise<T>): Promise<T> {
  const file = await open(path);
  try {
    const read: ReadBytes = async (offset, length) => {
      const { buffer, bytesRead } = await file.read(new Uint8Array(length), 0, length, offset);
      return buffer.subarray(0, bytesRead);
    };
    return await look(read, (await file.stat()).size);
  } finally {
    await file.close();
  }
}

/** Browsers don't open Matroska files, but show these pictures of them once they lie in an MP4, in the right colours. */
const isPlainH264 = (video: LocalProbe['video']): boolean =>
  video?.codec === 'h264' &&
  video.pixelFormat === 'yuv420p' &&
  video.matrix === 'bt709' &&
  video.width === even(video.width) &&
  video.height === even(video.height);

/** Browsers show high dynamic range as they like, or washed out. */
function playsNatively({ video, audio, alpha, emptyAlpha, uneven }: LocalProbe, extension: string): boolean {
  if (emptyAlpha || uneven) return false;
  const fits = ({ codecs, extensions }: typeof PLAYABLE_VIDEO, codec: string) =>
    codecs.split(' ').includes(codec) && extensions.split(' ').includes(extension);
  if (!video) return Boolean(audio && fits(PLAYABLE_SOUND, audio.codec));
  const keepsAlpha = extension === 'webm' && ['vp8', 'vp9'].includes(video.codec);
  return fits(PLAYABLE_VIDEO, video.codec) && !video.isHdr && (!alpha || keepsAlpha);
}

function proxyArgs(facts: LocalProbe): string[] {
  const { video, alpha } = facts;
  const sound = facts.audio ? soundOf(facts) : [];
  if (!video) return [...sound, '-af', TWO_SIDES, '-c:a', 'aac', '-b:a', '192k'];
  const rate = Math.round(Math.max(8_000_000, video.width * video.height * (video.fps || USUAL_FPS) * 0.5));
  return [
    ...['-map', '0:V:0', ...sound],
    ...copyFilters(video, { format: alpha ? 'yuva420p' : 'yuv420p' }),
    ...(alpha
      ? [
          ...[...TRANSPARENT_VP8, '-b:v', String(rate)],
          // More threads would wait for each other by spinning, on a busy machine for many times as long as one takes.
          ...['-crf', '10', '-deadline', 'realtime', '-cpu-used', '8', '-threads', '1'],
          ...[...AFTER_PADDING, '-c:a', 'libopus'],
        ]
      : [
          ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18'],
          ...['-af', TWO_SIDES, '-c:a', 'aac', '-movflags', '+faststart'],
        ]),
  ];
}

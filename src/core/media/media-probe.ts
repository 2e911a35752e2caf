/**
 * What FFmpeg's banner tells about a media file. Page and desktop read it here. A title or description in it may say the same
 * words, but never at the beginning of a line.
 */

import { isMono } from '../sound/decoded-sound.ts';
import { exactFrameRate } from './frame-rate.ts';
import type { LocalAudioFacts, LocalProbe, LocalVideoFacts } from './types.ts';

const ALPHA_FORMAT = /^(?:yuva|rgba|argb|bgra|abgr|gbrap|ya8|ya16|pal8)/;
const ALPHA_MODE = /alpha_mode\s*:\s*1/;
/** Such files name one rate, whether pictures are missing or not. */
const MATROSKA = /^Input #0, matroska/m;
/** In these browsers wait for the first moment of a file that doesn't begin at time 0. */
const WAITS = /^Input #0, (?:mov|matroska|ogg)/m;
/** Seconds that nobody misses before a film or a sound begins. */
export const LATEST_START = 0.05;
/** Rates above this are those of a clock, not of pictures. */
const HIGHEST_BASE_RATE = 60;

export function parseMediaProbe(log: string): LocalProbe {
  const lines = log.split('\n');
  const videoAt = lines.findIndex(
    (line) => /^\s*Stream #.*Video: /.test(line) && !/attached[ _]pic\b/i.test(line),
  );
  const video =
    videoAt < 0 ? null : videoFacts(lines[videoAt]!, sideData(lines, videoAt), MATROSKA.test(log));
  const start = Number(/^\s*Duration: .*, start: (-?[\d.]+)/m.exec(log)?.[1] ?? 0);
  const isLate = start > LATEST_START && WAITS.test(log);
  return {
    duration: wholeFrames(duration(log), video?.fps ?? 0),
    video: video && start < 0 ? { ...video, early: -start } : video,
    audio: audioFacts(log, lines),
    alpha: video !== null && (ALPHA_FORMAT.test(video.pixelFormat ?? '') || ALPHA_MODE.test(log)),
    ...(isLate && { late: start }),
  };
}

/** The codecs that browsers play beside pictures. Any other sound would be heard in the film alone. */
const PLAYED_CODECS = /^(?:aac|mp3|opus|vorbis|flac|pcm_\w+)$/;
/** Browsers mix these to two sides as FFmpeg does. Of other layouts they leave out channels, or lower some. */
const PLAYED_LAYOUTS = /^(?:mono|stereo|5\.1(?:\(side\))?|[126] channels)$/;

/** Sound that neither browsers nor FFmpeg can decode, as newer phones add for headphones. */
const UNREADABLE = /Audio: (?:none|ac4|mpegh_3d_audio)\b/;

/** Of several tracks browsers play the first, in MP4 the first that isn't switched off. */
function audioFacts(log: string, lines: readonly string[]): LocalAudioFacts | null {
  const tracks = lines.filter((line) => /^\s*Stream #.*Audio: /.test(line));
  const isMp4 = /^Input #0, mov,mp4/m.test(log);
  const isReadable = (line: string) => !UNREADABLE.test(line);
  const chosen = tracks.findIndex((line) => isReadable(line) && (!isMp4 || line.includes('(default)')));
  const track = chosen < 0 ? tracks.findIndex(isReadable) : chosen;
  const line = tracks[track];
  if (!line) return null;
  const codec = /Audio: (\w+)/.exec(line)?.[1] ?? '';
  const layout = / Hz, ([^,]+)/.exec(line)?.[1] ?? '';
  const plays = PLAYED_CODECS.test(codec) && PLAYED_LAYOUTS.test(layout);
  const isSurround = !/^(?:mono|stereo|[12] channels?)/.test(layout);
  return { codec, mono: isMono(line), track, plays, ...(isSurround && { surround: true }) };
}

function duration(log: string): number {
  const [, hours, minutes, seconds] = /^\s*Duration: (\d+):(\d+):(\d+(?:\.\d+)?)/m.exec(log) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : 0;
}

/**
 * The banner rounds to hundredths of a second. Of a film that lasts 1.3333 s it would cost the last picture, for which the
 * first would come back.
 */
function wholeFrames(seconds: number, fps: number): number {
  const rate = exactFrameRate(fps);
  const nearest = Math.round(seconds * rate) / rate;
  return fps > 0 && Math.abs(nearest - seconds) < 0.0051 ? nearest : seconds;
}

/** Seconds by which a file may be longer than its copy, whose length comes from rounded times. */
export const ROUNDED_OFF = 0.1;

/**
 * The length of a film that was copied. Where a recording broke off, only the copy knows it; and of one that begins late, some
 * files count it from time 0.
 */
export function copiedLength(
  { duration, late, video }: Pick<LocalProbe, 'duration' | 'late' | 'video'>,
  copy: number,
): number {
  if (!late && Math.abs(duration - copy) < ROUNDED_OFF) return duration;
  // Reckoned from rounded times, the rate of the copy would be 24.01.
  return wholeFrames(copy, video?.fps ?? 0);
}

/** What the banner says below a stream, up to the next one. */
function sideData(lines: readonly string[], streamAt: number): string {
  const rest = lines.slice(streamAt + 1);
  const next = rest.findIndex((line) => /^\s*Stream #/.test(line));
  return rest.slice(0, next < 0 ? rest.length : next).join('\n');
}

const FIELDS = /\b(?:top|bottom) (?:coded )?first\b/;

/** Codecs that may name the matrix of their colours without the rest, after which browsers guess all of it. */
const NAMES_IN_PART = /^(?:h264|hevc)$/;
/** Browsers without a graphics card take these for other colours than those with one. */
const GUESSED_TWICE = /^(?:vp9|av1)$/;

function videoFacts(line: string, side: string, isMatroska: boolean): LocalVideoFacts | null {
  const codec = /Video: (\w+)/.exec(line)?.[1];
  if (!codec) return null;
  const size = /[ ,](\d{1,5})x(\d{1,5})(?:[ ,[]|$)/.exec(line);
  // Some containers put the aspect ratio in brackets, others behind a comma.
  const aspect = /[[ ]SAR (\d+):(\d+)/.exec(line);
  const pixelShape = aspect ? Number(aspect[1]) / Number(aspect[2]) : 1;
  const average = rateBefore('fps', line);
  const base = rateBefore('tbr', line);
  const [, pixelFormat = null, colours = ''] = /Video: .*?, (\w+)(?:\(([^)]*)\))?/.exec(line) ?? [];
  // "bt709" for all three, or matrix, primaries and transfer apart.
  const [matrix, primaries, transfer] = /\b(?:\w+\/\w+\/[\w-]+)/.exec(colours)?.[0].split('/') ?? [
    /\b(?:bt\w+|smpte\w+|fcc|gbr)\b/.exec(colours)?.[0],
  ];
  const isNamed = matrix !== undefined && matrix !== 'unknown';
  const hasAlpha = ALPHA_MODE.test(side);
  // Browsers take the full range for that of photos.
  const unnamedMatrix = pixelFormat?.startsWith('yuvj')
    ? 'smpte170m'
    : guessedMatrix(codec, Number(size?.[2] ?? 0), hasAlpha);
  const leavesColours = isNamed
    ? NAMES_IN_PART.test(codec) && [primaries, transfer].includes('unknown')
    : GUESSED_TWICE.test(codec) && !hasAlpha;
  return {
    codec,
    width: Number(size?.[1] ?? 0),
    height: Number(size?.[2] ?? 0),
    fps: pictureRate(average, base),
    steady: Math.abs(average - base) < 0.01 && !isMatroska,
    pixelFormat,
    rotation: Number(/rotation of (-?\d+(?:\.\d+)?) degrees/.exec(side)?.[1] ?? 0),
    squarePixels: pixelShape === 1,
    pixelShape: pixelShape > 0 && Number.isFinite(pixelShape) ? pixelShape : 1,
    matrix: isNamed ? matrix : unnamedMatrix,
    ...(leavesColours && { leavesColours }),
    isHdr: /arib-std-b67|smpte2084/.test(transfer ?? colours),
    ...((codec === 'dvvideo' || FIELDS.test(colours)) && { interlaced: true }),
  };
}

const HD_LINES = 720;

/** The colours in which browsers show a film that doesn't name them. */
export function guessedMatrix(codec: string, height: number, hasAlpha = false): 'bt709' | 'smpte170m' {
  if (/^(?:vp0?9|av0?1)/.test(codec)) return hasAlpha ? 'smpte170m' : 'bt709';
  return height < HD_LINES ? 'smpte170m' : 'bt709';
}

/** A rate of "1k" is that of a clock, not of frames, and stays unknown. */
function rateBefore(unit: 'fps' | 'tbr', line: string): number {
  return Number(new RegExp(`, (\\d+(?:\\.\\d+)?) ${unit}`).exec(line)?.[1] ?? Number.NaN);
}

/**
 * Phones leave pictures out now and then, so that their average lies below the grid on which all pictures stand. Counted by
 * the average, a film would stutter. 0 when unknown.
 */
function pictureRate(average: number, base: number): number {
  if (!(average > 0)) return base > 0 && base <= HIGHEST_BASE_RATE ? base : 0;
  return base > average && base <= HIGHEST_BASE_RATE ? base : average;
}

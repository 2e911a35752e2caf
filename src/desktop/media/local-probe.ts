/** What FFmpeg's banner tells about a media file. */
import type { LocalProbe, LocalVideoFacts } from '#core/desktop/project-service.ts';

/**
 * The open endings take in depth and layout suffixes, so yuva420p and rgba64le match while yuv420p
 * does not.
 */
const ALPHA_FORMATS = /\b(?:(?:yuva|rgba|gbrap|ya16)\w*|argb|bgra|abgr|ya8)\b/;

/**
 * The alpha tag is sought in the whole log because FFmpeg prints it as metadata below the stream
 * line, whose pixel format may be plain yuv420p.
 */
export function parseLocalProbe(log: string): LocalProbe {
  const lines = log.split('\n');
  // Cover art is listed as a video stream too, and would turn a song into a film.
  const videoLine = lines.find((line) => /Stream #.*Video: /.test(line) && !/attached[ _]pic\b/i.test(line));
  const audioLine = lines.find((line) => /Stream #.*Audio: /.test(line));
  return {
    duration: duration(log),
    video: videoLine ? videoFacts(videoLine, log) : null,
    audio: audioLine
      ? { codec: /Audio: (\w+)/.exec(audioLine)?.[1] ?? '', mono: /\bmono\b/.test(audioLine) }
      : null,
    alpha: Boolean(videoLine && (ALPHA_FORMATS.test(videoLine) || /alpha_mode\s*:\s*1/.test(log))),
  };
}

function duration(log: string): number {
  // 00:01:02.50 gives 62.5 seconds; a length of N/A doesn't match and gives 0.
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d+):(\d+(?:\.\d+)?)/.exec(log) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : 0;
}

function videoFacts(line: string, log: string): LocalVideoFacts | null {
  const codec = /Video: (\w+)/.exec(line)?.[1];
  if (!codec) return null;
  // The delimiters and the five-digit limit keep a codec tag such as 0x31637661 from passing for a
  // size.
  const size = /[ ,](\d{1,5})x(\d{1,5})[ ,[]/.exec(line);
  // Some containers put the aspect ratio in brackets, others behind a comma.
  const aspect = /[[ ]SAR (\d+):(\d+)/.exec(line);
  return {
    codec,
    width: Number(size?.[1] ?? 0),
    height: Number(size?.[2] ?? 0),
    fps: Number(/, (\d+(?:\.\d+)?) fps/.exec(line)?.[1] ?? 0) || 30,
    pixelFormat: /Video: .*?, (\w+)/.exec(line)?.[1] ?? null,
    rotation: Number(/rotation of (-?\d+(?:\.\d+)?) degrees/.exec(log)?.[1] ?? 0),
    squarePixels: !aspect || aspect[1] === aspect[2],
  };
}

/** Recognised speech as subtitles on the timeline. */
import type { Cue } from '../graphics/text/subtitles.ts';
import { type LineOptions, type SpeechChunk, transcriptLines } from './transcript-lines.ts';

export interface SpokenClip {
  /** Where it starts on the timeline, in seconds. */
  start?: number;
  /** The source second at which it starts. */
  offset?: number;
  speed?: number;
  /** Seconds on the timeline. */
  length?: number;
  fps?: number;
}

/** Subtitles in whole frames, which never overlap. */
export function subtitleCues(
  chunks: readonly SpeechChunk[],
  {
    start = 0,
    offset = 0,
    speed = 1,
    length = Number.POSITIVE_INFINITY,
    fps = 30,
    ...options
  }: SpokenClip & LineOptions = {},
): Cue[] {
  const frameAt = (time: number) => Math.round((start + time) * fps);
  const spoken: { first: number; last: number; content: string }[] = [];
  for (const { from, to, text } of transcriptLines(chunks, options)) {
    // In a group a clip can start before the timeline does.
    const begin = Math.max(0, -start, (from - offset) / speed);
    const end = Math.min(length, (to - offset) / speed);
    if (end <= begin) continue;
    const line = { first: frameAt(begin), last: frameAt(end), content: text };
    const before = spoken.at(-1);
    if (before?.first === line.first) {
      // No speech is dropped, however fast it is.
      before.content += ` ${text}`;
      before.last = Math.max(before.last, line.last);
    } else spoken.push(line);
  }
  return spoken.map(({ first, last, content }, index) => {
    const next = spoken[index + 1]?.first ?? Number.POSITIVE_INFINITY;
    return { start: first / fps, end: Math.max(first + 1, Math.min(last, next)) / fps, content };
  });
}

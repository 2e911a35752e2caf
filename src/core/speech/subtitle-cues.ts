/** Recognised speech as subtitles on the timeline. */
import { SAME_TIME, type Span } from '../clips/time-span.ts';
import type { Cue } from '../graphics/text/subtitles.ts';
import {
  type LineOptions,
  type SpeechChunk,
  type TranscriptLine,
  transcriptLines,
} from './transcript-lines.ts';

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

/** When a clip plays the lines of its source, in seconds of the timeline. What it doesn't play of them is left out. */
export function playedLines<Line extends TranscriptLine>(
  lines: readonly Line[],
  { start = 0, offset = 0, speed = 1, length = Number.POSITIVE_INFINITY }: SpokenClip,
): (Span & { line: Line })[] {
  return lines.flatMap((line) => {
    // In a group a clip can start before the timeline does.
    const begin = Math.max(0, -start, (line.from - offset) / speed);
    const end = Math.min(length, (line.to - offset) / speed);
    return end - begin > SAME_TIME ? { line, start: start + begin, end: start + end } : [];
  });
}

/** Subtitles in whole frames, which never overlap. */
export function subtitleCues(
  chunks: readonly SpeechChunk[],
  { fps = 30, ...options }: SpokenClip & LineOptions = {},
): Cue[] {
  const spoken: { first: number; last: number; content: string }[] = [];
  for (const { line, start, end } of playedLines(transcriptLines(chunks, options), options)) {
    const cue = { first: Math.round(start * fps), last: Math.round(end * fps), content: line.text };
    const before = spoken.at(-1);
    if (before?.first === cue.first) {
      // No speech is dropped, however fast it is.
      before.content += ` ${cue.content}`;
      before.last = Math.max(before.last, cue.last);
    } else spoken.push(cue);
  }
  return spoken.map(({ first, last, content }, index) => {
    const next = spoken[index + 1]?.first ?? Number.POSITIVE_INFINITY;
    return { start: first / fps, end: Math.max(first + 1, Math.min(last, next)) / fps, content };
  });
}

/** Cutting a clip by deleting lines of what is said in it. */

import type { KeptPart } from '../edits/silence.ts';
import type { VideoSettings } from '../records/project.ts';
import { type LoudnessEnvelope, quietest } from './loudness-envelope.ts';
import type { TranscriptLine } from './transcript-lines.ts';

/** Seconds of the source. */
export type SourceRange = [from: number, to: number];

/** How far a cut may move to a quieter moment, in seconds. */
const SNAP = 0.15;

/** What to cut out for the lines with these indexes. Between neighbours the pause goes too. */
export function removedRanges(
  lines: readonly TranscriptLine[],
  removed: ReadonlySet<number>,
  { envelope = null, snap = SNAP }: { envelope?: LoudnessEnvelope | null; snap?: number } = {},
): SourceRange[] {
  const ranges: SourceRange[] = [];
  for (const [index, { from, to }] of lines.entries()) {
    if (!removed.has(index)) continue;
    const last = removed.has(index - 1) && ranges.at(-1);
    if (last) last[1] = Math.max(last[1], to);
    else ranges.push([from, to]);
  }
  return ranges.map(([from, to]) => {
    const moved: SourceRange = [quietest(from, envelope, snap), quietest(to, envelope, snap)];
    return moved[1] > moved[0] ? moved : [from, to];
  });
}

/** What is left of a clip of `length` seconds, in whole frames. */
export function keepAfterCuts(
  ranges: readonly SourceRange[],
  { start, speed = 1 }: Pick<VideoSettings, 'start'> & { speed?: number },
  length: number,
  fps = 30,
): KeptPart[] {
  const cuts = ranges
    .map(
      ([from, to]) => [Math.max(0, (from - start) / speed), Math.min(length, (to - start) / speed)] as const,
    )
    .filter(([from, to]) => to > from)
    .sort(([a], [b]) => a - b);
  const kept: KeptPart[] = [];
  let cursor = 0;
  for (const [from, to] of cuts) {
    if (from > cursor) kept.push([cursor, from]);
    cursor = Math.max(cursor, to);
  }
  if (cursor < length) kept.push([cursor, length]);
  const frame = (time: number) => Math.round(time * fps) / fps;
  return kept
    .map(([from, to]): KeptPart => [frame(from), frame(to)])
    .filter(([from, to]) => to - from >= 1 / fps - 1e-9);
}

/** Warnings about times at which a patch leaves nothing to be seen: a film shows its background there. */
import { roundTo } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { clipSpan, leastOverlap, type Span } from '../clips/time-span.ts';
import type { StoredProject } from '../files/package.ts';
import type { Layer } from '../records/project.ts';
import { soundOnly } from './stored-documents.ts';

export function blankTimes(before: StoredProject, after: StoredProject): string[] {
  const [old, now] = [before, after].map(seenTimes) as [Span[], Span[]];
  // A gap that was there may have moved with the clips around it.
  if (now.length <= old.length) return [];
  return now.slice(1).flatMap(({ start: end }, index) => {
    const start = now[index]!.end;
    if (!old.some((span) => span.start <= start && span.end >= end)) return [];
    const [from, to] = [start, end].map((time) => roundTo(time, 1000));
    return `nothing is seen from ${from} to ${to}s any more: move what follows by -${roundTo(end - start, 1000)}s, or let a clip last until then`;
  });
}

/** The stretches in which something is seen, however many clips that are. */
function seenTimes({ layers = [], tracks = [], fps = 0 }: StoredProject): Span[] {
  const hidden = new Set(tracks.flatMap(({ id, visible }) => (visible === false ? id : [])));
  // Lights, focus and outlines only show together with other clips.
  const isSeen = ({ groupId, visible, lamp, focus, followContour }: Layer) =>
    !groupId && visible !== false && !lamp && !focus && !followContour;
  const spans = layers
    .filter((clip) => isSeen(clip) && !soundOnly(clip) && !hidden.has(clipTrackId(clip)))
    .map((clip) => clipSpan(clip, Infinity))
    .sort((one, other) => one.start - other.start);
  const seen: Span[] = [];
  for (const { start, end } of spans) {
    const last = seen.at(-1);
    if (last && start - last.end <= leastOverlap({ fps })) last.end = Math.max(last.end, end);
    else seen.push({ start, end });
  }
  return seen;
}

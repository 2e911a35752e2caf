/** Warnings about times at which a patch leaves nothing to be seen: a film shows its background there. */
import { roundTo } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { clipSpan, leastOverlap, SAME_TIME, type Span } from '../clips/time-span.ts';
import type { StoredProject } from '../files/package.ts';
import type { Layer } from '../records/project.ts';
import { exportedRange } from './patch-warnings.ts';
import { soundOnly } from './stored-documents.ts';

/** Titles may stand alone, but those that had a picture behind them were written over that. */
export function blankTimes(before: StoredProject, after: StoredProject): string[] {
  const bare = newGaps(before, after, 'nothing but texts');
  return bare.length > 0 ? bare : newGaps(before, after, 'nothing');
}

function newGaps(
  before: StoredProject,
  after: StoredProject,
  left: 'nothing' | 'nothing but texts',
): string[] {
  const filmEnd = playedEnd(after);
  const seen = (film: StoredProject) => seenTimes(film, { filmEnd, texts: left === 'nothing' });
  const [old, now] = [seen(before), seen(after)];
  // A gap that was there may have moved with the clips around it.
  if (now.length <= old.length) return [];
  const known = new Set(before.layers?.map(({ id }) => id));
  const isCard = ({ id, text }: Layer) => text && text.role !== 'subtitle' && !known.has(id);
  const cards = (after.layers ?? []).filter(isCard).map((clip) => clipSpan(clip, Infinity));
  return now.slice(1).flatMap(({ start: end }, index) => {
    const start = now[index]!.end;
    if (!old.some((span) => span.start <= start && span.end >= end)) return [];
    // A new title has the place to itself.
    if (cards.some((card) => card.start >= start - SAME_TIME && card.end <= end + SAME_TIME)) return [];
    const [from, to] = [start, end].map((time) => roundTo(time, 1000));
    const mend =
      end === filmEnd ? `end all at ${from}s` : `move what follows by -${roundTo(end - start, 1000)}s`;
    return `${left} is seen from ${from} to ${to}s any more: ${mend}, or let a clip last until then`;
  });
}

/** Where the export ends while a text or a sound still goes on: no picture may be left there. */
function playedEnd(film: StoredProject): number | undefined {
  const end = exportedRange(film)?.end ?? Infinity;
  const goesOn = (clip: Layer) => !clip.groupId && clipSpan(clip, Infinity).end >= end - SAME_TIME;
  return end < Infinity && film.layers?.some(goesOn) ? end : undefined;
}

/** The stretches in which something is seen, however many clips that are, and the film's end. */
function seenTimes(
  { layers = [], tracks = [], fps = 0 }: StoredProject,
  { filmEnd, texts }: { filmEnd: number | undefined; texts: boolean },
): Span[] {
  const hidden = new Set(tracks.flatMap(({ id, visible }) => (visible === false ? id : [])));
  // Lights, focus and outlines only show together with other clips.
  const isSeen = ({ groupId, visible, lamp, focus, followContour, text }: Layer) =>
    !groupId && visible !== false && !lamp && !focus && !followContour && (texts || !text);
  const spans = layers
    .filter((clip) => isSeen(clip) && !soundOnly(clip) && !hidden.has(clipTrackId(clip)))
    .map((clip) => clipSpan(clip, Infinity))
    .concat(filmEnd === undefined ? [] : { start: filmEnd, end: filmEnd })
    .sort((one, other) => one.start - other.start);
  const seen: Span[] = [];
  for (const { start, end } of spans) {
    const last = seen.at(-1);
    if (last && start - last.end <= leastOverlap({ fps })) last.end = Math.max(last.end, end);
    else seen.push({ start, end });
  }
  return seen;
}

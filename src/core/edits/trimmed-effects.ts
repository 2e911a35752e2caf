/** Effects that a trim hides whole stay with their clip, and lie in their place again once its edge is drawn out. */
import { clone } from '../base/clone.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { automaticName } from '../clips/names.ts';
import { trackById } from '../clips/project-index.ts';
import { leastOverlap, type Span, spansOverlap, timeRange } from '../clips/time-span.ts';
import { wholeRange } from '../effects/motion/moment.ts';
import type { EffectSegment, EffectTrack, TrimmedEffect } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { partName } from './part-names.ts';

/** The effects of a clip with the lanes on which they lie. */
function laidEffects({ tracks = [] }: Pick<Project, 'tracks'>, clip: Layer): TrimmedEffect[] {
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []);
  return [
    ...(clip.effects ?? []),
    ...lanes.flatMap(({ id, effects }) =>
      effects.flatMap((range) => (range.clipId === clip.id ? { ...range, lane: id } : [])),
    ),
  ];
}

/**
 * Lays what earlier trims of a clip have hidden where it was, though the clip may not reach there yet. `was` is the clip's time before
 * this trim. Returns all effects of the clip, for `keepTrimmed`.
 */
export function showTrimmed(project: Project, clip: Layer, was: Span): readonly TrimmedEffect[] {
  const { trimmedEffects = [], timing } = clip;
  delete clip.trimmedEffects;
  const rate = contentRate(clip);
  for (const range of trimmedEffects) {
    const start = was.start + range.start / rate;
    const end = was.start + range.end! / rate;
    // It has come into the clip by another speed: nobody has seen it there.
    if (spansOverlap({ start, end }, was, leastOverlap(project))) continue;
    const isLast = range.open === true && timing?.end != null && timing.end > start;
    lay(project, clip, { ...range, ...timeRange(start, isLast ? timing.end! : end) });
  }
  return laidEffects(project, clip);
}

function lay(project: Project, clip: Layer, { lane: id, ...range }: TrimmedEffect): void {
  const lanes = id === undefined ? undefined : trackById(project.tracks, clipTrackId(clip))?.effectTracks;
  if (!lanes) {
    // In a merge clips hold their effects, which know their lanes.
    clip.effects = [...(clip.effects ?? []), { ...range, ...(id !== undefined && { lane: id }) }];
    return;
  }
  if (!lanes.length)
    lanes.push({ id: `fxtrack-${crypto.randomUUID()}`, ...automaticName('effects', 1), effects: [] });
  const lane: EffectTrack = lanes.find((one) => one.id === id) ?? lanes[0]!;
  const isTaken = (name: string) => lane.effects.some((other) => other.id === name);
  const own: EffectSegment = { ...range, clipId: clip.id };
  if (isTaken(own.id)) own.id = partName(clip.id, own.id, isTaken);
  lane.effects.push(own);
}

/** Each part of a clip that is cut may be drawn out to what earlier trims have hidden; stills may not. */
export function shareTrimmed(clip: Layer, parts: readonly (Span & { clip: Layer })[]): void {
  const { trimmedEffects } = clip;
  if (!trimmedEffects) return;
  const [first, rate] = [clipStart(clip), contentRate(clip)];
  for (const { clip: part, start, end } of parts) {
    const cut = (start - first) * rate;
    if (start === end) delete part.trimmedEffects;
    else
      part.trimmedEffects = trimmedEffects.map((range) => ({
        ...clone(range),
        ...timeRange(range.start - cut, range.end! - cut),
      }));
  }
}

/** Keeps of the former effects of a clip those that a trim has left nothing of. */
export function keepTrimmed(
  project: Project,
  clip: Layer,
  former: readonly TrimmedEffect[],
  was: Span,
): void {
  const keyOf = ({ lane, id }: TrimmedEffect) => `${lane} ${id}`;
  const left = new Set(laidEffects(project, clip).map(keyOf));
  const gone = former.filter((range) => !left.has(keyOf(range)));
  if (!gone.length) return;
  const rate = contentRate(clip);
  const played = (time: number) => (time - clipStart(clip)) * rate;
  clip.trimmedEffects = gone.map(({ clipId: _, preRoll: __, ...range }) => {
    const { start, end, ...whole } = wholeRange({ ...range, end: range.end ?? was.end });
    return { ...whole, ...timeRange(played(start), played(end!)) };
  });
}

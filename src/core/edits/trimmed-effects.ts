/** Effects that a trim hides whole stay with their clip, and lie in their place again once its edge is drawn out. */
import { clone } from '../base/clone.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate, isStill } from '../clips/content.ts';
import { automaticName } from '../clips/names.ts';
import { trackById } from '../clips/project-index.ts';
import { clipSpan, leastOverlap, type Span, spansOverlap, timeRange } from '../clips/time-span.ts';
import { scaledKeys, wholeRange } from '../effects/motion/moment.ts';
import type { EffectTrack, TrimmedEffect } from '../records/effects.ts';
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
 * Lays what earlier trims of a clip have hidden, and this one shows, where it was. `was` is the clip's time before it. Returns all
 * effects that lie on the clip now, for `keepTrimmed`.
 */
export function showTrimmed(project: Project, clip: Layer, was: Span): readonly TrimmedEffect[] {
  const hidden = clip.trimmedEffects ?? [];
  delete clip.trimmedEffects;
  const rate = contentRate(clip);
  const least = leastOverlap(project);
  const now = clipSpan(clip, Number.POSITIVE_INFINITY);
  for (const range of hidden) {
    const span = { start: was.start + range.start / rate, end: was.start + range.end! / rate };
    // It has come into the clip by another speed: nobody has seen it there.
    if (spansOverlap(span, was, least)) continue;
    const goesOn = range.open === true && Number.isFinite(now.end) && now.end > span.start;
    const placed = { ...range, ...timeRange(span.start, goesOn ? now.end : span.end) };
    if (spansOverlap(span, now, least)) lay(project, clip, placed);
    else hide(project, clip, placed);
  }
  return laidEffects(project, clip);
}

function hide(project: Project, clip: Layer, { clipId: _, preRoll: __, ...range }: TrimmedEffect): void {
  const played = (time: number) => (time - clipStart(clip)) * contentRate(clip);
  // It may come back at another speed.
  const effect = scaledKeys(
    { ...range, ...timeRange(range.start, range.end!) },
    project.fps ?? DEFAULT_CANVAS.fps,
  );
  const hidden = { ...range, effect, ...timeRange(played(range.start), played(range.end!)) };
  clip.trimmedEffects = [...(clip.trimmedEffects ?? []), hidden];
}

function lay(project: Project, clip: Layer, range: TrimmedEffect): void {
  const { lane: id, ...own } = range;
  const lanes = trackById(project.tracks, clipTrackId(clip))?.effectTracks;
  if (!lanes) {
    // In a merge clips hold their effects, which know their lanes.
    clip.effects = [...(clip.effects ?? []), range];
    return;
  }
  const { effects } = lanes.find((lane) => lane.id === id) ?? laneLike(project, lanes, id);
  const isTaken = (name: string) => effects.some((other) => other.id === name);
  effects.push({
    ...own,
    // The undo history shares what is hidden.
    effect: clone(own.effect),
    id: isTaken(own.id) ? partName(clip.id, own.id, isTaken) : own.id,
    clipId: clip.id,
  });
}

/** For an effect that lay on a lane of another track: seen or hidden as there, and of the same name if there is one. */
function laneLike({ tracks = [] }: Project, lanes: EffectTrack[], id: string | undefined): EffectTrack {
  const former = tracks.flatMap((track) => track.effectTracks ?? []).find((lane) => lane.id === id);
  const isHidden = former?.visible === false;
  const alike = lanes.filter((lane) => (lane.visible === false) === isHidden);
  const found = alike.find((lane) => lane.name === former?.name) ?? alike[0];
  if (found) return found;
  const lane: EffectTrack = {
    id: `fxtrack-${crypto.randomUUID()}`,
    ...(isHidden && { visible: false }),
    ...automaticName('effects', lanes.length + 1),
    effects: [],
  };
  lanes.push(lane);
  return lane;
}

/** What is hidden of a picture or text lasts as much longer as that does. Films and groups play theirs at another rate. */
export function stretchTrimmed(clip: Layer, { trimmedEffects }: Layer, factor: number): void {
  if (!trimmedEffects || !isStill(clip)) return;
  clip.trimmedEffects = trimmedEffects.map((range) => ({
    ...range,
    ...timeRange(range.start * factor, range.end! * factor),
  }));
}

/** An effect that a trim has hidden goes with its lane. */
export function dropTrimmed(clip: Layer, lane: string): void {
  const left = clip.trimmedEffects?.filter((range) => range.lane !== lane);
  if (left?.length) clip.trimmedEffects = left;
  else delete clip.trimmedEffects;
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
  for (const range of former) {
    if (!left.has(keyOf(range))) hide(project, clip, wholeRange({ ...range, end: range.end ?? was.end }));
  }
}

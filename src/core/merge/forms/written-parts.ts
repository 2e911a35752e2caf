/**
 * Agents cut a film by ending it earlier, and adding its file again from behind that: the new clip is a part of it like those that the
 * editor cuts off, so that the other side's work reaches it.
 */
import { clone } from '../../base/clone.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { clipContent, contentStart } from '../../clips/content.ts';
import { projectSeconds, SAME_TIME } from '../../clips/time-span.ts';
import { projectEqual } from '../../document/project-merge.ts';
import type { EffectSegment } from '../../records/effects.ts';
import type { Layer, Project } from '../../records/project.ts';
import { familyOf, isHeld } from '../cuts/cuts-since.ts';
import { isSameDelta, timeIn, timesIn } from '../joined-times.ts';
import { bothWays, byId, clipsById, type Sides } from '../sides.ts';

/** The new clips and their own parts, with the side that has them, and what those are parts of in its document. */
type NotedParts = ReadonlyMap<string, { side: Project; whole: string | undefined }>;

export function noteParts([base, ...others]: Sides): NotedParts {
  const before = byId(base.layers);
  const noted = new Map<string, { side: Project; whole: string | undefined }>();
  for (const clip of others.flatMap(({ layers }) => layers)) {
    const whole = before.has(clip.id) ? undefined : before.get(clip.partOf?.clip ?? '');
    if (whole) writeLike(whole, clip);
  }
  for (const [side, other] of bothWays(others)) {
    const now = byId(side.layers);
    const isNew = (clip: Layer) => !before.has(clip.id) && !clip.partOf && isLong(clip);
    /** The group around a clip that was there before. */
    const homeOf = ({ groupId }: Layer): string | undefined =>
      groupId === undefined || before.has(groupId) ? groupId : homeOf(now.get(groupId)!);
    for (const part of side.layers.filter(isNew)) {
      let from = 0;
      /** The clip that the new one is a part of. Where `isThere`, it lies where that would have gone on. */
      const findWhole = (isThere: boolean) =>
        base.layers.find((clip) => {
          const left = now.get(clip.id);
          // Nothing tells of a deleted one that this was a part of it: work on that would get lost in another clip.
          if (!left || !isLong(clip) || clip.video!.loop) return false;
          if (![clip, left].some((one) => homeOf(one) === homeOf(part))) return false;
          if (clip.src !== part.src) {
            // It shows another file by now, of which this is the rest.
            from = contentStart(part);
            return left.src === part.src && isLong(left) && isBehind(part, left, side);
          }
          const isTurned = !left.video?.reverse !== !clip.video!.reverse;
          // The film may have been turned before it was ended earlier.
          return (isTurned ? [clip, asPlayedBy(part, clip)] : [clip]).some((film) => {
            from = contentStart(asPlayedBy(film, part));
            const { start, end } = clipContent(film, projectSeconds(base));
            const isNext = isInPlace(part, from, [film, base], [left, side]);
            const hasEnd = (one: Layer) => isSameDelta(clipContent(one, projectSeconds(side)).end, end);
            // The film may have been drawn out first, unless it ends as before.
            const isDrawnOut = isNext && isLong(left) && !hasEnd(asPlayedBy(film, left));
            const isShown =
              start < from - SAME_TIME &&
              (end > from + SAME_TIME || (isDrawnOut && isBehind(part, left, side)));
            return (
              isShown &&
              (isNext || !(isThere || isCutAway(part, film, other))) &&
              clipContent(asPlayedBy(film, left), projectSeconds(side)).end < from + SAME_TIME &&
              !isCopy(part, film, [base, side])
            );
          });
        });
      const whole = findWhole(true) ?? findWhole(false);
      if (!whole) continue;
      writeLike(whole, part);
      for (const clip of side.layers) {
        const { partOf } = clip;
        if (clip !== part && partOf?.clip !== part.id) continue;
        noted.set(clip.id, { side, whole: partOf?.clip });
        clip.partOf = { from, ...partOf, clip: familyOf(whole) };
      }
    }
  }
  return noted;
}

/** Whether the rest of a film plays when it did, or right behind what is left of that, which may have moved since. */
function isInPlace(
  part: Layer,
  from: number,
  [film, base]: readonly [Layer, Project],
  [left, side]: readonly [Layer, Project],
): boolean {
  const [was, is] = [timesIn(film, base), timesIn(left, side)];
  return [timeIn(was, from), timeIn(was, is.to), is.span.end].some((time) =>
    isSameDelta(time, clipStart(part)),
  );
}

/** Whether the other side has trimmed off a film what a clip shows of it: with that a clip that is only alike would go. */
function isCutAway(part: Layer, film: Layer, other: Project): boolean {
  const { start, end } = clipContent(asPlayedBy(film, part), projectSeconds(other));
  const left = other.layers.filter((clip) => familyOf(clip) === film.id);
  return (
    left.length > 0 &&
    left.every((clip) => {
      const shown = clipContent(asPlayedBy(film, clip), projectSeconds(other));
      return shown.end < start + SAME_TIME || shown.start > end - SAME_TIME;
    })
  );
}

/** Whether a clip goes on in the file of another one, later in that and in the film. */
function isBehind(part: Layer, clip: Layer, side: Project): boolean {
  const { end } = clipContent(clip, projectSeconds(side));
  return (
    !part.video!.reverse === !clip.video!.reverse &&
    contentStart(part) > end - SAME_TIME &&
    clipStart(part) > clipEnd(clip) - SAME_TIME
  );
}

/** How clips look unless a document says otherwise. */
const USUAL: Partial<Layer> = { visible: true, placement: { x: 0, y: 0, scale: 1 } };

/** Who writes out what the film leaves out, or the other way, has changed nothing of that. */
function writeLike(whole: Layer, part: Layer): void {
  for (const [field, usual] of Object.entries(USUAL)) {
    const [was, is] = [whole, part].map((clip) => Reflect.get(clip, field));
    if (was === undefined && projectEqual(is, usual)) Reflect.deleteProperty(part, field);
    else if (is === undefined && projectEqual(was, usual)) Reflect.set(part, field, clone(usual));
  }
}

/** A part of a film, or what one side has left of it, before that side has turned it. */
const asPlayedBy = ({ video }: Layer, part: Layer): Layer =>
  !video || !part.video || !video.reverse === !part.video.reverse
    ? part
    : { ...part, video: { ...part.video, reverse: video.reverse! } };

/** Whether a part of a film plays already what a new clip shows of it, or another film has played just that before. */
function isCopy(clip: Layer, whole: Layer, [base, side]: readonly [Project, Project]): boolean {
  const { start, end } = clipContent(asPlayedBy(whole, clip), projectSeconds(side));
  const shownOf = (other: Layer, project: Project) =>
    clipContent(asPlayedBy(whole, other), projectSeconds(project));
  return (
    side.layers.some((other) => {
      if (other === clip || other.partOf?.clip !== whole.id || isHeld(other)) return false;
      const shown = shownOf(other, side);
      return shown.start < end - SAME_TIME && shown.end > start + SAME_TIME;
    }) ||
    base.layers.some((other) => {
      if (other.id === whole.id || other.src !== clip.src || !isLong(other)) return false;
      const shown = shownOf(other, base);
      return isSameDelta(shown.start, start) && isSameDelta(shown.end, end);
    })
  );
}

/**
 * The film's effects end with its first part: the new clip has only those that its own document names, and what the other side lets begin
 * there or reach that far.
 */
export function leaveOutEffects(sides: Sides, noted: NotedParts): void {
  const clips = clipsById(sides);
  for (const [id, { side }] of noted) {
    const [before, own] = [clips[0], clips[sides.indexOf(side)]].map((known) =>
      byId(known!.get(id)?.effects),
    );
    const isLeft = ({ id: name, motion }: EffectSegment) =>
      own!.has(name) || (!before!.has(name) && (motion?.until ?? 1) > 0);
    for (const copy of clips.flatMap((known) => known.get(id) ?? []))
      copy.effects = copy.effects?.filter(isLeft);
  }
}

/** To be called when all is merged. What is left alone of a film goes on telling whose part it is: others may still have that whole. */
export function forgetParts({ layers }: Project, noted: NotedParts): void {
  if (!noted.size) return;
  const left = byId(layers);
  for (const clip of layers) {
    const note = noted.get(clip.id);
    if (note?.whole && clip.partOf) clip.partOf = { ...clip.partOf, clip: note.whole };
    else if (note && left.has(clip.partOf?.clip ?? '')) delete clip.partOf;
  }
}

/** No film can be cut of which the document doesn't say how long it is. */
const isLong = (clip: Layer) => Boolean(clip.video?.duration) && !isHeld(clip);

/**
 * Which file a film plays, which way, and which part of that are three values. But another file begins with other pictures, and so does
 * one that plays backwards. So what either side has chosen is played in all copies: then a film only looks trimmed or cut where somebody
 * has done that.
 */
import { contentStart } from '../clips/content.ts';
import { SAME_TIME, type Span } from '../clips/time-span.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { bothWays, byId, type Sides } from './sides.ts';

/** A film that one side lets play otherwise. */
interface Change {
  film: Layer;
  /** What has become of it on that side, the clip itself first. */
  own: readonly Layer[];
  /** What the other side has cut it into. */
  others: readonly Layer[];
  /** The base and that side. */
  copies: readonly [Project, Project];
  /** The documents of the base and the other side, which needn't say when a film ends. */
  written: readonly [Project, Project];
}

export function shareFilms([base, ...sides]: Sides, documents: Sides): void {
  const before = byId(base.layers);
  const changes = (isChanged: (film: Layer, next: Layer) => boolean) =>
    bothWays(sides).flatMap(([own, other], index) => {
      const now = byId(own.layers);
      return base.layers.flatMap((film): Change[] => {
        const next = now.get(film.id);
        if (!film.video || !next?.video || isHeld(next) || !isChanged(film, next)) return [];
        const isPart = (clip: Layer) =>
          clip.video && !before.has(clip.id) && familyOf(clip) === familyOf(film);
        const others = other.layers.filter(
          (clip) => clip.id === film.id || (isPart(clip) && isWithin(clip, film)),
        );
        const parts = [next, ...own.layers.filter(isPart)];
        const written = [documents[0], documents[2 - index]!] as const;
        return [{ film, own: parts, others, copies: [base, own], written }];
      });
    });
  for (const change of changes((film, next) => !isAlike(film, next))) shareWay(change);
  for (const change of changes((film, next) => film.src !== next.src)) {
    const next = change.own[0]!;
    if (endsWithFile(next) && isEndChosen(change)) keepLength(next, change.film);
    shareFile(change);
  }
}

/** Whether a part of a clip shows what that does in the base. */
function isWithin(part: Layer, film: Layer): boolean {
  const { start, end } = stretchOf(film);
  const from = contentStart(part) - contentStart(film);
  return from > -SAME_TIME && from < end - start + SAME_TIME;
}

/** What a clip plays of its file. */
function stretchOf({ video }: Layer): Span {
  const { start = 0, duration, end = duration } = video!;
  return { start, end };
}

/** What all parts of a clip play of its file. */
function extentOf(parts: readonly Layer[]): Span {
  const stretches = parts.map(stretchOf);
  return {
    start: Math.min(...stretches.map(({ start }) => start)),
    end: Math.max(...stretches.map(({ end }) => end)),
  };
}

const isAlike = (a: Layer, b: Layer) => !a.video!.reverse === !b.video!.reverse;

function shareWay(change: Change): void {
  const { film, own, others } = change;
  // Of what was cut, one part may play backwards alone.
  if (own.some((clip) => isAlike(clip, film))) return;
  const edges = turnedEdges(change);
  for (const clip of [...others.filter((other) => isAlike(other, film)), film]) {
    // Another file has other pictures.
    if (clip.src === film.src) turn(clip, edges);
    else clip.video = { ...clip.video!, reverse: own[0]!.video!.reverse! };
  }
}

/** A film that was trimmed first began with another picture when it was turned: then it hasn't moved. */
function turnedEdges({ film, own, copies: [base, side] }: Change): number {
  const [whole, trimmed] = [[film], own].map((clips) => {
    const { start, end } = extentOf(clips);
    return start + end;
  }) as [number, number];
  if (own[0]!.src !== film.src) return whole;
  const movedBy = (edges: number) => {
    const turned = { ...film };
    turn(turned, edges);
    return Math.abs(deltaOf(timesIn(turned, base), timesIn(own[0]!, side)));
  };
  return movedBy(trimmed) < movedBy(whole) - SAME_TIME ? trimmed : whole;
}

/** Lets a part of a film show what comes at its time when all of that plays the other way. `edges` are the film's start and end together. */
function turn(clip: Layer, edges: number): void {
  const { start, end } = stretchOf(clip);
  const { freeze, reverse: wasReversed, ...video } = clip.video!;
  clip.video = {
    ...{ ...video, start: edges - end, end: edges - start },
    // A still shows the frame that begins there.
    ...(freeze !== undefined && { freeze: edges - freeze - 1 / video.fps }),
    ...(!wasReversed && { reverse: true }),
  } as VideoSettings;
  const shift = wasReversed ? edges - video.duration : video.duration - edges;
  if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
}

/** Another file plays from its beginning unless somebody says otherwise. What the other side has trimmed besides counts from that. */
function shareFile({ film, own, others }: Change): void {
  const next = own[0]!;
  const { duration, fps } = next.video!;
  const shift = contentStart(next) - contentStart(film);
  const was = stretchOf(film);
  const is = extentOf(own.filter(({ src }) => src === next.src));
  const clips = [film, ...others.filter(({ src }) => src === film.src)];
  if (clips.some((clip) => contentStart(clip) + shift < 0)) return;
  next.video = { ...next.video!, ...stretchOf(next) };
  for (const clip of clips) {
    const { freeze, ...video } = clip.video!;
    const stretch = stretchOf(clip);
    const [last, by] = video.reverse
      ? (['start', duration - video.duration - shift] as const)
      : (['end', shift] as const);
    const moved = { start: stretch.start + by, end: stretch.end + by };
    if (stretch[last] === was[last]) moved[last] = is[last];
    clip.video = {
      ...{ ...video, ...moved, duration, fps },
      ...(freeze !== undefined && { freeze: freeze + by }),
    } as VideoSettings;
    if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
  }
}

/** Whether a film lasts until its file is over. */
function endsWithFile(clip: Layer): boolean {
  const { start, end } = clip.timing!;
  const { duration, speed = 1 } = clip.video!;
  return end === null || isSameDelta((end - start) * speed, duration - contentStart(clip));
}

/**
 * Whether one side has chosen when a film ends: then it does so with any file. In its document it may also have said so for the first time,
 * or put a group around it that is as long.
 */
function isEndChosen({ film, others, written }: Change): boolean {
  const [was, is] = written.map(({ layers }) => layers.find((clip) => clip.id === film.id));
  if (!others.length || !is) return false;
  const isTold = was?.timing?.end == null && is.timing?.end != null;
  const edge = film.video!.reverse ? 'start' : 'end';
  return (
    isTold ||
    was?.groupId !== is.groupId ||
    Math.abs(extentOf(others)[edge] - stretchOf(film)[edge]) > SAME_TIME
  );
}

function keepLength({ timing }: Layer, film: Layer): void {
  const { start, end } = film.timing!;
  if (end !== null) timing!.end = timing!.start + end - start;
}

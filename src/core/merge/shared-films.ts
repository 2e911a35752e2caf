/**
 * Which file a film plays, which way, and which part of that are three values. But another file begins with other pictures, and so does
 * one that plays backwards. So what either side has chosen is played in all copies: then a film only looks trimmed or cut where somebody
 * has done that.
 */
import { clipStart } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { partWithin } from '../clips/playback.ts';
import { SAME_TIME, type Span } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { clipRanges } from '../edits/clip-shift.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { forEachClip } from './kept-clips.ts';
import { bothWays, byId, type Sides } from './sides.ts';

/** A film that one side lets play otherwise. */
interface Change {
  film: Layer;
  /** What has become of it on that side, the clip itself first. */
  own: readonly Layer[];
  /** What the other side has cut it into, the clip itself first. */
  others: readonly Layer[];
  /** Whether that is the person's, whose work comes first. */
  isFirst: boolean;
  /** The base, that side and the other one. */
  copies: Sides;
  /** The documents of the base and the other side, which needn't say when a film ends. */
  written: readonly [Project, Project];
}

/** Another file in the place of a film's own, which is taken to be longer than both while sides are merged. */
interface NewFile {
  src: string;
  old: string;
  /** Seconds: how long it is, how long it is taken to be, and how long the old one was. */
  duration: number;
  length: number;
  before: number;
  /** What played of the old one, and how much later the pictures lie that play in the place of those. */
  was: Span;
  by: number;
  reverse: boolean;
  /** Whether it plays in all parts of the film. */
  isWhole: boolean;
}

type ReplacedFilms = ReadonlyMap<string, NewFile>;

/**
 * To be called before cuts are shared, and once more after that: who has cut a film may have changed only a part of it. Returns the films
 * that play other files by now, where `replaced` did so before.
 */
export function shareFilms(
  [base, ...sides]: Sides,
  documents: Sides,
  replaced?: ReplacedFilms,
): ReplacedFilms {
  const before = byId(base.layers);
  const changes = (isChanged: (film: Layer, next: Layer) => boolean) =>
    bothWays(sides).flatMap(([own, other], index) => {
      const now = byId(own.layers);
      return base.layers.flatMap((film): Change[] => {
        const next = now.get(film.id);
        if (!film.video || !next?.video || isHeld(next) || !isChanged(film, next)) return [];
        const isPart = (clip: Layer) =>
          clip.video && !before.has(clip.id) && familyOf(clip) === familyOf(film);
        const others = [
          ...other.layers.filter(({ id }) => id === film.id),
          ...other.layers.filter((clip) => isPart(clip) && isWithin(clip, film)),
        ];
        const parts = [next, ...own.layers.filter(isPart)];
        const written = [documents[0], documents[2 - index]!] as const;
        return [{ film, own: parts, others, isFirst: index === 1, copies: [base, own, other], written }];
      });
    });
  const done = new Map(replaced);
  for (const change of changes((film, next) => !isAlike(film, next))) {
    if (!isAlike(change.film, change.own[0]!)) shareWay(change, done);
  }
  const isReplaced = (film: Layer, next: Layer) =>
    film.src !== next.src && !isHeld(film) && !done.has(film.id) && !done.has(familyOf(film));
  for (const change of changes(isReplaced)) {
    const next = change.own[0]!;
    // Of two other files the person's is shown.
    const isByBoth = change.others.some(({ id, src }) => id === next.id && src !== change.film.src);
    const isOther = isByBoth && change.copies[1] !== sides[0];
    if (isOther || change.own.some(({ src }) => src !== next.src)) continue;
    if (endsWithFile(next) && isEndChosen(change)) keepLength(change);
    const file = shareFile(change);
    if (file) done.set(next.id, { ...file, isWhole: !replaced });
  }
  return done;
}

/** Whether a part of a clip shows what that does in the base, or another file. It may have been turned alone. */
function isWithin(part: Layer, film: Layer): boolean {
  if (part.src !== film.src) return true;
  const [shown, { start, end }] = [stretchOf(part), stretchOf(film)];
  const from = film.video!.reverse ? end - shown.end : shown.start - start;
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

/** The start and the end of that together: what plays the other way lies as far from one as it did from the other. */
function edgesOf(parts: readonly Layer[]): number {
  const { start, end } = extentOf(parts);
  return start + end;
}

const isAlike = (a: Layer, b: Layer) => !a.video!.reverse === !b.video!.reverse;

function shareWay(change: Change, known: ReplacedFilms): void {
  const { film, own, others, copies } = change;
  // A still plays neither way.
  const isLeft = (clip: Layer) => !isHeld(clip) && isAlike(clip, film);
  // Of what was cut, one part may play backwards alone.
  if (own.some(isLeft)) return;
  const edges = turnedEdges(film, own, [copies[0], copies[1]]);
  const turning = others.some(isLeft) ? others.filter((clip) => isHeld(clip) || isLeft(clip)) : [];
  const turned = others.filter((clip) => !turning.includes(clip));
  // Another file has other pictures, unless those lie already where the film's do.
  const isInPlace = known.has(film.id) || known.has(familyOf(film));
  const isReplaced = ({ src }: Layer) => src !== film.src && !isInPlace;
  turnLike(change, { turning, edges, isReplaced });
  // Both have turned it, and may have trimmed or cut it before.
  const edgesThere = turned.length ? turnedEdges(film, turned, [copies[0], copies[2]]) : edges;
  for (const clip of turned.filter((one) => !isReplaced(one)))
    showLater(clip, edges - (turning.length ? edgesOf([clip]) : edgesThere));
  turn(film, edges, !film.video!.reverse);
}

interface Turning {
  turning: readonly Layer[];
  edges: number;
  isReplaced: (clip: Layer) => boolean;
}

/** Turns what the other side has left of a film. */
function turnLike({ film, own, others, isFirst }: Change, { turning, edges, isReplaced }: Turning): void {
  const replaced = turning.filter(isReplaced);
  const edgesThere = edgesOf(replaced);
  // All plays the other way that the person has left of a film, unless it is another file's.
  const isTrimmed =
    isFirst &&
    others.length === 1 &&
    !replaced.length &&
    own[0]!.src === film.src &&
    !projectEqual(stretchOf(others[0]!), stretchOf(film));
  for (const clip of turning) {
    const its = isTrimmed ? edgesOf([clip]) : replaced.includes(clip) ? edgesThere : edges;
    turn(clip, its, !film.video!.reverse);
  }
}

/** A film that was trimmed first began with another picture when it was turned: then it hasn't moved. */
function turnedEdges(film: Layer, own: readonly Layer[], [base, side]: readonly [Project, Project]): number {
  const [whole, trimmed] = [[film], own].map(edgesOf) as [number, number];
  if (own[0]!.src !== film.src) return whole;
  const movedBy = (edges: number) => {
    const turned = { ...film };
    turn(turned, edges, !film.video!.reverse);
    return Math.abs(deltaOf(timesIn(turned, base), timesIn(own[0]!, side)));
  };
  return movedBy(trimmed) < movedBy(whole) - SAME_TIME ? trimmed : whole;
}

/** Lets a clip show what lies later in its file. */
function showLater(clip: Layer, by: number): void {
  const { freeze } = clip.video!;
  const { start, end } = stretchOf(clip);
  const moved = { start: start + by, end: end + by, ...(freeze !== undefined && { freeze: freeze + by }) };
  clip.video = { ...clip.video!, ...moved };
}

/** Lets a part of a film show what comes at its time when all of that plays the other way. */
function turn(clip: Layer, edges: number, isBack: boolean): void {
  const { start, end } = stretchOf(clip);
  const { freeze, reverse: _, ...video } = clip.video!;
  clip.video = {
    ...{ ...video, start: edges - end, end: edges - start },
    // A still shows the frame that begins there.
    ...(freeze !== undefined && { freeze: edges - freeze - 1 / video.fps }),
    ...(freeze === undefined && isBack && { reverse: true }),
  } as VideoSettings;
  const shift = isBack ? video.duration - edges : edges - video.duration;
  if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
}

/** Another file plays from its beginning unless somebody says otherwise. What the other side has trimmed besides counts from that. */
function shareFile({ film, own, others }: Change): Omit<NewFile, 'isWhole'> | undefined {
  const next = own[0]!;
  const { duration, fps } = next.video!;
  const { reverse, duration: before } = film.video!;
  const begin = contentStart(next);
  // It was trimmed since if it begins as much later.
  const isTrimmed = begin > 0 && isSameDelta(clipStart(next) - clipStart(film), begin / contentRate(next));
  const shift = (isTrimmed ? 0 : begin) - contentStart(film);
  const clips = [film, ...others.filter(({ src }) => src === film.src)];
  if (clips.some((clip) => contentStart(clip) + shift < 0)) return undefined;
  // What plays backwards counts from the end.
  const length = reverse ? duration : duration + before;
  const [last, over, by] = reverse
    ? (['start', 0, duration - before - shift] as const)
    : (['end', length, shift] as const);
  const was = stretchOf(film);
  const isWhole = extentOf(own)[last] === (reverse ? 0 : duration);
  const isOver = endsWithFile(next);
  for (const clip of own) {
    const stretch = stretchOf(clip);
    if (stretch.end === duration) stretch.end = length;
    clip.video = { ...clip.video!, ...stretch, duration: length };
  }
  for (const clip of clips) {
    // What plays the other way begins there, and a film needn't last until its file is over.
    const isLast = isWhole && stretchOf(clip)[last] === was[last] && (isOver || isAlike(clip, film));
    showLater(clip, by);
    clip.video = { ...clip.video!, duration: length, fps, ...(isLast && { [last]: over }) };
    if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
  }
  return { src: next.src, old: film.src, duration, length, before, was, by, reverse: Boolean(reverse) };
}

/**
 * Gives files their own lengths again. To be called when all is merged. Changes the project, and what somebody chooses. Parts that were
 * there `before` are films of their own.
 */
export function endWithFiles(
  project: Project,
  { replaced, before }: { replaced: ReplacedFilms; before: Project },
  conflicts: readonly Conflict[],
): void {
  if (!replaced.size) return;
  const known = byId(before.layers);
  const ended = new Set<VideoSettings>();
  const end = (clip: Layer | undefined, video = clip?.video) => {
    const whole = clip && !known.has(clip.id) ? replaced.get(familyOf(clip)) : undefined;
    const file = clip && (replaced.get(clip.id) ?? (whole?.isWhole ? whole : undefined));
    const isKnown = file && [file.src, file.old].includes(clip.src);
    if (!isKnown || video?.end === undefined || ended.has(video)) return;
    Object.assign(video, playedOf(video, file, clip.src === file.src));
    ended.add(video);
  };
  forEachClip(project, conflicts, end);
}

/** What a clip plays of a file that is as long as it really is. */
function playedOf(
  { start = 0, end, freeze }: VideoSettings,
  { duration, length, before, was, by, reverse }: NewFile,
  isNew: boolean,
): Partial<VideoSettings> {
  const held = freeze === undefined ? {} : { freeze: isNew ? freeze : freeze - by };
  if (!isNew)
    return {
      ...held,
      duration: before,
      start: reverse && start === 0 ? was.start : start - by,
      end: !reverse && end === length ? was.end : end - by,
    };
  const played = { ...held, start, end: end === length ? duration : end };
  const isThere = start >= 0 && start < played.end && played.end <= duration;
  // What lies behind the end of a shorter file gives way to what lies before it.
  return { ...played, ...(!isThere && partWithin({ ...held, start, end }, duration)), duration };
}

/** Whether a film lasts until its file is over. */
function endsWithFile(clip: Layer): boolean {
  const { start, end } = clip.timing!;
  const { duration, speed = 1 } = clip.video!;
  return end === null || isSameDelta((end - start) * speed, duration - contentStart(clip));
}

/** Whether one side has chosen when a film ends, or said so in a document that hadn't: then it does so with any file. */
function isEndChosen({ film, others, written }: Change): boolean {
  const [was, is] = written.map(({ layers }) => layers.find((clip) => clip.id === film.id));
  if (!others.length || !is) return false;
  const isTold = was?.timing?.end == null && is.timing?.end != null;
  const edge = film.video!.reverse ? 'start' : 'end';
  return isTold || Math.abs(extentOf(others)[edge] - stretchOf(film)[edge]) > SAME_TIME;
}

/** Whoever has put an effect behind that has seen that it lasts longer. */
function keepLength({ film, own, copies }: Change): void {
  const { timing } = own[0]!;
  const { start, end } = film.timing!;
  const last = end === null ? Infinity : timing!.start + end - start;
  const isShown = clipRanges(copies[1], [own[0]!]).every((range) => (range.end ?? 0) < last + SAME_TIME);
  if (last < Infinity && isShown) timing!.end = last;
}

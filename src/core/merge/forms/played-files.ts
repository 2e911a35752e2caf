/**
 * Which file a film plays, which way, and which part of that are values of their own. But another file begins with other pictures, and so does
 * one that plays backwards. So while sides are merged, such films play forwards, by the seconds of the film that both have begun with, and each
 * has a note of what plays there. Then it only looks trimmed or cut where somebody has done that.
 */
import { clamp } from '../../base/checks.ts';
import { listsBy } from '../../base/lists-by.ts';
import { DEFAULT_CANVAS } from '../../clips/canvas.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { clipContent, contentRate, contentStart, shownVideo } from '../../clips/content.ts';
import { partWithin } from '../../clips/playback.ts';
import { projectSeconds, SAME_TIME, type Span } from '../../clips/time-span.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { playedPart } from '../../edits/groups/cut-away.ts';
import { nameBefore } from '../../edits/part-names.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../../records/project.ts';
import { familyOf, isHeld } from '../cuts/cuts-since.ts';
import { exactly } from '../given-times.ts';
import { deltaOf, isSameDelta, timeIn, timesIn } from '../joined-times.ts';
import { forEachClip } from '../kept-clips.ts';
import { byId, clipsById, type Sides } from '../sides.ts';

/** What of a file plays in a stretch of a film's content. */
interface Played {
  /** Seconds of the content. */
  from: number;
  to: number;
  /** Seconds of the file, which may be shorter than the stretch or go on behind it. */
  start: number;
  end: number;
  isBack: boolean;
  duration: number;
  fps: number;
}

/** A film while sides are merged. */
export interface Film extends Layer {
  plays?: Played;
  video: VideoSettings;
}

export const playsBack = (clip: Layer): boolean => (clip as Film).plays?.isBack === true;

/** Longer than any file with another one behind it. Seconds. */
const LONG = 2 ** 22;

/** To be called before anything asks what films show. */
export function holdFilms(sides: Sides): void {
  const [base] = sides;
  const films = sides.map(({ layers }) => layers.filter((clip): clip is Film => clip.video !== undefined));
  const before = new Map(films[0]!.map((film) => [film.id, film]));
  const families = listsBy(films[0]!, nameOf);
  const wholeIn = (clip: Film) => before.get(clip.id) ?? wholeOf(clip, families.get(nameOf(clip)));
  const isOther = (clip: Film) => clip.video.reverse || (wholeIn(clip) ?? clip).src !== clip.src;
  const changed = new Set(films.flat().flatMap((clip) => (isOther(clip) ? [nameOf(clip)] : [])));
  if (!changed.size) return;
  const turned = new Set(films.flat().flatMap((clip) => (clip.video.reverse ? [nameOf(clip)] : [])));
  for (const [index, { fps }] of sides.entries()) {
    const own = films[index]!.filter((clip) => (wholeIn(clip) ?? clip).src === clip.src);
    leaveOutUnseen(
      own.filter((clip) => turned.has(nameOf(clip))),
      fps,
    );
  }
  const notes = new Map<Film, Note>();
  for (const [index, side] of sides.entries()) {
    const own = films[index]!.filter((clip) => changed.has(nameOf(clip)));
    const parts = listsBy(own, (clip) => wholeIn(clip) ?? clip);
    const others = films.flatMap((clips, place) => (place && place !== index ? clips : []));
    for (const [film, pieces] of parts) notePieces({ film, pieces, base, side, others }, notes);
  }
  for (const [clip, { note, isLater }] of notes) hold(clip, note, isLater);
}

/** What was never seen of a film stays so when that plays backwards. */
function leaveOutUnseen(clips: readonly Film[], fps = DEFAULT_CANVAS.fps): void {
  for (const clip of clips.filter(({ video }) => video.duration)) {
    const { start, end } = shownVideo(clip, fps);
    Object.assign(clip.video, { start, end });
  }
}

/** What a film, all its parts, and its copies in both halves of a cut group were called at first. */
const nameOf = (clip: Film): string => nameBefore(familyOf(clip));

/** The film of which a new part was cut off, or that is in each half of a cut group. */
function wholeOf(clip: Film, family: readonly Film[] = []): Film | undefined {
  const playing = family.filter((film) => !isHeld(film));
  const own = playing.filter((film) => familyOf(film) === familyOf(clip));
  const films = own.length ? own : playing;
  const from = clip.partOf?.from ?? contentStart(clip);
  return films.findLast((film) => contentStart(film) < from + SAME_TIME) ?? films[0];
}

/** A film of the base, and what has become of it on one side. */
interface Pieces {
  film: Film;
  pieces: readonly Film[];
  base: Project;
  side: Project;
  /** The films of the other side. */
  others: readonly Film[];
}

const playsAlike = (a: Film, b: Film) => a.src === b.src && !a.video.reverse === !b.video.reverse;

/** What a clip plays of its file, which documents needn't say. */
function stretchOf({ video: { start = 0, duration, end = duration } }: Film): Span {
  return { start, end };
}

/** What several clips play of one together. */
function extentOf(clips: readonly Film[]): Span {
  const stretches = clips.map(stretchOf);
  return {
    start: Math.min(...stretches.map(({ start }) => start)),
    end: Math.max(...stretches.map(({ end }) => end)),
  };
}

/** A film that plays as it does. */
function asItIs(film: Film): Played {
  const { duration, fps, reverse } = film.video;
  const { start, end } = stretchOf(film);
  const from = contentStart(film);
  return { from, to: from + end - start, start, end, isBack: reverse === true, duration, fps };
}

interface Note {
  note: Played;
  /** Whether the clip was cut off when the film played so already. */
  isLater: boolean;
}

function notePieces({ film, pieces, ...copies }: Pieces, notes: Map<Film, Note>): void {
  const usual = asItIs(film);
  const others = pieces.filter((clip) => !isHeld(clip) && !playsAlike(clip, film));
  const shown = clipContent(film, projectSeconds(copies.base));
  const isLater = (clip: Film) => {
    const { from } = clip.partOf ?? { from: 0 };
    return Math.abs(from - contentStart(clip)) < SAME_TIME || from < shown.start || from > shown.end;
  };
  // What was cut off later had been the film, or the only part of it that played so.
  const earlier = others.filter((clip) => clip.id !== film.id && !isLater(clip));
  const first = others.find(({ id }) => id === film.id) ?? (earlier.length === 1 ? earlier[0] : undefined);
  const whole = others.filter((clip) => clip === first || (clip.id !== film.id && isLater(clip)));
  const alike = whole.filter((clip) => playsAlike(clip, whole[0]!));
  const note = alike.length ? noteFor({ film, pieces: alike, ...copies }) : usual;
  /** Whether a still shows what the film did then where that was cut. */
  const isStill = ({ src, partOf, video: { freeze } }: Film) => {
    if (!alike.length || freeze === undefined || !partOf || src !== alike[0]!.src) return false;
    const { isBack, duration, fps } = note;
    const time = isBack ? duration - partOf.from - 1 / fps : partOf.from;
    return Math.abs(time - freeze) < 1.5 / fps;
  };
  for (const clip of pieces) {
    const isOfWhole = alike.includes(clip) || isStill(clip);
    const isOther = !isOfWhole && others.includes(clip);
    const own = isOther ? noteFor({ film, pieces: [clip], ...copies }) : isOfWhole ? note : usual;
    notes.set(clip, { note: own, isLater: isOfWhole && clip !== first });
  }
}

function noteFor(change: Pieces): Played {
  return change.film.src === change.pieces[0]!.src ? turned(change) : replaced(change);
}

/** What plays the other way: all of the film, all that was cut off it, or what a side had left of that. */
function turned({ film, pieces, base, side, others }: Pieces): Played {
  const usual = asItIs(film);
  const noteOf = (played: Span): Played => {
    const [from, to] = contentOf(usual, played);
    return { ...usual, ...played, from, to, isBack: !usual.isBack };
  };
  const played = extentOf(pieces);
  const isAlike = (other: Film) =>
    other.id === film.id && playsAlike(other, film) && projectEqual(stretchOf(other), played);
  // Both have trimmed it alike, so that was done before.
  if (others.some(isAlike)) return noteOf(played);
  const [first] = [...pieces].sort((a, b) => contentStart(a) - contentStart(b));
  const cut = first!.partOf?.from ?? usual.from;
  const rest = cut > usual.from && cut < usual.to ? [stretchIn(usual, { start: cut, end: usual.to })] : [];
  const notes = [stretchOf(film), ...rest, played].map(noteOf);
  const movedBy = (note: Played) => {
    const clip = { ...first!, video: { ...first!.video } };
    hold(clip, note, false);
    return Math.abs(deltaOf(timesIn(film, base), timesIn(clip, side)));
  };
  return notes.reduce((best, note) => (movedBy(note) < movedBy(best) - SAME_TIME ? note : best));
}

/** What plays of another file, which does so from its beginning unless somebody says otherwise. */
function replaced({ film, pieces, base, side }: Pieces): Played {
  const row = [...pieces].sort((a, b) => contentStart(a) - contentStart(b));
  const [first, last] = [row[0]!, row.at(-1)!];
  const { duration, fps, reverse } = first.video;
  const seconds = projectSeconds(side);
  const was = timesIn(film, base);
  const begin = contentStart(first);
  const start = clamp(first.id === film.id ? was.from : (first.partOf?.from ?? was.from), was.from, was.to);
  const moved = clipStart(first) - timeIn(was, start);
  // It was trimmed since if it begins as much later.
  const isTrimmed = begin > 0 && isSameDelta(moved, begin / contentRate(first));
  const wasTrimmed = !isTrimmed && moved > SAME_TIME && isSameDelta(clipEnd(last, seconds), was.span.end);
  const from = start + (wasTrimmed ? moved * was.rate : 0);
  const played = extentOf(pieces);
  const isOver = reverse ? played.start === 0 : played.end === duration;
  // What loops lasts as long as anybody wants.
  const looped = isOver ? stretchOf(film) : played;
  const shown = last.video.loop
    ? looped.end - looped.start
    : (clipEnd(last, seconds) - clipStart(last)) * contentRate(last);
  const end = from + (isTrimmed ? begin : 0) + contentStart(last) - begin + shown;
  const to = isSameDelta(end, was.to) ? was.to : end;
  return {
    ...{ from, to, duration, fps, isBack: reverse === true },
    start: isTrimmed && !reverse ? 0 : played.start,
    end: isTrimmed && reverse ? duration : played.end,
  };
}

/** Which seconds of the content a part of the file is. */
function contentOf({ from, to, start, end, isBack }: Played, played: Span): [number, number] {
  const [first, last] = isBack
    ? [end - played.end, end - played.start]
    : [played.start - start, played.end - start];
  const isLast = Math.abs(last - end + start) < SAME_TIME;
  return [exactly(from + first), isLast ? to : exactly(from + last)];
}

/** The second of the file that plays at one of the content. A longer file goes on to its end. */
function secondAt({ from, to, start, end, isBack }: Played, content: number): number {
  const time = exactly(isBack ? end - content + from : start + content - from);
  if (Math.abs(content - to) > SAME_TIME) return time;
  return isBack ? Math.min(start, time) : Math.max(end, time);
}

/** What of the file plays in a stretch of the content. */
function stretchIn(note: Played, { start, end }: Span): Span {
  const [a, b] = [secondAt(note, start), secondAt(note, end)];
  return { start: Math.min(a, b), end: Math.max(a, b) };
}

/** Lets a film play forwards, by the seconds of its content. */
function hold(clip: Film, note: Played, isLater: boolean): void {
  const { reverse: _, ...video } = clip.video;
  const { freeze } = video;
  const [start, end] = contentOf(note, stretchOf(clip));
  const [held] = freeze === undefined ? [] : contentOf(note, { start: freeze, end: freeze + 1 / note.fps });
  clip.video = { ...video, start, end, duration: LONG, ...(held !== undefined && { freeze: held }) };
  clip.plays = note;
  if (!isLater || !clip.partOf) return;
  const second = note.isBack ? note.duration - clip.partOf.from : clip.partOf.from;
  const [from] = contentOf(note, { start: second, end: second });
  clip.partOf = { ...clip.partOf, from };
}

/**
 * The person's work comes first: what they have left of a film is turned, or another file plays there, as a whole. To be called once all
 * copies have the cuts that one side has undone in vain, and no group that somebody has dissolved.
 */
export function changeWhatIsLeft([base, local, remote]: Sides): void {
  const [before, mine, theirs] = clipsById([base, local, remote]) as unknown as ReadonlyMap<string, Film>[];
  for (const film of base.layers as Film[]) {
    const { id, src, plays } = film;
    if (!plays) continue;
    const copies = [mine!.get(id), theirs!.get(id)];
    // Who shows another part of a film has chosen that, whichever way it plays.
    if (isSlipped(film, copies[1])) copies.reverse();
    const [own, other] = copies;
    if (!own?.plays || !other?.plays || own.src !== src) continue;
    const isReplaced = other.src !== src;
    const isChanged = isReplaced || other.plays.isBack !== plays.isBack;
    const isWhole = isSameDelta(other.plays.from, plays.from) && isSameDelta(other.plays.to, plays.to);
    const isCut = [local, remote].some(({ layers }) =>
      layers.some((clip) => !before!.has(clip.id) && familyOf(clip) === familyOf(film)),
    );
    // What a trimmed group had cut away goes once that is dissolved, or grows.
    const isLeft = [film, playedPart(base, film)].some(
      ({ video }) => isSameDelta(own.video.start, video!.start) && isSameDelta(own.video.end, video!.end),
    );
    // What loops lasts as long as anybody wants.
    const isEndless = isReplaced && other.video.loop;
    // The rest of a film that was cut before goes on in the other file.
    const goesOn = isReplaced && other.partOf !== undefined && other.plays.start > 0;
    if (goesOn || !isChanged || !isWhole || isLeft || isCut || isEndless || own.plays.isBack !== plays.isBack)
      continue;
    const { start: from, end: to } = own.video;
    Object.assign(other.plays, { from, to, ...(!isReplaced && stretchIn(plays, own.video)) });
  }
}

/** Whether a clip shows as much of its file as before, but another part. */
function isSlipped({ video: was }: Film, clip: Film | undefined): boolean {
  const [first, last] = clip?.plays ? [clip.video.start - was.start, clip.video.end - was.end] : [0, 0];
  return isSameDelta(first, last) && !isSameDelta(first, 0);
}

/** Where one side has put another file in the place of a film that the other one has turned, that file is turned. To be called once cuts are shared. */
export function shareFiles(sides: Sides): void {
  const [before, mine, theirs] = clipsById(sides) as unknown as ReadonlyMap<string, Film>[];
  for (const film of before!.values()) {
    if (!film.plays) continue;
    const { id } = film;
    const [own, other] = [mine!.get(id), theirs!.get(id)];
    const notes = [film, own, other].map((clip) => clip?.plays);
    if (notes.includes(undefined) || notes.some((note, index) => projectEqual(note, notes[(index + 1) % 3])))
      continue;
    const copies = [own!, other!];
    const isReplaced = ({ src }: Film) => src !== film.src;
    const isTurned = ({ plays }: Film) => plays!.isBack !== film.plays!.isBack;
    // Of two other files somebody chooses one.
    if (copies.every(isReplaced) && own!.src !== other!.src) continue;
    const lengthOf = ({ plays }: Film) => plays!.to - plays!.from;
    const [first, second] = copies.sort(
      (a, b) =>
        Number(isReplaced(b)) - Number(isReplaced(a)) ||
        Number(isTurned(b)) - Number(isTurned(a)) ||
        lengthOf(b) - lengthOf(a),
    ) as [Film, Film];
    const isOnlySecond = isTurned(second) && !isTurned(first);
    const note = isOnlySecond ? turnedLike(first, second.plays!, film.plays!) : first.plays!;
    own!.plays = other!.plays = note;
  }
}

/** What plays of another file where a stretch of the film was turned. What reached to its ends does so in that file. */
function turnedLike(clip: Film, { from, to, isBack }: Played, film: Played): Played {
  const file = clip.plays!;
  // Turned round, a file begins with the last picture that was seen of it, unless all of it is seen again and again.
  const isWhole = file.isBack || clip.video.loop;
  const end = isWhole ? file.end : Math.min(file.end, file.start + file.to - file.from);
  const note = { ...file, end, isBack };
  const [first, last] = file.isBack ? (['end', 'start'] as const) : (['start', 'end'] as const);
  if (!isSameDelta(from, film.from)) Object.assign(note, { from, [first]: secondAt(file, from) });
  if (!isSameDelta(to, film.to)) Object.assign(note, { to, [last]: secondAt(file, to) });
  return note;
}

/** Lets films play their files again. To be called when all is merged. Changes the project, and what somebody chooses. */
export function playFiles(project: Project, conflicts: readonly Conflict[]): void {
  const done = new Set<VideoSettings>();
  const held = new Set<Film>();
  const films = byId(project.layers) as ReadonlyMap<string, Film>;
  forEachClip(project, conflicts, (clip, video = clip?.video) => {
    const note = (clip as Film | undefined)?.plays;
    if (!note || !video || done.has(video)) return;
    const whole = films.get(familyOf(clip!));
    if (video === clip!.video) play(clip as Film, whole?.src === clip!.src ? [note, whole.plays] : [note]);
    Object.assign(video, playedOf(video, note));
    if (note.isBack && video.freeze === undefined) video.reverse = true;
    done.add(video);
    held.add(clip as Film);
  });
  for (const clip of held) delete clip.plays;
}

/** What was cut off a film that played so already begins with a second of that. It may have been turned by itself since. */
function play(clip: Film, notes: readonly (Played | undefined)[]): void {
  const { partOf } = clip;
  const note = notes.find(
    (one) => one && partOf && partOf.from > one.from + SAME_TIME && partOf.from < one.to - SAME_TIME,
  );
  if (!partOf || !note) return;
  const second = secondAt(note, partOf.from);
  clip.partOf = { ...partOf, from: note.isBack ? exactly(note.duration - second) : second };
}

function playedOf({ start, end, freeze }: VideoSettings, note: Played): Partial<VideoSettings> {
  const { duration, fps, isBack } = note;
  if (isSameDelta(start, note.from) && isSameDelta(end, note.to) && freeze === undefined)
    return { start: note.start, end: note.end, duration, fps };
  const held = freeze === undefined ? {} : { freeze: secondAt(note, freeze) - (isBack ? 1 / fps : 0) };
  const played = { ...held, ...stretchIn(note, { start, end }) };
  if (played.start >= 0 && played.end <= duration) return { ...played, duration, fps };
  // What lies outside of a shorter file gives way to what it has.
  const late = played.start >= 0 ? 0 : Math.max(-played.start, isBack ? note.end - played.end : 0);
  const moved = { ...played, start: played.start + late, end: played.end + late };
  return { ...moved, ...partWithin(moved, duration), duration, fps };
}

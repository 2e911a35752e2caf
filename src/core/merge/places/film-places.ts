/** Where the clips of a film lie, apart from what they look like: enough to move them, to cut them and to make them faster. */
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { projectSeconds } from '../../clips/time-span.ts';
import { fileSource } from '../../media/media-store.ts';
import type { Layer, Project } from '../../records/project.ts';
import { familyOf, isHeld } from '../cuts/cuts-since.ts';
import { playsBack } from '../forms/played-files.ts';
import { deltaOf, isUnmoved, timesIn } from '../joined-times.ts';
import { byId } from '../sides.ts';

/** Where a clip lies that no group holds. */
export interface Place {
  id: string;
  /** The clip of which it was a part when others began to work on it. */
  part: string;
  /** The clip that it and all its other parts were at first. */
  family: string;
  track: string;
  /** Seconds. */
  start: number;
  end: number;
  /** The second of its content with which it begins, and how many of them play in one. */
  from: number;
  rate: number;
  /** The second with which it ends exactly, where it has another speed, which ends on whole frames. */
  until?: number | undefined;
  isHeld: boolean;
  loops: boolean;
  isSubtitle: boolean;
  /** Whether a group holds it by now. */
  isGrouped: boolean;
  /** How far it was moved. */
  delta: number;
  /** Whether it lies elsewhere than in the film that both have begun with. */
  hasMoved: boolean;
  /** Whether only others have pushed it there, if that is known. */
  isPushed?: boolean | undefined;
  /** Whether it was put onto another track. */
  isCarried?: boolean;
  /** Whether it was put into the film since. */
  isNew?: boolean;
  /** Those before which it was put. */
  before?: ReadonlySet<string>;
  /** The clip from which it takes over. */
  after?: string | undefined;
  /** Whether both sides have given it another speed. */
  isDisputed?: boolean;
  /** The group that it was put into, and moves with. */
  home?: string | undefined;
  /** Whether it is the first clip in a new group, with which the others move. */
  isLeader?: boolean;
  /** Whether the other side has taken it out of that. */
  hasLeft?: boolean;
  /** What plays forwards, by its source. */
  seen?: string | undefined;
  /** The film whose sound it is, by its source. */
  heard?: string | undefined;
}

/** What lies in a film that is edited. Nobody looks through all of it for the pieces of one clip: there may be thousands. */
export class Film {
  places: Place[];
  #pieces: Map<string, Place[]>;

  constructor(places: Place[]) {
    this.places = places;
    this.#pieces = listsBy(places, ({ part }) => part);
  }

  /** What a clip has become since it was cut. */
  piecesOf(id: string): readonly Place[] {
    return this.#pieces.get(id) ?? [];
  }

  add(place: Place): void {
    this.places.push(place);
    const pieces = this.#pieces.get(place.part);
    if (pieces) pieces.push(place);
    else this.#pieces.set(place.part, [place]);
  }

  remove(place: Place): void {
    for (const list of [this.places, this.#pieces.get(place.part)!]) list.splice(list.indexOf(place), 1);
  }

  /** Lets a place be a piece of another clip. */
  give(place: Place, part: string): void {
    this.remove(place);
    place.part = part;
    this.add(place);
  }

  /** Takes back what was done since a copy was made. */
  restore(copy: Film): void {
    this.places = copy.places;
    this.#pieces = copy.#pieces;
  }
}

/** Sums have rounding errors. Seconds. */
export const SLACK = 1e-3;

/** `base` is the film from which it was made. Clips in `joined` are there though a group holds them by now. */
export function filmOf(project: Project, base: Project, joined: ReadonlySet<string> = new Set()): Place[] {
  const seconds = projectSeconds(project);
  const before = byId(base.layers);
  let cut: ReadonlyMap<string, readonly Layer[]> | undefined;
  const partOf = (clip: Layer) => {
    if (before.has(clip.id)) return clip.id;
    cut ??= listsBy(
      base.layers.filter((other) => other.partOf && !isHeld(other)),
      familyOf,
    );
    const start = contentStart(clip);
    let last: Layer | undefined;
    for (const other of cut.get(familyOf(clip)) ?? []) {
      const isEarlier = contentStart(other) < start + SLACK;
      if (isEarlier && !(last && contentStart(last) > contentStart(other))) last = other;
    }
    return last?.id ?? familyOf(clip);
  };
  const hasMoved = (clip: Layer) => {
    const old = before.get(clip.id);
    return (
      old !== undefined && !isUnmoved(old, clip) && deltaOf(timesIn(old, base), timesIn(clip, project)) !== 0
    );
  };
  return project.layers
    .filter((clip) => !clip.groupId || joined.has(clip.id))
    .map((clip) => ({
      id: clip.id,
      part: partOf(clip),
      family: familyOf(clip),
      track: clipTrackId(clip),
      start: clipStart(clip),
      end: clipEnd(clip, seconds),
      from: contentStart(clip),
      rate: contentRate(clip),
      until: exactEnd(clip, project),
      isHeld: isHeld(clip),
      loops: clip.video?.loop === true,
      isSubtitle: clip.text?.role === 'subtitle',
      isGrouped: clip.groupId !== undefined,
      delta: 0,
      hasMoved: hasMoved(clip),
      // Objects that get further fields later are slow.
      isPushed: undefined,
      isCarried: false,
      isNew: false,
      isDisputed: false,
      after: clip.transitionIn?.from,
      home: undefined,
      isLeader: false,
      hasLeft: false,
      seen: playsBack(clip) ? undefined : clip.src,
      heard: clip.video && heardIn(clip.src),
    }));
}

function exactEnd(clip: Layer, project: Project): number | undefined {
  const { video } = clip;
  if (!video || video.speed === 1 || video.loop || isHeld(clip)) return undefined;
  const { to, rate } = timesIn(clip, project);
  return Math.abs(video.end - to) < rate / project.fps ? video.end : undefined;
}

/** The file of the film whose sound a source is. */
function heardIn(src: string): string | undefined {
  const file = `${fileSource(src)}`;
  return file === src ? undefined : file;
}

/** When a second of its content plays. */
export const timeAt = (
  { start, from, rate }: Pick<Place, 'start' | 'from' | 'rate'>,
  content: number,
): number => start + (content - from) / rate;

/** The second of its content with which a clip ends. */
export const contentEnd = ({ start, end, from, rate }: Place): number => from + (end - start) * rate;

export const copyOf = (places: readonly Place[]): Film => new Film(places.map((place) => ({ ...place })));

export const outside = (film: Film): Place[] => film.places.filter(({ home }) => !home);

/** Moves clips outside of groups, and what was put into those. */
export function shift(film: Film, delta: number, isMoving: (place: Place) => boolean): void {
  const moving = film.places.filter((place) => !place.home && isMoving(place));
  const joined = film.places.filter(({ home }) => home);
  if (joined.length) {
    const ids = new Set(moving.map(({ id }) => id));
    const held = byId(joined);
    // A group may have been put into another one itself.
    const isAlong = ({ home }: Place): boolean =>
      ids.has(home!) || (held.has(home!) && isAlong(held.get(home!)!));
    moving.push(...joined.filter(isAlong));
  }
  for (const place of moving) shiftPlace(place, delta);
}

export function shiftPlace(place: Place, delta: number): void {
  if (place.start + delta < Math.min(place.start, -SLACK)) throw new Error('It would begin before the film');
  place.start += delta;
  place.end += delta;
  place.delta += delta;
}

/** The sounds in a film that play in step with one of some `films`. */
export function soundsWith(films: readonly Place[], { places }: Pick<Film, 'places'>): ReadonlySet<Place> {
  const sounds = places.filter(({ heard }) => heard !== undefined);
  if (!sounds.length) return new Set();
  // Thousands may be of one file: they are told apart by when that would have begun.
  const clockOf = (place: Place) => Math.round(timeAt(place, 0) / SLACK);
  const known = listsBy(films, clockOf);
  const isHeard = (sound: Place) =>
    [-1, 0, 1].some((by) => known.get(clockOf(sound) + by)?.some((film) => playsWith(sound, film)));
  return new Set(sounds.filter(isHeard));
}

/** Whether a sound plays in step with its film. */
export const playsWith = (sound: Place, film: Place): boolean =>
  sound.heard !== undefined &&
  sound.heard === film.seen &&
  !film.isHeld &&
  sound.rate === film.rate &&
  sound.start < film.end &&
  film.start < sound.end &&
  Math.abs(timeAt(sound, 0) - timeAt(film, 0)) < SLACK;

export function gapBefore(
  film: Pick<Film, 'places'>,
  { track, start }: Pick<Place, 'track' | 'start'>,
): number {
  let last = 0;
  for (const { home, track: other, start: earlier, end } of film.places)
    if (!home && other === track && earlier < start - SLACK && end > last) last = end;
  return start - last;
}

/** How far a part lies behind the earlier ones of its clip on its track, or behind whatever comes before if it is the first. */
export function gapBeforePart(film: Film, place: Place): number {
  const earlier = partsBefore(film, place);
  return earlier.length ? place.start - Math.max(...earlier.map(({ end }) => end)) : gapBefore(film, place);
}

/** The still at a cut lies before what was cut off. */
export const partsBefore = (film: Film, { family, track, from }: Place): Place[] =>
  film.places.filter(
    (place) =>
      place.family === family && place.track === track && place.from < from + (place.isHeld ? SLACK : -SLACK),
  );

/** What a clip has become since it was cut, in the order of its content. */
export function piecesOf(film: Film, id: string): Place[] {
  const pieces = film.piecesOf(id);
  if (!pieces.length) throw new Error('It is gone');
  return pieces.toSorted((a, b) => Number(b.id === id) - Number(a.id === id) || a.start - b.start);
}

/** Where the clips of a film lie, apart from what they look like: enough to move them, to cut them and to make them faster. */
import { clipEnd, clipStart, clipTrackId, playsInStep } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { isAudioSource } from '../clips/playback.ts';
import { projectSeconds } from '../clips/time-span.ts';
import { fileSource } from '../media/media-store.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { deltaOf, isUnmoved, timesIn } from './joined-times.ts';
import { byId } from './sides.ts';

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
  isHeld: boolean;
  loops: boolean;
  /** How far it was moved. */
  delta: number;
  /** Whether it lies elsewhere than in the film that both have begun with. */
  hasMoved: boolean;
  /** The group that it was put into, and moves with. */
  home?: string | undefined;
  /** The film whose sound it is, as long as they play in step. */
  picture?: string | undefined;
}

/** What lies in a film. */
export type Film = Place[];

/** Sums have rounding errors. Seconds. */
export const SLACK = 1e-3;

/** `base` is the film from which it was made. Clips in `joined` are there though a group holds them by now. */
export function filmOf(project: Project, base: Project, joined: ReadonlySet<string> = new Set()): Film {
  const seconds = projectSeconds(project);
  const before = byId(base.layers);
  const cut = new Map<string, Layer[]>();
  for (const clip of base.layers) {
    if (clip.partOf) cut.set(familyOf(clip), [...(cut.get(familyOf(clip)) ?? []), clip]);
  }
  const partOf = (clip: Layer) => {
    if (before.has(clip.id)) return clip.id;
    const earlier = (cut.get(familyOf(clip)) ?? []).filter(
      (other) => !isHeld(other) && contentStart(other) < contentStart(clip) + SLACK,
    );
    return earlier.sort((a, b) => contentStart(a) - contentStart(b)).at(-1)?.id ?? familyOf(clip);
  };
  const hasMoved = (clip: Layer) => {
    const old = before.get(clip.id);
    return (
      old !== undefined && !isUnmoved(old, clip) && deltaOf(timesIn(old, base), timesIn(clip, project)) !== 0
    );
  };
  const films = new Map<string, Layer[]>();
  for (const clip of project.layers) {
    if (clip.video && !isAudioSource(clip.src)) films.set(clip.src, [...(films.get(clip.src) ?? []), clip]);
  }
  const pictureOf = (clip: Layer) =>
    isAudioSource(clip.src)
      ? films.get(`${fileSource(clip.src)}`)?.find((film) => playsInStep(clip, film, () => true))?.id
      : undefined;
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
      isHeld: isHeld(clip),
      loops: clip.video?.loop === true,
      delta: 0,
      hasMoved: hasMoved(clip),
      picture: pictureOf(clip),
    }));
}

/** When a second of its content plays. */
export const timeAt = ({ start, from, rate }: Place, content: number): number =>
  start + (content - from) / rate;

/** The second of its content with which a clip ends. */
export const contentEnd = ({ start, end, from, rate }: Place): number => from + (end - start) * rate;

export const copyOf = (film: Film): Film => film.map((place) => ({ ...place }));

export const outside = (film: Film): Film => film.filter(({ home }) => !home);

/** Moves clips outside of groups, and what was put into those. */
export function shift(film: Film, delta: number, isMoving: (place: Place) => boolean): void {
  const moving = new Set(outside(film).flatMap((place) => (isMoving(place) ? [place.id] : [])));
  for (const place of film) {
    if (!moving.has(place.home ?? place.id)) continue;
    place.start += delta;
    place.end += delta;
    place.delta += delta;
  }
}

export function gapBefore(film: Film, { track, start }: Place): number {
  const earlier = outside(film).filter((other) => other.track === track && other.start < start - SLACK);
  return start - Math.max(0, ...earlier.map(({ end }) => end));
}

/** What a clip has become since it was cut, in the order of its content. */
export function piecesOf(film: Film, id: string): Place[] {
  const pieces = film.filter((place) => place.part === id);
  if (!pieces.length) throw new Error('It is gone');
  return pieces.sort((a, b) => Number(b.id === id) - Number(a.id === id) || a.start - b.start);
}

/** The three copies of a project that are merged. All of this folder changes copies of its own. */
import { isRecord } from '../base/checks.ts';
import { clone, openCopy } from '../base/clone.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipTiming } from '../clips/clip-times.ts';
import { clipTrackId } from '../clips/clips.ts';
import { entities } from '../document/project-merge.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import type { EffectSegment, EffectTrack, TimeRange } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';

/** The person's side is the local one: it wins where both changed one thing. */
export type Sides = readonly [base: Project, local: Project, remote: Project];

/** A clip in all three copies. */
export type Copies = readonly [base: Layer, local: Layer, remote: Layer];

/** Each of two sides, with the other one. */
export const bothWays = ([local, remote]: readonly [Project, Project]) =>
  [
    [local, remote],
    [remote, local],
  ] as const;

/** Whether a document that nobody may have checked has the lists of a film. */
export function isFilm(value: unknown): value is Project {
  return (
    isRecord(value) &&
    entities(value.layers) !== null &&
    (value.tracks === undefined || entities(value.tracks) !== null) &&
    (value.fonts === undefined || entities(value.fonts) !== null) &&
    lanesOf(value as unknown as Project).every((lane) => isRecord(lane) && entities(lane.effects) !== null)
  );
}

export function lanesOf({ tracks = [] }: Pick<Project, 'tracks'>): EffectTrack[] {
  return tracks.flatMap((track) => track.effectTracks ?? []);
}

/** All effects, each with the id of its clip. */
export const rangesIn = (project: Project): { owner: string; range: EffectSegment }[] => [
  ...lanesOf(project).flatMap(({ effects }) => effects.map((range) => ({ owner: range.clipId!, range }))),
  ...project.layers.flatMap(({ id, effects = [] }) => effects.map((range) => ({ owner: id, range }))),
];

/** What `byId` has found in a long list, with the records and ids from which it was made. */
interface Index {
  items: readonly { id: string }[];
  ids: readonly string[];
  known: ReadonlyMap<string, { id: string }>;
}

const indexes = new WeakMap<readonly { id: string }[], Index>();

/** Many steps look for the clips of a long film: they share one index as long as the same ones are there. */
const SHORT = 50;

export function byId<Item extends { id: string }>(list: readonly Item[] = []): ReadonlyMap<string, Item> {
  if (list.length < SHORT) return new Map(list.map((item) => [item.id, item]));
  const index = indexes.get(list);
  if (index && isUpToDate(index, list)) return index.known as ReadonlyMap<string, Item>;
  const known = new Map<string, Item>();
  for (const item of list) known.set(item.id, item);
  indexes.set(list, { items: [...list], ids: list.map(({ id }) => id), known });
  return known;
}

function isUpToDate({ items, ids }: Index, list: readonly { id: string }[]): boolean {
  if (items.length !== list.length) return false;
  for (let place = 0; place < list.length; place++) {
    const item = list[place]!;
    if (item !== items[place] || item.id !== ids[place]) return false;
  }
  return true;
}

/** The clips of each copy by their ids. */
export function clipsById<const Copies extends readonly Pick<Project, 'layers'>[]>(copies: Copies) {
  return copies.map(({ layers }) => byId(layers)) as {
    [Place in keyof Copies]: ReadonlyMap<string, Layer>;
  };
}

/**
 * A copy with what operations need and documents may leave out. It shares what those replace whole, so that large projects are
 * merged quickly.
 */
export function wholeCopy(project: Project): Project {
  const whole = openCopy(absoluteEffectRanges(project));
  const { tracks, scenes, markers } = whole;
  whole.layers = whole.layers.map((clip) => {
    const { timing, video, effects } = clip;
    const copy: Layer = openCopy(clip);
    copy.trackId = clipTrackId(clip);
    copy.timing = clipTiming(timing, video);
    copy.effects = effects?.map(openCopy);
    if (video) copy.video = { ...video };
    return copy;
  });
  whole.fps ??= DEFAULT_CANVAS.fps;
  whole.durationInFrames ??= Math.ceil(
    Math.max(0, ...whole.layers.map(({ timing }) => timing!.end ?? 0)) * whole.fps,
  );
  if (tracks) {
    whole.tracks = tracks.map((track) => ({
      ...track,
      ...(track.effectTracks && {
        effectTracks: track.effectTracks.map((lane) => ({ ...lane, effects: lane.effects.map(openCopy) })),
      }),
    }));
  }
  if (scenes) whole.scenes = clone(scenes);
  if (markers) whole.markers = clone(markers);
  return whole;
}

/** A clip whose times are its own. */
export function timedCopy(clip: Layer): Layer {
  const copy = { ...clip };
  if (clip.timing) copy.timing = { ...clip.timing };
  if (clip.video) copy.video = { ...clip.video };
  return copy;
}

/** Where the last of the stretches ends that a project names besides its clips. */
export function namedEnd({ output, scenes = [] }: Project): number {
  return Math.max(0, output?.end ?? 0, ...scenes.map(({ end }) => end));
}

/** Whether a side has written when a clip begins and ends, which documents may leave out. */
const isTimed = ({ timing }: Layer): boolean => timing?.start !== undefined && timing.end !== undefined;

/** What none of the sides has written, and operations have only needed, isn't written now. Changes the project. */
export function leaveOut(project: Project, sides: readonly Project[]): void {
  // A document that doesn't say how long it is lasts as long as what is seen of its clips.
  const outside = project.layers.filter(({ groupId }) => !groupId);
  const isLonger = namedEnd(project) > Math.max(0, ...outside.map(({ timing }) => timing?.end ?? 0));
  for (const key of ['fps', 'durationInFrames'] as const) {
    if (sides.every((side) => side[key] === undefined) && !isLonger) Reflect.deleteProperty(project, key);
  }
  const clips = clipsById(sides);
  project.layers = project.layers.map((clip) => {
    const written = clips.flatMap((known) => known.get(clip.id) ?? []);
    const areTimed = written.every(isTimed);
    if (areTimed && written.length && written.every(({ trackId, effects }) => trackId && effects))
      return clip;
    if (!areTimed || clip.timing?.end === null) leaveOutTimes(clip, written);
    if (clip.trackId === clip.id && written.every(({ trackId }) => !trackId)) delete clip.trackId;
    if (!('effects' in clip) || clip.effects?.length || written.some((side) => side.effects)) return clip;
    const { effects: _, ...rest } = clip;
    return rest;
  });
}

function leaveOutTimes(clip: Layer, written: readonly Layer[]): void {
  const { timing, video } = clip;
  if (!timing || !written.length) return;
  /** Whether the value is that of a side which hasn't written it. */
  const isLeftOut = (key: 'start' | 'end') =>
    // The rest of a film that has no end in its document has none either.
    ((key === 'end' && video && timing.end === null) ||
      written.some((side) => side.timing?.[key] === undefined)) &&
    written.every((side) => side.timing?.[key] !== timing[key]);
  if (!isLeftOut('start') && !isLeftOut('end')) return;
  const { start, end, ...rest } = timing;
  const usual = clipTiming({ start }, video);
  const left = {
    ...((start || !isLeftOut('start')) && { start }),
    ...((end !== usual.end || !isLeftOut('end')) && { end }),
    ...rest,
  };
  if (Object.keys(left).length || written.some((side) => side.timing)) clip.timing = left as TimeRange;
  else delete clip.timing;
}

import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import { growProject, projectSeconds, timeRange } from '#core/clips/time-span.ts';
import type { RandomSource } from '#core/document/testing.ts';
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';

/** Times are seconds of a clip's content where they name one, and of the timeline elsewhere. */
export interface Work {
  kind: string;
  byAgent: boolean;
  /** Whether the agent does without its tool. */
  isByHand?: boolean;
  side: Side;
  // biome-ignore lint/suspicious/noExplicitAny: each kind knows its own.
  args: any;
}

export type Run = (copy: Copy, args: Work['args'], side: Side) => void;
export interface Kind {
  /** Chooses what to do, or throws where there is nothing of the kind. */
  plan(copy: Copy, random: RandomSource): object;
  person?: Run;
  agent?: Run;
}

export function need<T>(value: T | undefined | null): T {
  if (value === undefined || value === null) throw new Error('Nothing to edit');
  return value;
}

export const anyClip = (
  { film }: Copy,
  random: RandomSource,
  fits: (clip: Layer) => unknown = () => true,
): Layer => need(random.pick(film.layers.filter((clip) => isNamed(clip.id) && fits(clip))));

/** Whether the other side knows it by this id: those that the editor makes up are others with each run. */
export const isNamed = (id: string) => !/[0-9a-f]{8}-/.test(id);

/** Twelve frames: also at four times the speed that is a whole number of them. */
export const STEP = 0.4;
export const onGrid = (seconds: number) => Math.round(Math.round(seconds / STEP) * STEP * 10) / 10;
export const clipOf = (project: Project, id: string) => need(project.layers.find((clip) => clip.id === id));

/** A moment inside of what a clip shows, away from its ends. */
export function momentIn(copy: Copy, clip: Layer, random: RandomSource): number {
  const { start, end } = copy.content(clip);
  const time = onGrid(start + random.next() * (end - start));
  if (time <= start + 0.1 || time >= end - 0.1) throw new Error('Too short');
  return time;
}

/** Whoever hides a track hides what lies on it, also where that then needs a track of its own. */
export const hiddenLike = ({ tracks }: Project, trackId: string | undefined) =>
  tracks?.some(({ id, visible }) => id === trackId && visible === false) ? { visible: false } : {};

/** A clip that now lies on another one gets a track of its own. */
export function giveRoom(copy: Copy, project: Project, id: string): void {
  const clip = clipOf(project, id);
  const span = { start: clipStart(clip), end: clip.timing?.end ?? projectSeconds(project) };
  growProject(project, span.end);
  if (trackIsFree(project, clipTrackId(clip), span, [id])) return;
  const hidden = hiddenLike(project, clipTrackId(clip));
  const own = moveClipToTrack(project, id);
  Object.assign(need(project.tracks!.find((track) => track.id === own)), hidden);
  copy.madeRoom = true;
}

export function ownTrack(project: Project, clip: Layer): void {
  const track = project.tracks?.find(({ id }) => id === clip.trackId);
  if (!track) project.tracks = [...(project.tracks ?? []), { id: clip.trackId!, name: clip.id } as Track];
  project.layers.push(clip);
  growProject(project, clip.timing!.end!);
}

export const picture = (id: string, start: number, end: number, more: object = {}) =>
  ({ id, name: id, src: 'data:image/png;base64,AAAA', timing: timeRange(start, end), ...more }) as Layer;

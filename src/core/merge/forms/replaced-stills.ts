/**
 * A still in whose place somebody puts another film plays that again and again, and nothing of it tells any more that a film was held there.
 * So while sides are merged it is a still again, and has a note of what it shows instead.
 */
import { clipStart } from '../../clips/clips.ts';
import { contentStart } from '../../clips/content.ts';
import { SAME_TIME } from '../../clips/time-span.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../../records/project.ts';
import { familyOf, isHeld } from '../cuts/cuts-since.ts';
import { forEachClip } from '../kept-clips.ts';
import { byId, type Sides } from '../sides.ts';

/** A still while sides are merged. */
export interface Still extends Layer {
  shows?: Pick<Layer, 'src'> & { video: Partial<VideoSettings> };
}

/** What tells which part of a file plays, and how. */
const PLAYED = ['start', 'end', 'duration', 'fps', 'reverse', 'freeze'] as const;

/** To be called once films have lengths. */
export function holdStills(sides: Sides): void {
  const before = byId(sides[0].layers);
  for (const { layers } of sides) {
    for (const clip of layers) {
      if (!clip.video || isHeld(clip)) continue;
      const old = before.get(clip.id);
      const isOfBase = old && old !== clip;
      const still = isOfBase ? isHeld(old) && old : clip.video.loop && stillAt(clip, layers, before);
      if (still && still.src !== clip.src) holdAgain(clip, still);
    }
  }
}

/** What a clip showed if it lies between two parts of a film, of which the second one begins with the same picture. */
function stillAt(
  clip: Layer,
  layers: readonly Layer[],
  before: ReadonlyMap<string, Layer>,
): Pick<Layer, 'src' | 'video'> | undefined {
  const { partOf } = clip;
  const next =
    partOf &&
    layers.find(
      (other) =>
        other.partOf?.clip === partOf.clip &&
        Math.abs(other.partOf.from - partOf.from) < SAME_TIME &&
        clipStart(other) > clipStart(clip),
    );
  if (!next?.video) return undefined;
  // The film may have been turned before it was held, or only its rest since.
  const isLater = Math.abs(contentStart(next) - partOf!.from) < SAME_TIME;
  const { src, video } = isLater ? next : (before.get(familyOf(clip)) ?? next);
  const { duration, fps, reverse } = video!;
  const freeze = reverse ? duration - partOf!.from - 1 / fps : partOf!.from;
  return { src, video: { ...video!, start: freeze, end: freeze + 1 / fps, freeze } };
}

function holdAgain(clip: Still, still: Pick<Layer, 'src' | 'video'>): void {
  clip.shows = { src: clip.src, video: playedBy(clip.video!) };
  clip.src = still.src;
  clip.video = { ...clip.video! };
  play(clip.video, playedBy(still.video!));
}

const playedBy = (video: VideoSettings): Partial<VideoSettings> =>
  Object.fromEntries(PLAYED.flatMap((field) => (video[field] === undefined ? [] : [[field, video[field]]])));

function play(video: VideoSettings, played: Partial<VideoSettings>): void {
  for (const field of PLAYED) Reflect.deleteProperty(video, field);
  Object.assign(video, played);
}

/** Lets such stills play again. To be called when all is merged. Changes the project, and what somebody chooses. */
export function playStills(project: Project, conflicts: readonly Conflict[]): void {
  const shown = new Set<Still>();
  forEachClip(project, conflicts, (clip: Still | undefined, video = clip?.video) => {
    if (!clip?.shows || !video) return;
    // It is a still of that file where the other side has replaced the whole film with it.
    if (clip.src !== clip.shows.src) play(video, clip.shows.video);
    shown.add(clip);
  });
  for (const clip of shown) {
    clip.src = clip.shows!.src;
    delete clip.shows;
  }
}

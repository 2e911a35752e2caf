/** How clips play their files: what a file gives a clip, and the sound of a video as a clip of its own. */
import { isNumberIn } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { clipTiming } from '../clips/clip-times.ts';
import { isAudioSource, partWithin } from '../clips/playback.ts';
import { trackById } from '../clips/project-index.ts';
import { mixOf, SOUND_SIZE, soundId, splitSound } from '../edits/split-sound.ts';
import { placeOnClip } from '../effects/effect-tracks.ts';
import { mediaNames, type StoredProject } from '../files/package.ts';
import { ROUNDED_OFF } from '../media/media-probe.ts';
import { mediaType, SOUND, soundOf } from '../media/media-store.ts';
import type { PresetId } from '../records/effects.ts';
import type { Layer, Project, Size, Track, VideoSettings } from '../records/project.ts';
import { type AgentRange, calledBefore, mediaFileName } from './agent-form.ts';

/** What importing one file gave. */
export interface ImportedSource {
  /** The registered source that the document uses. */
  src: string;
  /** Gives clips and assets their name, where the source that the form writes is only an address. */
  path?: string | undefined;
  dimensions?: Size;
  video?: Partial<VideoSettings>;
  poster?: string;
  originalSrc?: string;
}

/** What fills texts and shapes stands still: an animation shows the first picture of its file there. Null for a film. */
export function stillSource({ src, originalSrc = '', video }: ImportedSource): string | null {
  if (!video) return src;
  return mediaType(originalSrc).startsWith('image/') ? originalSrc : null;
}

/** Gives the page's source for each picture that a text names. */
export const pictureSources = (media: ReadonlyMap<string, ImportedSource>) => (source: string) => {
  const medium = media.get(source);
  return (medium && stillSource(medium)) ?? medium?.src ?? source;
};

/** The registered media behind the sources that a form writes. */
export function createSources(media: ReadonlyMap<string, ImportedSource>) {
  const sounds = new Map<string, ImportedSource | null>();

  function makeSound(source: string): ImportedSource | null {
    const film = media.get(source);
    if (!film?.video?.hasAudio || isAudioSource(film.src)) return null;
    const src = soundOf(film.src);
    if (!src) return null;
    const originalSrc = film.originalSrc && soundOf(film.originalSrc);
    const { duration, fps } = film.video;
    return {
      src,
      ...(originalSrc && { originalSrc }),
      dimensions: SOUND_SIZE,
      video: {
        ...{ duration, fps, start: 0, end: duration, speed: 1, loop: false, oneShot: true, muted: false },
        ...{ volume: 1, hasAudio: true },
      },
    };
  }

  /** The sound of a video as a medium of its own, made once. */
  function soundMedium(source: string | undefined): ImportedSource | null {
    if (!source) return null;
    let sound = sounds.get(source);
    if (sound === undefined) {
      sound = makeSound(source);
      sounds.set(source, sound);
    }
    return sound;
  }

  return {
    soundOf: soundMedium,
    get: (source: string | undefined): ImportedSource | null | undefined =>
      source?.endsWith(SOUND)
        ? soundMedium(source.slice(0, -SOUND.length))
        : source === undefined
          ? undefined
          : media.get(source),
  };
}
export type Sources = ReturnType<typeof createSources>;

/** The editor gives a film a clip of its sound, and lists that, also while nobody knows whether it has any. */
export function withoutSilence<P extends Pick<StoredProject, 'layers' | 'assets'>>(
  project: P,
  { film, sound }: { film: string; sound: string },
): P {
  const { layers = [], assets } = project;
  // Agents' documents may leave out the ids.
  const made = new Set(layers.flatMap(({ id, src }) => (id && src === film ? [soundId(id)] : [])));
  const left = layers.filter(({ id, src }) => src !== sound || !made.has(id));
  const isUsed = left.some(({ src }) => src === sound);
  const listed = assets?.filter(({ src }) => isUsed || src !== sound);
  return { ...project, layers: left, ...(listed && { assets: listed }) };
}

/** FFmpeg tells lengths in hundredths of a second, so a file's exact end may lie this far behind the known one. */
export const LENGTH_ERROR = 0.01;

/** An agent's video plays once, with its sound, unless the clip says otherwise. A held picture has none. */
export function clipVideo(facts: Partial<VideoSettings>, written: Partial<VideoSettings> = {}) {
  const { freeze } = { ...facts, ...written };
  const muted = !facts.hasAudio || freeze !== undefined;
  return withinFile({ ...facts, loop: false, muted, ...written }, facts.duration);
}

/**
 * Ends a video with its file where it was written to the file's exact end. Whoever knew another length has measured otherwise,
 * or a file that was longer or shorter.
 */
export function withinFile(written: Partial<VideoSettings>, duration: number | undefined) {
  const { duration: known = 0, start = 0, end = duration } = written;
  const video = { ...written, duration, end };
  if (duration === undefined) return video;
  if (isNumberIn(end, duration, duration + LENGTH_ERROR)) return { ...video, end: duration };
  const isPartOfKnown =
    isNumberIn(known, 0, MAX_SECONDS) && isNumberIn(end, 0, known) && isNumberIn(start, 0, end);
  if (!isPartOfKnown) return video;
  // Moved by that little, a part would be out of step with what lies beside it.
  const isRounded = isNumberIn(known, duration, duration + ROUNDED_OFF) && start < duration;
  return { ...video, ...(isRounded ? { end: Math.min(end!, duration) } : partWithin(video, duration)) };
}

/**
 * Writes out what the editor makes of clips that so far only name their file: how the file plays, when the clip ends and,
 * for a video with sound, the second clip. `clips` are those to look at. Gives the new clips' ids.
 */
export function writeOutPlayback(
  project: StoredProject & Pick<Project, 'layers'>,
  media: ReadonlyMap<string, ImportedSource>,
  clips: readonly Layer[] = project.layers,
): string[] {
  const sources = createSources(media);
  const taken = new Set(project.layers.map((clip) => clip.id));
  const added: string[] = [];
  let names: ReadonlyMap<string, string> | undefined;
  const nameOf = (src: string) => {
    names ??= mediaNames(project);
    return calledBefore(mediaFileName(src), names.get(src));
  };
  for (const clip of [...clips]) {
    const { id, src, text, video, timing } = clip;
    const medium = text ? undefined : sources.get(src);
    // Who knows the length has written out the rest too.
    if (!medium?.video || video?.duration) continue;
    const playing = clipVideo(medium.video, video);
    const { name = nameOf(src), trackId = id, dimensions = medium.dimensions } = clip;
    Object.assign(clip, { name, trackId, dimensions, video: playing, timing: clipTiming(timing, playing) });
    if (timing?.end === undefined) keepEffectsInside(clip, canvasConfig(project).fps);
    const sound = taken.has(soundId(id)) ? null : splitSound(clip, sources.soundOf(src));
    if (!sound) continue;
    project.layers.splice(project.layers.indexOf(clip), 0, sound as Layer);
    const track = { id: sound.trackId!, ...mixOf(project.tracks, trackId) };
    const isNew = !trackById(project.tracks, track.id);
    if (isNew && Object.keys(track).length > 1) project.tracks = [...project.tracks!, track as Track];
    added.push(sound.id!);
  }
  return added;
}

/** Who hasn't written when a clip ends may have let its effects last longer. They go where the editor puts them. */
function keepEffectsInside(clip: Layer, fps: number): void {
  const { start: first, end: last } = clip.timing!;
  for (const range of (clip.effects ?? []) as AgentRange[]) {
    const { at = 0, duration, start = first + at, effect } = range;
    const end = range.end ?? (duration === undefined ? null : start + duration);
    if (last === null || end === null || end <= last) continue;
    const preset = typeof effect === 'string' ? effect : (effect?.preset ?? 'none');
    const place = placeOnClip({ start, end }, clip, last, fps, preset as PresetId);
    delete range.at;
    delete range.duration;
    Object.assign(range, place);
  }
}

/** What the library tells about the project's files that play. */
export function libraryMedia({ assets = [] }: Pick<StoredProject, 'assets'>): Map<string, ImportedSource> {
  const playing = assets.filter(({ src, video }) => video?.duration && src && !src.endsWith(SOUND));
  return new Map(
    playing.map(({ src, dimensions, video, audioAssetId }) => {
      const { duration, fps, alpha, hasAudio } = video!;
      // An import takes the sound out of a video, into an asset of its own.
      const facts = { duration, fps, hasAudio: hasAudio || audioAssetId !== undefined };
      return [src, playingFile(src, { ...facts, ...(alpha && { alpha }), dimensions })];
    }),
  );
}

type FileFacts = Pick<VideoSettings, 'duration' | 'fps' | 'hasAudio' | 'alpha'> & { dimensions?: Size };

export function playingFile(src: string, { dimensions, ...facts }: FileFacts): ImportedSource {
  const video = { ...facts, start: 0, end: facts.duration, speed: 1, volume: 1 };
  return { src, video, ...(dimensions && { dimensions }) };
}

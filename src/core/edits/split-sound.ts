/** The sound of a film as a clip of its own. */
import { clipTrackId } from '../clips/clips.ts';
import { automaticName } from '../clips/names.ts';
import { isAudioSource, SOUND_SETTINGS } from '../clips/playback.ts';
import { trackById } from '../clips/project-index.ts';
import { projectSeconds } from '../clips/time-span.ts';
import { completeTracks } from '../document/group-model.ts';
import { isAudioPreset } from '../effects/effects.ts';
import { soundOf } from '../media/media-store.ts';
import { soundingClips } from '../mix/clip-sound.ts';
import type { Effect, TimeRange } from '../records/effects.ts';
import type { Layer, Project, Size, Track, VideoSettings } from '../records/project.ts';
import { clipEffects, placeAgain } from './effect-placement.ts';
import { movedSettings } from './track-room.ts';

export const SOUND_SIZE: Size = { width: 16, height: 16 };

/** The ids that a split sound and its track get; the document's own ids come first. */
export const soundId = (id: string, length = 74) => `${id.slice(0, length)}-audio`;

/** Agents' documents may leave out the rest. */
interface WrittenClip extends Partial<Omit<Layer, 'effects' | 'timing' | 'video' | 'effect'>> {
  effect?: Partial<Effect>;
  timing?: Partial<TimeRange>;
  video?: Partial<VideoSettings>;
}

interface SoundFile {
  src: string;
  originalSrc?: string;
  video?: Partial<VideoSettings>;
}

/** Takes the sound out of a video clip, as an import does, so that it can be shaped apart from the picture. */
export function splitSound(clip: WrittenClip, sound: SoundFile | null): WrittenClip | null {
  const { id, trackId, video, text, name, sceneId, groupId } = clip;
  if (!sound || !video || video.muted || text) return null;
  const { start = 0, end, speed = 1, loop = false, ...rest } = video;
  const moved: Partial<VideoSettings> = {};
  for (const field of SOUND_SETTINGS) {
    if (rest[field] === undefined) continue;
    Object.assign(moved, { [field]: rest[field] });
    delete video[field];
  }
  Object.assign(video, { muted: true, hasAudio: false });
  const { alpha: _alpha, ...facts } = sound.video!;
  return {
    id: soundId(id!),
    ...(sceneId && { sceneId, sceneOverflow: clip.sceneOverflow === true }),
    ...(groupId && { groupId }),
    ...automaticName('audioFrom', name!),
    trackId: soundId(trackId!),
    src: sound.src,
    ...(sound.originalSrc && { originalSrc: sound.originalSrc }),
    dimensions: SOUND_SIZE,
    effect: { preset: 'none' },
    placement: { x: 0, y: 0, scale: 1 },
    video: {
      ...{ ...facts, start, end, speed, loop, ...moved },
      // A reversed film has no sound.
      ...(rest.reverse && { muted: true, silenced: true as const }),
    },
    timing: { ...clip.timing },
  };
}

/** How loud a film is on its track, which the new track of its sound takes over. */
export function mixOf(tracks: readonly Track[] | undefined, trackId: string): Partial<Track> {
  const track = trackById(tracks, trackId);
  const { visible: _visible, ...mix } = track ? movedSettings(track) : {};
  return mix;
}

/** Gives the sounds of films clips of their own, so that they are heard as before where their pictures are hidden. Changes the project. */
export function splitSounds(project: Project, films: readonly Layer[]): void {
  const heard = new Set(soundingClips(project));
  const taken = new Set(project.layers.map(({ id }) => id));
  for (const film of films) {
    const { id, originalSrc, video } = film;
    const src = heard.has(film) && !isAudioSource(film.src) && !taken.has(soundId(id)) && soundOf(film.src);
    if (!src) continue;
    const original = originalSrc && soundOf(originalSrc);
    const { duration, fps } = video!;
    const facts: Partial<VideoSettings> = {
      duration,
      fps,
      oneShot: true,
      muted: false,
      volume: 1,
      hasAudio: true,
    };
    const sound = splitSound(film, { src, ...(original && { originalSrc: original }), video: facts });
    project.layers.splice(project.layers.indexOf(film), 0, sound as Layer);
    const row = sound!.trackId!;
    const old = trackById(project.tracks, clipTrackId(film));
    const settings = old && !trackById(project.tracks, row) ? movedSettings(old) : {};
    completeTracks(project);
    Object.assign(trackById(project.tracks, row)!, settings);
    moveSoundEffects(project, film, sound as Layer);
  }
}

function moveSoundEffects(project: Project, film: Layer, sound: Layer): void {
  for (const placed of clipEffects(project, film.id)) {
    const { lane, segment } = placed;
    if (!isAudioPreset(segment.effect.preset)) continue;
    lane.effects = lane.effects.filter((range) => range !== segment);
    const { start, end } = segment;
    placeAgain(project, sound, placed, { start, end: end ?? projectSeconds(project) });
  }
}

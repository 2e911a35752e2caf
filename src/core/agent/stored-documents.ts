/**
 * Running the editor's own operations on documents as they are stored: media are paths, texts have no pictures, effect
 * ranges may count from their clip's start, and whatever follows from the rest may be missing.
 */

import { isFiniteNumber } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { clipStart } from '../clips/clips.ts';
import { GROUP_SOURCE } from '../document/group-model.ts';
import { normalizeProject } from '../document/project.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import { framesWithScenes } from '../document/scene-model.ts';
import { mediaKindOf, mediaTypeOf } from '../files/media-index.ts';
import { isForeignSource, libraryNames, type StoredProject, sourcesOf } from '../files/package.ts';
import { mediaType, registerRemote, SOUND } from '../media/media-store.ts';
import type { Layer, Project } from '../records/project.ts';
import { mediaFileName } from './agent-form.ts';
import { expandAgentProject, lastSeenEnd, USUAL_SECONDS } from './agent-project.ts';
import type { ImportedSource } from './clip-media.ts';
import { withEffectIds } from './patch-records.ts';

/** For videos that nobody has measured yet. */
const UNKNOWN_SECONDS = 24 * 3600;
const UNKNOWN_SIZE = { width: 1024, height: 576 };

const SOUND_FILE = /\.(mp3|wave?|m4a|aac|og[ga]|opus|flac|weba)$/i;

/** Whether a clip is only heard: the name of its file tells. */
export function soundOnly({ src }: Partial<Layer>): boolean {
  return typeof src === 'string' && (src.endsWith(SOUND) || SOUND_FILE.test(src.replace(/\?.*$/s, '')));
}

/** What a clip or asset plays. One that an agent has just added has no record of it yet, only its file's name. */
export function storedKind(item: Partial<Pick<Layer, 'src' | 'video'>>): 'audio' | 'video' | 'image' {
  if (soundOnly(item)) return 'audio';
  return item.video || mediaKindOf(item.src ?? '') === 'video' ? 'video' : 'image';
}

/** Tells the operations which kind of media stands behind each path. */
export function registerStoredMedia(project: StoredProject): void {
  const sounds = (project.layers ?? []).filter(soundOnly).map((clip) => clip.src);
  for (const source of [...sourcesOf(project), ...sounds]) {
    if (isForeignSource(source)) continue;
    const type = source.endsWith(SOUND) ? 'audio/mp4' : mediaTypeOf(mediaFileName(source));
    registerRemote(source, { type, size: 0 });
  }
}

const ownRanges = ({ layers }: Project) =>
  layers.flatMap((clip) => (clip.effects ?? []).map((range) => ({ range, clip })));

/** Fills in what an operation needs, and takes out again what it left as it was. */
export function onWholeProject<Result>(project: Project, run: () => Result): Result {
  Object.assign(project, absoluteEffectRanges(project));
  const { duration } = project as { duration?: unknown };
  const canvas = canvasConfig(project);
  const seconds = isFiniteNumber(duration) ? duration : lastSeenEnd(project) || USUAL_SECONDS;
  const durationInFrames = framesWithScenes(project, seconds, canvas.fps);
  const filled = { ...canvas, durationInFrames, scenes: [] };
  const missing = Object.entries(filled).filter(([key]) => Reflect.get(project, key) == null);
  Object.assign(project, Object.fromEntries(missing));
  const timeless = ownRanges(project).filter(({ range }) => range.start == null);
  for (const { range, clip } of timeless) range.start = clipStart(clip);
  const result = run();
  const ids = new Set(timeless.map(({ range }) => range.id));
  for (const { range, clip } of ownRanges(project)) {
    const hasTimesOfClip = range.end == null && range.start === clipStart(clip);
    if (ids.has(range.id) && hasTimesOfClip) Reflect.deleteProperty(range, 'start');
  }
  for (const [key, value] of missing) {
    const now: unknown = Reflect.get(project, key);
    // Without a length of its own, a document goes on lasting as long as what it holds.
    const follows = key === 'durationInFrames' && !isFiniteNumber(duration);
    if (follows || now === value || (Array.isArray(now) && !now.length)) Reflect.deleteProperty(project, key);
  }
  return result;
}

/** The document as the editor opens it, without its sounds: paths stand for loaded media. */
export function openedDocument(document: StoredProject): Project {
  const saved = withEffectIds(clone(document));
  registerStoredMedia(saved);
  const media = new Map<string, ImportedSource>();
  for (const src of sourcesOf(saved)) media.set(src, { src, dimensions: UNKNOWN_SIZE });
  for (const { src, dimensions, video } of [...(saved.layers ?? []), ...(saved.assets ?? [])]) {
    const known = media.get(src);
    if (!known) continue;
    if (dimensions) known.dimensions = dimensions;
    if (!video && !mediaType(src).startsWith('video/')) continue;
    // A file is at least as long as what clips play of it, whatever an agent has written of its length.
    const lengths = [video?.duration, video?.end, known.video?.duration].filter(isFiniteNumber);
    const duration = Math.max(0, ...lengths) || UNKNOWN_SECONDS;
    known.video = { duration, fps: video?.fps ?? 30, hasAudio: false };
  }
  const texts = new Map(
    (saved.layers ?? []).map(({ id, dimensions = UNKNOWN_SIZE }) => [id, { src: GROUP_SOURCE, dimensions }]),
  );
  const sounds = new Set<string | undefined>(saved.layers?.filter(soundOnly).map((clip) => clip.id));
  const seen = {
    ...saved,
    layers: saved.layers?.filter((clip) => !sounds.has(clip.id)) ?? [],
    tracks: saved.tracks?.map((track) => ({
      ...track,
      effectTracks: track.effectTracks?.map((lane) => ({
        ...lane,
        effects: lane.effects.filter((range) => !sounds.has(range.clipId)),
      })),
    })),
    assets: [],
  };
  const { assets: _, ...expanded } = expandAgentProject(seen, {
    ...{ media, texts },
    formerNames: libraryNames([saved]),
  });
  return normalizeProject(expanded);
}

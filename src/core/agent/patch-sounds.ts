/**
 * The sound of a video is a clip of its own. It goes along when an operation moves the video, unless the patch says itself
 * where the sound goes.
 */
import { isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart, clipTrackId, isAloneOnTrack, pictureFor } from '../clips/clips.ts';
import { shownVideo } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { shiftClip } from '../edits/ripple.ts';
import { soundId } from '../edits/split-sound.ts';
import type { StoredProject } from '../files/package.ts';
import { SOUND } from '../media/media-store.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { moveToTrack } from './patch-clips.ts';
import { findTrack, freshId, insertTrack, merge, type Operation, shown } from './patch-records.ts';
import { soundOnly } from './stored-documents.ts';

/** Edits of whole tracks are made to the tracks of sounds by themselves. */
const MOVING = ['move', 'transition'];

type Clips = Pick<Project, 'layers'>;

export const isSoundOf = (picture: string, heard: string) => heard === picture + SOUND;

const picturesFor = ({ layers }: Clips, sound: Layer) => pictureFor(layers, sound, isSoundOf);

/** The video that a sound plays with. Of several copies of that, each sound has its own. */
function videoFor(project: Clips, sound: Layer): Layer | undefined {
  const pictures = picturesFor(project, sound);
  return pictures.find(({ id }) => soundId(id) === sound.id) ?? pictures[0];
}

/** The clip with a video's sound, as long as it plays with it. */
export function soundFor(project: Clips, video: Layer): Layer | undefined {
  return project.layers.find(
    (sound) => sound.src === video.src + SOUND && videoFor(project, sound) === video,
  );
}

/** The clips whose places a patch tells itself. */
export function placedClips(operations: readonly unknown[]): ReadonlySet<unknown> {
  const placing = operations.filter(isRecord).filter(({ op, value }) => {
    return op === 'move' || (op === 'set' && isRecord(value) && value.timing !== undefined);
  });
  return new Set(placing.map(({ clip }) => clip));
}

/**
 * To be called before an operation; what it returns, after it, and says what moved. `placed` stay where they are. `followed` gets
 * the moved ones: whether they have room shows only after the patch, which may move what lies in their way, too.
 */
export function soundsInStep(
  project: Project,
  operation: unknown,
  placed: ReadonlySet<unknown>,
  followed: Set<string>,
): () => string[] {
  if (!isRecord(operation) || !MOVING.includes(`${operation.op}`)) return () => [];
  const pairs = project.layers.flatMap((sound) => {
    const video = sound.src?.endsWith(SOUND) && !placed.has(sound.id) && videoFor(project, sound);
    return video
      ? [{ video: video.id, seenAt: clipStart(video), id: sound.id, heardAt: clipStart(sound) }]
      : [];
  });
  return () =>
    pairs.flatMap(({ video, seenAt, id, heardAt }) => {
      const [seen, heard] = [video, id].map((wanted) => project.layers.find((clip) => clip.id === wanted));
      const delta = seen ? clipStart(seen) - seenAt : 0;
      // What a group holds has moved with it already.
      if (!heard || clipStart(heard) !== heardAt || Math.abs(delta) < SAME_TIME) return [];
      shiftClip(project, heard, delta);
      followed.add(id);
      return [`moved clip ${id} by ${shown(delta)}s with its video`];
    });
}

/**
 * To be called before an operation. A clip that shows the beginning of a long film would, turned round, begin with the film's other end, which
 * wasn't seen. So it gets no longer than what is seen of it, and its sound with it, unless the patch says which part plays.
 */
export function endWithShown(project: Project, { clip: id, value }: Operation): void {
  const written = isRecord(value) && isRecord(value.video) ? value.video : {};
  const clip = project.layers.find((layer) => layer.id === id);
  const isTurned =
    written.reverse !== undefined && Boolean(written.reverse) !== Boolean(clip?.video?.reverse);
  if (!clip?.video?.duration || !isTurned || written.start !== undefined || written.end !== undefined) return;
  const sound = soundFor(project, clip);
  // Its new time and speed tell how much of the film it has time for.
  const retimed = clone(clip);
  const { timing = {} } = value as Partial<Layer>;
  merge(retimed, { timing, ...(written.speed !== undefined && { video: { speed: written.speed } }) });
  const { start, end } = shownVideo(retimed, project.fps ?? DEFAULT_CANVAS.fps);
  for (const one of sound ? [clip, sound] : [clip]) one.video = { ...one.video!, start, end };
}

/** Sounds that the patch parted from their videos. */
export function partedSounds(before: StoredProject, after: StoredProject): string[] {
  const [{ layers: earlier = [] }, { layers = [] }] = [before, after];
  const clips = new Map(layers.map((clip) => [clip.id, clip]));
  const outOfStep = (seen: Layer, heard: Layer): string[] =>
    picturesFor({ layers }, heard).includes(seen)
      ? []
      : [
          `clip ${heard.id} no longer plays in step with clip ${seen.id}: give both the same "timing" and the same "video" start, end and speed`,
        ];
  const known = new Set(earlier.map(({ id }) => id));
  const ofNewVideos = layers.flatMap((video) => {
    const sound = known.has(video.id) ? undefined : clips.get(soundId(video.id));
    return sound && !known.has(sound.id) && isSoundOf(video.src, sound.src) ? outOfStep(video, sound) : [];
  });
  const ofEarlierOnes = earlier.flatMap((sound) => {
    const video = sound.src?.endsWith(SOUND) && videoFor({ layers: earlier }, sound);
    if (!video) return [];
    const [seen, heard] = [clips.get(video.id), clips.get(sound.id)];
    if (!heard) return [];
    if (seen && soundOnly(seen)) return `clip ${seen.id} is only heard now: its "src" is a sound`;
    if (!seen || (seen.src !== video.src && heard.src === sound.src)) {
      return `clip ${heard.id} is the sound of clip ${video.id} and goes on without it: remove it too, unless you want to keep it`;
    }
    return outOfStep(seen, heard);
  });
  return [...ofEarlierOnes, ...ofNewVideos];
}

/** A track lies among those of sounds until it gets a picture. */
export function tracksOfPictures({ layers, tracks = [] }: Project): void {
  const pictures = new Set(layers.filter((clip) => !clip.group && !soundOnly(clip)).map(clipTrackId));
  for (const track of tracks) if (track.kind === 'audio' && pictures.has(track.id)) delete track.kind;
}

/** Videos that overlap lie on different tracks, and so do their sounds. */
export function giveRoom(project: Project, clip: Layer): void {
  if (isAloneOnTrack(project, clip)) return;
  const { effectTracks: _, ...track } = findTrack(project, clipTrackId(clip));
  const own: Track = { ...track, id: freshId(project, `${clip.id}-track`) };
  insertTrack(project, own, { after: track.id });
  moveToTrack(project, clip, own);
}

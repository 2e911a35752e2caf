/** What the controls of the video tab make of the selected clip. */
import { clipEnd, clipStart, fitVideoClip, retimeVideoClip } from '#core/document/clips.ts';
import { normalizeVideo } from '#core/document/playback.ts';
import { growProject } from '#core/document/time-span.ts';
import type { Layer, Project, VideoSettings } from '#core/document/types.ts';

/** The fields that change how long one pass lasts. */
const RETIMES: ReadonlySet<keyof VideoSettings> = new Set(['start', 'end', 'speed', 'loop']);

/**
 * Gives a clip other playback settings. A clip that plays once takes the new length, and the later clips of its track
 * follow. Throws, with nothing changed, when the model refuses.
 */
export function changeVideo(project: Project, id: string, patch: Partial<VideoSettings>): void {
  const clip = project.layers.find((layer) => layer.id === id);
  if (!clip?.video) return;
  const video = normalizeVideo({ ...normalizeVideo(clip.video), ...patch });
  const retimes = Object.keys(patch).some((field) => RETIMES.has(field as keyof VideoSettings));
  if (!video.loop && retimes) project.layers = retimeVideoClip(project.layers, id, video, project.fps);
  else clip.video = video;
  growToClips(project);
}

/** Makes the timeline long enough for every clip. */
function growToClips(project: Project): void {
  for (const clip of project.layers) if (clip.timing?.end != null) growProject(project, clipEnd(clip));
}

/** Lets a clip last as long as it plays; other clips stay. */
export function fitDisplay(project: Project, clip: Layer): void {
  clip.timing = fitVideoClip(clip, project.fps).timing;
  growProject(project, clipEnd(clip));
}

/** The frame that a trim slider shows: the clip's first one, or the one at which its source ends. */
export function trimFrame(project: Project, clip: Layer, edge: 'start' | 'end', played: number): number {
  const first = Math.round(clipStart(clip) * project.fps);
  return edge === 'start' ? first : Math.min(project.durationInFrames - 1, first + played - 1);
}

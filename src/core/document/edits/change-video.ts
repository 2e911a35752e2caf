/** Other playback settings for a clip that plays a film or a sound. */
import { clipEnd, retimeVideoClip } from '../clips.ts';
import { normalizeVideo } from '../playback.ts';
import { growProject } from '../time-span.ts';
import type { Project, VideoSettings } from '../types.ts';

/** The fields that change how long one pass lasts. */
const RETIMES: ReadonlySet<string> = new Set<keyof VideoSettings>(['start', 'end', 'speed', 'loop']);

/** What of a clip's playback becomes another value; undefined takes a setting away. */
export type VideoPatch = { readonly [Key in keyof VideoSettings]?: VideoSettings[Key] | undefined };

/**
 * Changes a clip's playback in the live project. A clip that plays once takes the new length, and the later clips of its
 * track follow; a held frame lasts as long as before. Throws, with nothing changed, when the model refuses.
 */
export function changeVideo(project: Project, id: string, patch: VideoPatch): void {
  const clip = project.layers.find((layer) => layer.id === id);
  if (!clip?.video) return;
  const video = normalizeVideo({ ...normalizeVideo(clip.video), ...patch });
  const playsOnce = !video.loop && video.freeze === undefined;
  if (playsOnce && Object.keys(patch).some((field) => RETIMES.has(field))) {
    project.layers = retimeVideoClip(project.layers, id, video, project.fps);
  } else {
    clip.video = video;
  }
  for (const layer of project.layers) if (layer.timing?.end != null) growProject(project, clipEnd(layer));
}

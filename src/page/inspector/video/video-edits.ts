/** What the controls of the video tab make of the selected clip. */
import { clipEnd, clipStart, fitVideoClip } from '#core/clips/clips.ts';
import { growProject, nearestFrame } from '#core/clips/time-span.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';

/** Lets a clip last as long as it plays; other clips stay. */
export function fitDisplay(project: Project, clip: Layer): void {
  clip.timing = fitVideoClip(clip, project.fps).timing;
  growProject(project, clipEnd(clip));
}

/** The frame that a trim slider shows: the clip's first one, or the one at which its source ends. Backwards it begins there. */
export function trimFrame(project: Project, clip: Layer, edge: 'start' | 'end', played: number): number {
  const first = nearestFrame(clipStart(clip), project.fps);
  const isFirst = (edge === 'start') !== Boolean(clip.video?.reverse);
  return isFirst ? first : Math.min(project.durationInFrames - 1, first + played - 1);
}

/** Fields show fewer digits than the length of a film has: who types its end as it is read means the end. */
export function typedEnd({ duration }: VideoSettings, end: number | undefined): number | undefined {
  return end !== undefined && Math.abs(end - duration) < 1e-4 ? duration : end;
}

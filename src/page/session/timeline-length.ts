/** The timeline's length, which follows the content and always reaches past it. */

import { clipEnd } from '#core/clips/clips.ts';
import { inFrames, timelineSeconds } from '#core/clips/time-span.ts';
import { scenesEnd } from '#core/document/scene-model.ts';
import type { Project } from '#core/records/project.ts';
import { session } from './session.ts';

/** Gives every clip and effect range an end of its own, and the timeline the length that the content needs. */
export function prepareTimeline(project: Project = session.state): void {
  const { fps } = project;
  project.output ??= { start: 0, end: project.durationInFrames / fps };
  const outputEnd = project.output.end;
  // Scenes can lie behind all clips, where the next ones are to go.
  let contentEnd = Math.max(outputEnd, scenesEnd(project));
  const ends = new Map<string, number>();
  for (const clip of project.layers) {
    clip.timing ??= { start: 0, end: null };
    clip.timing.end ??= Math.max(clip.timing.start + 1 / fps, outputEnd);
    contentEnd = Math.max(contentEnd, clip.timing.end);
    ends.set(clip.id, clipEnd(clip));
  }
  for (const track of project.tracks ?? []) {
    for (const lane of track.effectTracks ?? []) {
      for (const range of lane.effects) {
        range.end ??= (range.clipId && ends.get(range.clipId)) || outputEnd;
        contentEnd = Math.max(contentEnd, range.end);
      }
    }
  }
  project.durationInFrames = Math.max(1, Math.ceil(inFrames(timelineSeconds(contentEnd), fps)));
  if (project === session.state) session.frame = Math.min(session.frame, project.durationInFrames - 1);
}

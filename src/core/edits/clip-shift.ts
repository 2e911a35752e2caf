/** Moves clips in time together with everything whose time belongs to them. */

import { isFiniteNumber } from '../base/checks.ts';
import { clipSpan, projectSeconds, shiftSpan, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';

/**
 * Shifts the clips, in place, with their effect ranges. They keep their exact distance to the edges of the
 * scene they belong to, so what had no end gets one. Edits that slide clips along a track leave open ends open
 * and round to microseconds: `shiftClip` does that.
 */
export function shiftClips(project: Project, clips: readonly Layer[], shift: number): void {
  const seconds = projectSeconds(project);
  for (const clip of clips) {
    const { start, end } = clipSpan(clip, seconds);
    if (isGroup(clip)) clip.groupOrigin = (clip.groupOrigin ?? start) + shift;
    clip.timing = timeRange(start + shift, end + shift);
  }
  for (const range of clipRanges(project, clips)) {
    // One that agents have written without times of its own has its clip's.
    if (isFiniteNumber(range.start)) shiftSpan(range, shift);
  }
}

/** The effect ranges of some clips, in their own lists and on lanes. */
export function clipRanges(project: Project, clips: readonly Layer[]) {
  const ids = new Set(clips.map((clip) => clip.id));
  const lanes = (project.tracks ?? []).flatMap((track) => track.effectTracks ?? []);
  return [
    ...clips.flatMap((clip) => clip.effects ?? []),
    ...lanes.flatMap((lane) => lane.effects.filter(({ clipId }) => clipId !== undefined && ids.has(clipId))),
  ];
}

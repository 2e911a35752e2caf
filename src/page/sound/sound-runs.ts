/** The clips in runs: sounds that go on from clip to clip, as the parts of a cut one do. */

import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { groupWindow } from '#core/document/group-model.ts';
import { type ClipPlacement, clipPlacement } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';

/** A clip as it is heard, between two samples of the output. */
export interface HeardClip {
  clip: Layer;
  placement: ClipPlacement;
  first: number;
  last: number;
}

export function heardClip(project: Project, clip: Layer, rate: number): HeardClip {
  const placement = clipPlacement(clip, project, rate);
  const { start, end, period, loop } = placement;
  const window = groupWindow(project, clip);
  return {
    clip,
    placement,
    first: Math.max(start, Math.round(window.start * rate)),
    last: Math.min(loop ? end : Math.min(end, start + period), Math.round(window.end * rate)),
  };
}

/** The second of its source that a clip plays at an output sample. */
function sourceAt({ placement: { start, source, speed } }: HeardClip, sample: number, rate: number): number {
  return source.start + ((sample - start) / rate) * speed;
}

/** Whether a clip plays on where another one stops, as the parts of a cut sound do. */
function goesOn(before: HeardClip, next: HeardClip, rate: number): boolean {
  const [a, b] = [before.placement, next.placement];
  return (
    before.last === next.first &&
    before.clip.src === next.clip.src &&
    a.loop === b.loop &&
    // The halves of a cut group hold a loop whole, and go on in the same pass.
    (!a.loop || (a.start === b.start && a.period === b.period)) &&
    a.speed === b.speed &&
    a.video.pitch === b.video.pitch &&
    hasPitchCurve(before) === hasPitchCurve(next) &&
    Math.abs(sourceAt(before, next.first, rate) - sourceAt(next, next.first, rate)) < 0.5 / rate
  );
}

/** Whether a clip plays the same file on where another one stops. */
export function playsOn(project: Project, before: Layer, next: Layer): boolean {
  const isSameFile = before !== next && before.src === next.src && runsForward(before) && runsForward(next);
  // A film may lie there in thousands of parts, of which only those around are looked at closely.
  if (!isSameFile || clipStart(next) > clipEnd(before) + 1 / project.fps) return false;
  const [a, b] = [before, next].map((clip) => heardClip(project, clip, SAMPLE_RATE));
  return b!.last > b!.first && goesOn(a!, b!, SAMPLE_RATE);
}

const runsForward = ({ video }: Layer) => video && !video.reverse && video.freeze === undefined;

/**
 * The clips in runs, each of which is one sound that goes on from clip to clip. Echoes, filters and the joints of a sound at
 * another speed don't notice where it was cut.
 */
export function soundRuns(clips: readonly HeardClip[], rate: number): HeardClip[][] {
  const runs: HeardClip[][] = [];
  for (const next of clips.filter(({ first, last }) => last > first).sort((a, b) => a.first - b.first)) {
    const run = runs.find((other) => goesOn(other.at(-1)!, next, rate));
    if (run) run.push(next);
    else runs.push([next]);
  }
  return runs;
}

/** Sound whose pitch moves is shifted while it is mixed, not where it is decoded. */
export function hasPitchCurve({ clip, placement }: HeardClip): boolean {
  return isAudioSource(clip.src) && Boolean(placement.video.pitchKeys?.length);
}

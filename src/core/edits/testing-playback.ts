/** For tests: what clips show and sound like, compared before and after edits that must not change it. */

import { expect } from 'vitest';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { videoPreviewTime } from '../clips/playback.ts';
import { inFrames, projectSeconds } from '../clips/time-span.ts';
import { clipPlacement } from '../mix/clip-sound.ts';
import type { Layer, Project } from '../records/project.ts';
import { clipEffects } from './effect-placement.ts';
import { playedPart } from './groups/cut-away.ts';

const RATE = 48_000;
/** Edits that leave every clip that stays as it is, wherever they put it. */
const SHIFTS = ['splitClip', 'group', 'groupPair', 'rippleDelete', 'closeGaps', 'pasteClips', 'moveClip'];

interface Playback {
  /** The source frame of each of the clip's frames. */
  pictures: number[];
  /** How many samples of it are heard, and which stretch of the source they come from. */
  sound: { samples: number; from: number; to: number } | null;
  effects: number;
}

/** Null for what plays nothing, and for clips that start or end between two frames, whose length depends on their place. */
export function playback(project: Project, clip: Layer): Playback | null {
  const { fps } = project;
  const seconds = projectSeconds(project);
  const [start, end] = [inFrames(clipStart(clip), fps), inFrames(clipEnd(clip, seconds), fps)];
  const isWhole = Number.isInteger(start) && Number.isInteger(end) && end <= project.durationInFrames;
  if (!clip.video || !clip.timing || clip.timing.end === null || !isWhole) return null;
  const { video } = clip;
  const placed = clipPlacement(clip, project, RATE);
  const samples = placed.loop
    ? placed.end - placed.start
    : Math.min(placed.end - placed.start, placed.period);
  const from = placed.source.start;
  return {
    pictures: Array.from({ length: end - start }, (_, frame) =>
      Math.floor(videoPreviewTime(frame, fps, video) * video.fps),
    ),
    sound:
      video.reverse || video.freeze !== undefined
        ? null
        : { samples, from, to: from + (samples / RATE) * placed.speed },
    effects: clipEffects(project, clip.id).length,
  };
}

export function expectSamePlayback(edit: string, before: Project, after: Project): void {
  if (!SHIFTS.includes(edit)) return;
  const known = new Set(before.layers.map((clip) => clip.id));
  const added = after.layers.filter((clip) => !known.has(clip.id));
  for (const clip of before.layers) {
    const now = after.layers.find((other) => other.id === clip.id);
    const old = playback(before, clip);
    const next = now && playback(after, now);
    if (!old || !next) continue;
    const isCut = edit === 'splitClip' && next.pictures.length !== old.pictures.length;
    const rest = isCut ? playback(after, added[0]!)! : null;
    expect([...next.pictures, ...(rest?.pictures ?? [])]).toEqual(old.pictures);
    if (!isCut) expect(next.effects, 'effects').toBe(old.effects);
    if (!old.sound) continue;
    const heard = next.sound!.samples + (rest?.sound?.samples ?? 0);
    expect(Math.abs(heard - old.sound.samples), 'samples heard').toBeLessThanOrEqual(1);
    expect(next.sound!.from).toBeCloseTo(old.sound.from, 4);
    if (rest) expect(rest.sound!.from, 'the sound goes on').toBeCloseTo(next.sound!.to, 4);
  }
  if (edit === 'pasteClips') for (const copy of added) expectCopied(copy, before, after);
}

/** A pasted clip plays like one of those that it may come from. */
function expectCopied(copy: Layer, before: Project, after: Project): void {
  const pasted = playback(after, copy);
  if (!pasted) return;
  const settings = JSON.stringify(copy.video);
  const isSource = ({ src, video }: Layer) => src === copy.src && JSON.stringify(video) === settings;
  const sources = before.layers.filter(isSource).map((clip) => playback(before, clip));
  // Of a member of a cut group, what is seen and heard of it is copied, with the effects that lie there.
  const parts = before.layers.map((clip) => playedPart(before, clip)).filter(isSource);
  const played = parts.map((part) => {
    const found = playback(before, part);
    return found && { ...found, effects: pasted.effects };
  });
  if ([...sources, ...played].includes(null)) return;
  expect([...sources, ...played].map((source) => roughly(source!))).toContainEqual(roughly(pasted));
}

/** Times on the timeline may be off by what a sample lasts. */
const roughly = ({ sound, ...rest }: Playback) => ({
  ...rest,
  sound: sound && [sound.samples / 10, sound.from * 1000, sound.to * 1000].map(Math.round),
});

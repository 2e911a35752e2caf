/**
 * Ducking: clips go down while someone speaks. Speech is found in the waveforms of the clips on voice tracks, as they
 * are heard; what lies inside a clip's ducking bars becomes its `duck` record, which preview and export read.
 */
import { roundTo } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { trackById, withProjectIndex } from '../clips/project-index.ts';
import { groupWindow } from '../document/group-model.ts';
import type { Duck, DuckRange, Layer, Project, TrackRole } from '../records/project.ts';
import { clipGain, DUCK_DEFAULTS, dbToGain } from '../sound/audio-dsp.ts';
import { audibleClips, clipPlacement, soundRanges } from './clip-sound.ts';

/** The loudness of a whole source, as the timeline draws it. */
export interface Peaks {
  /** From 0 to 1, evenly spread over the source. */
  values: ArrayLike<number>;
  /** Seconds. */
  duration: number;
}

type Span = [start: number, end: number];

/** Decibels of full scale, and seconds: pauses shorter than `hold` belong to the speech, shorter sounds than `minimum` don't. */
export const SPEECH_DEFAULTS = { threshold: -40, hold: 0.5, minimum: 0.1 } as const;
const STEP = 0.02;
/** How many ranges a document may hold for one clip. */
const MAX_RANGES = 4000;

function roleOf(project: Project, clip: Layer): TrackRole | undefined {
  return trackById(project.tracks, clipTrackId(clip))?.role;
}

/** The clips in which speech is looked for: what nobody hears, as of a film that is played backwards, makes none. */
export function voiceClips(project: Project): Layer[] {
  return withProjectIndex(() => audibleClips(project).filter((clip) => roleOf(project, clip) === 'voice'));
}

/** Speech itself never goes down. */
export function duckable(project: Project, clip: Layer): boolean {
  return Boolean(clip.video) && roleOf(project, clip) !== 'voice';
}

/** A ducking bar in seconds of the timeline, with decibels and the seconds of its slopes. */
export interface DuckBar {
  start: number;
  end: number;
  amount: number;
  attack: number;
  release: number;
}

export function duckBars(project: Project, clip: Layer): DuckBar[] {
  const ranges = soundRanges(project.tracks, clip.id).filter(({ effect }) => effect.preset === 'duck');
  if (!ranges.length) return [];
  const clipEnd = clipPlacement(clip, project, 1000).end / 1000;
  return ranges.map(({ start, end, effect }) => ({
    start,
    end: end ?? clipEnd,
    amount: effect.duckAmount ?? DUCK_DEFAULTS.amount,
    attack: effect.duckAttack ?? DUCK_DEFAULTS.attack,
    release: effect.duckRelease ?? DUCK_DEFAULTS.release,
  }));
}

export function duckedClips(project: Project): Layer[] {
  return project.layers.filter((clip) => duckable(project, clip) && duckBars(project, clip).length > 0);
}

/** When someone speaks, in seconds of the timeline. A clip without peaks adds nothing. */
export function speechRanges(
  project: Project,
  peaksOf: (clip: Layer) => Peaks | null | undefined,
  {
    threshold = SPEECH_DEFAULTS.threshold,
    hold = SPEECH_DEFAULTS.hold,
    minimum = SPEECH_DEFAULTS.minimum,
  }: { threshold?: number; hold?: number; minimum?: number } = {},
): Span[] {
  const floor = dbToGain(threshold);
  const found = withProjectIndex(() =>
    voiceClips(project).flatMap((clip) => {
      const peaks = peaksOf(clip);
      return peaks?.values.length && peaks.duration > 0 ? loudSpans(project, clip, peaks, floor) : [];
    }),
  );
  const merged: Span[] = [];
  for (const [start, end] of found.sort((a, b) => a[0] - b[0])) {
    const last = merged.at(-1);
    if (last && start - last[1] < hold) last[1] = Math.max(last[1], end);
    else merged.push([start, end]);
  }
  return merged
    .filter(([start, end]) => end - start >= minimum)
    .map(([start, end]) => [roundTo(start, 1000), roundTo(end, 1000)]);
}

function loudSpans(project: Project, clip: Layer, { values, duration }: Peaks, floor: number): Span[] {
  const { start, end, period, loop, speed, volume, video } = clipPlacement(clip, project, 1000);
  const [from, length, pass] = [start / 1000, (end - start) / 1000, period / 1000];
  const spans: Span[] = [];
  let opened: number | null = null;
  // A clip may outlast its source by years: one step past it tells that all is quiet.
  const last = loop ? length : Math.min(length, pass + STEP);
  for (let time = 0; time < last; time += STEP) {
    const at = video.start + (loop ? time % pass : time) * speed;
    const bucket = Math.min(values.length - 1, Math.floor((at / duration) * values.length));
    const sounds = loop || time < pass;
    const isLoud = sounds && values[bucket]! * volume * clipGain(video, time, length) >= floor;
    if (isLoud) {
      opened ??= time;
    } else if (opened !== null) {
      spans.push([from + opened, from + time]);
      opened = null;
    }
  }
  if (opened !== null) spans.push([from + opened, from + length]);
  const heard = groupWindow(project, clip);
  return spans
    .map(([first, last]): Span => [Math.max(first, heard.start), Math.min(last, heard.end)])
    .filter(([first, last]) => last > first);
}

/** The `duck` record of each film and sound; null for one that doesn't go down at all. */
export function deriveDucks(project: Project, speech: readonly Readonly<Span>[]): Map<string, Duck | null> {
  const ducks = new Map<string, Duck | null>();
  for (const clip of project.layers) {
    if (!clip.video) continue;
    const bars = duckable(project, clip) ? duckBars(project, clip) : [];
    ducks.set(clip.id, bars.length ? duckRecord(project, clip, bars, speech) : null);
  }
  return ducks;
}

function duckRecord(
  project: Project,
  clip: Layer,
  bars: readonly DuckBar[],
  speech: readonly Readonly<Span>[],
): Duck {
  const clipStart = clipPlacement(clip, project, 1000).start / 1000;
  const local = (time: number) => Math.max(0, roundTo(time - clipStart, 1000));
  const passages = bars.map(({ start, end, amount, attack, release }) =>
    speech
      .map(([from, to]): DuckRange => {
        const [first, last] = [Math.max(from, start), Math.min(to, end)];
        return [local(first), local(last), amount, attack, release];
      })
      .filter(([first, last]) => last > first),
  );
  const { amount, attack, release } = bars[0]!;
  const ranges = joinShortPauses(passages).sort((a, b) => a[0] - b[0]);
  return { amount, attack, release, ranges };
}

/** A document takes only so many ranges. Past that, the ranges with the shortest pauses between them become one. */
function joinShortPauses(passages: DuckRange[][]): DuckRange[] {
  const excess = passages.reduce((sum, ranges) => sum + ranges.length, 0) - MAX_RANGES;
  if (excess <= 0) return passages.flat();
  const pauses = passages.flatMap((ranges) =>
    ranges.slice(1).map((range, index) => ({ range, pause: range[0] - ranges[index]![1] })),
  );
  pauses.sort((a, b) => a.pause - b.pause);
  const joined = new Set(pauses.slice(0, excess).map(({ range }) => range));
  return passages.flatMap((ranges) => {
    const kept: DuckRange[] = [];
    for (const range of ranges) {
      if (joined.has(range)) kept.at(-1)![1] = range[1];
      else kept.push(range);
    }
    return kept;
  });
}

/**
 * Keeps the clips' ducking current: whenever speech, or what gives way to it, may have changed, it is found anew and
 * written into the live clips. That is no edit of a person, so it makes no undo step.
 */

import { withProjectIndex } from '#core/clips/project-index.ts';
import { groupWindow } from '#core/document/group-model.ts';
import { normalizeProject } from '#core/document/project.ts';
import { deriveDucks, duckedClips, type Peaks, speechRanges, voiceClips } from '#core/mix/ducking.ts';
import type { Duck, Layer, Project } from '#core/records/project.ts';
import { onNewContent } from '../media/kept-files.ts';
import { mediaUrl } from '../media/media-url.ts';
import { currentEntry } from '../session/history/history-list.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { draw, syncControls } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { hasWaveform, waveformPeaks } from './waveform.ts';

type Ducks = ReadonlyMap<string, Duck | null>;

/** What the last search for speech went by, and what it found. */
let signature = '';
let found: Ducks = new Map();
let running: Promise<void> | null = null;
onNewContent(() => {
  signature = '';
});

/** Settles when the clips' ducking is current: a search that an edit has overtaken is followed by the next one. */
export async function refreshDucks(): Promise<void> {
  startSearch();
  while (running) await running;
}

function startSearch(): void {
  const { state } = session;
  const isUsed =
    state.layers.some(({ video }) => video?.duck) || duckRanges(state).some(([, list]) => list.length);
  // A search that still runs began with a bar that is gone by now, and has to be overtaken.
  if (!isUsed && !running) return;
  const current = duckSignature(state);
  if (current === signature) {
    // Undo brings back clips from before their ducking was found.
    if (!running) apply(found);
    return;
  }
  signature = current;
  const job: Promise<void> = derive(() => running === job)
    .catch((error) => {
      console.warn('Ducking not updated.', error);
      return false;
    })
    .then((isComplete) => {
      if (running !== job) return;
      running = null;
      // Whoever asks next, such as an export, has it tried again.
      if (!isComplete) signature = '';
    });
  running = job;
}

function duckRanges({ tracks = [] }: Project) {
  return tracks.flatMap((track) =>
    (track.effectTracks ?? []).map(
      ({ visible, effects }) => [visible, effects.filter(({ effect }) => effect.preset === 'duck')] as const,
    ),
  );
}

/** Changes with everything that the search reads. */
function duckSignature(project: Project): string {
  const { fps, tracks = [], layers } = project;
  return JSON.stringify([
    fps,
    tracks.map(({ id, role, visible, solo }) => [id, role, visible, solo]),
    withProjectIndex(() =>
      voiceClips(project).map((clip) => {
        const { id, src, timing, video } = clip;
        return [id, src, timing, video, groupWindow(project, clip)];
      }),
    ),
    duckRanges(project),
    layers.flatMap(({ id, trackId, timing, video }) =>
      video ? [[id, trackId, timing, video.speed, video.loop, video.start, video.end]] : [],
    ),
  ]);
}

/** Tells whether all speech could be looked at. */
async function derive(isCurrent: () => boolean): Promise<boolean> {
  // The caller has to know this job before it asks whether it is still the current one.
  await null;
  const project = normalizeProject(snapshot());
  const peaks = new Map<string, Peaks | null>();
  let isComplete = true;
  if (duckedClips(project).length) {
    for (const { src, video } of voiceClips(project)) {
      if (peaks.has(src)) continue;
      const url = mediaUrl(src);
      peaks.set(src, await waveformPeaks(url, undefined, video!.duration));
      isComplete &&= hasWaveform(url);
    }
  }
  if (!isCurrent()) return true;
  found = deriveDucks(
    project,
    speechRanges(project, (clip) => peaks.get(clip.src)),
  );
  apply(found);
  return isComplete;
}

function apply(ducks: Ducks): void {
  const ducked = (clip: Layer) => withDuck(clip, ducks.get(clip.id) ?? null);
  // In the present undo step too, or the next commit would take the difference for an edit. Its clips can be those of earlier
  // steps, so they are replaced.
  const step = currentEntry();
  if (step) step.layers = step.layers.map(ducked);
  let isChanged = false;
  for (const clip of session.state.layers) {
    const { video } = ducked(clip);
    if (video === clip.video) continue;
    clip.video = video;
    isChanged = true;
  }
  if (!isChanged) return;
  syncControls();
  draw();
}

/** The clip itself where its ducking is as it was. */
function withDuck(clip: Layer, duck: Duck | null): Layer {
  if (!clip.video || JSON.stringify(clip.video.duck ?? null) === JSON.stringify(duck)) return clip;
  const { duck: _, ...video } = clip.video;
  return { ...clip, video: duck ? { ...video, duck } : video };
}

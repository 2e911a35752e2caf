/**
 * Keeps the clips' ducking current: whenever speech, or what gives way to it, may have changed, it is found anew and
 * written into the live clips. That is no edit of a person, so it makes no undo step.
 */
import { normalizeProject } from '#core/document/project.ts';
import type { Duck, Layer, Project } from '#core/document/types.ts';
import { deriveDucks, duckedClips, type Peaks, speechRanges, voiceClips } from '#core/sound/ducking.ts';
import { mediaUrl } from '../media/media-url.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { draw, syncControls } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { waveformPeaks } from './waveform.ts';

type Ducks = ReadonlyMap<string, Duck | null>;

/** What the last search for speech went by, and what it found. */
let signature = '';
let found: Ducks = new Map();
let running: Promise<void> | null = null;

/** Settles when the clips' ducking is current. */
export function refreshDucks(): Promise<void> {
  const { state } = session;
  const isUsed =
    state.layers.some(({ video }) => video?.duck) || duckRanges(state).some(([, list]) => list.length);
  if (!isUsed) return Promise.resolve();
  const current = duckSignature(state);
  if (current === signature) {
    // Undo brings back clips from before their ducking was found.
    if (!running) apply(found);
    return running ?? Promise.resolve();
  }
  signature = current;
  const job: Promise<void> = derive(() => running === job)
    .catch((error) => console.warn('Ducking not updated.', error))
    .finally(() => {
      if (running === job) running = null;
    });
  running = job;
  return job;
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
    voiceClips(project).map(({ id, src, timing, video }) => [id, src, timing, video]),
    duckRanges(project),
    layers.flatMap(({ id, trackId, timing, video }) =>
      video ? [[id, trackId, timing, video.speed, video.loop, video.start, video.end]] : [],
    ),
  ]);
}

async function derive(isCurrent: () => boolean): Promise<void> {
  // The caller has to know this job before it asks whether it is still the current one.
  await null;
  const project = normalizeProject(snapshot());
  const peaks = new Map<string, Peaks | null>();
  if (duckedClips(project).length) {
    for (const { src, video } of voiceClips(project)) {
      if (!peaks.has(src)) peaks.set(src, await waveformPeaks(mediaUrl(src), 2000, video!.duration));
    }
  }
  if (!isCurrent()) return;
  found = deriveDucks(
    project,
    speechRanges(project, (clip) => peaks.get(clip.src)),
  );
  apply(found);
}

function apply(ducks: Ducks): void {
  const changed = session.state.layers.filter((clip) => setDuck(clip, ducks.get(clip.id) ?? null));
  if (!changed.length) return;
  syncControls();
  draw();
}

/** Tells whether the clip's record changed. */
function setDuck(clip: Layer, duck: Duck | null): boolean {
  if (!clip.video || JSON.stringify(clip.video.duck ?? null) === JSON.stringify(duck)) return false;
  const { duck: _, ...video } = clip.video;
  clip.video = duck ? { ...video, duck } : video;
  return true;
}

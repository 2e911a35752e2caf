/**
 * A clip that repeats would fall silent, and stand still, while its element seeks back. So a second element of its file
 * waits on the first frame, as the next clip does at a cut, and plays the next pass; the first then waits for the one after
 * that. Where the second isn't ready in time, the first seeks.
 */
import { clipTrackId } from '#core/clips/clips.ts';
import { videoPreviewTime } from '#core/clips/playback.ts';
import type { Layer } from '#core/records/project.ts';
import { elementTime, releaseVideo } from '../../media/video-lifecycle.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { exchangeElements } from './exchange-elements.ts';
import { HAVE_FUTURE_DATA, HAVE_METADATA, type MediaMoment } from './media-position.ts';
import { cueStart } from './media-starts.ts';

// Milliseconds before the next pass.
/** The second element loads. */
const LOAD = 5000;
/** Its start is set. */
const CUE = 500;
/** A browser has only so many players, and each clip needs one first. */
const MOST = 16;

const SETTINGS = ['muted', 'preservesPitch', 'playbackRate', 'volume'] as const;

/** In each drawn frame of a clip that plays, once its own element is set. */
export function prepareNextPass({ clip, video, view, media, now, repeatsAt }: MediaMoment): void {
  const due = repeatsAt - now - (view.ahead / video.speed) * 1000;
  if (due > LOAD) {
    dropNextPass(clip, view);
    return;
  }
  view.nextPass ??= secondOf(media);
  const waiting = view.nextPass;
  if (!waiting) return;
  const next = waiting.media;
  if (!next.hasAttribute('src')) {
    next.preload = 'auto';
    next.src = media.src;
  }
  for (const key of SETTINGS) if (next[key] !== media[key]) Object.assign(next, { [key]: media[key] });
  // The pass has become longer meanwhile.
  if (!next.paused && due > CUE) callOff(clip, view);
  if (!next.paused || next.seeking || next.readyState < HAVE_METADATA) return;
  const start = elementTime(videoPreviewTime(0, session.state.fps, video));
  if (waiting.parkedAt !== start) {
    waiting.parkedAt = start;
    if (next.currentTime !== start) next.currentTime = start;
  } else if (due < CUE) {
    // The mixer changes over once it plays.
    soundFrom(clip, next);
    cueStart(view, next, due);
  }
}

function secondOf(media: HTMLMediaElement): StageView['nextPass'] {
  const waiting = [...session.views.values()].filter(({ nextPass }) => nextPass?.media.hasAttribute('src'));
  if (waiting.length >= MOST) return undefined;
  return { media: media.cloneNode() as HTMLMediaElement, parkedAt: null };
}

function soundFrom(clip: Layer, media: HTMLMediaElement): void {
  const mixer = panels.sound?.mixer;
  if (mixer?.has(clip.id)) mixer.attach(clip.id, media, clipTrackId(clip));
}

/** The playhead has reached the next pass. Gives the element that plays it. */
export function beginPass(clip: Layer, view: StageView): HTMLMediaElement {
  const before = view.image as HTMLMediaElement;
  const { media: next, parkedAt = null } = view.nextPass ?? {};
  if (!next || parkedAt === null || next.seeking || next.readyState < HAVE_FUTURE_DATA) {
    callOff(clip, view);
    return before;
  }
  soundFrom(clip, next);
  exchangeElements(before, next);
  before.pause();
  view.image = next as HTMLVideoElement;
  view.nextPass = { media: before, parkedAt: null };
  // It may have begun a moment ago, when nobody listened.
  if (!next.paused) next.onplaying?.(new Event('playing'));
  return next;
}

/** The first element plays on, and the second goes back to the first frame. */
function callOff(clip: Layer, { image, nextPass }: StageView): void {
  if (!nextPass) return;
  nextPass.media.pause();
  nextPass.parkedAt = null;
  soundFrom(clip, image as HTMLMediaElement);
}

/** Lets go of the file, until the clip is about to repeat again. */
export function dropNextPass(clip: Layer, view: StageView): void {
  const media = view.nextPass?.media;
  if (!media?.hasAttribute('src')) return;
  callOff(clip, view);
  media.preload = 'none';
  releaseVideo(media);
}

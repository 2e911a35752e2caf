/**
 * Moves a clip's media element to where the playhead wants it. A seek is dear: it breaks off what a streamed file is
 * loading, and long films take most of a second for one. So an element at rest moves only once the playhead rests
 * too, the next clips wait on their first frame, and one that plays is corrected only when it is clearly off;
 * what is less is left to `media-pace.ts`.
 */
import type { Layer, VideoSettings } from '#core/records/project.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { isArriving } from './arriving-films.ts';

export const HAVE_METADATA = 1;
export const HAVE_CURRENT_DATA = 2;
export const HAVE_FUTURE_DATA = 3;

// Milliseconds.
/** An element that has just begun to play, or that stalled, needs time to run evenly before it is judged. */
const RESYNC_GRACE = 750;
const RESYNC_INTERVAL = 750;
const WAIT_GRACE = 600;
/** How long the playhead must rest before an element follows it. */
const REST = 250;
const SCRUB_SETTLE = 150;
const REDRAW_MARGIN = 20;
const MAX_SEEK_COST = 1500;

// Seconds.
/** So far the playhead goes along with the sound that leads. */
export const LEADER_DRIFT = 0.35;
const DRIFT = 0.12;
/** While the clock waits for all to start, a seek makes nobody late. */
const OPENING_DRIFT = 0.03;
const SOUND_START_DRIFT = 0.05;
/** Further off, an element may show the picture next to the one that the export takes. */
const RESTING_DRIFT = 0.001;
const SAME_TARGET = 0.0005;

/** A clip and its element at the frame that is drawn. */
export interface MediaMoment {
  clip: Layer;
  video: VideoSettings;
  view: StageView;
  media: HTMLMediaElement;
  isSound: boolean;
  /** Milliseconds of the page's clock. */
  now: number;
  /** Seconds from the clip's start; 0 while it is away. */
  clipTime: number;
  /** On screen or heard now, as is every group around it. */
  live: boolean;
  /** It begins shortly after the playhead. */
  soon: boolean;
  ended: boolean;
  /** Played backwards, or held. No element can do that, so it is moved frame by frame. */
  stepped: boolean;
  /** The element's time, in seconds, that matches the frame. */
  target: number;
  /** The same for this very moment of playback, which lies between two frames. */
  position: number;
  /** Until the element has to stop or jump. */
  framesLeft: number;
  plays: boolean;
  /** When its next pass begins, on the page's clock. Infinite where none follows. */
  repeatsAt: number;
  /** It plays in a moment, and its element may be under way already. */
  cued: boolean;
}

/** By how many seconds of the timeline an element that plays is early (+) or late (−). */
export function offsetOf({ view, media, video, position }: MediaMoment): number {
  return (media.currentTime - position - view.ahead) / video.speed;
}

function seek(media: HTMLMediaElement, view: StageView, time: number): void {
  const began = performance.now();
  try {
    media.currentTime = time;
  } catch {
    // Nothing is known of the file yet. A later frame asks again.
    return;
  }
  view.lastSeek = began;
  view.parkedAt = null;
  view.lastTime = undefined;
  const measure = () => {
    const cost = Math.min(MAX_SEEK_COST, performance.now() - began);
    view.seekCost = view.seekCost === undefined ? cost : (view.seekCost + cost) / 2;
  };
  media.addEventListener('seeked', measure, { once: true });
}

/** One seek for each target: a film may be unable to stand exactly there. */
function rest({ view, media, target }: MediaMoment): void {
  if (view.parkedAt === target || media.seeking || media.readyState < HAVE_METADATA) return;
  if (Math.abs(media.currentTime - target) > RESTING_DRIFT) seek(media, view, target);
  view.parkedAt = target;
}

/** The next clips wait on their first frame, so that the seek to it is over when they start. */
export function park(moment: MediaMoment): void {
  const { clip, media, live, soon } = moment;
  if (!live && soon && clip.visible !== false && media.paused) rest(moment);
}

/** Remembers where the playhead wants the element, and when that last changed. */
export function aim({ view, target, now }: MediaMoment): void {
  if (view.target !== undefined && Math.abs(target - view.target) <= SAME_TARGET) return;
  view.target = target;
  view.moved = now;
}

function redrawAt(delay: number): number {
  return setTimeout(() => {
    if (!session.playing) draw();
  }, delay);
}

/**
 * While stopped: the element follows once the playhead rests, and is in place when playback starts. One that has no picture
 * yet follows at once.
 */
export function followPlayhead(moment: MediaMoment): void {
  const { view, media, now } = moment;
  if (now - view.moved < REST && !isArriving(view)) {
    clearTimeout(view.rest);
    view.rest = redrawAt(REST + REDRAW_MARGIN);
  } else if (media.readyState < HAVE_METADATA) {
    if (view.metaWait) return;
    view.metaWait = true;
    const redraw = () => {
      view.metaWait = false;
      if (!session.playing) draw();
    };
    media.addEventListener('loadedmetadata', redraw, { once: true });
  } else {
    rest(moment);
  }
}

/**
 * While playing: shows the next frame of a clip that no element can play. An element that seeks has no picture, so the stage
 * first draws the one that it was sent to before, which it does in the same task.
 */
export function step({ view, media, target }: MediaMoment): void {
  queueMicrotask(() => {
    if (media.seeking || media.readyState < HAVE_CURRENT_DATA) return;
    if (Math.abs(media.currentTime - target) > 0.5 / session.state.fps) seek(media, view, target);
  });
}

/**
 * The copy that seeks fast follows every move of the playhead. Once it has shown a frame it stays in use while it
 * seeks: the film itself would otherwise be moved many times a second.
 */
export function moveProxy({ view, target, now }: MediaMoment): void {
  const { proxy } = view;
  if (!proxy || !view.framed || proxy.readyState < HAVE_METADATA) return;
  if (
    proxy.readyState >= HAVE_CURRENT_DATA &&
    !proxy.seeking &&
    Math.abs(proxy.currentTime - target) > RESTING_DRIFT
  ) {
    try {
      proxy.currentTime = target;
    } catch {
      // The film keeps the picture.
    }
  }
  if (now - view.moved < SCRUB_SETTLE) {
    clearTimeout(view.settle);
    view.settle = redrawAt(SCRUB_SETTLE + REDRAW_MARGIN);
  }
}

export interface Correction {
  /** The clock waits until every element is under way. */
  isOpening: boolean;
  /** The playhead follows this element. */
  isLeader: boolean;
}

/** While it plays: one seek where it starts, if it has to, and then only where it has clearly drifted away. */
export function correct(moment: MediaMoment, { isOpening, isLeader }: Correction): void {
  const { view, media, video, target, position, now, isSound } = moment;
  const stalled = view.startSeeked && view.waitingAt > 0 && now - view.waitingAt <= WAIT_GRACE;
  const hasData = media.readyState >= (isSound ? HAVE_METADATA : HAVE_CURRENT_DATA);
  if (media.seeking || !hasData || stalled) return;
  const isFirst = !view.startSeeked;
  view.startSeeked = true;
  if (isFirst && isOpening) {
    const wanted = target + view.ahead;
    if (Math.abs(media.currentTime - wanted) > OPENING_DRIFT * video.speed) seek(media, view, wanted);
    return;
  }
  const { seekCost = 0 } = view;
  const isSteady =
    now - (view.startedAt || view.playAt) > RESYNC_GRACE &&
    now - view.lastSeek > Math.max(RESYNC_INTERVAL, 2 * seekCost);
  let tolerance = isLeader && !isFirst ? LEADER_DRIFT : DRIFT;
  // One that hasn't begun, or whose pitch processor has just come, is moved unheard.
  if (isFirst && isSound && (media.paused || view.ahead)) tolerance = SOUND_START_DRIFT;
  const offset = offsetOf(moment);
  if ((isFirst || isSteady) && Math.abs(offset) > tolerance) {
    // Playback goes on while the element seeks.
    seek(media, view, position + view.ahead + (seekCost / 1000) * video.speed);
  } else if (!isOpening && view.lastTime === undefined && offset > OPENING_DRIFT) {
    // A seek that was quicker than thought has left it early. Its sound has only just set in, so it may as well wait.
    media.pause();
  }
}

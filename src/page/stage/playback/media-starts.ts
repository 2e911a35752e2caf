/** Clips start together: while one that must start now can't yet, the playback clock and the others wait for it. */
import { t } from '#core/language/i18n.ts';
import { picturesLoading, setPlaying } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { status } from '../../session/status.ts';
import { HAVE_FUTURE_DATA } from './media-position.ts';

/** Milliseconds that pass from a timer's time until an element runs. */
const SETTING_OFF = 8;
/** So many milliseconds the others play on while the clock waits at a cut. Afterwards the playhead catches up with them. */
const LONGEST_LEAD = 250;

/** Elements whose clip must start but that aren't under way. Every drawn frame asks anew. */
const waits = new Map<HTMLMediaElement, StageView>();
/** Views that were held back, to be started at one moment. */
const held = new Set<StageView>();
/**
 * Playback has just begun, and the clock waits until the elements really play: a busy browser takes a while for that,
 * by which all sound would stay late. Later on it would hold up those that play already.
 */
let opening = false;
/** Since when the clock waits in the middle of a playback. */
let heldSince: number | null = null;

export const isOpening = () => opening;

export function isStartHeld(): boolean {
  // What has begun since the last frame was drawn has also played since.
  for (const [media, view] of waits) {
    if (!media.paused && !view.playPending && !media.seeking) waits.delete(media);
  }
  return waits.size > 0;
}

export function clearWaits(): void {
  waits.clear();
}

/** Playback starts, stops, or goes on from another place. */
export function clearStarts(): void {
  waits.clear();
  held.clear();
  openAnew();
}

function openAnew(): void {
  opening = true;
  heldSince = null;
  for (const view of session.views.values()) view.wasPlaying = false;
}

const isStarting = (view: StageView) => opening && view.playPending === true;

/** Until the mixer runs, elements would stand still; while pictures load, the playhead would. */
const isTooSoon = () => panels.sound?.mixer.waking || picturesLoading();

/** Starts the element of a view, now or together with those that wait. */
export function startOrHold(view: StageView, media: HTMLMediaElement, isLoading: boolean): void {
  const isWaiting = isLoading || (media.paused && isTooSoon());
  if (isWaiting || isStarting(view)) waits.set(media, view);
  else waits.delete(media);
  if (!media.paused || view.playPending) return;
  if (isWaiting || opening) held.add(view);
  else startMedia(view, media, performance.now());
}

/**
 * Starts an element that is due in so many milliseconds, between two drawn frames: the next one would be too late. Each
 * drawn frame calls it off, and asks anew.
 */
export function cueStart(view: StageView, media: HTMLMediaElement, delay: number): void {
  clearTimeout(view.cue);
  view.cue = setTimeout(() => {
    const isReady = media.paused && !media.seeking && media.readyState >= HAVE_FUTURE_DATA;
    if (isReady && !view.playPending && !opening && !isStartHeld())
      startMedia(view, media, performance.now());
  }, delay - SETTING_OFF);
}

export function flushStarts(): void {
  if (held.size && !(session.playing && stillWaiting())) {
    const now = performance.now();
    for (const view of held) {
      const media = view.image as HTMLMediaElement;
      if (session.playing && media.paused && !view.playPending) startMedia(view, media, now);
    }
    held.clear();
  }
  if (!waits.size) opening = false;
  if (opening || !session.playing || !(waits.size || picturesLoading())) {
    heldSince = null;
    return;
  }
  heldSince ??= performance.now();
  // Sound that ran on would be fetched back again and again, like a scratched record.
  if (performance.now() - heldSince > LONGEST_LEAD) openAnew();
}

function stillWaiting(): boolean {
  if (isTooSoon()) return true;
  for (const [media, view] of waits) {
    const isReady = !media.seeking && media.readyState >= HAVE_FUTURE_DATA && !isStarting(view);
    if (isReady || !media.isConnected) waits.delete(media);
  }
  return waits.size > 0;
}

function startMedia(view: StageView, media: HTMLMediaElement, now: number): void {
  // One that has reached its file's end a moment before the playhead would begin again.
  if (media.ended) return;
  view.playPending = true;
  view.playAt = now;
  view.parkedAt = null;
  if (opening) waits.set(media, view);
  media
    .play()
    .catch((error: unknown) => {
      // Others only say that the element was paused or moved right after.
      if ((error as DOMException).name !== 'NotAllowedError') return;
      status(t('영상 재생을 시작하려면 재생 버튼을 눌러 주세요.'));
      setPlaying(false);
    })
    .finally(() => {
      view.playPending = false;
    });
}

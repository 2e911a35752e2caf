/** The one way to wait for a video element, to let it go, and to report what went wrong with it. */

import { awakeStopwatch } from '#core/base/awake-time.ts';
import { t } from '#core/language/i18n.ts';
import { LATE } from '#core/media/frame-rate.ts';
import { type ProjectError, projectError } from '#core/records/diagnostics.ts';
import type { Layer } from '#core/records/project.ts';
import { mediaState, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { pause } from '../kit/next-frame.ts';
import { afterSeenTime } from '../kit/seen-time.ts';

export type MediaFrameCode = 'MEDIA_FRAME_TIMEOUT' | 'MEDIA_FRAME_FAILED';

interface MediaFrameError extends Error {
  code: MediaFrameCode;
  media: ReturnType<typeof mediaState>;
}

/**
 * How browsers call bytes that they have read and can make no pictures or sound of. They report a file that has moved, a
 * broken connection or a stopped graphics card as errors too, partly with the same numbers.
 */
const DAMAGE =
  /DEMUXER_ERROR|DECODER_ERROR_NOT_SUPPORTED|PIPELINE_ERROR_DECODE|_MEDIA_(METADATA|DECODE|DEMUXER)_ERR/;

/** Whether the browser itself said that it can't decode a file. A wait that ended for any other reason tells nothing of it. */
export function isDamaged(error: unknown): boolean {
  const {
    name,
    diagnostic,
    media = diagnostic?.media,
  } = (error ?? {}) as Partial<MediaFrameError> & {
    /** Of the clip whose frame could not be read. */
    diagnostic?: Pick<MediaFrameError, 'media'>;
  };
  return name === 'EncodingError' || DAMAGE.test(media?.error?.message ?? '');
}

/** Whether a wait ended by its time alone. */
export const isLate = (error: unknown): boolean =>
  (error as Partial<MediaFrameError>).code === 'MEDIA_FRAME_TIMEOUT';

const HAVE_CURRENT_DATA = 2;
const USUAL_FPS = 30;
/** How many milliseconds a sought element may still show its old picture. */
const STALE_MS = 1000;
/** The same when it shows none, or one more than a second away: few films stand still for so long. */
const FAR_MS = 5000;
/** The same once a film proved to have pictures that stay longer than its rate tells. */
const GAP_MS = 50;
const hasGaps = new WeakSet<HTMLVideoElement>();

export interface WaitVideoOptions {
  /** Starts the work, such as setting the source or the time. Listeners are there before it runs. */
  action?: () => void;
  signal?: AbortSignal | undefined;
  /** Milliseconds in which the page is seen. */
  timeout?: number;
}

type VideoEvent = 'loadeddata' | 'seeked' | 'loadedmetadata' | 'canplay' | 'playing';

export async function waitVideo(
  video: HTMLVideoElement | HTMLAudioElement,
  event: VideoEvent,
  options: WaitVideoOptions = {},
): Promise<void> {
  await waitEvent(video, event, options);
  if (event === 'seeked' && 'videoWidth' in video) await untilDrawable(video, options.signal);
}

/** An element may say that it has sought a moment before its picture can be drawn: until then it draws nothing. */
async function untilDrawable(video: HTMLVideoElement, signal: AbortSignal | undefined): Promise<void> {
  const waited = awakeStopwatch();
  while (waited() < STALE_MS) {
    signal?.throwIfAborted();
    try {
      (await createImageBitmap(video, 0, 0, 1, 1)).close();
      return;
    } catch (error) {
      if ((error as Error).name !== 'InvalidStateError') return;
    }
    await pause(2);
  }
}

function waitEvent(
  video: HTMLMediaElement,
  event: VideoEvent,
  { action, signal, timeout = 30_000 }: WaitVideoOptions,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = new AbortController();
    const callOff = afterSeenTime(timeout, () => fail('MEDIA_FRAME_TIMEOUT'));

    function settle(finish: () => void): void {
      if (stop.signal.aborted) return;
      callOff();
      stop.abort();
      finish();
    }
    function fail(code: MediaFrameCode): void {
      settle(() => {
        const media = mediaState(video);
        const name = code === 'MEDIA_FRAME_TIMEOUT' ? 'media.frame-wait' : 'media.frame-error';
        recordDiagnostic(name, { phase: event, media }, 'error');
        const error: MediaFrameError = Object.assign(new Error(t('영상 프레임을 읽지 못했습니다.')), {
          code,
          media,
        });
        reject(error);
      });
    }
    function abort(): void {
      settle(() => reject(signal?.reason ?? new DOMException('Aborted', 'AbortError')));
    }

    const once = { once: true, signal: stop.signal };
    video.addEventListener(event, () => settle(resolve), once);
    video.addEventListener('error', () => fail('MEDIA_FRAME_FAILED'), once);
    signal?.addEventListener('abort', abort, once);
    if (signal?.aborted) return abort();
    try {
      action?.();
    } catch (error) {
      return settle(() => reject(error));
    }
    if (video.error) return fail('MEDIA_FRAME_FAILED');
    const mayBeDone = event === 'loadeddata' || (event === 'seeked' && !action);
    if (mayBeDone && video.readyState >= HAVE_CURRENT_DATA && !video.seeking) settle(resolve);
  });
}

export interface SeekVideoOptions extends Omit<WaitVideoOptions, 'action'> {
  /** Pictures a second, as far as it is known. */
  fps?: number | undefined;
}

/** Some films count in thousandths of a second, so that a picture may begin half of one late. */
const ROUNDING = 0.0006;

/**
 * The time at which an element surely shows the picture that begins at a second of its media. Where the rate is known, it is
 * the one that exports take, also of a phone whose pictures are a little late.
 */
export const elementTime = (seconds: number, fps?: number) => seconds + (fps ? LATE / fps : ROUNDING);

/**
 * By which part of a frame a picture may begin early. Who knows the rate asks for a picture by its beginning, and the one
 * before that may have begun late: it is less than a frame away.
 */
const earliest = (fps?: number) => (fps ? 0.6 : 0.9);

/**
 * Moves an element to a second of its media, and waits until it shows the picture of that time. False when it shows one that
 * should be over: either the film has pictures that stay longer than its rate tells, or the element can't be trusted.
 */
export async function seekVideo(
  video: HTMLVideoElement,
  seconds: number,
  { fps, ...options }: SeekVideoOptions = {},
): Promise<boolean> {
  const time = elementTime(seconds, fps);
  const margin = earliest(fps) / (fps ?? USUAL_FPS);
  const isShown = (shown: ReturnType<typeof shownTime>) =>
    shown === 'unknown' || (shown !== 'none' && shown <= time && seconds - shown < margin);
  const isThere = Math.abs(video.currentTime - time) <= 0.0001 && !video.seeking;
  if (isThere && video.readyState >= HAVE_CURRENT_DATA) return isShown(shownTime(video));
  const before = shownTime(video);
  const action = () => {
    video.currentTime = time;
  };
  await waitVideo(video, 'seeked', { ...options, action });
  // A busy browser says that it has sought while it still shows the picture from before, or none.
  const sought = awakeStopwatch();
  let tries = 1;
  for (;;) {
    const shown = shownTime(video);
    if (shown === 'unknown' || isShown(shown)) return true;
    const isFar = shown === 'none' || Math.abs(time - shown) > 1;
    const isNew = typeof before === 'number' && shown !== before;
    // On its way to a late picture a busy browser may show the one that it decodes from, so a far one must stay a while.
    if (isNew && !isFar) return false;
    const patience = hasGaps.has(video) ? GAP_MS : isFar && !isNew ? FAR_MS : STALE_MS;
    const waited = sought();
    if (waited >= patience) break;
    options.signal?.throwIfAborted();
    if (waited >= STALE_MS * tries) {
      tries++;
      // The new picture may never come by itself, nor by another seek to where the element says that it is.
      const away = () => {
        video.currentTime = time > 1 ? 0 : video.duration;
      };
      if (tries > 2) await waitVideo(video, 'seeked', { ...options, action: away });
      await waitVideo(video, 'seeked', { ...options, action });
    }
    await pause(5);
  }
  hasGaps.add(video);
  return false;
}

/** When the picture that an element shows begins. */
export function shownTime(video: HTMLVideoElement): number | 'none' | 'unknown' {
  if (typeof VideoFrame !== 'function') return 'unknown';
  try {
    const frame = new VideoFrame(video);
    const seconds = frame.timestamp / 1e6;
    frame.close();
    return seconds;
  } catch (error) {
    return (error as DOMException).name === 'InvalidStateError' ? 'none' : 'unknown';
  }
}

/** An element to take pictures from: it makes no sound, and what it shows may be read. */
export function createVideo(): HTMLVideoElement {
  const video = document.createElement('video');
  return Object.assign(video, { muted: true, playsInline: true, crossOrigin: 'anonymous', preload: 'auto' });
}

/** Drops the element's media and with it the decoder. */
export function releaseVideo(video: HTMLMediaElement | null | undefined): void {
  if (!video) return;
  video.pause();
  video.removeAttribute('src');
  video.load();
}

/** The error to throw for a clip whose frame could not be read. */
export function videoFrameError(
  error: unknown,
  layer: Pick<Layer, 'id' | 'src' | 'originalSrc'>,
  phase: string,
  details: object = {},
): ProjectError | DOMException {
  const { name, message, code, media = null } = error as Partial<MediaFrameError>;
  if (name === 'AbortError') return error as DOMException;
  const diagnostic = {
    code: code === 'MEDIA_FRAME_TIMEOUT' ? code : 'MEDIA_FRAME_FAILED',
    path: `layers.${layer.id}`,
    field: 'src',
    value: layer.src,
    allowed: 'decodable video playback source',
    layerId: layer.id,
    source: layer.originalSrc ?? layer.src,
    phase,
    media,
    ...details,
  };
  return projectError(message ?? String(error), diagnostic);
}

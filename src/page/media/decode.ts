/** Reads media as far as their size and, of films, a small still picture. What can't be read fails. */
import { isAudioSource, isVideoSource } from '#core/clips/playback.ts';
import { mediaBlob } from '#core/media/media-store.ts';
import type { Layer, Project, Rect, Size } from '#core/records/project.ts';
import { mediaState, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { loadedImage, pictureSize } from '../kit/loaded-image.ts';
import { inTurn } from './film-loading.ts';
import { isReadableToItsEnd } from './kept-files.ts';
import { mapMedia } from './media-tasks.ts';
import { mediaUrl } from './media-url.ts';
import {
  createVideo,
  isDamaged,
  isLate,
  releaseVideo,
  type WaitVideoOptions,
  waitVideo,
} from './video-lifecycle.ts';

export interface DecodedMedia extends Size {
  /** The first picture of a film, as a data URL. */
  poster?: string;
}

const SOUND_SIZE: Size = { width: 16, height: 16 };
const POSTER_WIDTH = 160;
const POSTER_QUALITY = 0.7;
/** Not quite the beginning: a seek to where an element stands already would never end. */
export const FIRST_PICTURE = 0.00001;

export async function decode(source: string): Promise<DecodedMedia> {
  if (isAudioSource(source)) return { ...SOUND_SIZE };
  const file = mediaBlob(source);
  const decoded = await decodePictures(source, file);
  if (file) rememberTried(file);
  return decoded;
}

async function decodePictures(source: string, file: Blob | null): Promise<DecodedMedia> {
  if (isVideoSource(source)) return decodeVideo(source);
  if (file) return pictureSize(file);
  const { naturalWidth: width, naturalHeight: height } = await loadedImage(mediaUrl(source));
  return { width, height };
}

function decodeVideo(source: string): Promise<DecodedMedia> {
  return withVideo(source, async (video) => {
    await waitVideo(video, 'seeked', {
      action() {
        video.currentTime = FIRST_PICTURE;
      },
    });
    const { videoWidth: width, videoHeight: height } = video;
    // A browser says so of a picture.
    if (!width || !height) throw new DOMException('The film has no pictures.', 'EncodingError');
    return { width, height, poster: posterOf(video, { x: 0, y: 0, width, height }) };
  });
}

/** Lends an element that shows a source's first frame. Who reads it mustn't wait for another one. */
export const withVideo = <T>(
  source: string,
  read: (video: HTMLVideoElement) => T | Promise<T>,
  options: Pick<WaitVideoOptions, 'timeout'> = {},
): Promise<T> => inTurn(() => lendVideo(source, read, options));

async function lendVideo<T>(
  source: string,
  read: (video: HTMLVideoElement) => T | Promise<T>,
  options: Pick<WaitVideoOptions, 'timeout'>,
): Promise<T> {
  const video = createVideo();
  try {
    await waitVideo(video, 'loadeddata', {
      ...options,
      action() {
        video.src = mediaUrl(source);
      },
    });
    return await read(video);
  } catch (error) {
    recordDiagnostic('media.poster-error', { media: mediaState(video) }, 'error');
    throw error;
  } finally {
    releaseVideo(video);
  }
}

/** A small picture, as a data URL, of a part of a film's frame. */
export function posterOf(frame: CanvasImageSource, { x, y, width, height }: Rect): string {
  const canvas = document.createElement('canvas');
  canvas.width = POSTER_WIDTH;
  canvas.height = Math.max(1, Math.round((POSTER_WIDTH * height) / width));
  const context = canvas.getContext('2d')!;
  context.drawImage(frame, x, y, width, height, 0, 0, canvas.width, canvas.height);
  // A JPEG would be black where the film shows nothing.
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
  const isOpaque = data.every((value, index) => index % 4 < 3 || value === 255);
  return canvas.toDataURL(isOpaque ? 'image/jpeg' : 'image/webp', POSTER_QUALITY);
}

/** With the size, where the trial told it. */
const tried = new WeakMap<Blob, Size | undefined>();

/** Spares a file whose bytes were tried another trial. */
export function rememberTried(file: Blob, size?: Size): void {
  tried.set(file, size);
}

/** How large the picture or film was that `checkMedia` or `measurePictures` has met behind a source. */
export function triedSize(source: string): Size | undefined {
  const file = mediaBlob(source);
  return file ? (tried.get(file) ?? measured.get(file)) : undefined;
}

const measured = new WeakMap<Blob, Size>();

/** Reads no more than the beginnings, of pictures that no clip shows just now, too. One that tells nothing is left to others. */
export async function measurePictures(sources: Iterable<string>): Promise<void> {
  await mapMedia(sources, async (source) => {
    const file = mediaBlob(source);
    if (!file?.type.startsWith('image/')) return;
    const size = await pictureSize(file).catch(() => null);
    if (size) measured.set(file, size);
  });
}

/** Whether a picture's first bytes tell its size. No says nothing: some browsers, and some formats, need an element. */
export async function tryPicture(data: Uint8Array, type: string): Promise<boolean> {
  let decoder: ImageDecoder | undefined;
  try {
    decoder = new ImageDecoder({ data, type });
    await decoder.tracks.ready;
    return true;
  } catch {
    return false;
  } finally {
    decoder?.close();
  }
}

/** Whether nothing speaks against a film. */
export function tryFilm(file: Blob): Promise<boolean> {
  const address = URL.createObjectURL(file);
  return tryVideo(address)
    .then(() => true)
    .catch(() => false)
    .finally(() => URL.revokeObjectURL(address));
}

/**
 * Fails if the medium of a clip can't be read. A document is only opened after that, so this reads no more than it must: of a
 * picture its size, of a film its first frame. A film that is only late keeps nobody from their project: the stage goes on
 * waiting for it.
 */
export async function checkMedia(project: Pick<Project, 'layers'>): Promise<void> {
  await Promise.all(untried(project).map(tryMedium));
}

/**
 * The media of the clips whose files can't be decoded, or not be read. One that is only late isn't among them, nor one that comes
 * from elsewhere and may only not have arrived.
 */
export async function damagedMedia(project: ClipMedia): Promise<string[]> {
  const tried = untried(project).map((source) =>
    tryMedium(source).then(
      () => [],
      async (error) => (isDamaged(error) || (await isBroken(source)) ? [source] : []),
    ),
  );
  return (await Promise.all(tried)).flat();
}

async function isBroken(source: string): Promise<boolean> {
  const file = mediaBlob(source);
  return file !== null && !(await isReadableToItsEnd(file));
}

interface ClipMedia {
  layers: readonly Pick<Layer, 'src'>[];
}

function untried({ layers }: ClipMedia): string[] {
  return [...new Set(layers.map((clip) => clip.src))].filter((source) => {
    const file = mediaBlob(source);
    return !isAudioSource(source) && !(file && tried.has(file));
  });
}

async function tryMedium(source: string): Promise<void> {
  const file = mediaBlob(source);
  const size = await (isVideoSource(source) ? tryVideo(source) : checkPicture(source));
  if (file) rememberTried(file, size);
}

/** A film that is late doesn't tell its size, nor does one without pictures. */
const tryVideo = (source: string): Promise<Size | undefined> =>
  withVideo(source, ({ videoWidth: width, videoHeight: height }) =>
    width && height ? { width, height } : undefined,
  ).catch((error) => {
    if (!isLate(error)) throw error;
    return undefined;
  });

async function checkPicture(source: string): Promise<Size> {
  const address = mediaUrl(source);
  try {
    const { naturalWidth: width, naturalHeight: height } = await loadedImage(address);
    return { width, height };
  } catch (error) {
    // A picture that couldn't be read would also be called damaged.
    const response = await fetch(address);
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
    await response.blob();
    throw error;
  }
}

/**
 * The pictures that texts and shapes show. Drawing happens at once, so every picture has to be loaded before it;
 * a version counts what came and went, for those who keep drawn texts and shapes.
 */

import { allEnded } from '#core/base/all-ended.ts';
import { t } from '#core/language/i18n.ts';
import type { Size } from '#core/records/project.ts';
import { imageLoaded } from '../kit/loaded-image.ts';
import { afterSeenTime } from '../kit/seen-time.ts';

interface Entry {
  url: string;
  image: HTMLImageElement;
  ready: boolean;
  promise: Promise<void>;
  /** Ends loading with an error; does nothing once it has ended. */
  cancel(): void;
}

const LOAD_TIMEOUT = 30_000;
const entries = new Map<string, Entry>();
let version = 0;

/** Rises whenever a picture becomes ready or is released. */
export function canvasImageVersion(): number {
  return version;
}

/** Resolves when every source is loaded; `mediaUrl` gives the address that a source is loaded from. */
export async function prepareCanvasImages(
  sources: Iterable<string>,
  mediaUrl: (source: string) => string = (source) => source,
): Promise<void> {
  await allEnded(Array.from(new Set(sources), (source) => prepare(source, mediaUrl(source))));
}

function prepare(source: string, url: string): Promise<void> {
  const known = entries.get(source);
  if (known?.url === url) return known.promise;
  releaseCanvasImage(source);
  const entry = load(url, (error) => {
    if (!error) {
      version += 1;
      return;
    }
    releaseCanvasImage(source, entry);
    throw new Error(t('이미지 채우기를 읽지 못했습니다: ') + source.slice(0, 120), { cause: error });
  });
  entries.set(source, entry);
  return entry.promise;
}

/** Starts loading. `finished` runs once, with the error if there was one, and decides what becomes of it. */
function load(url: string, finished: (error?: unknown) => void): Entry {
  const image = new Image();
  // Pictures of other origins would otherwise make every canvas that shows them unreadable.
  image.crossOrigin = 'anonymous';
  image.src = url;
  let [cancel, callOff] = [() => {}, () => {}];
  const ended = new Promise<never>((_, reject) => {
    callOff = afterSeenTime(LOAD_TIMEOUT, () => reject(new Error('Image load timed out')));
    cancel = () => reject(new Error('Image released'));
  });
  const entry: Entry = {
    url,
    image,
    ready: false,
    cancel: () => cancel(),
    promise: Promise.race([imageLoaded(image), ended])
      .finally(callOff)
      .then(
        () => {
          entry.ready = true;
          finished();
        },
        (error: unknown) => finished(error),
      ),
  };
  return entry;
}

/** Drops a source's picture, unless another one has taken the place of the expected one. */
export function releaseCanvasImage(source: string, expected = entries.get(source)): void {
  if (!expected || entries.get(source) !== expected) return;
  entries.delete(source);
  version += 1;
  expected.cancel();
  if (!expected.ready) expected.image.removeAttribute('src');
}

/** The picture of a source, when it is ready to be drawn. */
export function canvasImage(source: string): HTMLImageElement | null {
  const entry = entries.get(source);
  return entry?.ready ? entry.image : null;
}

/** The address of a ready picture. */
export function canvasImageUrl(source: string): string | null {
  const entry = entries.get(source);
  return entry?.ready ? entry.url : null;
}

export function canvasImageSize(source: string): Size | null {
  const image = canvasImage(source);
  return image && { width: image.naturalWidth, height: image.naturalHeight };
}

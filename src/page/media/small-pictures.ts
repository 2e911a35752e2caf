/**
 * Small copies of large pictures, for wherever many are shown at once: the browser decodes a photo whole, which takes a hundred
 * megabytes and a good part of a second each time.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { isKnownMedia } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { dataUrl } from '../kit/data-url.ts';
import { mediaUrl } from './media-url.ts';
import type { CopyAnswer, CopyRequest } from './small-picture-worker.ts';
import workerAddress from './small-picture-worker.ts?worker&url';

/** Pixels that a picture may have to be shown as it is. */
const LARGE = 2 ** 20;
/** Twice that of the timeline's bars, for dense screens. */
const HEIGHT = 160;

/** By address. What can't be copied is shown as it is. */
const copies = new Map<string, string>();
const making = new Map<string, Promise<string>>();
const queue = createSerialQueue();
let worker: Worker | null = null;

type Picture = Pick<Layer, 'src' | 'dimensions'>;

/** The address that shows a picture in little; nothing while a copy has yet to be made. */
export function smallPicture({ src, dimensions }: Picture): string | undefined {
  const address = mediaUrl(src);
  // What the editor draws itself is no file, and drawn anew too often.
  const isLarge = isKnownMedia(src) && dimensions.width * dimensions.height > LARGE;
  return isLarge ? copies.get(address) : address;
}

/** Makes the copy that `smallPicture` gives from then on. */
export function makeSmallPicture({ src, dimensions: { width, height } }: Picture): Promise<string> {
  const address = mediaUrl(src);
  const started = making.get(address);
  if (started) return started;
  const size = { width: Math.max(1, Math.round((width / height) * HEIGHT)), height: HEIGHT };
  const copy = queue
    .run(() => drawCopy({ address, size }))
    .then(dataUrl)
    .catch(() => address)
    .then((picture) => {
      copies.set(address, picture);
      return picture;
    });
  making.set(address, copy);
  return copy;
}

/** To be called when a source is given free: its address leads nowhere from then on. */
export function forgetSmallPicture(address: string): void {
  copies.delete(address);
  making.delete(address);
}

function drawCopy(request: CopyRequest): Promise<Blob> {
  return new Promise((resolve, reject) => {
    worker ??= new Worker(workerAddress, { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<CopyAnswer>) => {
      if ('copy' in data) resolve(data.copy);
      else reject(new Error(data.error));
    };
    // One that has not loaded never answers.
    worker.onerror = (event) => {
      worker = null;
      reject(event);
    };
    worker.postMessage(request);
  });
}

/** The pictures that a frame's clips are drawn from, and what can be known of them before drawing. */

import type { FrameSource as SceneFrameSource } from '#core/frame/types.ts';
import type { Size } from '#core/records/project.ts';

/** Decoded pixels, row by row from the top. */
export interface RawFrame extends Size {
  data: Uint8Array | Uint8ClampedArray;
  /** The colour is multiplied by alpha, as it is where nothing is transparent: uploading takes a tenth of the time. */
  premultiplied?: boolean;
}

/** A decoder's frame: brightness, then two colour differences of half its size, each row by row from the top. */
export interface PlanarFrame extends Size {
  planes: Uint8Array<ArrayBuffer>;
  /** Quarter turns clockwise that make of the planes the picture whose size this is. */
  turns?: number;
  colorSpace: Pick<VideoColorSpace, 'matrix' | 'fullRange'>;
  /** What the decoder gave: copies of one frame show the same. */
  decoded?: object;
  /** As with a bitmap, the picture is gone afterwards: its memory serves a later frame. */
  close(): void;
}

export type FrameElement =
  | HTMLImageElement
  | HTMLCanvasElement
  | OffscreenCanvas
  | HTMLVideoElement
  | ImageBitmap
  | VideoFrame
  | RawFrame
  | PlanarFrame;

/** Clip id, or the id of a past copy, to its picture. */
export type FrameSource = SceneFrameSource<FrameElement>;
export type FrameSources = ReadonlyMap<string, FrameSource>;

export function isRawFrame(element: FrameElement): element is RawFrame {
  return 'data' in element;
}

export function isPlanarFrame(element: FrameElement): element is PlanarFrame {
  return 'planes' in element;
}

/** A decoded picture, which never changes. */
export function isFixed(element: FrameElement): boolean {
  return 'close' in element || isRawFrame(element);
}

/** An image element, whatever window it belongs to. */
export function isImage(element: FrameElement): element is HTMLImageElement {
  return 'naturalWidth' in element;
}

/** False while an image element loads or after it failed. */
export function isLoaded(element: FrameElement): boolean {
  return !isImage(element) || (element.complete && element.naturalWidth > 0);
}

/** False while a video element has no picture of its current time, and once a video's frame was closed. */
export function hasFrame(element: FrameElement): boolean {
  if ('displayWidth' in element) return element.displayWidth > 0;
  return !('readyState' in element) || element.readyState >= 2;
}

export function elementSize(element: FrameElement): Size {
  if ('videoWidth' in element) return atLeastOne(element.videoWidth, element.videoHeight);
  if ('displayWidth' in element) return atLeastOne(element.displayWidth, element.displayHeight);
  if (isImage(element)) {
    return atLeastOne(element.naturalWidth || element.width, element.naturalHeight || element.height);
  }
  return atLeastOne(element.width, element.height);
}

function atLeastOne(width: number, height: number): Size {
  return { width: width || 1, height: height || 1 };
}

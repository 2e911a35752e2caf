/** The clips' pictures on the GPU: uploaded once, shared by all nodes that show them, dropped when long unused. */
import { isSameSize, type Size } from '#core/base/geometry.ts';
import { blankCanvas, contextOf } from '../draw/canvas.ts';
import { createBreaks } from '../kit/next-frame.ts';
import type { Device } from './device.ts';
import {
  elementSize,
  type FrameElement,
  hasFrame,
  isFixed,
  isImage,
  isLoaded,
  isPlanarFrame,
  isRawFrame,
  type PlanarFrame,
} from './frame-source.ts';
import { createPlanarFrames, type Planes } from './planar-frames.ts';
import type { Texture } from './program.ts';

/** A picture as it was last uploaded; its element may have none at the moment. */
export interface ClipTexture {
  texture: Texture;
  size: Size;
  /** Its texture has no mipmaps of its own, as those of pictures do. */
  video: boolean;
  /** Of a video whose frames come as planes. The texture shows the frame only after their `convert`. */
  planes?: Planes | undefined;
}

interface Entry extends ClipTexture {
  element: FrameElement;
  uploaded: boolean;
  /** The address an image element was last uploaded from. */
  src?: string;
  /** With mipmaps; only pictures, since idle videos aren't kept. */
  bytes: number;
  /** The frame in which a video was last uploaded, and from what. */
  frame: number;
  from?: FrameElement;
  /** Orders the entries that aren't shown by when that began. */
  idleSince?: number;
}

export interface Textures {
  /** The texture of an element, uploaded where that is due. */
  get(id: string, element: FrameElement, video: boolean): ClipTexture;
  has(id: string): boolean;
  /** Uploads a picture that was decoded ahead of its first frame, with breaks. Tells whether it can be. */
  preload(id: string, image: HTMLImageElement, bitmap: ImageBitmap): Promise<boolean>;
  /** Begins a frame: each video may upload once more. */
  nextFrame(): void;
  /** Frees what isn't shown, the longest unused first, down to `retainBytes` of pictures. */
  trim(isShown: (id: string) => boolean, retainBytes: number): void;
  dispose(): void;
}

/** Pixels of a decoded picture that go to the GPU at a time: playback would stand still for a whole photo. */
const STRIP = 2 ** 20;

/** Four bytes a pixel and a third more for the mipmaps. */
function pictureBytes({ width, height }: Size): number {
  return Math.round((width * height * 16) / 3);
}

function dropPlanes(entry: Entry): void {
  entry.planes?.dispose();
  entry.planes = undefined;
}

export function createTextures(device: Device): Textures {
  const { gl } = device;
  const entries = new Map<string, Entry>();
  /** Pictures that are uploaded ahead of their first frame. */
  const arriving = new Map<string, { texture: Texture; finish(): void }>();
  const planarFrames = createPlanarFrames(device);
  let frame = 0;
  let idleSerial = 0;

  function remove(id: string): void {
    const entry = entries.get(id);
    if (!entry) return;
    dropPlanes(entry);
    device.discard(entry.texture);
    entries.delete(id);
  }

  function add(id: string, element: FrameElement, video: boolean): Entry {
    remove(id);
    const texture = device.createTexture(video ? 'linear' : 'trilinear');
    const entry: Entry = {
      element,
      video,
      texture,
      uploaded: false,
      frame: -1,
      size: { width: 1, height: 1 },
      bytes: 0,
    };
    entries.set(id, entry);
    return entry;
  }

  const fits = ({ width, height }: Size) => Math.max(width, height) <= device.maxSize;

  /** A panorama may be longer than any texture: a smaller copy stands in for it. */
  function fitting(element: FrameElement): FrameElement {
    const size = elementSize(element);
    if (fits(size) || isRawFrame(element) || isPlanarFrame(element)) return element;
    const scale = device.finest(size);
    const copy = blankCanvas(Math.ceil(size.width * scale), Math.ceil(size.height * scale));
    const context = contextOf(copy);
    context.imageSmoothingQuality = 'high';
    context.drawImage(element, 0, 0, copy.width, copy.height);
    return copy;
  }

  function upload(entry: Entry): void {
    const element = fitting(entry.element);
    const size = elementSize(element);
    if (
      !isPlanarFrame(element) ||
      !isSameSize(size, entry.size) ||
      (element.turns ?? 0) !== entry.planes?.turns
    ) {
      dropPlanes(entry);
    }
    if (isPlanarFrame(element)) {
      entry.planes ??= planarFrames.create(element, entry.texture);
      entry.planes.upload(element);
    } else {
      uploadPixels(element, entry.texture);
    }
    entry.uploaded = true;
    entry.frame = frame;
    entry.from = entry.element;
    entry.size = size;
    if (entry.video) return;
    entry.planes?.convert();
    dropPlanes(entry);
    device.write(entry.texture, () => gl.generateMipmap(gl.TEXTURE_2D));
    entry.bytes = pictureBytes(entry.size);
  }

  function uploadPixels(element: Exclude<FrameElement, PlanarFrame>, texture: Texture): void {
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, !(isRawFrame(element) && element.premultiplied));
    try {
      if (isRawFrame(element)) {
        const { width, height, data } = element;
        const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
        device.write(texture, () =>
          gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, bytes),
        );
      } else {
        device.write(texture, () =>
          gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, element),
        );
      }
    } finally {
      gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    }
  }

  /** One strip at each step. The bitmap's colour is already multiplied by its alpha; no unpacking option applies to that. */
  function* uploadStrips(bitmap: ImageBitmap, texture: Texture): Generator<void> {
    const { width, height } = bitmap;
    const format = [gl.RGBA, gl.UNSIGNED_BYTE] as const;
    device.write(texture, () => gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, ...format, null));
    const rows = Math.ceil(STRIP / width);
    for (let top = 0; top < height; top += rows) {
      device.write(texture, () => {
        gl.pixelStorei(gl.UNPACK_SKIP_ROWS, top);
        gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, top, width, Math.min(rows, height - top), ...format, bitmap);
        gl.pixelStorei(gl.UNPACK_SKIP_ROWS, 0);
      });
      yield;
    }
    device.write(texture, () => gl.generateMipmap(gl.TEXTURE_2D));
  }

  /** An image element that was given another address is uploaded again once that has loaded. */
  function noteAddress(entry: Entry): void {
    const { element } = entry;
    if (!isImage(element) || element.src === entry.src || !isLoaded(element)) return;
    if (entry.src !== undefined) entry.uploaded = false;
    entry.src = element.src;
  }

  return {
    get(id, element, video) {
      // The frame that shows it has come earlier.
      arriving.get(id)?.finish();
      let entry = entries.get(id);
      // The last picture stays until the next one has loaded.
      if (entry?.uploaded && !video && !isLoaded(element)) return entry;
      if (entry && entry.element !== element && entry.video && video) {
        // A proxy and its original take turns: the last frame stays until the new element has one.
        entry.element = element;
      }
      if (!entry || entry.element !== element) entry = add(id, element, video);
      noteAddress(entry);
      const isNew = entry.from !== element || !isFixed(element);
      const due = video ? entry.frame !== frame && isNew && hasFrame(element) : !entry.uploaded;
      if (due) upload(entry);
      return entry;
    },
    has: (id) => entries.get(id)?.uploaded ?? false,
    async preload(id, image, bitmap) {
      if (arriving.has(id)) return true;
      if (entries.get(id)?.uploaded || !isLoaded(image) || !fits(bitmap)) return false;
      const { src } = image;
      const texture = device.createTexture('trilinear');
      const strips = uploadStrips(bitmap, texture);
      const finish = () => {
        arriving.delete(id);
        if (image.src !== src) return device.discard(texture);
        for (const _ of strips);
        remove(id);
        const size = elementSize(image);
        const bytes = pictureBytes(size);
        const uploaded = { uploaded: true, frame: -1, idleSince: ++idleSerial };
        entries.set(id, { element: image, video: false, src, texture, size, bytes, ...uploaded });
      };
      const own = { texture, finish };
      arriving.set(id, own);
      const breathe = createBreaks();
      while (arriving.get(id) === own) {
        if (strips.next().done) finish();
        else await breathe();
      }
      return true;
    },
    nextFrame() {
      frame++;
    },
    trim(isShown, retainBytes) {
      const idle: [id: string, entry: Entry & { idleSince: number }][] = [];
      for (const [id, entry] of entries) {
        if (isShown(id)) {
          entry.idleSince = undefined;
        } else if (entry.video || !entry.uploaded || retainBytes <= 0) {
          remove(id);
        } else {
          entry.idleSince ??= ++idleSerial;
          idle.push([id, entry as Entry & { idleSince: number }]);
        }
      }
      let total = idle.reduce((sum, [, entry]) => sum + entry.bytes, 0);
      idle.sort(([, a], [, b]) => a.idleSince - b.idleSince);
      for (const [id, { bytes }] of idle) {
        if (total <= retainBytes) break;
        remove(id);
        total -= bytes;
      }
    },
    dispose() {
      for (const { texture } of arriving.values()) device.discard(texture);
      arriving.clear();
      for (const id of [...entries.keys()]) remove(id);
      planarFrames.dispose();
    },
  };
}

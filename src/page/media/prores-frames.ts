/** What goes into the ProRes encoder, and what comes out of it. */

/**
 * Cuts a run of ProRes frames apart. Each begins with its own size in 32 bits and "icpf";
 * fewer than 8 bytes at the end are no frame.
 */
export function splitProresFrames(bytes: Uint8Array<ArrayBuffer>, failure: string): ArrayBuffer[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const icpf = 0x69637066;
  const frames: ArrayBuffer[] = [];
  for (let at = 0; at + 8 <= bytes.length; ) {
    const size = view.getUint32(at);
    if (size < 8 || at + size > bytes.length || view.getUint32(at + 4) !== icpf) throw new Error(failure);
    frames.push(bytes.slice(at, at + size).buffer);
    at += size;
  }
  return frames;
}

/** Turns frames that were read from a canvas into straight RGBA with rows from the top, in place. */
export function straightenFrames(rgba: Uint8Array, width: number, height: number): void {
  const stride = width * 4;
  const kept = new Uint8Array(stride);
  for (let first = 0; first < rgba.length; first += stride * height) {
    let [top, bottom] = [first, first + stride * (height - 1)];
    for (; top < bottom; top += stride, bottom -= stride) {
      kept.set(rgba.subarray(top, top + stride));
      rgba.copyWithin(top, bottom, bottom + stride);
      rgba.set(kept, bottom);
    }
  }
  for (let at = 3; at < rgba.length; at += 4) {
    const alpha = rgba[at]!;
    if (alpha === 0 || alpha === 255) continue;
    for (let channel = at - 3; channel < at; channel++) {
      rgba[channel] = Math.min(255, Math.round((rgba[channel]! * 255) / alpha));
    }
  }
}

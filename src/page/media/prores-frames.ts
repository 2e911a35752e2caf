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

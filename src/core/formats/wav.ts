/** WAV files of 16-bit samples; past 4 GB in the RF64 form. */
import type { AudioChunk } from '../sound/types.ts';

const MAX_SIZE = 0xffffffff;
const RIFF_HEAD = 44;
const RF64_HEAD = 80;

/** The head of a file in which `frames` samples a channel follow. */
export function wavHeader(frames: number, rate = 48_000, channels = 2): Uint8Array<ArrayBuffer> {
  const size = frames * channels * 2;
  const isLong = size + RIFF_HEAD - 8 > MAX_SIZE;
  const head = new Uint8Array(isLong ? RF64_HEAD : RIFF_HEAD);
  const view = new DataView(head.buffer);
  let at = 0;
  const tag = (name: string) => {
    for (const character of name) view.setUint8(at++, character.charCodeAt(0));
  };
  const number = (value: number, bytes: 2 | 4 | 8) => {
    if (bytes === 2) view.setUint16(at, value, true);
    else if (bytes === 4) view.setUint32(at, value, true);
    else view.setBigUint64(at, BigInt(value), true);
    at += bytes;
  };

  tag(isLong ? 'RF64' : 'RIFF');
  number(isLong ? MAX_SIZE : size + RIFF_HEAD - 8, 4);
  tag('WAVE');
  if (isLong) {
    // The real sizes, and an empty table of further ones.
    tag('ds64');
    number(28, 4);
    number(size + RF64_HEAD - 8, 8);
    number(size, 8);
    number(frames, 8);
    number(0, 4);
  }
  tag('fmt ');
  number(16, 4);
  number(1, 2);
  number(channels, 2);
  number(rate, 4);
  number(rate * channels * 2, 4);
  number(channels * 2, 2);
  number(16, 2);
  tag('data');
  number(isLong ? MAX_SIZE : size, 4);
  return head;
}

/** A whole file of one chunk. */
export function wavBytes({ pcm, rate, channels }: AudioChunk): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(RIFF_HEAD + pcm.byteLength);
  file.set(wavHeader(pcm.length / channels, rate, channels));
  file.set(new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength), RIFF_HEAD);
  return file;
}

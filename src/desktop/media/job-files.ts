/** What the FFmpeg command lines of all local media jobs have in common. */
import { access, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { randomHex } from '../system/digest.ts';

const FORMATS = 'mov,matroska,webm,wav,mp3,aac,ogg,flac,image2,png_pipe,jpeg_pipe,webp_pipe,gif,avi';
const RECORDED = /\.(?:m?ts|m2ts|mpe?g|vob|wmv|asf|flv)$/i;

/**
 * FFmpeg reads only local files, and only of these kinds, whatever a file names inside. Those of camcorders and older recorders are
 * read only where a file is called so.
 */
export function mediaInputArgs(file: string): string[] {
  const formats = RECORDED.test(file) ? `${FORMATS},mpegts,mpeg,asf,flv` : FORMATS;
  // A picture called "a%d.png" would stand for a1.png and all that follow.
  const isPattern = /%.*\.(?:png|jpe?g|webp|bmp|avif|svg)$/i.test(file);
  const one = isPattern ? ['-f', 'image2', '-pattern_type', 'none'] : [];
  return ['-protocol_whitelist', 'file,pipe', '-format_whitelist', formats, ...one, '-i', file];
}

export const exists = (file: string) =>
  access(file).then(
    () => true,
    () => false,
  );

/** A job's result: the file of an earlier run, or what `make` writes. Nothing half done gets its name. */
export async function resultFile(
  { folder }: { folder: string },
  name: string,
  make: (temporary: string) => Promise<void>,
  isSound: (file: string) => Promise<boolean> = exists,
): Promise<string> {
  const result = join(folder, name);
  if (await isSound(result)) return result;
  const temporary = join(folder, `${randomHex(6)}-${name}`);
  try {
    await make(temporary);
    await rename(temporary, result);
    return result;
  } finally {
    await rm(temporary, { force: true });
  }
}

/**
 * Stretches of sound that were decoded for mixes and exports. They stay, since the next one may ask for them again, but an hour takes
 * some 700 MB: on a full disk they go before a save or an export fails.
 */
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

export const DECODED_SOUND = 'audio.pcm';

/** Somebody may be about to read the last ones. */
const KEPT = 16;

/** Tells whether there was anything to let go. */
export async function dropDecodedSound(cache: string): Promise<boolean> {
  const media = join(cache, 'media');
  const names = await readdir(media).catch(() => []);
  const found = await Promise.all(
    names.map(async (name) => {
      const file = join(media, name, DECODED_SOUND);
      const info = await stat(file).catch(() => null);
      return info ? [{ file, madeAt: info.mtimeMs }] : [];
    }),
  );
  const oldest = found
    .flat()
    .sort((one, other) => other.madeAt - one.madeAt)
    .slice(KEPT);
  const dropped = await Promise.allSettled(oldest.map(({ file }) => rm(file)));
  return dropped.some(({ status }) => status === 'fulfilled');
}

/** Makes a picture, film or sound that takes the place of one that is lost. */
import { type LostMedium, standInRecipe } from '#core/media/stand-in.ts';
import { mediaExec } from './run-ffmpeg.ts';

/** `target` lacks its extension. Resolves with the file. */
export async function makeStandIn(program: string, target: string, lost: LostMedium): Promise<string> {
  const { extension, args } = standInRecipe(lost);
  const file = `${target}.${extension}`;
  const { code, log } = await mediaExec(program, ['-hide_banner', '-y', ...args, file]);
  if (code !== 0) throw new Error(`No stand-in for lost media: ${log.slice(-300)}`);
  return file;
}

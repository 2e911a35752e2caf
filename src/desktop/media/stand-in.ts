/** Makes a picture, film or sound that takes the place of one that is lost, as large and as long as that was. */
import type { Size } from '#core/records/project.ts';
import { mediaExec } from './run-ffmpeg.ts';

export interface LostMedium {
  /** The MIME type of what is lost. */
  type: string;
  size?: Size;
  /** Seconds. */
  duration?: number;
}

const USUAL_SIZE: Size = { width: 1280, height: 720 };
const USUAL_SECONDS = 10;

const even = (side: number) => Math.max(2, 2 * Math.round(side / 2));
const source = (description: string) => ['-f', 'lavfi', '-i', description];
const SILENCE = 'anullsrc=r=48000:cl=stereo';

/** What the file's name ends in, and how FFmpeg makes it: colour bars, and silence. */
function recipe({ type, size = USUAL_SIZE, duration = USUAL_SECONDS }: LostMedium) {
  const bars = `smptehdbars=s=${even(size.width)}x${even(size.height)}:r=1`;
  const sound = ['-c:a', 'aac', '-t', `${duration}`];
  if (type.startsWith('audio/')) return { extension: 'm4a', args: [...source(SILENCE), ...sound] };
  if (!type.startsWith('video/')) return { extension: 'png', args: [...source(bars), '-frames:v', '1'] };
  const picture = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  return { extension: 'mp4', args: [...source(bars), ...source(SILENCE), ...picture, ...sound] };
}

/** `target` lacks its extension. Resolves with the file. */
export async function makeStandIn(program: string, target: string, lost: LostMedium): Promise<string> {
  const { extension, args } = recipe(lost);
  const file = `${target}.${extension}`;
  const { code, log } = await mediaExec(program, ['-hide_banner', '-y', ...args, file]);
  if (code !== 0) throw new Error(`No stand-in for lost media: ${log.slice(-300)}`);
  return file;
}

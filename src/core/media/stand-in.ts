/** How FFmpeg makes what takes the place of a lost picture, film or sound: colour bars and silence, as large and as long. */
import type { Size } from '../base/geometry.ts';

export interface LostMedium {
  /** The MIME type of what is lost. */
  type: string;
  size?: Size | undefined;
  /** Seconds. */
  duration?: number | undefined;
}

const USUAL_SIZE: Size = { width: 1280, height: 720 };
const USUAL_SECONDS = 10;

const even = (side: number) => Math.max(2, 2 * Math.round(side / 2));
const source = (description: string) => ['-f', 'lavfi', '-i', description];
const SILENCE = 'anullsrc=r=48000:cl=stereo';

/** `args` lack the file, whose name ends in the extension. */
export function standInRecipe({ type, size = USUAL_SIZE, duration = USUAL_SECONDS }: LostMedium): {
  extension: 'm4a' | 'png' | 'mp4';
  args: string[];
} {
  const bars = `smptehdbars=s=${even(size.width)}x${even(size.height)}:r=1`;
  const sound = ['-c:a', 'aac', '-t', `${duration}`];
  if (type.startsWith('audio/')) return { extension: 'm4a', args: [...source(SILENCE), ...sound] };
  if (!type.startsWith('video/')) return { extension: 'png', args: [...source(bars), '-frames:v', '1'] };
  const picture = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  return { extension: 'mp4', args: [...source(bars), ...source(SILENCE), ...picture, ...sound] };
}

/** How many bits a second an MP4 film gets, and how large it will be. */
import type { Project } from '../records/project.ts';

export type Mp4Quality = 'standard' | 'high' | 'maximum';

/** Bits a pixel of each picture, between bounds. */
const PRESETS = new Map<string, { bits: number; least: number; most: number }>([
  ['standard', { bits: 0.12, least: 2_000_000, most: 40_000_000 }],
  ['high', { bits: 0.3, least: 6_000_000, most: 120_000_000 }],
  ['maximum', { bits: 0.4, least: 8_000_000, most: 200_000_000 }],
]);

const SOUND_BITRATE = 192_000;

export function mp4Bitrate(width: number, height: number, fps: number, quality: Mp4Quality = 'high'): number {
  const preset = PRESETS.get(quality);
  if (!preset) throw new RangeError(`Unknown MP4 quality: ${quality}`);
  const pixels = (width & ~1) * (height & ~1);
  return Math.round(Math.min(preset.most, Math.max(preset.least, pixels * fps * preset.bits)));
}

/** How large a film of so many frames gets. */
export function estimateMp4(
  { width, height, fps }: Pick<Project, 'width' | 'height' | 'fps'>,
  frames: number,
  { quality = 'high', hasAudio = false }: { quality?: Mp4Quality; hasAudio?: boolean } = {},
): { bitrate: number; bytes: number } {
  const bitrate = mp4Bitrate(width, height, fps, quality);
  return { bitrate, bytes: ((bitrate + (hasAudio ? SOUND_BITRATE : 0)) * frames) / fps / 8 };
}

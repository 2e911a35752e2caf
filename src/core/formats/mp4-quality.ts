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

/** The frames of a project that an export writes: `first`, and how many. Of the shortest range it is the nearest one. */
export function exportedFrames(project: Pick<Project, 'fps' | 'durationInFrames' | 'output'>): {
  first: number;
  count: number;
} {
  const { fps, durationInFrames, output } = project;
  const first = Math.min(Math.round((output?.start ?? 0) * fps), durationInFrames - 1);
  const end = Math.round((output?.end ?? durationInFrames / fps) * fps);
  return { first, count: Math.max(1, end - first) };
}

export function estimateMp4(
  project: Pick<Project, 'width' | 'height' | 'fps' | 'durationInFrames' | 'output'>,
  { quality = 'high', hasAudio = false }: { quality?: Mp4Quality; hasAudio?: boolean } = {},
): { bitrate: number; duration: number; bytes: number } {
  const { width, height, fps } = project;
  const bitrate = mp4Bitrate(width, height, fps, quality);
  const duration = exportedFrames(project).count / fps;
  return { bitrate, duration, bytes: ((bitrate + (hasAudio ? SOUND_BITRATE : 0)) * duration) / 8 };
}

/** Which clips show a picture or film whose alpha channel gives it an outline. */

import { mediaType } from '../media/media-store.ts';
import type { Layer } from '../records/project.ts';
import { showsMedia } from './clips.ts';
import { isAudioSource } from './playback.ts';

export function isStaticPng(clip: Layer | null | undefined): boolean {
  if (!clip || clip.video || !showsMedia(clip)) return false;
  const { src } = clip;
  if (src.startsWith('data:')) return /^data:image\/png[;,]/.test(src);
  return /\.png(?:[?#]|$)/i.test(src) || mediaType(src) === 'image/png';
}

/** Any film may have transparent parts. */
export function isAlphaVideo(clip: Layer | null | undefined): boolean {
  return Boolean(clip?.video) && showsMedia(clip!) && !isAudioSource(clip!.src);
}

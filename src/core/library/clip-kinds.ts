/** Which clips show a picture or film of their own that has an outline. */
import { isAudioSource } from '../clips/playback.ts';
import { mediaType } from '../media/media-store.ts';
import type { Layer } from '../records/project.ts';

const hasOwnContent = (clip: Layer) =>
  Boolean(clip.text || clip.shape || clip.group || clip.lamp || clip.focus);

export function isStaticPng(clip: Layer | null | undefined): boolean {
  if (!clip || clip.video || hasOwnContent(clip)) return false;
  const { src } = clip;
  if (src.startsWith('data:')) return /^data:image\/png[;,]/.test(src);
  return /\.png(?:[?#]|$)/i.test(src) || mediaType(src) === 'image/png';
}

/** Any film may have transparent parts. */
export function isAlphaVideo(clip: Layer | null | undefined): boolean {
  return Boolean(clip?.video) && !hasOwnContent(clip!) && !isAudioSource(clip!.src);
}

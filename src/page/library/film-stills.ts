/** Pictures of the library's films that came without one, as those of a package do that was saved on the desktop. */
import { isAudioSource } from '#core/clips/playback.ts';
import { isRemote } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { frameThumbnail } from '../media/filmstrip.ts';
import { mediaUrl } from '../media/media-url.ts';
import { whenShown } from '../session/first-show.ts';
import { panels } from '../session/panels.ts';

/** By address; empty until it is there. */
const stills = new Map<string, string>();

/** The library is drawn again once a picture is there. The project's service makes those of the films that it has. */
export function filmStill({ src, video }: Asset): string {
  if (!video || isAudioSource(src) || isRemote(src)) return '';
  const address = mediaUrl(src);
  const known = stills.get(address);
  if (known === undefined) {
    stills.set(address, '');
    void makeStill(address, video.alpha === true);
  }
  return known ?? '';
}

async function makeStill(address: string, alpha: boolean): Promise<void> {
  await whenShown();
  const still = await frameThumbnail(address, 0, { alpha }).catch(() => null);
  if (!still) return;
  stills.set(address, still);
  panels.library?.scheduleRefresh();
}

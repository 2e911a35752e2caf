/** Files that have come back, or are whole again, while the project is open. Undo steps from before still have their stand-ins. */
import { withoutSilence } from '#core/agent/clip-media.ts';
import { onMediaRelease, soundOf } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { playInstead } from '../files/played-instead.ts';
import type { Bridge } from './bridge.ts';
import { everyStandIn, isStandIn } from './damaged-media.ts';
import { nameAnew } from './history-text.ts';
import { notePaths } from './load-project.ts';
import { bridgeMedia } from './media.ts';
import type { MediaRecord } from './media-cache.ts';

/** By the stand-in that was there. */
const returned = new Map<string, MediaRecord>();
onMediaRelease((source) => returned.delete(source));

/** Unless another stand-in takes its place, which goes on waiting for the file. */
export function giveBack(standIn: string, media: MediaRecord): void {
  if (!isStandIn(media.src)) returned.set(standIn, media);
}

/** Looks among what the service has taken in anew since the project was opened. */
export async function findReturned(b: Bridge): Promise<void> {
  const renewed = new Map(Object.entries(b.info.renewedMedia ?? {}));
  for (const standIn of everyStandIn()) {
    const was = b.paths.get(standIn);
    let path = was;
    while (path !== undefined && renewed.has(path)) path = renewed.get(path);
    if (was === undefined || path === undefined || path === was) continue;
    const media = await bridgeMedia(b.client, { src: path }, { cache: b, interactive: false }).catch(
      () => null,
    );
    if (!media) continue;
    nameAnew(b, was, path);
    notePaths(b, media, path);
    giveBack(standIn, media);
  }
}

/** Shows them in an undo step that is about to go live. */
export function fillReturned(project: Project): void {
  if (!returned.size) return;
  for (const [standIn, media] of returned) playInstead(project, [standIn], media);
  const silent = [...returned.values()].filter(({ video }) => video && !video.hasAudio);
  Object.assign(
    project,
    silent.reduce((left, { src }) => withoutSilence(left, { film: src, sound: soundOf(src)! }), project),
  );
}

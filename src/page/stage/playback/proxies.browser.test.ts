/*
 * Registers one numbered film both as a clip's source and as its fast-seeking copy, then moves the
 * playhead and polls what the stage would draw. The film is made to look unloaded, so
 * `stageSources` can only turn to the copy, and does so once a seek of the copy has ended.
 */
import { afterAll, expect, test } from 'vitest';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { setProxyUrl } from '../../media/proxy.ts';
import { numberedFilm } from '../../media/testing/numbered-film.ts';
import { seekTo } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { clip, openProject } from '../../session/testing.ts';
import { stageSources } from '../preview.ts';
import { putStageIntoPage } from '../testing.ts';
import { installClipMedia } from './clip-media.ts';

afterAll(() => forgetMedia([]));

test('a copy that seeks fast stands in for its film only once it is where the playhead is', async () => {
  putStageIntoPage();
  installClipMedia();
  const file = await numberedFilm({ frames: 60, fps: '30' });
  const src = registerMedia(file);
  setProxyUrl(src, URL.createObjectURL(file));
  const video = { duration: 2, start: 0, end: 2, speed: 1, fps: 30 } as Layer['video'];
  openProject([clip('a', 0, 2, { src, video })], {}, { ...panels });
  const { image, proxy } = session.views.get('a')!;
  // The film itself takes its time.
  Object.defineProperty(image, 'readyState', { get: () => 0 });

  const seen = new Set<number>();
  seekTo(45);
  await expect
    .poll(
      () => {
        const { element } = stageSources().get('a')!;
        // Until then the film itself is the element, and nothing is noted.
        if (element === proxy) seen.add(Math.round(proxy!.currentTime * 30));
        return seen.size;
      },
      { interval: 5 },
    )
    .toBeGreaterThan(0);
  // Polling ends at the first sighting: 1.5 s × 30 is 45, while a copy shown at its beginning
  // would leave a number near 0.
  expect([...seen]).toEqual([45]);
});

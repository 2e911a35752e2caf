/*
 * Checks that 120 films wait while the tab is hidden and playback is refused, and that they all
 * load once it is shown.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { loadUnseen, loadVideo } from './film-loading.ts';
import { numberedFilm } from './testing/numbered-film.ts';
import { createVideo, releaseVideo } from './video-lifecycle.ts';

afterEach(() => vi.restoreAllMocks());

test('where a browser loads nothing unseen, films wait and say so; then all come, however many', async () => {
  setLocale('ko');
  const film = await numberedFilm({ frames: 3, fps: '10' });
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const say = vi.fn();
  void loadUnseen(say);
  const videos = Array.from({ length: 120 }, createVideo);
  const loading = videos.map((video) => loadVideo(video, URL.createObjectURL(film)));
  await vi.waitUntil(() => say.mock.calls.length, { timeout: 20_000 });
  expect(say).toHaveBeenCalledWith('이 탭을 열면 영상을 이어서 읽습니다.');
  // Waiting films must not have been given an address yet.
  expect(videos.some((video) => video.hasAttribute('src'))).toBe(false);

  hidden.mockReturnValue(false);
  // Changing the mocked value fires no event, so the page's return is announced by hand.
  document.dispatchEvent(new Event('visibilitychange'));
  await Promise.all(loading);
  // The width stays 0 until a video knows its film's size.
  expect(videos.map(({ videoWidth }) => videoWidth)).not.toContain(0);
  for (const video of videos) releaseVideo(video);
});

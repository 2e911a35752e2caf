/** Copies of films that seek fast, shown while the playhead is dragged. */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import type { Layer } from '#core/records/project.ts';
import { byId } from '../../kit/elements.ts';
import { FIRST_PICTURE } from '../../media/decode.ts';
import { proxyUrl, requestProxy, setProxyUrl, wantsProxy } from '../../media/proxy.ts';
import { createVideo } from '../../media/video-lifecycle.ts';
import { whenShown } from '../../session/first-show.ts';
import { schedulePreview } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';

/**
 * Loads the copy of a film that the playhead is near, if there is one. Only then it gets an element: hundreds of them would be made
 * anew with each cut.
 */
export function loadProxy(view: StageView, clip: Layer): void {
  const url = isAudioSource(clip.src) ? null : proxyUrl(clip.src);
  if (!url) return;
  view.proxy ??= createProxy(view);
  if (view.proxy.hasAttribute('src')) return;
  view.proxy.preload = 'auto';
  view.proxy.src = url;
}

function createProxy(view: StageView): HTMLVideoElement {
  const proxy = createVideo();
  // It stands at its beginning, which nobody has asked to see.
  proxy.addEventListener('loadeddata', () => {
    proxy.currentTime = view.target || FIRST_PICTURE;
  });
  proxy.addEventListener('seeked', () => {
    view.framed = true;
    schedulePreview();
  });
  return proxy;
}

/** Asks for every copy that is still missing. Making them would hold up the first picture of a project. */
export async function queueProxies(): Promise<void> {
  await whenShown();
  for (const clip of session.state.layers) {
    const { src, video } = clip;
    if (!video || video.alpha || isAudioSource(src) || proxyUrl(src)) continue;
    const adapter = localMediaFor(src);
    if (adapter?.scrub) void requestServiceCopy(src, adapter.scrub);
    else if (wantsProxy(clip)) {
      const onEnd = () => proxyStatus('');
      requestProxy(src, { onProgress: showProgress, onReady: onEnd, onFailed: onEnd });
    }
  }
}

function showProgress(fraction: number, phase: 'download' | 'encode'): void {
  const percent = Math.round(fraction * 100);
  proxyStatus(
    phase === 'download'
      ? t('변환 엔진 내려받는 중 {0}% (처음 한 번만)', percent)
      : t('스크럽 최적화 중… {0}%', percent),
  );
}

export function proxyStatus(text: string): void {
  const element = byId('proxyStatus');
  if (!element) return;
  element.textContent = text;
  element.hidden = !text;
}

/** Sources whose copy the project service was asked for and hasn't answered yet. */
const asked = new Set<string>();

/** A streamed film is never encoded in the page, which would have to fetch it whole. */
async function requestServiceCopy(src: string, scrub: NonNullable<LocalAdapter['scrub']>): Promise<void> {
  if (asked.has(src)) return;
  asked.add(src);
  try {
    const copy = await scrub();
    if (copy && 'url' in copy && copy.url) setProxyUrl(src, copy.url);
  } catch {
    // Scrubbing goes on with the film itself.
  } finally {
    asked.delete(src);
  }
}

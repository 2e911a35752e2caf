/** Copies of films that seek fast, shown while the playhead is dragged. */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import type { Layer } from '#core/records/project.ts';
import { byId } from '../../kit/elements.ts';
import { FIRST_PICTURE } from '../../media/decode.ts';
import { proxyUrl, requestProxy, setProxyUrl, wantsProxy } from '../../media/proxy.ts';
import { whenShown } from '../../session/first-show.ts';
import { schedulePreview } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';

/** Gives a film's view the element of its copy. The copy loads when the playhead is first dragged over it. */
export function attachProxy(view: StageView, clip: Layer): void {
  const url = proxyUrl(clip.src);
  if (!url || view.proxy || !clip.video || isAudioSource(clip.src)) return;
  const proxy = document.createElement('video');
  proxy.crossOrigin = 'anonymous';
  proxy.muted = true;
  proxy.playsInline = true;
  proxy.preload = 'none';
  // It stands at its beginning, which nobody has asked to see.
  proxy.addEventListener('loadeddata', () => {
    proxy.currentTime = view.target || FIRST_PICTURE;
  });
  proxy.addEventListener('seeked', () => {
    view.framed = true;
    schedulePreview();
  });
  view.proxySrc = url;
  view.proxy = proxy;
}

function attachAll(src?: string): void {
  for (const clip of session.state.layers) {
    const view = session.views.get(clip.id);
    if (view && (src === undefined || clip.src === src)) attachProxy(view, clip);
  }
  schedulePreview();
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
      const [onReady, onFailed] = [() => showReady(), () => proxyStatus('')];
      requestProxy(src, { onProgress: showProgress, onReady, onFailed });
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

function showReady(): void {
  proxyStatus('');
  attachAll();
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
    if (copy && 'url' in copy && copy.url) {
      setProxyUrl(src, copy.url);
      attachAll(src);
    }
  } catch {
    // Scrubbing goes on with the film itself.
  } finally {
    asked.delete(src);
  }
}

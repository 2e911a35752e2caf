/**
 * Scrub copies: small films in which each picture stands alone, so that a seek costs one picture.
 * They serve paused scrubbing only; playback and exports use the source.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { parseProbe } from '#core/media/engine-probe.ts';
import { isRemote, sourceBlob, whenReleased } from '#core/media/media-store.ts';
import { scrubArgs } from '#core/media/picture-filters.ts';
import type { Layer } from '#core/records/project.ts';
import { startDedicatedEngine } from './engine.ts';
import { onNewContent } from './kept-files.ts';
import { removeWithMedia } from './private-disk.ts';

/** Smaller films seek fast enough. */
const WIDE = 640;

interface Proxy {
  url?: string;
  failed?: true;
}

export interface ProxyOptions {
  onProgress?: ((fraction: number, phase: 'download' | 'encode') => void) | undefined;
  onReady?: ((source: string, url: string) => void) | undefined;
  onFailed?: (() => void) | undefined;
}

/** A source stays here once it was asked for, so that each gets one attempt. */
const proxies = new Map<string, Proxy>();
onNewContent((source) => proxies.delete(source));
const building = createSerialQueue();

export function proxyUrl(source: string): string | null {
  return proxies.get(source)?.url ?? null;
}

/** Records a scrub copy that was made elsewhere. */
export function setProxyUrl(source: string, url: string): void {
  if (source && url && proxies.get(source)?.url !== url) proxies.set(source, { url });
}

/** A copy has no transparency, and a streamed file would have to be fetched whole. */
export function wantsProxy(clip: Pick<Layer, 'src'> & Partial<Pick<Layer, 'video' | 'dimensions'>>): boolean {
  const { src, video, dimensions } = clip;
  if (!video || video.alpha || !dimensions || isRemote(src)) return false;
  return Math.max(dimensions.width, dimensions.height) > WIDE;
}

export function requestProxy(source: string, options: ProxyOptions = {}): void {
  if (proxies.has(source)) return;
  const proxy: Proxy = {};
  proxies.set(source, proxy);
  void building.run(async () => {
    try {
      const copy = await buildProxy(source, options);
      const url = URL.createObjectURL(copy);
      proxy.url = url;
      removeWithMedia(copy, [source]);
      whenReleased([source], () => {
        URL.revokeObjectURL(url);
        proxies.delete(source);
      });
      options.onReady?.(source, proxy.url);
    } catch (error) {
      proxy.failed = true;
      console.warn('Scrub proxy unavailable; scrubbing uses the original.', error);
      options.onFailed?.();
    }
  });
}

async function buildProxy(source: string, { onProgress }: ProxyOptions): Promise<Blob> {
  const data = await sourceBlob(source);
  const name = data.type === 'video/webm' ? 'in.webm' : 'in.mp4';
  const engine = await startDedicatedEngine((loaded, total) =>
    onProgress?.(total ? loaded / total : 0, 'download'),
  );
  try {
    const input = ['-hide_banner', '-i', name];
    const { video } = parseProbe(
      (await engine.call({ type: 'run', files: [{ name, data }], args: input })).log,
    );
    if (!video) throw new Error('No video stream');
    const args = [...input, ...scrubArgs(video), 'out.mp4'];
    const { code, outputs, log } = await engine.call(
      { type: 'run', files: [{ name, data }], args, outputs: ['out.mp4'], disk: true },
      [],
      (fraction) => onProgress?.(fraction, 'encode'),
    );
    const made = outputs['out.mp4'];
    if (code !== 0 || !made) throw new Error(log.slice(-3).join(' '));
    return made instanceof Blob ? made : new Blob([made], { type: 'video/mp4' });
  } finally {
    engine.terminate();
  }
}

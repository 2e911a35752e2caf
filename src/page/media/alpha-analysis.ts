/** Finds the outlines of clips' pictures, in a worker as long as there is one, and shares every result. */

import {
  type AlphaAnalysis,
  alphaChannel,
  alphaGeometry,
  cachedContour,
  forgetOutlines,
  rememberAlpha,
  rememberContour,
} from '#core/clips/alpha-geometry.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { nextTask } from '../kit/next-frame.ts';
import type { TraceAnswer, TraceRequest } from './alpha-worker.ts';
import workerAddress from './alpha-worker.ts?worker&url';
import { onNewContent } from './kept-files.ts';
import { mediaUrl } from './media-url.ts';

const MAX_PIXELS = 32 * 1024 * 1024;
const DEFAULT_THRESHOLD = 8;

interface Caller {
  resolve(analysis: AlphaAnalysis): void;
  reject(error: Error): void;
}

/** Undefined before the first analysis, null once there is none any more. It is never started again. */
let worker: Worker | null | undefined;
let requests = 0;
const callers = new Map<number, Caller>();

function startedWorker(): Worker | null {
  if (worker !== undefined) return worker;
  try {
    worker = new Worker(workerAddress, { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<TraceAnswer>) => {
      const caller = callers.get(data.id);
      callers.delete(data.id);
      // Callers compare some of these texts, so they pass unchanged.
      if ('error' in data) caller?.reject(new Error(data.error));
      else caller?.resolve(data.result);
    };
    worker.onerror = giveUpWorker;
  } catch {
    worker = null;
  }
  return worker;
}

function giveUpWorker(): void {
  worker?.terminate();
  worker = null;
  const waiting = [...callers.values()];
  callers.clear();
  for (const { reject } of waiting) reject(new Error(t('윤곽 분석을 완료하지 못했습니다.')));
}

function askWorker(target: Worker, request: TraceRequest, owned: Transferable): Promise<AlphaAnalysis> {
  requests += 1;
  const id = requests;
  return new Promise((resolve, reject) => {
    callers.set(id, { resolve, reject });
    target.postMessage({ id, ...request }, [owned]);
  });
}

/** Traces a picture's alpha values. The array is given away: do not use it afterwards. */
export async function analyzeAlphaPixels(
  alpha: Uint8Array<ArrayBuffer>,
  width: number,
  height: number,
  threshold: number,
  tolerance: number,
): Promise<AlphaAnalysis> {
  const target = startedWorker();
  if (target) return askWorker(target, { alpha, width, height, threshold, tolerance }, alpha.buffer);
  // What the page already has to do, such as a repaint, goes first.
  await nextTask();
  return alphaGeometry(alpha, width, height, threshold, tolerance);
}

type Pictured = Pick<Layer, 'src' | 'alphaSelection'>;

function thresholdOf(layer: Pictured): number {
  return layer.alphaSelection?.threshold ?? DEFAULT_THRESHOLD;
}

const running = new Map<string, Map<string, Promise<AlphaAnalysis>>>();
onNewContent(forgetOutlines);

/**
 * The outlines of a clip's picture. Equal requests share one analysis. `decoded` is the picture where the
 * caller has it loaded already.
 */
export function readAlphaSource(
  layer: Pictured,
  threshold: number = thresholdOf(layer),
  tolerance = 1,
  decoded?: HTMLImageElement | HTMLCanvasElement,
): Promise<AlphaAnalysis> {
  const { src } = layer;
  const share = (analysis: AlphaAnalysis): AlphaAnalysis => {
    rememberContour(src, threshold, tolerance, analysis);
    if (tolerance === 1) rememberAlpha(src, threshold, analysis);
    return analysis;
  };
  const known = cachedContour(src, threshold, tolerance);
  if (known) return Promise.resolve(share(known));

  const key = [threshold, tolerance].join();
  const ofSource = running.get(src) ?? new Map<string, Promise<AlphaAnalysis>>();
  const started = ofSource.get(key);
  if (started) return started;
  const reading = analyzePicture(src, threshold, tolerance, decoded)
    .then(share)
    .finally(() => {
      ofSource.delete(key);
      if (!ofSource.size) running.delete(src);
    });
  running.set(src, ofSource.set(key, reading));
  return reading;
}

async function analyzePicture(
  src: string,
  threshold: number,
  tolerance: number,
  decoded: HTMLImageElement | HTMLCanvasElement | undefined,
): Promise<AlphaAnalysis> {
  const target = startedWorker();
  if (!decoded && target && typeof OffscreenCanvas === 'function') {
    const bitmap = await loadBitmap(src);
    if (bitmap) {
      if (bitmap.width * bitmap.height > MAX_PIXELS) {
        bitmap.close();
        throw tooLarge();
      }
      return askWorker(target, { bitmap, threshold, tolerance }, bitmap);
    }
  }
  const picture = decoded ?? (await loadedImage(src));
  const { width, height } =
    'naturalWidth' in picture
      ? { width: picture.naturalWidth, height: picture.naturalHeight }
      : { width: picture.width, height: picture.height };
  if (width * height > MAX_PIXELS) throw tooLarge();
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, width, height);
  const alpha = alphaChannel(context.getImageData(0, 0, width, height).data);
  return { ...(await analyzeAlphaPixels(alpha, width, height, threshold, tolerance)), width, height };
}

function tooLarge(): Error {
  return new Error(t('이미지가 커서 윤곽을 분석할 수 없습니다. 원본 사각형을 사용합니다.'));
}

/** The picture decoded beside the page's work; null when that doesn't work for it. */
async function loadBitmap(src: string): Promise<ImageBitmap | null> {
  try {
    const response = await fetch(mediaUrl(src));
    return response.ok ? await createImageBitmap(await response.blob()) : null;
  } catch {
    return null;
  }
}

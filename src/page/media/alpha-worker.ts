/** Traces the outlines of pictures, one request after the other. Pictures and alpha values come by transfer. */
import { type AlphaAnalysis, alphaChannel, alphaGeometry } from '#core/clips/alpha-geometry.ts';

interface TraceSettings {
  threshold: number;
  tolerance: number;
}
/**
 * A request has either `alpha` or `bitmap`, and `trace` tells them apart by which key is present.
 */
export type TraceRequest = TraceSettings &
  ({ alpha: Uint8Array<ArrayBuffer>; width: number; height: number } | { bitmap: ImageBitmap });
export type TraceAnswer = { id: number; result: AlphaAnalysis } | { id: number; error: string };

self.onmessage = ({ data }: MessageEvent<TraceRequest & { id: number }>) => {
  let answer: TraceAnswer;
  try {
    answer = { id: data.id, result: trace(data) };
  } catch (error) {
    // An error that escaped would reach the page's `onerror`, which gives up the worker and
    // rejects everybody who waits. As an answer it fails only the request with this id.
    answer = { id: data.id, error: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(answer);
};

function trace(request: TraceRequest): AlphaAnalysis {
  const { threshold, tolerance } = request;
  if ('alpha' in request) {
    return alphaGeometry(request.alpha, request.width, request.height, threshold, tolerance);
  }
  const { bitmap } = request;
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(bitmap, 0, 0);
  // Frees the pixels now instead of at some later garbage collection. It has to follow the
  // drawing, since a closed bitmap can't be drawn.
  bitmap.close();
  const alpha = alphaChannel(context.getImageData(0, 0, width, height).data);
  return { ...alphaGeometry(alpha, width, height, threshold, tolerance), width, height };
}

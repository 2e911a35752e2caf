/*
 * Holds the counts and the summed milliseconds of one run, and makes a fresh record with the
 * required ones at zero; the optional fields are absent until something sets them, so a reader has
 * to allow for undefined.
 */
import type { SoundStats } from './sound-index.ts';

/** What a run did, and where its time went, in milliseconds. */
export interface RunStats {
  renders: number;
  inferences: number;
  signatureHits: number;
  pixelHits: number;
  prepareMs: number;
  renderMs: number;
  preprocessMs: number;
  inferenceMs: number;
  assetMs: number;
  decodeMs: number;
  videoDecodeMs: number;
  imageDecodeMs: number;
  compositeDecodeMs: number;
  assetCacheHits?: number;
  assetInferences?: number;
  maxCanvasSide?: number;
  totalMs?: number;
  audio?: SoundStats;
}

export const newStats = (): RunStats => ({
  ...{ renders: 0, inferences: 0, signatureHits: 0, pixelHits: 0, prepareMs: 0, renderMs: 0 },
  ...{ preprocessMs: 0, inferenceMs: 0, assetMs: 0, decodeMs: 0, videoDecodeMs: 0, imageDecodeMs: 0 },
  compositeDecodeMs: 0,
});

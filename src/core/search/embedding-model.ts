/** The model that puts texts, pictures and sounds into one vector space, and how the search prepares what it looks at. */
import { DIMENSIONS } from '../formats/vectors.ts';

export const EMBEDDING_MODEL = {
  /** Also its folder among the installed models. */
  id: 'onnx-community/embeddinggemma-2-ONNX',
  revision: 'daa72c51243991dfcaf9f9137d2c573d8f7790c0',
  base: 'google/embeddinggemma-2',
  license: 'Apache-2.0',
  /** Megabytes to download for pictures and texts. */
  size: 316,
} as const;

/** Pictures and stills are fitted into a square of so many pixels. */
export const EMBED_SIDE = 384;
/** The most tokens a picture is cut into. The cost of looking at it grows with them; the model's own default is 280. */
export const IMAGE_TOKENS = 70;

const MODEL = `${EMBEDDING_MODEL.id}@${EMBEDDING_MODEL.revision.slice(0, 12)}`;

// Vectors of different recipes are never compared: whatever changes them must change the recipe.
export const INDEX_VERSION = `${MODEL}|image${EMBED_SIDE}-t${IMAGE_TOKENS}|d${DIMENSIONS}-int8|v1`;
export const TIMELINE_RECIPE = `${INDEX_VERSION}|timeline-pixels-v1`;
export const AUDIO_RECIPE = `${MODEL}|audio16k-w10-s5|d${DIMENSIONS}-int8|v1`;

/** What the model's weights are stored in. */
export type EmbeddingDtype = 'q4' | 'q4f16';

export function embeddingDtype({ webgpu = false, f16 = false } = {}): EmbeddingDtype {
  return webgpu && f16 ? 'q4f16' : 'q4';
}

/** A query as the model wants it: what it looks for is told apart from what is found by this beginning. */
export const searchQuery = (text: string) => `task: search result | query: ${text}`;

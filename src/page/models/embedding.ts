import workerAddress from './embedding-worker.ts?worker&url';
import { createModelWorker } from './model-worker.ts';
import type { EmbeddingAnswer, EmbeddingProgress, EmbeddingRequest } from './protocol.ts';

/** The one worker behind every search by meaning. */
export const embedding = createModelWorker<EmbeddingRequest, EmbeddingProgress, EmbeddingAnswer>(
  workerAddress,
);

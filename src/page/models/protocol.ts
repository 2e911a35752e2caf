/** What the page and the workers that run AI models say to each other. */
import type { EmbeddingDtype } from '#core/search/embedding-model.ts';
import type { SpeechChunk } from '#core/speech/transcript-lines.ts';
import type { WhisperDtype, WhisperLanguage, WhisperModelName } from '#core/speech/whisper-models.ts';

/** Addresses of the library, of an installed component's `models/` folder and of the runtime for one device. */
export interface ModelRuntime {
  library: string;
  models: string;
  wasm: { mjs: string; wasm: string };
  /** Runs on the GPU, else on the CPU. */
  webgpu: boolean;
  /** The weights that are installed. */
  dtype: unknown;
}

/** Buffers of samples and pixels are moved to the worker: the page loses them. */
export type ModelRequest = { runtime: ModelRuntime };

/** The last message of a request that succeeded. */
export interface ModelAnswer {
  done: true;
  webgpu: boolean;
}

/** The last message of a request that failed. */
export interface ModelFailure {
  error: string;
  code: ModelErrorCode;
  /** What was asked, with its buffers, so that it can be tried on another device. */
  request: ModelRequest;
}

/**
 * `library`: the code can't be loaded. `model`: the weights can't. `run`: the model failed. `start`: the worker itself
 * didn't begin, as after an update of the application. `gpu`: the model needs one. `install`: the component can't be
 * downloaded. `full`: the disk has no room for it. `desktop`: there are no components in a browser. `outdated`: the
 * application was updated while it ran, and knows no such weights yet.
 */
export type ModelErrorCode =
  'library' | 'model' | 'run' | 'start' | 'gpu' | 'cancel' | 'install' | 'full' | 'desktop' | 'outdated';

/** In order: the worker loads the library, then the weights. */
export type LoadingStage =
  | { stage: 'load'; webgpu: boolean }
  | { stage: 'library' }
  | { stage: 'download'; loaded: number; total: number };

export interface EmbeddingRuntime extends ModelRuntime {
  dtype: EmbeddingDtype;
}

export interface EmbeddingPicture {
  /** RGBA, row by row. */
  data: Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

export type EmbeddingRequest = { runtime: EmbeddingRuntime } & (
  | { op: 'load' }
  | { op: 'text'; texts: string[] }
  /** `batch`: how many pictures the model sees at once, 1 to 16 and by default 4. */
  | { op: 'images'; images: EmbeddingPicture[]; batch?: number }
  /** One channel with 16,000 samples a second. */
  | { op: 'audio'; audio: Float32Array<ArrayBuffer> }
);

export type EmbeddingProgress = LoadingStage | { stage: 'embed'; embedded: number; total: number };

export interface EmbeddingAnswer extends ModelAnswer {
  /** One for each input, as long as the model makes them. */
  vectors: Float32Array<ArrayBuffer>[];
}

export interface SpeechRequest {
  runtime: ModelRuntime & { dtype: WhisperDtype };
  model: WhisperModelName;
  language: WhisperLanguage;
  /** One channel with 16,000 samples a second. */
  audio: Float32Array<ArrayBuffer>;
}

export type SpeechProgress = LoadingStage | { stage: 'transcribe'; progress: number };

export interface SpeechAnswer extends ModelAnswer {
  /** In seconds from the first sample. */
  chunks: SpeechChunk[];
}

/** The memory of all samples, pixels and vectors in a message, to be moved rather than copied. */
export function buffersIn(message: unknown, found = new Set<ArrayBuffer>()): ArrayBuffer[] {
  if (ArrayBuffer.isView(message)) found.add(message.buffer as ArrayBuffer);
  else if (typeof message === 'object' && message) {
    for (const part of Object.values(message)) buffersIn(part, found);
  }
  return [...found];
}

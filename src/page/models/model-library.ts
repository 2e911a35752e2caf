/**
 * The library that runs the models, as a worker loads it. It is no part of the page's bundle: the desktop application
 * ships it, and serves it beside the installed models.
 */
import type { LoadingStage, ModelRuntime } from './protocol.ts';
import { failsWith } from './request-loop.ts';

/** What the workers use of it. */
export interface ModelLibrary {
  env: {
    allowRemoteModels: boolean;
    allowLocalModels: boolean;
    useBrowserCache: boolean;
    useWasmCache: boolean;
    localModelPath: string;
    fetch: typeof fetch;
    backends: { onnx: { wasm: { wasmPaths: ModelRuntime['wasm'] } } };
  };
  pipeline(task: 'automatic-speech-recognition', model: string, options: LoadOptions): Promise<Recognizer>;
  AutoConfig: { from_pretrained(model: string): Promise<Record<string, unknown>> };
  AutoProcessor: { from_pretrained(model: string): Promise<Processor> };
  AutoModel: {
    from_pretrained(model: string, options: LoadOptions): Promise<Model<{ sentence_embedding: Tensor }>>;
  };
  RawImage: new (data: ArrayBufferView, width: number, height: number, channels: number) => object;
  Tensor: new (type: 'int64', data: BigInt64Array, shape: number[]) => Tensor;
}

export interface LoadOptions {
  device: 'webgpu' | 'wasm';
  dtype: object;
  config?: Record<string, unknown>;
  session_options?: object;
}

export interface Tensor {
  data: Float32Array;
  dims: number[];
}

export type Inputs = Record<string, unknown>;

export interface Processor {
  (texts: string[] | null, images?: object[][] | null, audio?: Float32Array): Promise<Inputs>;
  image_processor: { max_soft_tokens: number };
}

export interface Model<Output> {
  (inputs: Inputs): Promise<Output>;
  dispose(): Promise<unknown>;
}

export interface Recognizer {
  (samples: Float32Array, options: object): Promise<{ text: string; chunks?: HeardChunk[] }>;
  processor(samples: Float32Array): Promise<Inputs>;
  model: Model<{ logits: Tensor }> & {
    generation_config: { decoder_start_token_id: number; lang_to_id?: Record<string, number> };
  };
}

export interface HeardChunk {
  text: string;
  timestamp: [number | null, number | null];
}

export const deviceOf = ({ webgpu }: ModelRuntime): LoadOptions['device'] => (webgpu ? 'webgpu' : 'wasm');

/** Models are then read from the component and from nowhere else, and kept in none of the browser's caches. */
export async function loadModelLibrary(
  runtime: ModelRuntime,
  onProgress: (progress: LoadingStage) => void,
): Promise<ModelLibrary> {
  try {
    const library: ModelLibrary = await import(/* @vite-ignore */ runtime.library);
    Object.assign(library.env, {
      allowRemoteModels: false,
      allowLocalModels: true,
      useBrowserCache: false,
      useWasmCache: false,
      // With a whole address the library would take the models for remote ones.
      localModelPath: new URL(runtime.models).pathname,
      fetch: countingFetch((loaded, total) => onProgress({ stage: 'download', loaded, total })),
    });
    library.env.backends.onnx.wasm.wasmPaths = runtime.wasm;
    return library;
  } catch (error) {
    throw failsWith('library', error);
  }
}

/** The library's own reports of progress keep the second model from ever loading. */
function countingFetch(onProgress: (loaded: number, total: number) => void): typeof fetch {
  let loaded = 0;
  let total = 0;
  return async (address, options) => {
    const answer = await fetch(address, options);
    if (!answer.ok || !answer.body) return answer;
    total += Number(answer.headers.get('Content-Length') ?? 0);
    const count = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
      transform(piece, output) {
        loaded += piece.length;
        onProgress(loaded, total);
        output.enqueue(piece);
      },
    });
    return new Response(answer.body.pipeThrough(count), answer);
  };
}

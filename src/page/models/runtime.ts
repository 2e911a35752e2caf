/** Which device runs the models, and where a worker finds what it needs for it. */
import type { AiComponentStatus } from '#core/desktop/ai-components.ts';
import type { ModelDevice } from '#core/speech/whisper-models.ts';
import type { ModelRuntime } from './protocol.ts';

interface Gpu {
  requestAdapter(): Promise<{
    features: ReadonlySet<string>;
    info?: { isFallbackAdapter?: boolean };
  } | null>;
}

const CPU: ModelDevice = { webgpu: false, f16: false };
let device: Promise<ModelDevice> | null = null;

/** Asks the browser once, until `giveUpGpu`. */
export function findDevice(): Promise<ModelDevice> {
  device ??= askForGpu();
  return device;
}

/** The GPU can't load the weights that were chosen for it: the next choice is for the CPU. */
export function giveUpGpu(): void {
  device = Promise.resolve(CPU);
}

async function askForGpu(): Promise<ModelDevice> {
  try {
    const adapter = await (navigator as { gpu?: Gpu }).gpu?.requestAdapter();
    // One in software is slower than the processor itself.
    if (adapter && !adapter.info?.isFallbackAdapter)
      return { webgpu: true, f16: adapter.features.has('shader-f16') };
  } catch {
    // A browser may have WebGPU and still refuse it.
  }
  return CPU;
}

/** The runtime of an installed component. The one for GPUs lacks operations that the CPU needs, and the other way round. */
export function modelRuntime<Dtype>(
  { name }: Pick<AiComponentStatus, 'name'>,
  { webgpu, dtype }: { webgpu: boolean; dtype: Dtype },
  origin = location.origin,
): ModelRuntime & { dtype: Dtype } {
  const shipped = `${origin}/ai-runtime`;
  const build = `${shipped}/ort-wasm-simd-threaded${webgpu ? '.asyncify' : ''}`;
  return {
    library: `${shipped}/transformers.min.js`,
    models: `${origin}/ai/${name}/models/`,
    wasm: { mjs: `${build}.mjs`, wasm: `${build}.wasm` },
    webgpu,
    dtype,
  };
}

/** The same weights on the CPU; null for weights of 16 bits, which only GPUs run. */
export function onCpu<Runtime extends ModelRuntime>(runtime: Runtime): Runtime | null {
  if (!runtime.webgpu || /16/.test(JSON.stringify(runtime.dtype))) return null;
  const wasm = Object.entries(runtime.wasm).map(([name, address]) => [
    name,
    address.replace('.asyncify', ''),
  ]);
  return { ...runtime, webgpu: false, wasm: Object.fromEntries(wasm) };
}

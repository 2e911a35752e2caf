/** The AI models that the application can install: their files, and where these come from. */
import type { AiComponentKey, AiModel } from '#core/desktop/ai-components.ts';
import { EMBEDDING_MODEL } from '#core/search/embedding-model.ts';
import { WHISPER_MODELS, type WhisperModelName } from '#core/speech/whisper-models.ts';
import { MODEL_FILES, type ModelFiles } from './model-files.ts';

export interface AiComponent {
  key: AiComponentKey;
  /** What it is to people. */
  title: string;
  /** Its folder. A new revision is installed beside the old one. */
  name: string;
  model: AiModel;
  /** Below the component's folder, with a slash at its end. */
  modelPath: string;
  /** Files that every variant needs. */
  shared: ModelFiles;
  /** Each variant's own files. */
  weights: Readonly<Record<string, ModelFiles>>;
  /** Names of the licence texts that are kept beside the files. */
  licenses: readonly string[];
}

export interface ComponentFile {
  /** Below the component's folder. */
  path: string;
  size: number;
  sha256: string;
  /** Addresses, to be tried in this order. */
  sources: string[];
}

export interface ModelSources {
  /** The publisher's site. */
  hub: string;
  /** Addresses that hold the components' folders as they are installed. They come first. */
  mirrors: readonly string[];
}

/** Mirrors are a setting: their files count only with the right SHA-256. */
export const modelSources = (): ModelSources => ({
  hub: 'https://huggingface.co',
  mirrors: (process.env.VIMBREL_AI_MIRRORS ?? '').split(/\s+/).filter(Boolean),
});

/** The versions of the code that runs the models. The build ships it with the application. */
export const AI_RUNTIME = { transformers: '4.3.2', onnxruntimeWeb: '1.31.0-dev.20260914-8d85527a0' };

/** How file names end by their type of weights. */
const SUFFIX = { fp32: '', fp16: '_fp16', q8: '_quantized', q4: '_q4', q4f16: '_q4f16' } as const;

type Versions = Pick<AiComponent, 'key' | 'title' | 'model' | 'licenses'> & {
  /** Variant → its weight files, without "onnx/". */
  weights: Record<string, string[]>;
};

function component({ key, title, model, licenses, weights }: Versions): AiComponent {
  const files = Object.entries(MODEL_FILES[model.id]!);
  const variants = Object.entries(weights).map(([variant, names]) => [
    variant,
    Object.fromEntries(files.filter(([path]) => names.some((name) => path === `onnx/${name}`))),
  ]);
  return {
    ...{ key, title, model },
    name: `${model.id.replace(/^.*\/|-ONNX$/g, '')}-${model.revision.slice(0, 7)}`,
    modelPath: `models/${model.id}/`,
    shared: Object.fromEntries(files.filter(([path]) => !path.startsWith('onnx/'))),
    weights: Object.fromEntries(variants),
    licenses: ['Apache-2.0.txt', 'onnxruntime-web-MIT.txt', ...licenses],
  };
}

function searchComponent(): AiComponent {
  const { id, revision, base, license } = EMBEDDING_MODEL;
  const parts = (type: keyof typeof SUFFIX, ...names: string[]) =>
    names.flatMap((name) => [`${name}${SUFFIX[type]}.onnx`, `${name}${SUFFIX[type]}.onnx_data`]);
  const seeing = ['model', 'vision_encoder'];
  return component({
    key: 'search',
    title: 'AI search component',
    model: { id, revision, base, license },
    licenses: [],
    weights: {
      q4: parts('q4', ...seeing),
      q4f16: parts('q4f16', ...seeing),
      // Sound needs one model more, which those who search pictures only are spared.
      'audio-q4': parts('q4', ...seeing, 'audio_encoder'),
      'audio-q4f16': parts('q4f16', ...seeing, 'audio_encoder'),
    },
  });
}

function whisperComponent(name: WhisperModelName, license: string, variants: string[]): AiComponent {
  const { id, revision } = WHISPER_MODELS[name];
  const weights = variants.map((variant) => {
    const [encoder, decoder] = variant.split('-') as [keyof typeof SUFFIX, keyof typeof SUFFIX];
    return [variant, [`encoder_model${SUFFIX[encoder]}.onnx`, `decoder_model_merged${SUFFIX[decoder]}.onnx`]];
  });
  return component({
    key: `whisper-${name}`,
    title: 'automatic subtitles component',
    model: { id, revision, base: id.replace('onnx-community', 'openai'), license },
    licenses: ['whisper-MIT.txt'],
    weights: Object.fromEntries(weights),
  });
}

export type AiComponents = Readonly<Record<AiComponentKey, AiComponent>>;

export const AI_COMPONENTS: AiComponents = {
  search: searchComponent(),
  'whisper-base': whisperComponent('base', 'Apache-2.0', ['q8-q8', 'fp16-q4', 'fp32-q4']),
  'whisper-small': whisperComponent('small', 'Apache-2.0', ['q8-q8', 'fp16-q4', 'fp32-q4']),
  'whisper-turbo': whisperComponent('turbo', 'MIT', ['q4-q4f16', 'q4-q4']),
};

/** The component that a page names. */
export function aiComponent(key: string, components: AiComponents = AI_COMPONENTS): AiComponent {
  if (Object.hasOwn(components, key)) return components[key as AiComponentKey];
  throw Object.assign(new Error(`Unknown AI component: ${key}`), { code: 'BAD_COMPONENT' });
}

export function componentFiles(
  { name, model, modelPath, shared, weights }: AiComponent,
  variant: string,
  { hub, mirrors }: ModelSources = modelSources(),
): ComponentFile[] {
  if (!Object.hasOwn(weights, variant)) {
    throw Object.assign(new Error(`Unknown model weights: ${variant}`), { code: 'BAD_DTYPE' });
  }
  return Object.entries({ ...shared, ...weights[variant] }).map(([file, [size, sha256]]) => {
    const path = modelPath + file;
    const copies = mirrors.map((mirror) => `${mirror.replace(/\/$/, '')}/${name}/${path}`);
    return {
      ...{ path, size, sha256 },
      sources: [...copies, `${hub}/${model.id}/resolve/${model.revision}/${file}`],
    };
  });
}

export const componentSize = (component: AiComponent, variant: string) =>
  componentFiles(component, variant).reduce((total, { size }) => total + size, 0);

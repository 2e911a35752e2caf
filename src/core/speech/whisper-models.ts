/** The speech recognition models: which there are, and which weights of them suit a device. */

/** Samples a second of all sound that they hear, in one channel. */
export const WHISPER_RATE = 16000;

export type WhisperModelName = 'base' | 'small' | 'turbo';

export interface WhisperModel {
  id: string;
  revision: string;
  /** Too slow without a GPU. */
  gpuOnly?: true;
}

export const WHISPER_MODELS: Readonly<Record<WhisperModelName, WhisperModel>> = {
  base: { id: 'onnx-community/whisper-base', revision: '1846881b6b3a3024392c1eea3ad983695bc23925' },
  small: { id: 'onnx-community/whisper-small', revision: '36050c46d777d46dc4b5f43f6d90574fc38f8732' },
  turbo: {
    id: 'onnx-community/whisper-large-v3-turbo',
    revision: '360ebcde2559d60bb474678be3c1de9ef347d01a',
    gpuOnly: true,
  },
};

export const WHISPER_LANGUAGES = ['auto', 'ko', 'en', 'ja', 'zh'] as const;
export type WhisperLanguage = (typeof WHISPER_LANGUAGES)[number];

/** What the page found out about the GPU. */
export interface ModelDevice {
  webgpu: boolean;
  /** It has 16-bit shaders. */
  f16: boolean;
}

export type WeightType = 'fp32' | 'fp16' | 'q8' | 'q4' | 'q4f16';

export interface WhisperDtype {
  encoder_model: WeightType;
  decoder_model_merged: WeightType;
}

/** The weights to run on a device. Fails for a model that it can't run. */
export function whisperDtype(name: WhisperModelName, { webgpu, f16 }: ModelDevice): WhisperDtype {
  const { gpuOnly } = WHISPER_MODELS[name];
  if (!webgpu) {
    if (gpuOnly) throw Object.assign(new Error('gpu'), { code: 'gpu' });
    return { encoder_model: 'q8', decoder_model_merged: 'q8' };
  }
  if (gpuOnly) return { encoder_model: 'q4', decoder_model_merged: f16 ? 'q4f16' : 'q4' };
  return { encoder_model: f16 ? 'fp16' : 'fp32', decoder_model_merged: 'q4' };
}

/** The variant of the model's component that holds these weights. */
export const whisperVariant = ({ encoder_model, decoder_model_merged }: WhisperDtype) =>
  `${encoder_model}-${decoder_model_merged}`;

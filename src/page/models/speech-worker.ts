/** Writes down speech. It serves one installed model for life. */
import { loudestWindow, speechBlocks } from '#core/speech/speech-blocks.ts';
import type { SpeechChunk } from '#core/speech/transcript-lines.ts';
import { WHISPER_MODELS, WHISPER_RATE, type WhisperLanguage } from '#core/speech/whisper-models.ts';
import {
  deviceOf,
  type HeardChunk,
  loadModelLibrary,
  type ModelLibrary,
  type Recognizer,
  type Tensor,
} from './model-library.ts';
import type { SpeechAnswer, SpeechProgress, SpeechRequest } from './protocol.ts';
import { answerRequests, failsWith } from './request-loop.ts';

/** What the model hears at once, in seconds, and how much of it the next window hears again. */
const WINDOW = 30;
const OVERLAP = 5;

/**
 * The library stays beside the recognizer because heardLanguage builds its first decoder input
 * with the library's own Tensor class.
 */
interface Loaded {
  library: ModelLibrary;
  recognizer: Recognizer;
}

/**
 * Set once the pipeline has been built. A load that fails leaves it null, so the next request
 * tries again from the start.
 */
let loaded: Loaded | null = null;

async function load(
  { runtime, model }: SpeechRequest,
  report: (progress: SpeechProgress) => void,
): Promise<Loaded> {
  // From here on the runtime and model named in a request have no effect: whatever was loaded
  // first answers.
  if (loaded) return loaded;
  report({ stage: 'library' });
  const library = await loadModelLibrary(runtime, report);
  const { dtype } = runtime;
  // The runtime's own rewriting of 8-bit weights breaks these.
  const session_options =
    dtype.decoder_model_merged === 'q8' ? { extra: { session: { disable_quant_qdq: '1' } } } : {};
  try {
    const options = { device: deviceOf(runtime), dtype, session_options };
    const { id } = WHISPER_MODELS[model];
    // The assignment happens after the await, so a half-built model is never kept.
    loaded = { library, recognizer: await library.pipeline('automatic-speech-recognition', id, options) };
    return loaded;
  } catch (error) {
    // Only building the pipeline is reported as a failure of the model. Errors from
    // loadModelLibrary pass through as they are, since that call stands outside the try.
    throw failsWith('model', error);
  }
}

/** The library takes everything for English that nobody names. The model itself can tell, from its first step. */
async function heardLanguage(
  { library, recognizer }: Loaded,
  samples: Float32Array,
): Promise<string | undefined> {
  // Without a table of languages the sort below has nothing to choose from, and the method returns
  // undefined.
  const { decoder_start_token_id, lang_to_id = {} } = recognizer.model.generation_config;
  // One batch holding one token. The int64 type takes BigInt values, hence the conversion.
  const start = new library.Tensor('int64', BigInt64Array.of(BigInt(decoder_start_token_id)), [1, 1]);
  const inputs = await recognizer.processor(loudestWindow(samples, WINDOW));
  // A single decoder step is enough. With one batch and one position, the flat data of the logits
  // can be indexed by token number directly.
  const { logits } = await recognizer.model({ ...inputs, decoder_input_ids: start });
  const [best] = Object.entries(lang_to_id).sort(
    ([, a], [, b]) => likelihood(logits, b) - likelihood(logits, a),
  );
  // The keys are written as tokens, so '<|ko|>' becomes 'ko'.
  return best?.[0].replace(/[<|>]/g, '');
}

const likelihood = ({ data }: Tensor, token: number) => data[token] ?? Number.NEGATIVE_INFINITY;

/** The model sometimes hears speech go on behind the end of the sound. */
function placed({ text, timestamp: [from, to] }: HeardChunk, start: number, end: number): SpeechChunk {
  // Times count from the start of the block. In a block from 60 to 85 seconds, 10 becomes 70,
  // while 27 would be 87 and is held at 85.
  const at = (time: number) => Math.min(end, start + time);
  // An unknown beginning falls back to the start of the block, but an unknown end stays null for
  // the reader to settle.
  return { text, timestamp: [from === null ? start : at(from), to === null ? null : at(to)] };
}

answerRequests<SpeechRequest, SpeechProgress>(async (request, report) => {
  const { audio, runtime } = request;
  const { webgpu } = runtime;
  report({ stage: 'load', webgpu });
  const model = await load(request, report);
  const chunks: SpeechChunk[] = [];
  const answer: Omit<SpeechAnswer, 'done'> = { webgpu, chunks };
  // This comes after the load, so a request without sound still gets the model ready and receives
  // an empty list.
  if (!audio.length) return answer;
  const language: WhisperLanguage | string | undefined =
    request.language === 'auto' ? await heardLanguage(model, audio) : request.language;
  const cuts = speechBlocks(audio);
  // Cuts are offsets in samples, and the last one only closes the block before it. Cuts of 0,
  // 400000 and 700000 give two blocks.
  for (const [index, first] of cuts.slice(0, -1).entries()) {
    report({ stage: 'transcribe', progress: first / audio.length });
    const block = audio.subarray(first, cuts[index + 1]);
    const heard = await model.recognizer(block, {
      return_timestamps: true,
      chunk_length_s: WINDOW,
      stride_length_s: OVERLAP,
      task: 'transcribe',
      language,
    });
    const start = first / WHISPER_RATE;
    const end = start + block.length / WHISPER_RATE;
    // Without timed chunks the whole text becomes one part that spans the block, still in the
    // block's own time, because placed adds the start.
    const parts: HeardChunk[] = heard.chunks?.length
      ? heard.chunks
      : [{ text: heard.text, timestamp: [0, end - start] }];
    chunks.push(...parts.map((part) => placed(part, start, end)));
  }
  return answer;
});

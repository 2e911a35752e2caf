import { createModelWorker } from './model-worker.ts';
import type { SpeechAnswer, SpeechProgress, SpeechRequest } from './protocol.ts';
import workerAddress from './speech-worker.ts?worker&url';

/** The one worker that writes down speech. */
export const speech = createModelWorker<SpeechRequest, SpeechProgress, SpeechAnswer>(workerAddress);

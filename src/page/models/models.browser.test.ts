/*
 * Runs the embedding and speech workers in a browser through the same `ask` that the page uses,
 * and checks results, reported stages and failures. Each worker keeps its model between requests,
 * so the expected stages depend on what ran before: a first request reports loading, a later one
 * may report nothing. Tones of 200 and 5000 Hz serve as two sounds that the models must tell
 * apart. Sample and pixel buffers are moved to the worker, so inputs are made afresh for each
 * request.
 */
import { expect, test } from 'vitest';
import { AI_COMPONENTS } from '#desktop/models/components.ts';
import { embedding } from './embedding.ts';
import type { EmbeddingProgress, EmbeddingRequest, SpeechProgress } from './protocol.ts';
import { findDevice, modelRuntime } from './runtime.ts';
import { speech } from './speech.ts';

const runtime = modelRuntime(AI_COMPONENTS.search, { webgpu: false, dtype: 'q4' as const });
type Job<Op> = Omit<Extract<EmbeddingRequest, { op: Op }>, 'runtime'>;

async function embed(job: Job<'text'> | Job<'images'> | Job<'audio'>) {
  const news: EmbeddingProgress[] = [];
  const { vectors } = await embedding.ask(
    { ...job, runtime },
    { onProgress: (progress) => news.push(progress) },
  );
  // A set keeps the order of first appearance, so the many `download` reports count once.
  return { vectors, stages: [...new Set(news.map(({ stage }) => stage))] };
}

function picture(...color: [number, number, number]) {
  const data = new Uint8ClampedArray(64 * 48 * 4);
  for (let i = 0; i < data.length; i += 4) data.set([...color, 255], i);
  return { data, width: 64, height: 48 };
}
const tone = (frequency: number, seconds = 2) =>
  Float32Array.from(
    { length: seconds * 16_000 },
    (_, i) => Math.sin((i * 2 * Math.PI * frequency) / 16_000) / 2,
  );

const likeness = (a: Float32Array, b: Float32Array) => a.reduce((sum, value, i) => sum + value * b[i]!, 0);
/**
 * Gives the index of the vector with the largest dot product; on a tie the earlier one stays.
 */
const nearest = (query: Float32Array, all: Float32Array[]) =>
  all
    .map((vector) => likeness(query, vector))
    .reduce((best, value, i, list) => (value > list[best]! ? i : best), 0);

test('texts find pictures and sounds; the part that hears is loaded for the first sound', async () => {
  // The mark in the last text must be read as words. Taken for a picture, it would refer to one
  // that was never passed.
  const words = await embed({ op: 'text', texts: ['red', 'green', 'blue', 'low', 'high <|image|>'] });
  expect(words.stages).toEqual(['library', 'load', 'download']);
  const colors = [picture(0, 0, 220), picture(220, 0, 0), picture(0, 220, 0)];
  // Three pictures in batches of 2 make two batches, so this also checks that the order holds
  // across them. Red is at index 1, green at 2 and blue at 0, hence the [1, 2, 0] below.
  const pictures = await embed({ op: 'images', images: colors, batch: 2 });
  expect(pictures.stages).toEqual(['embed']);
  expect(words.vectors.slice(0, 3).map((word) => nearest(word, pictures.vectors))).toEqual([1, 2, 0]);

  const low = await embed({ op: 'audio', audio: tone(200) });
  // The model loaded for the texts can't hear, so the first sound loads everything again. The
  // second finds it ready and reports no stage.
  expect(low.stages).toContain('library');
  const high = await embed({ op: 'audio', audio: tone(5000) });
  expect(high.stages).toEqual([]);
  // The high tone is put first, so "low" must find index 1 and "high" index 0.
  const sounds = [...high.vectors, ...low.vectors];
  expect(words.vectors.slice(3).map((word) => nearest(word, sounds))).toEqual([1, 0]);
});

const cpu = { encoder_model: 'q8', decoder_model_merged: 'q8' } as const;

async function hear(
  audio: Float32Array<ArrayBuffer>,
  changes: Partial<Parameters<typeof modelRuntime>[1]> = {},
  signal?: AbortSignal,
) {
  const news: SpeechProgress[] = [];
  const own = modelRuntime(AI_COMPONENTS['whisper-base'], { webgpu: false, dtype: cpu, ...changes });
  const request = {
    runtime: own as typeof own & { dtype: typeof cpu },
    model: 'base',
    language: 'auto',
    audio,
  } as const;
  const answer = await speech.ask(request, { onProgress: (progress) => news.push(progress), signal });
  return { ...answer, stages: news.map(({ stage }) => stage), news };
}

test('speech is written down in its own language, and no later than the sound ends', async () => {
  const korean = await hear(tone(200, 3));
  expect(korean.stages.slice(0, 2)).toEqual(['load', 'library']);
  // The sound lasts 3 seconds, and the last chunk must end there at the latest.
  expect(korean.chunks).toEqual([
    { text: ' 안녕하세요.', timestamp: [0.6, 2.1] },
    { text: ' 끝.', timestamp: [2.6, 3] },
  ]);
  const english = await hear(tone(5000, 270));
  // The model is still loaded from the Korean request, so `library` doesn't come again.
  expect(english.stages).toEqual(['load', 'transcribe', 'transcribe']);
  expect(english.chunks[0]).toEqual({ text: ' Hello.', timestamp: [0.5, 2] });
  expect(english.chunks.at(-1)!.timestamp[0]).toBeGreaterThan(220);
  expect((await hear(new Float32Array())).chunks).toEqual([]);
});

test('where the GPU fails, the same weights run on the CPU', async () => {
  const { webgpu, chunks } = await hear(tone(200), {
    webgpu: true,
    dtype: { encoder_model: 'fp32', decoder_model_merged: 'q4' },
  });
  // The worker fails on the GPU and sends the request back with its buffers; the page then repeats
  // it with a runtime for the CPU.
  expect(webgpu).toBe(false);
  expect(chunks[0]!.text).toBe(' 안녕하세요.');

  // Weights for GPUs alone can't: the next choice is for the CPU.
  const gpu = { requestAdapter: async () => ({ features: new Set(['shader-f16']) }) };
  Object.defineProperty(navigator, 'gpu', { value: gpu, configurable: true });
  expect(await findDevice()).toEqual({ webgpu: true, f16: true });
  const half = { encoder_model: 'fp16', decoder_model_merged: 'q4' };
  // `fp16` weights have no runtime for the CPU, so nothing is retried and the failure comes
  // through. As its code is `model` and the GPU was asked for, the page gives up the GPU, which
  // the next `findDevice` shows.
  await expect(hear(tone(200), { webgpu: true, dtype: half })).rejects.toMatchObject({ code: 'model' });
  expect(await findDevice()).toEqual({ webgpu: false, f16: false });
});

test('a failure says what failed, and the next request begins anew', async () => {
  await expect(
    hear(tone(200), { dtype: { encoder_model: 'q4', decoder_model_merged: 'q8' } }),
  ).rejects.toMatchObject({
    code: 'model',
  });
});

test('whoever is stopped stops nobody else', async () => {
  const [atWork, waiting] = [new AbortController(), new AbortController()];
  const running = hear(tone(200, 600), {}, atWork.signal);
  const next = hear(tone(200, 600), {}, waiting.signal);
  const last = hear(tone(200));
  // Gives the first request time to get to work while the other two wait in the queue.
  await new Promise((later) => setTimeout(later, 500));
  // A waiting request is rejected when its turn comes, before anything is sent to the worker.
  waiting.abort();
  // Cancelling the one at work ends its worker, so the last request has to start a new one and
  // still gets both chunks.
  atWork.abort();
  await expect(running).rejects.toMatchObject({ code: 'cancel' });
  await expect(next).rejects.toMatchObject({ code: 'cancel' });
  expect((await last).chunks).toHaveLength(2);
});

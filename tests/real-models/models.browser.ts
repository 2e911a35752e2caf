/*
 * Runs the installed speech and search models in the browser, on the processor alone. Recorded
 * samples go to the speech model and its text is compared with the spoken words; pictures and
 * short texts go to the search model and are matched by their vectors. Weights and sample file
 * must have been installed before.
 */
import { expect, test } from 'vitest';
import { searchQuery } from '#core/search/embedding-model.ts';
import { whisperDtype, whisperVariant } from '#core/speech/whisper-models.ts';
import { AI_COMPONENTS } from '#desktop/models/components.ts';
import markAddress from '#page/assets/brand/icon-512.png?url';
import catAddress from '#page/assets/cat.png?url';
import dogAddress from '#page/assets/dog.png?url';
import { embedding } from '#page/models/embedding.ts';
import { modelRuntime } from '#page/models/runtime.ts';
import { speech } from '#page/models/speech.ts';

const cpu = { webgpu: false, f16: false };

test.each(['base', 'small'] as const)('Whisper %s writes down a spoken sentence', async (model) => {
  // The file is bare 32-bit floats without a header, so four bytes make one sample.
  const audio = new Float32Array(await (await fetch('/ai/sentence.f32')).arrayBuffer());
  const dtype = whisperDtype(model, cpu);
  const runtime = modelRuntime(AI_COMPONENTS[`whisper-${model}`], { webgpu: false, dtype });
  const { chunks } = await speech.ask({ runtime, model, language: 'auto', audio });
  const text = chunks.map((chunk) => chunk.text).join('');
  console.log(`${whisperVariant(dtype)}: ${text}`);
  expect(text).toMatch(/brown fox/i);
});

async function pixelsOf(address: string) {
  const picture = await createImageBitmap(await (await fetch(address)).blob());
  const canvas = new OffscreenCanvas(384, 384);
  const context = canvas.getContext('2d')!;
  // Transparent parts would otherwise be read as black. The picture is then stretched to the
  // square, whatever its proportions.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, 384, 384);
  context.drawImage(picture, 0, 0, 384, 384);
  return { data: context.getImageData(0, 0, 384, 384).data, width: 384, height: 384 };
}

test('three pictures are found by what they show', async () => {
  const runtime = modelRuntime(AI_COMPONENTS.search, { webgpu: false, dtype: 'q4' as const });
  const images = await Promise.all([catAddress, dogAddress, markAddress].map(pixelsOf));
  const { vectors: pictures } = await embedding.ask({ runtime, op: 'images', images });
  const texts = ['a cat', 'a dog', 'a logo with a letter'].map(searchQuery);
  const { vectors: queries } = await embedding.ask({ runtime, op: 'text', texts });
  // A row for each text, a column for each picture. A row like [0.3, 0.1, 0.2] has its largest
  // value at 0, the cat; only this order is tested, not how large the values are.
  const likeness = queries.map((query) =>
    pictures.map((picture) => query.reduce((sum, value, i) => sum + value * picture[i]!, 0)),
  );
  console.table(likeness);
  expect(likeness.map((row) => row.indexOf(Math.max(...row)))).toEqual([0, 1, 2]);
});

/** A ZIP of transparent PNG pictures, with the sound as a WAV file. */
import { wavHeader } from '#core/formats/wav.ts';
import { createZipWriter } from '#core/formats/zip.ts';
import { bytesOf, type ExportJob, sampleCount } from './export-job.ts';
import type { Bytes, SinkResult } from './file-sink.ts';
import { pngOf } from './frame-stage.ts';

/**
 * Pictures go into the archive one by one in frame order, then the sound, and only then is the
 * archive finished and the sink closed. An error on the way, such as one thrown by `check`, skips
 * both last steps.
 */
export async function exportPngZip({
  project,
  options,
  stage,
  first,
  total,
  check,
  sound,
}: ExportJob): Promise<SinkResult> {
  const { sink, baseName = 'vimbrel', onProgress } = options;
  const zip = createZipWriter((bytes) => sink.write(bytes as Bytes));
  // The highest index is one below `total`, so every name gets the same width: 12000 pictures run
  // from 00000 to 11999.
  const digits = Math.max(4, String(total).length);
  let picture: Blob | undefined;
  for (let index = 0; index < total; index++) {
    check();
    const scene = await stage.prepare(first + index);
    // An unchanged picture reuses the last PNG instead of encoding again; the first has none to
    // reuse.
    picture = await stage.draw(scene, {}, (isSame) => (isSame && picture) || pngOf(stage.canvas));
    await zip.add(`${baseName}_${String(index).padStart(digits, '0')}.png`, picture);
    onProgress?.(index + 1, total);
  }
  if (sound) {
    const { fps } = project;
    const samples = sampleCount(first / fps, (first + total) / fps);
    // The entry's length is given before its bytes, so the sound must yield exactly four bytes for
    // each counted sample.
    const header = wavHeader(samples);
    async function* file(): AsyncGenerator<Uint8Array> {
      yield header;
      for await (const chunk of sound!()) yield bytesOf(chunk);
    }
    await zip.addStream(`${baseName}.wav`, header.length + samples * 4, file());
  }
  await zip.finish();
  return sink.close();
}

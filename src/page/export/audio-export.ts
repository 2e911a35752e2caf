/** The sound of a project's output range as a file of its own. */

import { wavHeader } from '#core/formats/wav.ts';
import { t } from '#core/language/i18n.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import { loadProresEngine, runWithFiles } from '../media/engine.ts';
import { unlessCanceled } from './export-cancel.ts';
import { bytesOf, type ExportOptions, mixedSound, sampleCount } from './export-job.ts';
import type { SinkResult } from './file-sink.ts';

/** An MP3 is encoded from the whole mix in memory. */
export const MP3_MAX_SECONDS = 1200;

/**
 * Both formats take the same mix from `mixedSound`. WAV passes it to the sink chunk by chunk,
 * while MP3 gathers it whole and encodes it in one run. The checks for audible clips and length
 * come first, so a request that can't succeed fails before the engine is loaded.
 */
export async function exportAudio(project: Project, options: ExportOptions): Promise<SinkResult> {
  const { format, sink, signal, onProgress } = options;
  // Seconds, not frames: without an output range, 300 frames at 30 fps give 0 to 10.
  const { start, end } = project.output ?? { start: 0, end: project.durationInFrames / project.fps };
  if (!audibleClips(project).length) throw new Error(t('출력 구간에 들리는 소리가 없습니다.'));
  if (format === 'mp3' && end - start > MP3_MAX_SECONDS) {
    throw new Error(t`MP3는 ${MP3_MAX_SECONDS / 60}분까지 만들 수 있습니다. 더 길면 WAV로 내보내세요.`);
  }
  const engineProgress = (loaded: number, size: number) =>
    onProgress?.(0, 1, { phase: 'engine', loaded, size });
  await unlessCanceled(loadProresEngine(engineProgress), signal);

  const samples = sampleCount(start, end);
  const sound = mixedSound(project, options, { start, end, total: 1 });
  if (format === 'wav') {
    // The header is written before any sound is mixed, so the length comes from the range rather
    // than from counting chunks.
    await sink.write(wavHeader(samples));
    for await (const chunk of sound) await sink.write(bytesOf(chunk));
    return sink.close();
  }
  // Four bytes a sample: two channels of 16 bits, as the encoder's arguments state. 48,000 samples
  // take 192,000 bytes.
  const mix = new Uint8Array(samples * 4);
  let at = 0;
  for await (const chunk of sound) {
    // `set` throws when bytes reach past the end, so a surplus is cut off. A mix that ends early
    // leaves zeros, which are silence.
    const bytes = bytesOf(chunk).subarray(0, mix.length - at);
    mix.set(bytes, at);
    at += bytes.length;
  }
  onProgress?.(0, 1, { phase: 'encode' });
  const encoding = runWithFiles({
    files: [{ name: 'mix.pcm', data: mix }],
    args: [
      ...['-hide_banner', '-f', 's16le', '-ar', String(SAMPLE_RATE), '-ac', '2', '-i', 'mix.pcm'],
      ...['-c:a', 'libmp3lame', '-b:a', '192k', 'mix.mp3'],
    ],
    outputs: ['mix.mp3'],
  });
  const { code, outputs } = await unlessCanceled(encoding, signal);
  const made = outputs['mix.mp3'] as ArrayBuffer | undefined;
  // Nothing has reached the sink yet at this point, so a failed encoding leaves no partial MP3 in
  // it.
  if (code !== 0 || !made) throw new Error(t('MP3로 바꾸지 못했습니다. WAV로 내보내 보세요.'));
  await sink.write(new Uint8Array(made));
  return sink.close();
}

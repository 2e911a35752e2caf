/** Installs every AI component and FFmpeg from their real addresses, and speaks a sentence for the models to hear. */
import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { resolveFfmpeg } from '#desktop/media/find-ffmpeg.ts';
import { aiComponent } from '#desktop/models/components.ts';
import { installComponent } from '#desktop/models/install.ts';
import { writeAiLicences } from '../../tools/ai-runtime.mjs';
import { projectRoot } from '../../tools/build.mjs';

export const installed = join(projectRoot, 'node_modules/.cache/ai');

/** The weights that a processor runs; the big speech model only has some for GPUs. */
const VARIANTS = {
  search: 'audio-q4',
  'whisper-base': 'q8-q8',
  'whisper-small': 'q8-q8',
  'whisper-turbo': 'q4-q4',
};

/** The tests know it. */
const SENTENCE = 'The quick brown fox jumps over the lazy dog.';

export async function setup(): Promise<void> {
  const licenses = join(installed, 'licences');
  await writeAiLicences(licenses);
  for (const [key, variant] of Object.entries(VARIANTS)) {
    let shown = -1;
    await installComponent(installed, aiComponent(key), {
      ...{ variant, licenses },
      onProgress({ loaded, total, file }) {
        const percent = Math.floor((loaded / total) * 10) * 10;
        if (percent !== shown) console.log(`${key}: ${percent} % (${file})`);
        shown = percent;
      },
    });
    console.log(`${key}: installed`);
  }
  console.log(`FFmpeg: ${await downloadedFfmpeg()}`);
  await speak(join(installed, 'sentence.f32'));
}

/** An installed FFmpeg would do, so it is hidden. */
async function downloadedFfmpeg(): Promise<string> {
  const { PATH } = process.env;
  process.env.PATH = '';
  try {
    return await resolveFfmpeg({ cache: installed, ffmpeg: '' });
  } finally {
    process.env.PATH = PATH;
  }
}

/** As samples that the models take. Debian's FFmpeg has a voice of its own. */
async function speak(file: string): Promise<void> {
  const format = ['-ac', '1', '-ar', '16000', '-f', 'f32le', '-'];
  const sentence = ['-f', 'lavfi', '-i', `flite=text='${SENTENCE}'`];
  await writeFile(file, execFileSync('ffmpeg', ['-v', 'error', ...sentence, ...format]));
}

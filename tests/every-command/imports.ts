/** Files of every kind that the editor imports. The first project holds none of them. */
import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { extname, join } from 'node:path';
import type { FileChooser } from 'playwright';
import type { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { filmFolder, testPicture } from '../support/films.ts';

const FONT = '@fontsource/black-han-sans/files/black-han-sans-latin-400-normal.woff2';
const DRAWING = '<path fill="#38a" d="M3 3h18v9L12 21Z"/>';
const WORDS = '1\n00:00:00,200 --> 00:00:01,000\nFirst\n\n2\n00:00:01,000 --> 00:00:02,000\nSecond\n';
/** A colour table. */
export const COLORS = 'LUT_3D_SIZE 2\n0 0 0\n1 0 0\n0 .9 0\n1 .9 0\n0 0 .8\n1 0 .8\n0 .9 .8\n1 .9 .8\n';

/** Two words with a pause between them, which can be cut out. */
const WORDS_HEARD = ['-f', 'lavfi', '-i', "aevalsrc='sin(880*PI*t)*not(between(t,.1,.9))/4':s=48000:d=1"];

/** Gives the path of their folder. */
export function writeImports({ write }: ReturnType<typeof createWorkshop>): string {
  const films = filmFolder();
  try {
    const pictures = testPicture('10', 1, '48x64');
    films.ffmpeg(...pictures, ...WORDS_HEARD, '-pix_fmt', 'yuv420p', 'lying.mp4');
    // As a phone records it when it is held upright.
    films.ffmpeg('-i', 'lying.mp4', '-c', 'copy', '-metadata:s:v', 'rotate=90', 'film.mp4');
    films.ffmpeg(...WORDS_HEARD, 'tone.wav');
    films.ffmpeg(...pictures, '-frames:v', '1', 'picture.png');
    films.ffmpeg(...pictures, 'moving.gif');
    // The editor plays a copy of it.
    films.ffmpeg(...pictures, '-vf', 'format=rgba,colorkey=red', '-c:v', 'qtrle', 'clear.mov');
    const made = ['film.mp4', 'tone.wav', 'picture.png', 'moving.gif', 'clear.mov'];
    const files = {
      ...Object.fromEntries(made.map((name) => [name, films.read(name)])),
      'drawing.svg': `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${DRAWING}</svg>`,
      'words.srt': WORDS,
      'colors.cube': COLORS,
      'letters.woff2': readFileSync(createRequire(import.meta.url).resolve(FONT)),
    };
    return write(files, 'imports');
  } finally {
    films.dispose();
  }
}

const TYPES: Record<string, string> = {
  '.png': 'image/',
  '.gif': 'image/',
  '.mp4': 'video/',
  '.wav': 'audio/',
};

/** Gives as many files of the folder as the editor takes, or the folder itself. */
export async function chooseFiles(chooser: FileChooser, folder: string): Promise<void> {
  const { accept, isFolder } = await chooser
    .element()
    .evaluate((input: HTMLInputElement) => ({ accept: input.accept, isFolder: input.webkitdirectory }));
  if (isFolder) return chooser.setFiles(folder);
  const fitting = readdirSync(folder).filter((name) => {
    const ending = extname(name);
    return [ending, TYPES[ending]].some((kind) => kind && accept.includes(kind));
  });
  const files = fitting.map((name) => join(folder, name));
  await chooser.setFiles(chooser.isMultiple() ? files : files.slice(0, 1));
}

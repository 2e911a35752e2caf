/** The web fonts that the build serves: one format of each, and their licences beside them. */
import { cp, mkdir, readdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const packages = resolve(dirname(fileURLToPath(import.meta.url)), '../node_modules/@fontsource');

/**
 * A style sheet step: font packages offer every face in two formats, and all browsers that the page runs in read
 * the smaller one. Without this the build would carry 900 files that nobody asks for.
 * @type {import('postcss').Plugin}
 */
export const woff2Only = {
  postcssPlugin: 'woff2-only',
  Declaration: {
    src(declaration) {
      declaration.value = declaration.value.replace(/,\s*url\([^)]*\.woff\)\s*format\(["']woff["']\)/g, '');
    },
  },
};

/** Their licence (OFL-1.1) asks to go wherever the fonts go. @param {string} folder */
export async function writeFontLicences(folder) {
  const target = join(folder, 'font-licences');
  await mkdir(target, { recursive: true });
  for (const name of await readdir(packages)) {
    await cp(join(packages, name, 'LICENSE'), join(target, `${name}.txt`));
  }
}

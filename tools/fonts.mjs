/** The web fonts that the build serves: one format of each, and their licences beside them. */
import { cp, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import subsetFont from 'subset-font';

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

/**
 * The font of the website's pages with just the letters that stand on them: a tenth of the whole one. Its licence keeps
 * the font's name for the whole one, so this has another.
 * @param {string} folder @param {string} text
 */
export async function writeSiteFonts(folder, text) {
  const letters = [...new Set(text)].join('');
  await mkdir(folder, { recursive: true });
  const faces = [400, 700].map(async (weight) => {
    const whole = await readFile(join(packages, `pretendard/files/pretendard-latin-${weight}-normal.woff2`));
    const part = renameFont(await subsetFont(whole, letters, { targetFormat: 'truetype' }), 'VIMBREL Sans');
    await writeFile(
      join(folder, `site-${weight}.woff2`),
      await subsetFont(part, letters, { targetFormat: 'woff2' }),
    );
    return `@font-face{font-family:"VIMBREL Sans";font-weight:${weight};font-display:swap;src:url(site-${weight}.woff2) format("woff2")}\n`;
  });
  await writeFile(join(folder, 'site.css'), (await Promise.all(faces)).join(''));
}

/** Writes over the names in an OpenType font, all but its copyright notice. @param {Buffer} font @param {string} name */
function renameFont(font, name) {
  const tables = Array.from({ length: font.readUInt16BE(4) }, (_, index) => 12 + 16 * index);
  const entry = tables.find((at) => font.toString('latin1', at, at + 4) === 'name');
  if (!entry) throw new Error('The font has no names');
  const table = font.readUInt32BE(entry + 8);
  const strings = table + font.readUInt16BE(table + 4);
  for (let index = 0; index < font.readUInt16BE(table + 2); index++) {
    const [platform, , , id, length, offset] = Array.from({ length: 6 }, (_, field) =>
      font.readUInt16BE(table + 6 + 12 * index + 2 * field),
    );
    if (id === 0) continue;
    // One byte a letter on the Macintosh platform, two elsewhere. Shorter names leave blanks.
    const size = platform === 1 ? 1 : 2;
    for (let at = 0; at < length; at += size) {
      font.writeUIntBE(name.charCodeAt(at / size) || 32, strings + offset + at, size);
    }
  }
  return font;
}

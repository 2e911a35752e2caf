/** Writes the website around a build of the editor: its pages, fonts, documents, and the list of everything. */
import { createHash } from 'node:crypto';
import { cp, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { writeSiteFonts } from './fonts.mjs';
import { joinPage } from './page-markup.mjs';
import { feedback, maker } from './settings.mjs';

const projectRoot = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/**
 * @param {string} site the folder to write into
 * @param {string} version the folder of the editor's build
 * @param {(path: string) => Promise<any>} loadSource runs one of the sources
 */
export async function writeSite(site, version, loadSource) {
  const { themeStyles } = await loadSource('src/page/kit/theme-colors.ts');
  const editor = await joinPage(join(projectRoot, 'src/page/page.html'), {
    build: `/image-effects/${version}`,
    colors: `<style>${themeStyles()}</style>`,
    feedback,
    maker,
  });
  await cp(join(projectRoot, 'src/site/assets'), join(site, 'image-effects/assets'), { recursive: true });
  const { siteFiles } = await loadSource('src/site/site-files.ts');
  /** @type {Map<string, string>} */
  const files = siteFiles(editor, version);
  for (const [path, text] of files) {
    await mkdir(dirname(join(site, path)), { recursive: true });
    await writeFile(join(site, path), text);
  }
  await writeSiteFonts(join(site, 'image-effects/assets/fonts'), [...files.values()].join(''));
  await writeBuildManifest(site);
}

/**
 * What the service worker reads to know the files of a build. It names every file but itself, and no source maps: only
 * developers ask for those.
 * @param {string} site
 */
async function writeBuildManifest(site) {
  const entries = await readdir(site, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.map'))
    .map((entry) => join(entry.parentPath, entry.name));
  const files = await Promise.all(
    paths.sort().map(async (file) => {
      const content = await readFile(file);
      return {
        path: relative(site, file).replaceAll('\\', '/'),
        bytes: content.length,
        sha256: createHash('sha256').update(content).digest('hex'),
      };
    }),
  );
  await writeFile(join(site, 'build-manifest.json'), `${JSON.stringify({ format: 1, files }, null, 2)}\n`);
}

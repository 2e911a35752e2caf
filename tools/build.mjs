/**
 * Writes everything that ships to `dist/`:
 * `dist/site/` holds what a browser is served (`/edit/`, `/en/edit/`, `/ja/edit/`, `/image-effects/…`),
 * `dist/desktop/` the programs that Node runs.
 */
import { createHash } from 'node:crypto';
import { cp, mkdir, mkdtemp, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build as bundle, runnerImport } from 'vite';
import { writeAiLicences, writeAiRuntime } from './ai-runtime.mjs';
import { writeEngine } from './engine.mjs';
import { nodeEntries, pageEntries, windowEntries } from './entries.mjs';
import { woff2Only, writeFontLicences } from './fonts.mjs';
import { settingsInSources } from './settings.mjs';
import { writeSite } from './site.mjs';

export const projectRoot = resolve(dirname(fileURLToPath(import.meta.url)), '..');
export const defaultOutput = join(projectRoot, 'dist');
const stampName = 'sources.sha256';
const draftPrefix = '.building-';

/** @param {Record<string, string>} entries @returns the same, with full paths */
const fullPaths = (entries) =>
  Object.fromEntries(Object.entries(entries).map(([name, path]) => [name, join(projectRoot, path)]));

/** A busy machine is no fault of the build. */
const checks = { pluginTimings: false };
const shared = {
  configFile: false,
  root: projectRoot,
  logLevel: 'warn',
  publicDir: false,
  define: settingsInSources,
};

/** @param {string} outDir @param {Record<string, string>} entries */
async function bundleForBrowser(outDir, entries) {
  await bundle({
    ...shared,
    // Every address between the files is relative, so that their folder can be named after their content.
    base: './',
    worker: { format: 'es' },
    css: { postcss: { plugins: [woff2Only] } },
    build: {
      outDir,
      emptyOutDir: false,
      sourcemap: true,
      target: 'chrome120',
      modulePreload: false,
      cssCodeSplit: false,
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 4000,
      rolldownOptions: {
        checks,
        input: fullPaths(entries),
        preserveEntrySignatures: 'allow-extension',
        output: {
          entryFileNames: '[name].js',
          chunkFileNames: 'parts/[name]-[hash].js',
          assetFileNames: ({ names }) =>
            names[0]?.endsWith('.css') ? '[name][extname]' : 'files/[name]-[hash][extname]',
        },
      },
    },
  });
}

/** @param {string} outDir */
export async function bundleDesktop(outDir) {
  await bundle({
    ...shared,
    ssr: { noExternal: true, target: 'node' },
    build: {
      outDir,
      emptyOutDir: false,
      sourcemap: true,
      ssr: true,
      target: 'node20',
      rolldownOptions: {
        checks,
        input: fullPaths(nodeEntries),
        output: { entryFileNames: '[name].js', chunkFileNames: 'parts/[name]-[hash].js' },
      },
    },
  });
}

/** The small windows of the application: each a page in a folder of its own. @param {string} outDir */
async function bundleWindows(outDir) {
  await bundleForBrowser(outDir, windowEntries);
  for (const name of Object.keys(windowEntries)) {
    await mkdir(join(outDir, name), { recursive: true });
    await cp(join(projectRoot, `src/desktop/windows/${name}/index.html`), join(outDir, name, 'index.html'));
  }
  await cp(join(projectRoot, 'src/page/assets/brand/mark.svg'), join(outDir, 'mark.svg'));
  const { themeStyles } = await loadSource('src/page/kit/theme-colors.ts');
  await writeFile(join(outDir, 'colors.css'), themeStyles());
}

/** Runs one of the sources as it is. @param {string} path */
export async function loadSource(path) {
  return (await runnerImport(join(projectRoot, path), shared)).module;
}

/** A name for a folder of files that changes with any of them. @param {string} folder */
async function contentVersion(folder) {
  const hash = createHash('sha256');
  const files = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name));
  for (const path of paths.sort()) hash.update(relative(folder, path)).update(await readFile(path));
  return `v-${hash.digest('hex').slice(0, 16)}`;
}

/** @param {string} [output] the folder to write, replaced as a whole */
export async function build(output = defaultOutput) {
  const stamp = await sourceStamp();
  await mkdir(dirname(output), { recursive: true });
  await removeAbandonedDrafts(dirname(output));
  const draft = await mkdtemp(join(dirname(output), draftPrefix));
  try {
    const site = join(draft, 'site');
    const effects = join(site, 'image-effects');
    await Promise.all([
      bundleForBrowser(join(draft, 'page'), pageEntries),
      bundleDesktop(join(draft, 'desktop')),
      bundleWindows(join(draft, 'desktop/windows')),
      writeAiRuntime(join(draft, 'desktop/ai-runtime')),
      writeAiLicences(join(draft, 'desktop/ai-licenses')),
    ]);
    const version = await contentVersion(join(draft, 'page'));
    await mkdir(effects, { recursive: true });
    await rename(join(draft, 'page'), join(effects, version));
    await writeEngine(effects, join(effects, version));
    await writeFontLicences(effects);
    // The address that other programs know; the exporter itself lives with its build.
    await writeFile(join(effects, 'exporter.js'), `export * from './${version}/exporter.js';\n`);
    await cp(join(projectRoot, 'src/page/assets'), join(effects, 'assets'), { recursive: true });
    await writeSite(site, version, loadSource);
    await writeFile(join(draft, stampName), stamp);
    await replaceFolder(output, draft);
  } finally {
    await rm(draft, { recursive: true, force: true });
  }
}

/** A build that was stopped leaves its draft behind. One younger than an hour may still be written. @param {string} folder */
async function removeAbandonedDrafts(folder) {
  const names = (await readdir(folder)).filter((name) => name.startsWith(draftPrefix));
  for (const path of names.map((name) => join(folder, name))) {
    const changed = await stat(path).catch(() => null);
    if (changed && Date.now() - changed.mtimeMs > 3_600_000) await rm(path, { recursive: true, force: true });
  }
}

/** Two builds may end at the same moment: the later one stays. @param {string} folder @param {string} draft */
async function replaceFolder(folder, draft) {
  for (let attempt = 1; ; attempt++) {
    await rm(folder, { recursive: true, force: true });
    try {
      return await rename(draft, folder);
    } catch (error) {
      if (attempt === 5) throw error;
    }
  }
}

/** Changes with every file that the build reads, and with its settings. */
async function sourceStamp() {
  const hash = createHash('sha256').update(JSON.stringify(settingsInSources));
  for (const name of ['src', 'tools', 'package-lock.json']) {
    const path = join(projectRoot, name);
    const inside = name.includes('.') ? [''] : (await readdir(path, { recursive: true })).sort();
    for (const file of inside) {
      const { size, mtimeMs } = await stat(join(path, file));
      hash.update(`${name}/${file} ${size} ${mtimeMs}\n`);
    }
  }
  return hash.digest('hex');
}

export async function buildIfChanged() {
  const built = await readFile(join(defaultOutput, stampName), 'utf8').catch(() => null);
  if (built !== (await sourceStamp())) await build();
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const started = performance.now();
  await build();
  console.log(
    `Built ${relative(process.cwd(), defaultOutput) || '.'} in ${((performance.now() - started) / 1000).toFixed(1)} s`,
  );
}

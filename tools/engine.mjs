/**
 * FFmpeg for the page. Its worker is a classic script and its core a package's two files, so neither is bundled
 * with the page. They lie beside the page's versioned folder, where they keep their addresses from build to build.
 */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const projectRoot = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const corePackage = join(projectRoot, 'node_modules/@ffmpeg/core');
const workerName = 'prores-worker.js';
const coreTypes = new Map([
  ['ffmpeg-core.js', 'text/javascript'],
  ['ffmpeg-core.wasm', 'application/wasm'],
]);

/** @returns {Promise<string>} the worker's script */
async function bundleWorker() {
  const result = await build({
    configFile: false,
    root: projectRoot,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'chrome120',
      rolldownOptions: {
        input: join(projectRoot, 'src/page/media/prores-worker.ts'),
        output: { format: 'iife' },
      },
    },
  });
  const [built] = [result].flat();
  if (!built || !('output' in built)) throw new Error('The FFmpeg worker was not built');
  return built.output[0].code;
}

/** Writes the worker into both folders that pages look in, and the core. @param {string} shared @param {string} versioned */
export async function writeEngine(shared, versioned) {
  const worker = await bundleWorker();
  for (const folder of [shared, versioned]) await writeFile(join(folder, workerName), worker);
  const { version } = JSON.parse(await readFile(join(corePackage, 'package.json'), 'utf8'));
  const core = join(shared, `ffmpeg-core-${version}`);
  await mkdir(core, { recursive: true });
  for (const name of coreTypes.keys()) await cp(join(corePackage, 'dist/umd', name), join(core, name));
  // Names the licence (GPL-2.0-or-later) and where the source is.
  await cp(join(corePackage, 'package.json'), join(core, 'package.json'));
}

/** Serves the same files to tests, whose modules lie in `src/`. @returns {import('vite').Plugin} */
export function serveEngine() {
  /** @type {Promise<string> | undefined} */
  let worker;
  return {
    name: 'serve-engine',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const name = /[^/?]*(?=\?|$)/.exec(request.url ?? '')?.[0] ?? '';
        const type = name === workerName ? 'text/javascript' : coreTypes.get(name);
        if (!type) return next();
        worker ??= name === workerName ? bundleWorker() : undefined;
        const body = name === workerName ? worker : readFile(join(corePackage, 'dist/umd', name));
        response.setHeader('Content-Type', type);
        response.end(await body);
      });
    },
  };
}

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
  const {
    name: title,
    version,
    license,
    repository,
  } = JSON.parse(await readFile(join(corePackage, 'package.json'), 'utf8'));
  const core = join(shared, `ffmpeg-core-${version}`);
  await mkdir(core, { recursive: true });
  for (const name of coreTypes.keys()) await cp(join(corePackage, 'dist/umd', name), join(core, name));
  const licence = `${license} (https://spdx.org/licenses/${license}.html)`;
  const notice = `FFmpeg as a WebAssembly program: ${title} ${version}\nLicence: ${licence}\nSource: ${repository.url}\n`;
  await writeFile(join(core, 'LICENCE.txt'), notice);
}

/** @type {Promise<string> | undefined} */
let worker;

/**
 * The same files for tests and measurements, by the last name of their address.
 * @param {string} address
 */
export async function readEngineFile(address) {
  const name = /[^/?]*(?=\?|$)/.exec(address)?.[0] ?? '';
  if (name === workerName) {
    worker ??= bundleWorker();
    return { type: 'text/javascript', body: await worker };
  }
  const type = coreTypes.get(name);
  return type ? { type, body: await readFile(join(corePackage, 'dist/umd', name)) } : null;
}

/** @returns {import('vite').Plugin} */
export function serveEngine() {
  return {
    name: 'serve-engine',
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const file = await readEngineFile(request.url ?? '');
        if (!file) return next();
        response.setHeader('Content-Type', file.type);
        response.end(file.body);
      });
    },
  };
}

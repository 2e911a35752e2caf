/**
 * Serves one project on its own, as the desktop does for each of its windows, and prints the address:
 * `npm run service -- PATH`, where PATH is a project folder or a package. A single-file project is written back on
 * every save. `--port N` chooses the port; `--origin ADDRESS` admits the pages of one more server.
 */
import { parseArgs } from 'node:util';
import { bundleDesktop, projectRoot } from './build.mjs';

/** Where `npm start` serves the editor. */
const editor = 'http://127.0.0.1:4823';

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: { port: { type: 'string' }, origin: { type: 'string', multiple: true, default: [] } },
});

const built = `${projectRoot}/node_modules/.cache/service`;
await bundleDesktop(built);
const { APP_ORIGIN, startProjectService } = await import(`${built}/project-service.js`);
const service = await startProjectService({
  target: positionals[0] ?? '.',
  port: Number(options.port ?? 0),
  origins: [APP_ORIGIN, editor, ...options.origin],
  log: (/** @type {string} */ line) => console.log(line),
});

console.log(`The project is at ${service.base}`);
console.log(`In the editor: ${editor}/edit/#bridge=${encodeURIComponent(service.base)}`);
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.once(signal, () => service.close().then(() => process.exit(0)));
}

/**
 * Builds what has changed and starts the application: `npm start -- PATH…` opens project folders and packages.
 * `--port N` serves the editor to browsers instead, and opens one unless `--no-open` is given. So does a machine without
 * a display or a browser for the application's windows.
 */
import { spawn } from 'node:child_process';
import { parseArgs } from 'node:util';
import { buildIfChanged, defaultOutput } from './build.mjs';
import { findChromium } from './chromium.mjs';

/** Kept between runs where it is free, because a browser keeps preferences by address. */
const usualPort = 4823;

const { values: options, positionals: targets } = parseArgs({
  allowPositionals: true,
  options: { port: { type: 'string' }, 'no-open': { type: 'boolean', default: false } },
});

const port = options.port === undefined ? usualPort : Number(options.port);
if (!Number.isInteger(port) || port < 0 || port > 65535) {
  console.error(`No such port: ${options.port}`);
  process.exit(1);
}

await buildIfChanged();
const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
const asksForServer = options.port !== undefined || options['no-open'];
if (!asksForServer && hasDisplay && findChromium()) await runApplication();
else {
  if (targets.length) console.error('Projects open only in the windows of the application.');
  await serveEditor();
}

async function runApplication() {
  const program = `${defaultOutput}/desktop/main.js`;
  // Relative paths are meant where npm was called.
  process.chdir(process.env.INIT_CWD ?? '.');
  process.argv = [process.execPath, program, ...targets];
  await import(program);
}

async function serveEditor() {
  const { servePages } = await import(`${defaultOutput}/desktop/page-server.js`);
  const server = await servePages(`${defaultOutput}/site`, port).catch((error) => {
    if (error.code !== 'EADDRINUSE') throw error;
    if (options.port === undefined) return servePages(`${defaultOutput}/site`);
    console.error(`Port ${port} is taken by another program.`);
    process.exit(1);
  });
  const address = `${server.address}/edit/`;
  console.log(`The editor is at ${address}, its website at ${server.address}/`);
  if (!options['no-open'] && hasDisplay) openWindow(address);
}

/** A window without browser controls where there is a Chromium, else the system's browser. @param {string} page */
function openWindow(page) {
  const chromium = findChromium();
  const asRoot = process.platform === 'linux' && process.getuid?.() === 0;
  const [program, ...rest] = chromium
    ? [chromium, `--app=${page}`, ...(asRoot ? ['--no-sandbox'] : [])]
    : process.platform === 'darwin'
      ? ['open', page]
      : process.platform === 'win32'
        ? ['explorer', page]
        : ['xdg-open', page];
  const child = spawn(program, rest, { detached: true, stdio: 'ignore' });
  child.on('error', () => console.log('No browser could be opened: open the address yourself.'));
  child.unref();
}

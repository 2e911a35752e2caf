#!/usr/bin/env node
/**
 * Starts the browser for tests that need real tabs, in its place: on a screen that nobody looks at, and without being told that
 * each page is looked at. Playwright says so to every page, which then never waits as one in a tab behind does.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Socket } from 'node:net';
import { findChromium, findProgram } from '../../tools/chromium.mjs';

/** The pipes that the browser is steered by. */
const COMMANDS = 3;
const ANSWERS = 4;

/** @returns {Promise<string | undefined>} the name of a new screen, where the system has programs that make one */
async function openScreen() {
  const program = findProgram('Xvfb');
  if (!program) return process.env.DISPLAY;
  const options = ['-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-displayfd', '3'];
  const screen = spawn(program, options, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  process.on('exit', () => screen.kill());
  // It writes the line in two parts, and ends when nobody reads the second.
  const [number] = await once(/** @type {import('node:stream').Readable} */ (screen.stdio[3]), 'data');
  return `:${String(number).trim()}`;
}

const DISPLAY = await openScreen();
const browser = spawn(/** @type {string} */ (findChromium()), process.argv.slice(2), {
  env: { ...process.env, DISPLAY },
  stdio: ['inherit', 'inherit', 'inherit', 'pipe', ANSWERS],
});
browser.on('exit', (code) => process.exit(code ?? 1));
for (const signal of /** @type {const} */ (['SIGTERM', 'SIGINT', 'SIGHUP'])) {
  process.on(signal, () => browser.kill(signal));
}

const toBrowser = /** @type {import('node:stream').Writable} */ (browser.stdio[COMMANDS]);
toBrowser.on('error', () => {});
let rest = '';
for await (const text of new Socket({ fd: COMMANDS }).setEncoding('utf8')) {
  const messages = (rest + text).split('\0');
  rest = messages.pop() ?? '';
  for (const message of messages) toBrowser.write(`${unlooked(message)}\0`);
}
toBrowser.end();

/** @param {string} message */
function unlooked(message) {
  if (!message.includes('"Emulation.setFocusEmulationEnabled"')) return message;
  const command = JSON.parse(message);
  return JSON.stringify({ ...command, params: { enabled: false } });
}

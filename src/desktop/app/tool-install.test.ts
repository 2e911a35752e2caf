/*
 * Installs the command into a temporary home and runs it from there, then checks repeated,
 * simultaneous and refused installs and the line added to a shell's settings. Home, platform and
 * environment are passed in through `options`, so the results do not hang on the machine's own.
 * Tests that need an untouched home take a subfolder of the shared one.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { addToShellPath, installTool, refreshTool, shimText, toolStatus } from './tool-install.ts';

/**
 * The apostrophe and the space end up in every path below, so the installed command runs only if
 * it quotes them correctly.
 */
const home = mkdtempSync(join(tmpdir(), "it's home-"));
afterAll(() => rmSync(home, { recursive: true }));
const script = join(home, 'tool.mjs');
// Prints its arguments as JSON, so that a test can see exactly what came through.
writeFileSync(script, 'console.log(JSON.stringify(process.argv.slice(2)))');
const options = {
  runtime: process.execPath,
  script,
  home,
  platform: 'linux',
  env: {},
  shellPath: '/bin',
} as const;
const bin = join(home, '.local/bin');

test('the installed command runs the tool, and follows the application', async () => {
  // Refreshing does not install what was not there before.
  expect(await refreshTool(options)).toMatchObject({ installed: false, onPath: false });
  // The slash at the end must not keep the folder from being found on the path.
  const status = await installTool({ ...options, shellPath: `/bin:${bin}/` });
  expect(status).toEqual({
    installed: true,
    current: true,
    onPath: true,
    folder: bin,
    path: join(bin, 'vimbrel'),
  });
  expect(JSON.parse(execFileSync(status.path, ['a b', '"'], { encoding: 'utf8' }))).toEqual(['a b', '"']);
  // Another script path makes the installed command outdated until a refresh writes it again.
  const moved = { ...options, script: join(home, 'elsewhere.mjs') };
  expect(await toolStatus(moved)).toMatchObject({ installed: true, current: false });
  expect(await refreshTool(moved)).toMatchObject({ current: true });
});

test('two projects can install it at once', async () => {
  const fresh = { ...options, home: join(home, 'fresh') };
  const installed = await Promise.all([installTool(fresh), installTool(fresh), installTool(fresh)]);
  expect(installed.map(({ current }) => current)).toEqual([true, true, true]);
  // Exactly one entry also shows that no temporary file of the three installs is left.
  expect(readdirSync(join(fresh.home, '.local/bin'))).toEqual(['vimbrel']);
});

test('a shell that hangs in its settings holds nobody up', async () => {
  const shell = join(home, 'hanging-shell');
  // It ignores the polite signal to end and loops forever, so asking it must have a limit that
  // does not depend on its cooperation.
  writeFileSync(shell, "#!/bin/sh\ntrap '' TERM\nwhile :; do sleep 0.1; done\n", { mode: 0o755 });
  // Without the ready `shellPath`, only `SHELL` and `PATH` are left to go by, and `PATH` holds the
  // folder.
  const { shellPath: _, ...asking } = options;
  const env = { SHELL: shell, PATH: bin };
  expect(await toolStatus({ ...asking, env })).toMatchObject({ onPath: true });
}, 20_000);

test('another program of that name stays', async () => {
  const other = { ...options, home: join(home, 'other') };
  const file = join(other.home, '.local/bin/vimbrel');
  mkdirSync(join(other.home, '.local/bin'), { recursive: true });
  writeFileSync(file, 'theirs');
  await expect(installTool(other)).rejects.toMatchObject({ code: 'CLI_CONFLICT' });
  expect(readFileSync(file, 'utf8')).toBe('theirs');
});

test.each([
  ['/usr/bin/fish', '.config/fish/conf.d/vimbrel.fish', 'fish_add_path'],
  ['/bin/bash', '.bashrc', 'export PATH='],
  [undefined, '.zshrc', 'export PATH='],
])('the settings of %s get one line, once', async (SHELL, name, line) => {
  const machine = { home, platform: 'linux', env: { SHELL } } as const;
  const file = await addToShellPath(machine);
  await addToShellPath(machine);
  expect(file).toBe(join(home, name));
  // Splitting gives two parts only when the text occurs once, so the second call has added
  // nothing.
  expect(readFileSync(file, 'utf8').split(line)).toHaveLength(2);
});

test('on Windows it is a batch file', () => {
  // `%*` passes all arguments on, and each line ends in a carriage return and a line feed.
  expect(shimText({ runtime: 'C:\\n.exe', script: 'C:\\t.js', platform: 'win32' })).toMatch(
    /^@echo off\r\n.*\r\n"C:\\n.exe" "C:\\t.js" %\*\r\n$/,
  );
});

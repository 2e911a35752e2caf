/**
 * Puts the `vimbrel` command where the person's terminals find it: a small script in a folder of their own, which runs
 * this application's tool. Their shell's settings change only when they ask for it.
 */
import { execFile } from 'node:child_process';
import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { promisify } from 'node:util';
import type { CliStatus } from '#core/desktop/bridge.ts';
import { shellQuoted } from '../system/shell-words.ts';
import { ifThere, writeAtomic } from '../system/stored-file.ts';

const run = promisify(execFile);

const MARK = 'VIMBREL command-line tool';
const PROFILE_MARK = '# Added by VIMBREL: the vimbrel command';
const SHELL_MS = 4000;
const USUAL_SHELL = '/bin/zsh';

export interface Machine {
  platform?: NodeJS.Platform;
  home?: string;
  env?: NodeJS.ProcessEnv;
}

export interface ToolOptions extends Machine {
  /** The program that runs scripts. */
  runtime: string;
  /** The tool's script. */
  script: string;
  /** The search path of a new terminal; asked of the shell when it isn't given. */
  shellPath?: string;
}

const here = ({ platform = process.platform, home = homedir(), env = process.env }: Machine) => ({
  platform,
  home,
  env,
});

function shimPlace(machine: Machine): string {
  const { platform, home, env } = here(machine);
  if (platform !== 'win32') return join(home, '.local', 'bin', 'vimbrel');
  return join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'VIMBREL', 'bin', 'vimbrel.cmd');
}

export function shimText({ runtime, script, platform = process.platform }: ToolOptions): string {
  if (platform === 'win32') {
    return `@echo off\r\nrem ${MARK} (installed by the app)\r\n"${runtime}" "${script}" %*\r\n`;
  }
  return `#!/bin/sh\n# ${MARK} (installed by the app)\nexec ${shellQuoted(runtime)} ${shellQuoted(script)} "$@"\n`;
}

const readShim = (file: string) => ifThere(readFile(file, 'utf8'));

let askedPath: Promise<string> | null = null;

/** The search path that a new terminal gets, which can be another one than ours. Empty when the shell won't tell. */
function loginShellPath(machine: Machine): Promise<string> {
  const { platform, home, env } = here(machine);
  if (platform === 'win32') return Promise.resolve('');
  askedPath ??= (async () => {
    const { HOME = home, USER = '', LOGNAME = USER, SHELL = USUAL_SHELL, LANG = 'en_US.UTF-8' } = env;
    const bare = { HOME, USER, LOGNAME, SHELL, LANG, TERM: 'xterm-256color' };
    try {
      const { stdout } = await run(SHELL, ['-ilc', 'printf %s "$PATH"'], {
        env: { ...bare, PATH: '/usr/bin:/bin:/usr/sbin:/sbin' },
        timeout: SHELL_MS,
        // Interactive shells ignore milder signals.
        killSignal: 'SIGKILL',
      });
      return stdout.trim().split('\n').at(-1) ?? '';
    } catch {
      return '';
    }
  })();
  return askedPath;
}

/** Where the tool is installed, or null. */
export async function installedTool(machine: Machine): Promise<string | null> {
  const path = shimPlace(machine);
  return (await readShim(path))?.includes(MARK) ? path : null;
}

export async function toolStatus(options: ToolOptions): Promise<CliStatus> {
  const { platform, env } = here(options);
  const path = shimPlace(options);
  const folder = dirname(path);
  const found = await readShim(path);
  const shellPath = (options.shellPath ?? (await loginShellPath(options))) || env.PATH || env.Path || '';
  return {
    installed: found?.includes(MARK) ?? false,
    current: found === shimText(options),
    path,
    folder,
    onPath: isOnPath(folder, shellPath, platform),
  };
}

function isOnPath(folder: string, path: string, platform: NodeJS.Platform): boolean {
  return path
    .split(platform === 'win32' ? ';' : ':')
    .some((entry) => entry !== '' && resolve(entry) === resolve(folder));
}

export async function installTool(
  options: ToolOptions,
  { addToPath = true }: { addToPath?: boolean } = {},
): Promise<CliStatus> {
  const { platform, env } = here(options);
  const path = shimPlace(options);
  const found = await readShim(path);
  if (found !== null && !found.includes(MARK)) {
    throw Object.assign(new Error(`Another program already installed ${path}`), { code: 'CLI_CONFLICT' });
  }
  await mkdir(dirname(path), { recursive: true });
  await writeAtomic(path, shimText(options), { mode: 0o755 });
  if (platform === 'win32' && addToPath && !isOnPath(dirname(path), env.PATH ?? env.Path ?? '', platform)) {
    await addToWindowsPath(dirname(path));
  }
  return toolStatus(options);
}

async function addToWindowsPath(folder: string): Promise<void> {
  const quoted = folder.replaceAll("'", "''");
  const script =
    `$p = [Environment]::GetEnvironmentVariable('Path', 'User'); ` +
    `if (($p -split ';') -notcontains '${quoted}') { ` +
    `[Environment]::SetEnvironmentVariable('Path', ("$p".TrimEnd(';') + ';${quoted}').TrimStart(';'), 'User') }`;
  await run('powershell', ['-NoProfile', '-NonInteractive', '-Command', script], { windowsHide: true });
}

/** An installed tool follows the application when that moves. One that isn't installed stays away. */
export async function refreshTool(options: ToolOptions): Promise<CliStatus> {
  const status = await toolStatus(options);
  return status.installed && !status.current ? installTool(options, { addToPath: false }) : status;
}

/** Adds the tool's folder to the person's shell settings, once. Gives the file. */
export async function addToShellPath(machine: Machine = {}): Promise<string> {
  const { file, line } = shellProfile(machine);
  const text = (await readShim(file)) ?? '';
  if (!text.includes(PROFILE_MARK)) {
    await mkdir(dirname(file), { recursive: true });
    const gap = text === '' || text.endsWith('\n') ? '\n' : '\n\n';
    await appendFile(file, `${gap}${PROFILE_MARK}\n${line}\n`);
  }
  askedPath = null;
  return file;
}

function shellProfile(machine: Machine): { file: string; line: string } {
  const { platform, home, env } = here(machine);
  const shell = basename(env.SHELL || USUAL_SHELL);
  if (shell === 'fish') {
    return {
      file: join(home, '.config', 'fish', 'conf.d', 'vimbrel.fish'),
      line: 'fish_add_path $HOME/.local/bin',
    };
  }
  const bash = platform === 'darwin' ? '.bash_profile' : '.bashrc';
  return {
    file: join(home, shell === 'bash' ? bash : '.zshrc'),
    line: 'export PATH="$HOME/.local/bin:$PATH"',
  };
}

/** What the host asks of the operating system: its languages, its browser and its file manager. */
import { execFileSync, spawn } from 'node:child_process';
import { dirname } from 'node:path';

const { platform, env } = process;

let languages: string[] | null = null;

/** The languages that the person chose for the system, the preferred one first. Asked once: some systems need a second. */
export function systemLanguages(): string[] {
  languages ??= askForLanguages();
  return languages;
}

function askForLanguages(): string[] {
  try {
    if (platform === 'darwin') {
      const list = execFileSync('defaults', ['read', '-g', 'AppleLanguages'], { encoding: 'utf8' });
      return [...list.matchAll(/"([^"]+)"/g)].map(([, tag]) => tag!);
    }
    if (platform === 'win32') {
      const list = 'Get-WinUserLanguageList | ForEach-Object LanguageTag';
      const options = { encoding: 'utf8', windowsHide: true } as const;
      return execFileSync('powershell', ['-NoProfile', '-Command', list], options)
        .split(/\s+/)
        .filter(Boolean);
    }
  } catch {
    // The runtime still knows one.
  }
  const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = env;
  const named = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || '']
    .map((tag) => tag.replace(/[.@].*$/, ''))
    .filter((tag) => tag && tag !== 'C' && tag !== 'POSIX');
  return named.length ? named : [Intl.DateTimeFormat().resolvedOptions().locale];
}

/** Hands something to the program that the person chose for it. Answers with what went wrong, or nothing. */
function openWithSystem(target: string): Promise<string> {
  if (platform === 'darwin') return launch('open', [target]);
  if (platform === 'win32') return launch('explorer', [target]);
  return launch('xdg-open', [target]);
}

function launch(program: string, args: string[]): Promise<string> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.on('error', (error) => resolve(error.message));
    child.on('spawn', () => resolve(''));
    child.unref();
  });
}

export function openInBrowser(address: string): void {
  void openWithSystem(address);
}

export const openFolder = openWithSystem;

export function showFile(file: string): void {
  if (platform === 'darwin') void launch('open', ['-R', file]);
  else if (platform === 'win32') void launch('explorer', [`/select,${file}`]);
  else void openWithSystem(dirname(file));
}

/** Follows a file wherever it goes on its disk, by keeping it open. */
import { execFile } from 'node:child_process';
import type { Stats } from 'node:fs';
import { open, readlink, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { promisify } from 'node:util';

export interface HeldFile {
  /** Where it is now. Null once it is deleted. */
  findPath(): Promise<string | null>;
  /** Whether this is what it leads to. */
  is(info: Stats): boolean;
  close(): Promise<void>;
}

/**
 * Null where the system tells no paths of open files. Windows would keep people from renaming the folders around it, and no disk can
 * be taken out while one of its files is open: only that of the home folder stays anyway.
 */
export async function holdFile(path: string): Promise<HeldFile | null> {
  if (!['linux', 'darwin'].includes(process.platform)) return null;
  const [info, home] = await Promise.all([path, homedir()].map((place) => stat(place).catch(() => null)));
  const file = info && info.dev === home?.dev ? await open(path).catch(() => null) : null;
  if (!file) return null;
  const { dev, ino } = await file.stat();
  const is = (other: Stats) => other.dev === dev && other.ino === ino;
  return {
    is,
    async findPath() {
      const found = await pathOfOpen(file.fd).catch(() => null);
      const there = found === null ? null : await stat(found).catch(() => null);
      return there && is(there) ? found : null;
    },
    close: () => file.close(),
  };
}

/** By the number under which this process has it open. */
export async function pathOfOpen(fd: number, platform = process.platform): Promise<string | null> {
  if (platform === 'linux') return readlink(`/proc/self/fd/${fd}`);
  const args = ['-a', '-p', `${process.pid}`, '-d', `${fd}`, '-Fn'];
  const { stdout } = await promisify(execFile)('lsof', args, { env: { ...process.env, LC_ALL: 'C' } });
  const name = /^n(.*)$/m.exec(stdout)?.[1];
  // Whatever isn't plain ASCII is written byte by byte.
  const bytes = name?.replace(/\\(?:x([0-9a-f]{2})|(.))/g, (_, hex?: string, sign?: string) =>
    hex ? String.fromCharCode(Number.parseInt(hex, 16)) : sign!,
  );
  return bytes === undefined ? null : Buffer.from(bytes, 'latin1').toString();
}

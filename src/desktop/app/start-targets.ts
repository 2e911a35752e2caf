/** The projects that a command line names. */
import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import type { SecondStart } from '../host/host.ts';

/** Relative paths are meant in the folder where the line was typed, which may be another process's. */
export function targetsIn({ arguments: typed, folder }: SecondStart): string[] {
  return typed
    .filter((argument) => !argument.startsWith('-'))
    .map((argument) => resolve(folder, argument))
    .filter((path) => {
      const info = statSync(path, { throwIfNoEntry: false });
      return info?.isDirectory() || (info?.isFile() && /\.(vbrv|vimbrel|zip)$/i.test(path));
    });
}

/** The projects that a command line names. */
import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import type { SecondStart } from '../host/host.ts';

/** Of the files that hold a whole project. */
export const PROJECT_ENDINGS = ['vbrv', 'vimbrel', 'zip'];

export const isProjectFile = (path: string) =>
  PROJECT_ENDINGS.some((ending) => path.toLowerCase().endsWith(`.${ending}`));

/** Relative paths are meant in the folder where the line was typed, which may be another process's. */
export function targetsIn({ arguments: typed, folder }: SecondStart): string[] {
  return typed
    .filter((argument) => !argument.startsWith('-'))
    .map((argument) => resolve(folder, argument))
    .filter((path) => {
      const info = statSync(path, { throwIfNoEntry: false });
      return info?.isDirectory() || (info?.isFile() && isProjectFile(path));
    });
}

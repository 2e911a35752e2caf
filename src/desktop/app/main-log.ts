/** `main.log`: what the main process did and what failed, a line each. */
import { appendFile } from 'node:fs';
import { join } from 'node:path';
import { withoutTokens } from '../system/secrets.ts';

export type Log = (message: string) => void;

export function createMainLog(folder: string): Log {
  const file = join(folder, 'main.log');
  // A log that can't be written must not stop what it tells of.
  return (message) => appendFile(file, `${new Date().toISOString()} ${withoutTokens(message)}\n`, () => {});
}

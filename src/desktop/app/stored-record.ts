/** Small records that the main process reads once and writes after each change. */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';

/** Null when the file is missing or broken. */
export function readRecord(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

/** In one step, so that nobody ever reads half a file. */
export function writeRecord(file: string, value: unknown): void {
  const temporary = `${file}.tmp`;
  writeFileSync(temporary, JSON.stringify(value, null, 1));
  renameSync(temporary, file);
}

/** `diagnostics.jsonl`: one record a line, a few files of a limited size. Its failures never disturb anything. */
import { appendFile, mkdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { isMissing } from '../system/request-error.ts';
import { sanitizeDiagnostic } from './sanitize-diagnostic.ts';

export const LONGEST_LINE = 128 * 1024;

export interface DiagnosticLog {
  readonly file: string;
  /** False when the record was not written. */
  write(record: object): Promise<boolean>;
  /** Settles once everything so far is written. */
  flush(): Promise<void>;
}

export function createDiagnosticLog(
  folder: string,
  { maxBytes = 2 * 1024 * 1024, files = 4, maxPending = 128 } = {},
): DiagnosticLog {
  const file = join(folder, 'diagnostics.jsonl');
  const queue = createSerialQueue();
  let pending = 0;
  /** Null before the file was measured. */
  let size: number | null = null;

  // Goes from the oldest file to the newest, so that no rename lands on a file still needed. With
  // four files, `.3` is removed, `.2` becomes `.3`, `.1` becomes `.2` and the current file becomes
  // `.1`. Gaps in the row are skipped.
  async function rotate(): Promise<void> {
    const names = [file, ...Array.from({ length: files - 1 }, (_, index) => `${file}.${index + 1}`)];
    await rm(names.at(-1)!, { force: true });
    for (let index = names.length - 2; index >= 0; index--) {
      await rename(names[index]!, names[index + 1]!).catch((error) => {
        if (!isMissing(error)) throw error;
      });
    }
  }

  async function append(line: string): Promise<boolean> {
    const bytes = Buffer.byteLength(line);
    try {
      await mkdir(folder, { recursive: true });
      // Measured once and then counted along, which saves a `stat` for each record.
      size ??= await stat(file).then(
        (info) => info.size,
        () => 0,
      );
      if (size + bytes > maxBytes) {
        await rotate();
        size = 0;
      }
      await appendFile(file, line);
      size += bytes;
      return true;
    } catch {
      // A failed write may have left part of a line, so the next one measures again.
      size = null;
      return false;
    }
  }

  return {
    file,
    async write(record) {
      // Counts the record being written too. A full queue drops the new record, not an older one.
      if (pending >= maxPending) return false;
      let line: string;
      try {
        // The record is spread last, so a `recordedAt` of its own wins.
        const clean = sanitizeDiagnostic({ recordedAt: new Date().toISOString(), ...record });
        line = `${JSON.stringify(clean)}\n`;
      } catch {
        return false;
      }
      if (Buffer.byteLength(line) > Math.min(maxBytes, LONGEST_LINE)) return false;
      pending++;
      return queue.run(() => append(line)).finally(() => pending--);
    },
    flush: queue.idle,
  };
}

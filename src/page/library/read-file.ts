/** Reads one file as every import does: the status line says what is done with it, and a panel how far that is. */
import type { ImportedFile } from '#core/library/asset-records.ts';
import { unlessGivenUp, type Work } from '../kit/work-panel.ts';
import { importMedia } from '../media/import-media.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';

export function readFile(file: File, { onProgress, signal }: Work): Promise<ImportedFile> {
  let part = Number.NaN;
  const onStatus = (text: string, done?: number) => {
    part = done ?? Number.NaN;
    if (!signal.aborted) status(text);
  };
  const imported = importMedia(file, { onStatus, fps: session.state.fps, signal });
  return unlessGivenUp(imported, () => onProgress(part));
}

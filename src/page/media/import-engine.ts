/** FFmpeg for an import: what the person hears of its download, and how it ends when the import is given up. */
import { t } from '#core/language/i18n.ts';
import { parseProbe, type WasmProbe } from '#core/media/engine-probe.ts';
import { loadProresEngine, runWithFiles } from './engine.ts';
import { type DownloadProgress, stopDownload } from './engine-files.ts';

export interface ImportOptions {
  /** Receives texts for the status line, and how far the step is that they tell of, from 0 to 1. */
  onStatus?: ((text: string, done?: number) => void) | undefined;
  /** The project's frame rate, which sounds have for theirs. */
  fps?: number;
  /** Gives the import up. */
  signal?: AbortSignal | undefined;
}

export const percent = (fraction: number) => Math.round(fraction * 100);

/** What the status line says while FFmpeg comes over the network for the first time. */
export function downloadStatus(onStatus: ImportOptions['onStatus']): DownloadProgress {
  return (loaded, total) => {
    const done = total ? Math.min(1, Math.max(0, loaded / total)) : 0;
    onStatus?.(t`변환 엔진 내려받는 중 ${percent(done)}% (처음 한 번만)`, done);
  };
}

/** Who gives the import up ends the download, too: it may have stalled, and the next import would wait for it. */
export async function loadImportEngine({ onStatus, signal }: ImportOptions): Promise<void> {
  signal?.addEventListener('abort', stopDownload);
  try {
    await loadProresEngine(downloadStatus(onStatus));
  } finally {
    signal?.removeEventListener('abort', stopDownload);
  }
}

export async function prepareEngine(file: File, options: ImportOptions): Promise<void> {
  const { onStatus } = options;
  onStatus?.(t`${file.name} · 변환 엔진 준비 중…`);
  await loadImportEngine(options);
  // A long 4K film is looked at for a while, and nothing is downloaded any more.
  onStatus?.(t('{0} 읽는 중…', file.name));
}

/** FFmpeg ends with an error because no output is named; what it read is in the log. */
export async function probeFile(
  file: Blob,
  name: string,
  signal: AbortSignal | undefined,
): Promise<WasmProbe> {
  const args = ['-hide_banner', '-loglevel', 'info', '-i', name];
  return parseProbe((await runWithFiles({ files: [{ name, data: file }], args, signal })).log);
}

/** How FFmpeg's arguments name a file. */
export const inputName = (extension: string) => `in.${extension || 'mp4'}`;

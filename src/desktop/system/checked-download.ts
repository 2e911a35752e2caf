/** Downloads into a new file, which stays only when it is what was expected. */
import { createHash } from 'node:crypto';
import { open, rm } from 'node:fs/promises';

export interface ExpectedFile {
  sha256: string;
  /** The most bytes that it may have. */
  limit: number;
  /** Texts of the failures. */
  refused(status: number): string;
  tooLarge(): string;
  differs(bytes: number, sha256: string): string;
}

export interface DownloadOptions {
  signal?: AbortSignal | undefined;
  /** `total` is 0 when the other side doesn't tell it. */
  onProgress?: (bytes: number, total: number) => void;
}

export async function checkedDownload(
  address: string,
  file: string,
  expected: ExpectedFile,
  { signal, onProgress }: DownloadOptions = {},
): Promise<void> {
  const response = await fetch(address, { signal: signal ?? null });
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    throw new Error(expected.refused(response.status));
  }
  const output = await open(file, 'wx').catch(async (error) => {
    await response.body?.cancel();
    throw error;
  });
  try {
    const total = Number(response.headers.get('content-length') ?? 0);
    const hash = createHash('sha256');
    let bytes = 0;
    for await (const piece of response.body) {
      bytes += piece.length;
      if (bytes > expected.limit) throw new Error(expected.tooLarge());
      hash.update(piece);
      onProgress?.(bytes, total);
      await output.writeFile(piece);
    }
    const digest = hash.digest('hex');
    if (digest !== expected.sha256) throw new Error(expected.differs(bytes, digest));
    await output.sync();
    await output.close();
  } catch (error) {
    await output.close().catch(() => {});
    await rm(file, { force: true });
    throw error;
  }
}

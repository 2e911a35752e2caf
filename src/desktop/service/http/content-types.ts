/** The type under which a file is served, by its extension. */
import { extensionOf, packedMediaType } from '#core/files/package.ts';

export function contentType(file: string): string {
  const extension = extensionOf(file);
  if (extension === 'json') return 'application/json; charset=utf-8';
  if (extension === 'zip') return 'application/zip';
  return packedMediaType(file) ?? 'application/octet-stream';
}

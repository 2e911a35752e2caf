/** The extension that a medium's first bytes ask for. Many pictures from the web are named after another format. */

/** So many bytes are enough. */
export const HEAD_BYTES = 32;

/** A file named like these is one of them, or no such picture. */
const TOLD_BY_CONTENT = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp']);

/** `named` where the bytes tell nothing; null for what claims to be a picture that it isn't. */
export function mediumExtension(head: Uint8Array, named: string): string | null {
  const text = String.fromCharCode(...head.subarray(0, HEAD_BYTES));
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return 'png';
  if (text.startsWith('\xff\xd8\xff')) return 'jpg';
  if (text.startsWith('GIF')) return 'gif';
  if (text.startsWith('RIFF') && text.slice(8, 12) === 'WEBP') return 'webp';
  if (text.startsWith('RIFF') && text.slice(8, 12) === 'WAVE') return 'wav';
  return TOLD_BY_CONTENT.has(named) ? null : named;
}

/** The same for a file that the page holds. */
export async function fileExtension(file: Blob, named: string): Promise<string | null> {
  return mediumExtension(new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer()), named);
}

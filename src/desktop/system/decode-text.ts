/**
 * Reads UTF-8, and refuses anything else: agents can write it anew. Some editors put a byte order mark before a text; JSON may
 * have none, so that isn't part of the answer.
 */
export const decodeText = (bytes: Uint8Array): string =>
  new TextDecoder('utf-8', { fatal: true }).decode(bytes);

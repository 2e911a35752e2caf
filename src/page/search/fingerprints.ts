/** What names the content of a medium, whatever it is called and wherever it lies. */

import { embeddingKey } from '#core/formats/vectors.ts';
import { fileSource, mediaBlob, mediaSize, sourceBlob } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { sha256 } from '../kit/hash.ts';
import { type Bridge, bridge } from '../link/bridge.ts';

type Medium = Pick<Layer, 'src'> & Partial<Pick<Layer, 'originalSrc'>>;

/** Bytes that are read from either end of a long file. */
const END_BYTES = 256 * 1024;
const PROJECT_FILE = 'id:';

/** By source. An address changes with its file, so that a fingerprint stays right. A failure is forgotten. */
const known = new Map<string, Promise<string>>();

/** The file that a medium is really about: a film's copy for editing only stands for it. */
export const mediumSource = ({ src, originalSrc }: Medium): string => originalSrc ?? src;

export function fingerprintOf(source: string): Promise<string> {
  const b = bridge;
  const path = b && projectPath(b, source);
  const key = path ? `${b.client.base} ${source}` : source;
  let fingerprint = known.get(key);
  if (!fingerprint) {
    fingerprint = path ? projectFingerprint(b, path) : pageFingerprint(source);
    known.set(key, fingerprint);
    fingerprint.catch(() => known.delete(key));
  }
  return fingerprint;
}

function projectPath({ paths }: Bridge, source: string): string | null {
  const path = paths.get(source) ?? paths.get(fileSource(source));
  return path === undefined ? null : fileSource(path);
}

const projectFingerprint = async ({ client }: Bridge, path: string) =>
  PROJECT_FILE + (await client.identity(path)).id;

/** Of a file that only the page has. */
async function pageFingerprint(source: string): Promise<string> {
  if (mediaBlob(source) || source.startsWith('data:')) {
    return `sha256:${await blobFingerprint(await sourceBlob(source))}`;
  }
  return `src:${source}|${mediaSize(source) ?? ''}`;
}

/** Short files whole, longer ones by their size and their ends. */
export async function blobFingerprint(blob: Blob): Promise<string> {
  const tail = blob.size > END_BYTES ? [blob.slice(Math.max(END_BYTES, blob.size - END_BYTES))] : [];
  const parts = new Blob([`${blob.size}|`, blob.slice(0, END_BYTES), ...tail]);
  return sha256(new Uint8Array(await parts.arrayBuffer()));
}

const PAGE_ONLY = 'session:';

/** The key of a still's vector. Those of media outside the project are good for this page only. */
export function vectorKey(fingerprint: string, time: number | null): string {
  const hash = fingerprint.startsWith(PROJECT_FILE) ? fingerprint.slice(PROJECT_FILE.length) : '';
  if (/^[0-9a-f]{64}$/.test(hash)) return embeddingKey(hash, time);
  return PAGE_ONLY + fingerprint + (time === null ? '' : `@${time}`);
}

export const isStorable = (key: string): boolean => !key.startsWith(PAGE_ONLY);

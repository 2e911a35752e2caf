/** How the service answers: plain texts, JSON, files in byte ranges; and how it takes bodies and uploads. */
import { createReadStream } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { basename, dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { isRecord } from '#core/base/checks.ts';
import { hashFile } from '../../system/media-work.ts';
import { pieces } from '../../system/request-body.ts';
import { RequestError } from '../../system/request-error.ts';
import { syncFolder, unfinishedPath } from '../../system/stored-file.ts';
import type { Mutate } from '../mutation-queue.ts';
import { contentType } from './content-types.ts';

const MIB = 1024 * 1024;
export const BODY_LIMIT = 16 * MIB;
/** For bodies that carry a whole document with its undo history. */
export const PROJECT_BODY_LIMIT = 256 * MIB;

export const JSON_TYPE = 'application/json';
export const JSON_TEXT_TYPE = 'application/json; charset=utf-8';

export function send(
  response: ServerResponse,
  status: number,
  text: string | Uint8Array = '',
  type = 'text/plain; charset=utf-8',
): void {
  if (response.headersSent) return void response.end();
  if (text.length) response.setHeader('Content-Type', type);
  response.writeHead(status).end(text);
}

export function sendJson(response: ServerResponse, status: number, value: unknown, type = JSON_TYPE): void {
  send(response, status, JSON.stringify(value), type);
}

export async function body(request: IncomingMessage, limit = BODY_LIMIT): Promise<Buffer> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of pieces(request)) {
    length += part.length;
    if (length > limit) {
      throw new RequestError(413, `Too large: the request is over ${Math.round(limit / MIB)} MB`);
    }
    parts.push(part);
  }
  return Buffer.concat(parts, length);
}

export async function jsonValue(request: IncomingMessage, limit?: number): Promise<unknown> {
  const bytes = await body(request, limit);
  return JSON.parse(bytes.length ? bytes.toString() : '{}');
}

/** The fields that a route asks for, each of which may be missing. */
export async function jsonBody<T extends object>(
  request: IncomingMessage,
  limit?: number,
): Promise<Partial<T>> {
  const value = await jsonValue(request, limit);
  if (!isRecord(value)) throw new RequestError(400, 'A JSON object is required');
  return value as Partial<T>;
}

/** A revision from an entity tag, with or without its quotes. */
export function ifMatch(request: IncomingMessage): string | undefined {
  return request.headers['if-match']?.replaceAll('"', '');
}

/** The slice that a `Range` header asks for, null for the whole file, undefined when there is no such slice. */
export function byteRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | null | undefined {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '');
  if (!match || (!match[1] && !match[2])) return null;
  const last = size - 1;
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  const end = match[1] && match[2] ? Math.min(Number(match[2]), last) : last;
  return start > end || start >= size ? undefined : { start, end };
}

export async function serveFile(
  request: Pick<IncomingMessage, 'headers' | 'url'>,
  response: ServerResponse,
  file: string,
): Promise<void> {
  const info = await stat(file).catch(() => null);
  if (!info?.isFile()) return send(response, 404, 'Not found');
  // Versioned addresses never change their meaning, so a seek may use what was fetched before.
  const versioned = new URLSearchParams(request.url?.split('?')[1]).has('v');
  response.setHeader('Content-Type', contentType(file));
  // A drawing (SVG) that is opened in a tab alone runs its scripts, and could then ask this service for anything.
  response.setHeader('Content-Security-Policy', 'sandbox');
  response.setHeader('Accept-Ranges', 'bytes');
  response.setHeader('Last-Modified', info.mtime.toUTCString());
  response.setHeader('Cache-Control', versioned ? 'private, max-age=31536000, immutable' : 'no-store');
  if (file.endsWith('.vimbrel')) {
    const name = encodeURIComponent(basename(file));
    response.setHeader('Content-Disposition', `attachment; filename*=UTF-8''${name}`);
  }
  const range = byteRange(request.headers.range, info.size);
  if (range === undefined) {
    response.removeHeader('Content-Type');
    response.writeHead(416, { 'Content-Range': `bytes */${info.size}` }).end();
    return;
  }
  const { start, end } = range ?? { start: 0, end: info.size - 1 };
  response.setHeader('Content-Length', end - start + 1);
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${info.size}`);
  response.writeHead(range ? 206 : 200);
  if (!info.size) return void response.end();
  // A player that seeks hangs up on the old range: no failure.
  await pipeline(createReadStream(file, { start, end, highWaterMark: MIB }), response).catch(() => {});
}

/** Stores a body in a new file, which stays only when all of it arrived. */
export async function receiveFile(request: IncomingMessage, file: string, limit = Infinity): Promise<void> {
  const output = await open(file, 'wx');
  try {
    let length = 0;
    for await (const piece of pieces(request)) {
      length += piece.length;
      if (length > limit) throw new RequestError(413, 'Too large');
      await output.writeFile(piece);
    }
    // A document that is saved next may name it, and must not outlive it in a power cut.
    await output.datasync();
    await output.close();
  } catch (error) {
    await output.close().catch(() => {});
    await rm(file, { force: true });
    throw error;
  }
}

interface UploadOptions {
  publish?: Mutate;
  exclusive?: boolean;
  /** May refuse what arrived before it replaces anything. */
  check?: (upload: string) => Promise<void>;
}

/** Stores an upload at a path; false when the very same file was there already, which then stays as it is. */
export async function writeStream(
  file: string,
  request: IncomingMessage,
  { publish = async (step) => step(), exclusive = false, check }: UploadOptions = {},
): Promise<boolean> {
  const temporary = unfinishedPath(file);
  await receiveFile(request, temporary);
  try {
    await check?.(temporary);
    return await publish(async () => {
      const there = await stat(file).catch(() => null);
      if (there && exclusive) throw new RequestError(412, 'Exists');
      if (there?.isFile() && (await sameFile(file, temporary, there.size))) return false;
      await rename(temporary, file);
      await syncFolder(dirname(file));
      return true;
    });
  } finally {
    await rm(temporary, { force: true });
  }
}

async function sameFile(file: string, other: string, size: number): Promise<boolean> {
  if ((await stat(other)).size !== size) return false;
  return (await hashFile(file)).hash === (await hashFile(other)).hash;
}

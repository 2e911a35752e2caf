/** Drawn captions, kept for every project on this computer, so that reopening one draws none of them again. */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import { isMissing, RequestError } from '../../system/request-error.ts';
import type { RouteRequest } from './front.ts';
import { body, send } from './http.ts';

const PNG = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
const MAX_SIDE = 4096;

/**
 * The key becomes part of a path, so just 64 lowercase hex digits pass; a missing key turns into
 * an empty string and gets the same 400. A key that starts with `3f` is kept in the folder
 * `text-rasters/3f`.
 */
function rasterFile({ service, query }: RouteRequest): string {
  const key = query.get('key') ?? '';
  if (!/^[0-9a-f]{64}$/.test(key)) throw new RequestError(400, 'A text raster key is required');
  return join(service.cache, 'text-rasters', key.slice(0, 2), `${key}.png`);
}

/**
 * Sides are whole numbers from 1 to 4096: 4096 passes, 4097 and 1.5 don't. `overflow` may be left
 * out, and an unknown field refuses the whole value, since what passes here is stored and later
 * sent back as a header.
 */
function validTextDimensions(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { width, height, overflow, ...rest } = value;
  const isSide = (side: unknown) => Number.isInteger(side) && Number(side) >= 1 && Number(side) <= MAX_SIDE;
  return (
    isSide(width) &&
    isSide(height) &&
    ['undefined', 'boolean'].includes(typeof overflow) &&
    !Object.keys(rest).length
  );
}

export async function readTextRaster(context: RouteRequest): Promise<void> {
  const { response } = context;
  const file = rasterFile(context);
  try {
    // Picture and dimensions count only as a pair: if either file is missing, the answer is 404.
    const [picture, dimensions] = await Promise.all([readFile(file), readFile(`${file}.json`, 'utf8')]);
    response.setHeader('Content-Length', picture.length);
    response.setHeader('X-Vimbrel-Dimensions', dimensions);
    send(response, 200, picture, 'image/png');
  } catch (error) {
    if (!isMissing(error)) throw error;
    send(response, 404);
  }
}

export async function writeTextRaster(context: RouteRequest): Promise<void> {
  const { request, response, isEditor } = context;
  const file = rasterFile(context);
  if (!isEditor) throw new RequestError(403, 'Only the editor writes text rasters');
  const dimensions = parsed(request.headers['x-vimbrel-dimensions']);
  const picture = await body(request);
  if (!validTextDimensions(dimensions) || !picture.subarray(0, PNG.length).equals(PNG)) {
    throw new RequestError(400, 'A PNG and its dimensions are required');
  }
  await mkdir(dirname(file), { recursive: true });
  // The temporary file lies in the target's folder, so that a rename can put it in place whole.
  // Process id and UUID keep simultaneous writers of one key apart.
  const temporary = `${file}.${process.pid}.${randomUUID()}.tmp`;
  // The dimensions come first: a reader never finds a picture without them.
  await writeFile(`${temporary}.json`, JSON.stringify(dimensions));
  await rename(`${temporary}.json`, `${file}.json`);
  await writeFile(temporary, picture);
  await rename(temporary, file);
  send(response, 204);
}

/**
 * A missing header becomes the text `undefined`, which is no JSON either, so both cases end in the
 * 400 of the caller.
 */
function parsed(header: string | string[] | undefined): unknown {
  try {
    return JSON.parse(String(header));
  } catch {
    return undefined;
  }
}

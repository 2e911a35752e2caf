/** What the header of a media file tells, without FFmpeg: only box headers and the index are read. */
import { type FileHandle, open, stat } from 'node:fs/promises';
import { contentType } from './http/content-types.ts';

export interface MovieVideo {
  codec: string;
  width: number;
  height: number;
  /** 0 when unknown. */
  fps: number;
  depth: number;
}

export interface MovieFacts {
  /** Seconds. */
  duration: number;
  video: MovieVideo | null;
  audio: { codec: string } | null;
}

export type MediaFileFacts = { size: number; type: string } & Partial<MovieFacts>;

const MAX_INDEX = 536_870_912;

export async function probeMedia(file: string): Promise<MediaFileFacts> {
  const { size } = await stat(file);
  const type = contentType(file);
  const movie =
    type === 'video/mp4' || type === 'video/quicktime' ? await probeMovie(file).catch(() => null) : null;
  return { size, type, ...movie };
}

export async function probeMovie(file: string): Promise<MovieFacts | null> {
  const input = await open(file);
  try {
    const index = await movieIndex(input);
    return index && movieFacts(index);
  } finally {
    await input.close();
  }
}

/** The body of the `moov` box. */
async function movieIndex(input: FileHandle): Promise<Buffer | null> {
  const { size: end } = await input.stat();
  const header = Buffer.alloc(16);
  for (let at = 0; at + 8 <= end; ) {
    await input.read(header, 0, Math.min(16, end - at), at);
    const box = boxSize(header, 0, end - at);
    if (!box) return null;
    if (header.toString('latin1', 4, 8) === 'moov') {
      if (box.size > MAX_INDEX) return null;
      const body = Buffer.alloc(Math.min(box.size, end - at) - box.header);
      await input.read(body, 0, body.length, at + box.header);
      return body;
    }
    at += box.size;
  }
  return null;
}

/** Size 1 means that a 64-bit size follows, size 0 that the box takes all the room there is. */
function boxSize(bytes: Buffer, at: number, room: number): { header: number; size: number } | null {
  const short = bytes.readUInt32BE(at);
  if (short === 1 && at + 16 > bytes.length) return null;
  const header = short === 1 ? 16 : 8;
  const size = short === 1 ? Number(bytes.readBigUInt64BE(at + 8)) : short || room;
  return size < header ? null : { header, size };
}

function* boxes(parent: Buffer): Generator<[type: string, body: Buffer]> {
  for (let at = 0; at + 8 <= parent.length; ) {
    const box = boxSize(parent, at, parent.length - at);
    if (!box) return;
    yield [parent.toString('latin1', at + 4, at + 8), parent.subarray(at + box.header, at + box.size)];
    at += box.size;
  }
}

function find(parent: Buffer, path: string): Buffer | null {
  let body: Buffer | null = parent;
  for (const type of path.split('/')) {
    body = body && ([...boxes(body)].find(([name]) => name === type)?.[1] ?? null);
  }
  return body;
}

function movieFacts(moov: Buffer): MovieFacts | null {
  const header = find(moov, 'mvhd');
  if (!header) return null;
  const facts: MovieFacts = { duration: seconds(header), video: null, audio: null };
  for (const [type, track] of boxes(moov)) {
    if (type !== 'trak') continue;
    const handler = find(track, 'mdia/hdlr');
    const length = find(track, 'mdia/mdhd');
    const samples = find(track, 'mdia/minf/stbl/stsd');
    if (!handler || !length || !samples) continue;
    const kind = handler.toString('latin1', 8, 12);
    const codec = samples.toString('latin1', 12, 16);
    if (kind === 'vide') facts.video ??= videoFacts(track, codec, samples, seconds(length));
    if (kind === 'soun') facts.audio ??= { codec };
  }
  return facts;
}

function seconds(header: Buffer): number {
  const long = header[0] === 1;
  const scale = header.readUInt32BE(long ? 20 : 12);
  const duration = long ? Number(header.readBigUInt64BE(24)) : header.readUInt32BE(16);
  return scale ? duration / scale : 0;
}

function videoFacts(track: Buffer, codec: string, samples: Buffer, length: number): MovieVideo {
  const header = find(track, 'tkhd');
  if (!header) throw new Error('Missing track header');
  const [matrix, size] = header[0] === 1 ? [52, 88] : [40, 76];
  const sides = [size, size + 4].map((at) => Math.round(header.readUInt32BE(at) / 65_536));
  const quarterTurn = header.readInt32BE(matrix) === 0 && header.readInt32BE(matrix + 4) !== 0;
  const [width, height] = (quarterTurn ? sides.reverse() : sides) as [number, number];
  const frames = sampleCount(find(track, 'mdia/minf/stbl/stts'));
  const fps = frames && length ? Math.round((frames / length) * 1000) / 1000 : 0;
  return { codec, width, height, fps, depth: samples.readUInt16BE(90) };
}

function sampleCount(times: Buffer | null): number {
  if (!times) return 0;
  const entries = Math.min(times.readUInt32BE(4), Math.floor((times.length - 8) / 8));
  let count = 0;
  for (let index = 0; index < entries; index++) count += times.readUInt32BE(8 + index * 8);
  return count;
}

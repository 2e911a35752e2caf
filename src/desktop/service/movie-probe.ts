/** What the header of a media file tells, without FFmpeg: only box headers and the index are read. */
import { type FileHandle, open, stat } from 'node:fs/promises';
import { LATEST_START } from '#core/media/media-probe.ts';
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
  /** Seconds. 0 where the header doesn't tell how long the film plays. */
  duration: number;
  video: MovieVideo | null;
  audio: { codec: string } | null;
}

/**
 * The movie facts are absent for other types, and also for a film whose header could not be read.
 */
export type MediaFileFacts = { size: number; type: string } & Partial<MovieFacts>;

const MAX_INDEX = 536_870_912;

export async function probeMedia(file: string): Promise<MediaFileFacts> {
  const { size } = await stat(file);
  const type = contentType(file);
  // A damaged film still gets its size and type: a failed probe becomes null, and spreading null
  // adds nothing. A failing `stat` above does reject.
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
  // Media data is skipped unread, however large. Each step moves on by at least 8 bytes, since
  // `boxSize` refuses a size below its header.
  for (let at = 0; at + 8 <= end; ) {
    await input.read(header, 0, Math.min(16, end - at), at);
    const box = boxSize(header, 0, end - at);
    if (!box) return null;
    if (header.toString('latin1', 4, 8) === 'moov') {
      if (box.size > MAX_INDEX) return null;
      // A file that is cut off inside its index still yields the part that is there.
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
  // A 24 stands for itself, 0 becomes `room`, and 1 takes the eight bytes after the type.
  const size = short === 1 ? Number(bytes.readBigUInt64BE(at + 8)) : short || room;
  return size < header ? null : { header, size };
}

/**
 * Bodies share memory with the parent, and `subarray` clips one that claims to reach past its end.
 * A broken size ends the walk without an error.
 */
function* boxes(parent: Buffer): Generator<[type: string, body: Buffer]> {
  for (let at = 0; at + 8 <= parent.length; ) {
    const box = boxSize(parent, at, parent.length - at);
    if (!box) return;
    yield [parent.toString('latin1', at + 4, at + 8), parent.subarray(at + box.header, at + box.size)];
    at += box.size;
  }
}

/**
 * Follows a path such as `mdia/mdhd` level by level, taking the first box of each type. A missing
 * step makes the result null.
 */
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
  // The earliest start among the tracks. It stays infinite without a usable video or sound track,
  // and the check at the end then clears the duration.
  let start = Number.POSITIVE_INFINITY;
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
    if (kind === 'vide' || kind === 'soun') start = Math.min(start, emptyTicks(track) / timeScale(header));
  }
  // Fragments tell their lengths themselves, and a piece of a longer recording counts what came before it.
  if (find(moov, 'mvex') || start > LATEST_START) facts.duration = 0;
  return facts;
}

/**
 * Serves `mvhd` and `mdhd` alike: version 1 has 64-bit dates, which push the scale from byte 12 to
 * byte 20.
 */
const timeScale = (header: Buffer) => header.readUInt32BE(header[0] === 1 ? 20 : 12);

/** For how long nothing of a track plays, by the movie's clock. */
function emptyTicks(track: Buffer): number {
  // Only a first edit with media time -1 is a gap: 1200 ticks at a movie scale of 600 delay the
  // track by 2 seconds.
  const edits = find(track, 'edts/elst');
  if (!edits?.readUInt32BE(4)) return 0;
  if (edits[0] === 1) return edits.readBigInt64BE(16) === -1n ? Number(edits.readBigUInt64BE(8)) : 0;
  return edits.readInt32BE(12) === -1 ? edits.readUInt32BE(8) : 0;
}

function seconds(header: Buffer): number {
  const long = header[0] === 1;
  const scale = timeScale(header);
  const duration = long ? Number(header.readBigUInt64BE(24)) : header.readUInt32BE(16);
  return scale ? duration / scale : 0;
}

function videoFacts(track: Buffer, codec: string, samples: Buffer, length: number): MovieVideo {
  const header = find(track, 'tkhd');
  if (!header) throw new Error('Missing track header');
  // Version 1 widens both dates and the duration to 64 bits, so the matrix and the sides lie 12
  // bytes later.
  const [matrix, size] = header[0] === 1 ? [52, 88] : [40, 76];
  const sides = [size, size + 4].map((at) => Math.round(header.readUInt32BE(at) / 65_536));
  // A turn by 90 or 270 degrees has 0 as its first matrix value and something else as its second;
  // 1920 by 1080 then becomes 1080 by 1920.
  const quarterTurn = header.readInt32BE(matrix) === 0 && header.readInt32BE(matrix + 4) !== 0;
  const [width, height] = (quarterTurn ? sides.reverse() : sides) as [number, number];
  const frames = sampleCount(find(track, 'mdia/minf/stbl/stts'));
  // An average over the whole track, to three decimals: 240 frames in 10.01 seconds give 23.976.
  const fps = frames && length ? Math.round((frames / length) * 1000) / 1000 : 0;
  return { codec, width, height, fps, depth: samples.readUInt16BE(90) };
}

function sampleCount(times: Buffer | null): number {
  if (!times) return 0;
  // The stated count is capped by the pairs that fit into the body, so a wrong one can't lead past
  // the end.
  const entries = Math.min(times.readUInt32BE(4), Math.floor((times.length - 8) / 8));
  let count = 0;
  for (let index = 0; index < entries; index++) count += times.readUInt32BE(8 + index * 8);
  return count;
}

/**
 * Reads the first video track of an MP4 or QuickTime file from its index alone: where each picture lies
 * and when it shows, on the clock of a video element. What can't be served that way is refused with a reason.
 */

import { type Codec, codecOf, VISUAL } from './mp4-codecs.ts';
import {
  type BoxReference,
  boxAt,
  boxes,
  DAMAGED,
  type ReadBytes,
  readIndex,
  typeAt,
  type UnsupportedTrack,
  viewOf,
} from './mp4-index.ts';

export interface VideoSample {
  /** Where it lies in the file. */
  offset: number;
  size: number;
  /** When it shows, and for how long, in seconds. */
  pts: number;
  duration: number;
  key: boolean;
}

export interface VideoTrack extends Codec {
  codedWidth: number;
  codedHeight: number;
  /** Quarter turns clockwise from the stored picture to the one that is shown. */
  turns: number;
  /** Made for screens that are brighter than usual. */
  isHdr: boolean;
  /** In the order in which they are decoded. */
  samples: VideoSample[];
  unsupported?: undefined;
}

/** Ten hours at 60 pictures a second. A damaged file may claim billions. */
const MOST_SAMPLES = 2 ** 21;

/** PQ and HLG, as colour boxes number them (ISO/IEC 23091-2). */
const HDR_TRANSFERS = [16, 18];

export async function readVideoTrack(read: ReadBytes, size: number): Promise<VideoTrack | UnsupportedTrack> {
  const index = await readIndex(read, size);
  return 'unsupported' in index ? index : parseVideoTrack(index);
}

/** Reads the track from the bytes of a `moov` box, or of a whole file. */
export function parseVideoTrack(bytes: Uint8Array<ArrayBuffer>): VideoTrack | UnsupportedTrack {
  try {
    return parseMovie(bytes);
  } catch (error) {
    // A table that reaches past its end, or is missing.
    if (error instanceof RangeError) return DAMAGED;
    throw error;
  }
}

function parseMovie(bytes: Uint8Array<ArrayBuffer>): VideoTrack | UnsupportedTrack {
  const view = viewOf(bytes);
  const inside = (box: BoxReference) => boxes(bytes, box.start, box.end);
  const child = (box: BoxReference | undefined, ...path: string[]) => boxAt(bytes, box, ...path);
  const timeScaleOf = (header: BoxReference) =>
    view.getUint32(header.start + (view.getUint8(header.start) === 1 ? 20 : 12));

  const whole = { type: 'moov', start: 0, end: bytes.length };
  const movie = boxes(bytes, 0, bytes.length).find((box) => box.type === 'moov') ?? whole;
  const movieHeader = child(movie, 'mvhd');
  const movieScale = movieHeader ? timeScaleOf(movieHeader) : 1000;

  const track = inside(movie).find((box) => {
    const handler = box.type === 'trak' ? child(box, 'mdia', 'hdlr') : undefined;
    return handler && typeAt(view, handler.start + 8) === 'vide';
  });
  if (!track) return { unsupported: 'no video track' };
  const turns = turnsOf(view, child(track, 'tkhd'));
  if (turns < 0) return { unsupported: 'mirrored' };

  const timeScale = timeScaleOf(required(child(track, 'mdia', 'mdhd')));
  const table = child(track, 'mdia', 'minf', 'stbl');
  if (!table || !timeScale) return { unsupported: 'no sample table' };

  const description = required(child(table, 'stsd'));
  const entry = boxes(bytes, description.start + 8, description.end)[0];
  if (!entry) return { unsupported: 'no sample entry' };
  const codec = codecOf(bytes, entry);
  if (!codec) return { unsupported: `codec ${entry.type}` };
  const details = boxes(bytes, entry.start + VISUAL, entry.end);
  const spacing = details.find((box) => box.type === 'pasp');
  const colours = details.find((box) => box.type === 'colr' && /^ncl[cx]$/.test(typeAt(view, box.start)));
  if (spacing && view.getUint32(spacing.start) !== view.getUint32(spacing.start + 4)) {
    return { unsupported: 'non-square pixels' };
  }

  const sizes = readSizes(view, required(child(table, 'stsz')));
  if (!sizes) return DAMAGED;
  const offsets = readOffsets(
    view,
    { short: child(table, 'stco'), long: child(table, 'co64'), runs: child(table, 'stsc') },
    sizes,
  );
  if (!offsets) return { unsupported: 'sample table mismatch' };
  const durations = readRuns(view, child(table, 'stts'), sizes.length, false);
  if (durations.covered < sizes.length) return DAMAGED;
  const shifts = readRuns(view, child(table, 'ctts'), sizes.length, true);

  const edits = readEdits(view, child(track, 'edts', 'elst'));
  if (!edits) return { unsupported: 'edit list' };
  const keys = readKeys(view, child(table, 'stss'), sizes.length);

  const times = new Float64Array(sizes.length);
  let decodeTime = 0;
  const { mediaTime } = edits;
  // A cut that encodes nothing anew may begin within a picture. Players leave that one out, and begin with the next.
  let first = Number.POSITIVE_INFINITY;
  for (let index = 0; index < sizes.length; index++) {
    times[index] = decodeTime + shifts.values[index]!;
    if (times[index]! >= (mediaTime ?? Number.NEGATIVE_INFINITY)) first = Math.min(first, times[index]!);
    decodeTime += durations.values[index]!;
  }
  const begin = Number.isFinite(first) ? first : (mediaTime ?? 0);
  // Without edits the first picture may come late, and so does the sound that belongs to it.
  const shift = mediaTime === undefined ? Math.min(0, begin) : begin;
  const delay = edits.delay / movieScale;
  const samples = Array.from(sizes, (size, index) => ({
    offset: offsets[index]!,
    size,
    pts: (times[index]! - shift) / timeScale + delay,
    duration: durations.values[index]! / timeScale,
    key: keys ? keys[index] === 1 : true,
  }));
  return {
    ...codec,
    codedWidth: view.getUint16(entry.start + 24),
    codedHeight: view.getUint16(entry.start + 26),
    turns,
    isHdr: colours !== undefined && HDR_TRANSFERS.includes(view.getUint16(colours.start + 6)),
    samples,
  };
}

function required(box: BoxReference | undefined): BoxReference {
  if (!box) throw new RangeError('Incomplete video track');
  return box;
}

/** The number of entries that a table says it has, and has. */
function entriesOf(view: DataView, table: BoxReference, width: number): number {
  const count = view.getUint32(table.start + 4);
  if (table.start + 8 + count * width > table.end) throw new RangeError('Table too short');
  return count;
}

/** Phones store what they held upright lying on its side. −1 for a picture that is mirrored or otherwise distorted. */
function turnsOf(view: DataView, head: BoxReference | undefined): number {
  if (!head) return 0;
  const matrix = head.start + (view.getUint8(head.start) === 1 ? 52 : 40);
  const signs = [0, 4, 12, 16].map((at) => Math.sign(view.getInt32(matrix + at)));
  return ['1,0,0,1', '0,1,-1,0', '-1,0,0,-1', '0,-1,1,0'].indexOf(signs.join());
}

/** Null when the file claims more samples than it can have. */
function readSizes(view: DataView, table: BoxReference): Uint32Array | null {
  const uniform = view.getUint32(table.start + 4);
  const count = view.getUint32(table.start + 8);
  if (count > MOST_SAMPLES || (!uniform && table.start + 12 + count * 4 > table.end)) return null;
  const sizes = new Uint32Array(count).fill(uniform);
  if (!uniform)
    for (let index = 0; index < count; index++) sizes[index] = view.getUint32(table.start + 12 + index * 4);
  return sizes;
}

interface ChunkTables {
  short: BoxReference | undefined;
  long: BoxReference | undefined;
  runs: BoxReference | undefined;
}

/** Where each sample lies: they follow one another inside a chunk. Null when the tables disagree. */
function readOffsets(
  view: DataView,
  { short, long, runs }: ChunkTables,
  sizes: Uint32Array,
): Float64Array | null {
  const table = short ?? long;
  if (!table || !runs) return null;
  const width = short ? 4 : 8;
  const offsets = new Float64Array(sizes.length);
  const runCount = entriesOf(view, runs, 12);
  let sample = 0;
  let run = 0;
  const chunks = entriesOf(view, table, width);
  for (let chunk = 0; chunk < chunks && sample < sizes.length; chunk++) {
    while (run + 1 < runCount && view.getUint32(runs.start + 8 + (run + 1) * 12) <= chunk + 1) run += 1;
    const at = table.start + 8 + chunk * width;
    let offset = short ? view.getUint32(at) : Number(view.getBigUint64(at));
    const last = sample + view.getUint32(runs.start + 12 + run * 12);
    if (last > sizes.length) return null;
    for (; sample < last; sample++) {
      offsets[sample] = offset;
      offset += sizes[sample]!;
    }
  }
  return sample === sizes.length ? offsets : null;
}

/** One value a sample, stored as runs of equal ones; 0 where there are none. */
function readRuns(
  view: DataView,
  table: BoxReference | undefined,
  count: number,
  signed: boolean,
): { values: Float64Array; covered: number } {
  const values = new Float64Array(count);
  let covered = 0;
  const entries = table ? entriesOf(view, table, 8) : 0;
  for (let entry = 0; table && entry < entries && covered < count; entry++) {
    const at = table.start + 8 + entry * 8;
    const end = Math.min(count, covered + view.getUint32(at));
    values.fill(signed ? view.getInt32(at + 4) : view.getUint32(at + 4), covered, end);
    covered = end;
  }
  return { values, covered };
}

/** 1 for each sample that decodes on its own; null when all do. */
function readKeys(view: DataView, table: BoxReference | undefined, count: number): Uint8Array | null {
  if (!table) return null;
  const keys = new Uint8Array(count);
  for (let entry = 0, entries = entriesOf(view, table, 4); entry < entries; entry++) {
    keys[view.getUint32(table.start + 8 + entry * 4) - 1] = 1;
  }
  return keys;
}

/** The delay before the film, in the movie's ticks, and where in the media it begins. Null for any other cut. */
function readEdits(
  view: DataView,
  list: BoxReference | undefined,
): { delay: number; mediaTime?: number } | null {
  if (!list) return { delay: 0 };
  const isLong = view.getUint8(list.start) === 1;
  const count = entriesOf(view, list, isLong ? 20 : 12);
  const durationAt = (entry: number) => list.start + 8 + entry * (isLong ? 20 : 12);
  const mediaTimeOf = (entry: number) =>
    isLong ? Number(view.getBigInt64(durationAt(entry) + 8)) : view.getInt32(durationAt(entry) + 4);
  const isDelayed = count > 0 && mediaTimeOf(0) === -1;
  const first = isDelayed ? 1 : 0;
  if (count - first > 1) return null;
  const duration = () => (isLong ? Number(view.getBigUint64(durationAt(0))) : view.getUint32(durationAt(0)));
  const delay = isDelayed ? duration() : 0;
  return count > first ? { delay, mediaTime: mediaTimeOf(first) } : { delay };
}

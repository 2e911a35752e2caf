/**
 * Reads the first video track of an MP4 or QuickTime file from its index alone: where each picture lies
 * and when it shows, on the clock of a video element. What can't be served that way is refused with a reason.
 */

export interface BoxReference {
  type: string;
  /** The first byte of the content, and the first after the box. */
  start: number;
  end: number;
}

export interface VideoSample {
  /** Where it lies in the file. */
  offset: number;
  size: number;
  /** When it shows, and for how long, in seconds. */
  pts: number;
  duration: number;
  key: boolean;
}

export interface VideoTrack {
  /** As browsers name it. */
  codec: string;
  description?: Uint8Array<ArrayBuffer>;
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

export interface UnsupportedTrack {
  unsupported: string;
}

export type ReadBytes = (offset: number, length: number) => Promise<Uint8Array<ArrayBuffer>>;

type Codec = Pick<VideoTrack, 'codec' | 'description'>;

/** The fields of a picture's sample entry before the boxes inside it. */
const VISUAL = 78;
/** Ten hours at 60 pictures a second. A damaged file may claim billions. */
const MOST_SAMPLES = 2 ** 21;
/** The same for all tracks of a file together: a day of such a film with its sound. */
const MOST_CLAIMED = 10_000_000;
const LARGEST_INDEX = 2 ** 28;
/** The letters of 'soun'. */
const SOUND = 0x736f756e;
const NO_INDEX = 'no moov';
const DAMAGED: UnsupportedTrack = { unsupported: 'damaged file' };
/** The file ends within its index. */
const CUT_OFF: UnsupportedTrack = { ...DAMAGED };

/** PQ and HLG, as colour boxes number them (ISO/IEC 23091-2). */
const HDR_TRANSFERS = [16, 18];

const LARGEST_FRAGMENT_INDEX = 2 ** 24;
/** The flag of a fragment whose pictures each say how long after their decoding they show. */
const TIMES_DIFFER = 0x800;
/** Seconds, for films whose index doesn't tell it. */
const USUAL_REORDERING = 0.1;

/** So many boxes are looked at one by one before the end of the file is searched for the index. */
const NEAR_BOXES = 32;
const TAIL = 2 ** 23;
const WINDOW = 2 ** 16;

const FIRST_BOX = /^(?:ftyp|wide|free|skip|mdat)$/;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

function typeAt(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)));
}

/** The size of a box and of its head; a size of 0 reaches to the end. */
function measure(view: DataView, at: number, end: number): { size: number; head: number } {
  const short = view.getUint32(at);
  if (short === 0) return { size: end - at, head: 8 };
  if (short !== 1) return { size: short, head: 8 };
  if (at + 16 > view.byteLength) return { size: 0, head: 16 };
  return { size: Number(view.getBigUint64(at + 8)), head: 16 };
}

/** The boxes between two places, in order, as far as they are whole. */
export function boxes(bytes: Uint8Array, start: number, end: number): BoxReference[] {
  const view = viewOf(bytes);
  const found: BoxReference[] = [];
  for (let at = start; at + 8 <= end; ) {
    const { size, head } = measure(view, at, end);
    if (size < head || at + size > end) break;
    found.push({ type: typeAt(view, at + 4), start: at + head, end: at + size });
    at += size;
  }
  return found;
}

export async function readVideoTrack(read: ReadBytes, size: number): Promise<VideoTrack | UnsupportedTrack> {
  const index = await readIndex(read, size);
  return 'unsupported' in index ? index : parseVideoTrack(index);
}

/**
 * Whether the tracks of a file claim more than it holds. A browser believes them: its page dies of the memory that
 * millions of samples take, and where a film was cut short it shows a wrong picture. False for files of other kinds.
 */
export async function claimsTooMuch(read: ReadBytes, size: number): Promise<boolean> {
  const index = await readIndex(read, size);
  if ('unsupported' in index) return false;
  const view = viewOf(index);
  const field = (box: BoxReference | undefined, at: number) => fieldOf(view, box, at);
  let claimed = 0;
  for (const movie of boxes(index, 0, index.length)) {
    for (const track of boxes(index, movie.start, movie.end)) {
      const table = boxAt(index, track, 'mdia', 'minf', 'stbl');
      const [short, long] = [boxAt(index, table, 'stco'), boxAt(index, table, 'co64')];
      const chunks = field(short ?? long, 4);
      const lastChunk = short
        ? field(short, 4 + chunks * 4)
        : field(long, chunks * 8) * 2 ** 32 + field(long, 4 + chunks * 8);
      if (lastChunk > size) return true;
      const times = boxAt(index, table, 'stts');
      // Plain sound counts each tick of its clock as a sample; players list only its chunks.
      const isSound = field(boxAt(index, track, 'mdia', 'hdlr'), 8) === SOUND;
      if (isSound && field(times, 4) === 1 && field(times, 12) === 1) continue;
      claimed += field(boxAt(index, table, 'stsz'), 8);
    }
  }
  return claimed > Math.min(size, MOST_CLAIMED);
}

/**
 * Whether a film or sound ends before its index, which many recorders write last. Nothing of it can be played. False for files
 * of other kinds.
 */
export async function lacksIndex(read: ReadBytes, size: number): Promise<boolean> {
  if (size < 8 || !FIRST_BOX.test(typeAt(viewOf(await read(0, 8)), 4))) return false;
  const index = await readIndex(read, size);
  return index === CUT_OFF || ('unsupported' in index && index.unsupported === NO_INDEX);
}

/**
 * Whether a film comes in fragments that store pictures in another order than they are shown in. A browser that seeks to
 * the last pictures of such a fragment shows the first one of the next. False for files of other kinds.
 */
export async function hasReorderedFragments(read: ReadBytes, size: number): Promise<boolean> {
  for (let at = 0, hops = 0; at + 16 <= size && hops < NEAR_BOXES; hops++) {
    const view = viewOf(await read(at, 16));
    const { size: boxSize, head } = measure(view, 0, size - at);
    if (boxSize < head || at + boxSize > size) return false;
    if (typeAt(view, 4) === 'moof') {
      const bytes = await read(at, Math.min(boxSize, LARGEST_FRAGMENT_INDEX));
      const flags = (track: BoxReference) => fieldOf(viewOf(bytes), boxAt(bytes, track, 'trun'), 0);
      return boxes(bytes, head, bytes.length).some((track) => (flags(track) & TIMES_DIFFER) !== 0);
    }
    at += boxSize;
  }
  return false;
}

/**
 * Whether H.264 pictures that are shown before a key picture are stored after it, and need those in front of it (open groups
 * of pictures). A browser that seeks to such a key picture fails on them, and plays the film no more.
 */
export async function hasOpenGroups(read: ReadBytes, size: number): Promise<boolean> {
  const track = await readVideoTrack(read, size);
  if (track.unsupported !== undefined || !track.codec.startsWith('avc')) return false;
  let keyTime = Number.NEGATIVE_INFINITY;
  for (const { key, pts } of track.samples) {
    if (pts < keyTime) return true;
    if (key) keyTime = pts;
  }
  return false;
}

/**
 * By how many seconds a key picture at most is stored before its turn, because pictures that show earlier follow it in the
 * file. Whoever looks for one of those by the order of storing finds that key picture. 0 for files of other kinds.
 */
export async function earliestKey(read: ReadBytes, size: number): Promise<number> {
  if (await hasReorderedFragments(read, size)) return USUAL_REORDERING;
  const track = await readVideoTrack(read, size);
  if (track.unsupported !== undefined) return track.unsupported === NO_INDEX ? 0 : USUAL_REORDERING;
  let turn = track.samples[0]?.pts ?? 0;
  let most = 0;
  for (const { key, pts, duration } of track.samples) {
    if (key) most = Math.max(most, pts - turn);
    turn += duration;
  }
  return most;
}

/** The first box of each type inside the one before. */
function boxAt(
  bytes: Uint8Array,
  box: BoxReference | undefined,
  ...path: string[]
): BoxReference | undefined {
  let found = box;
  for (const type of path)
    found = found && boxes(bytes, found.start, found.end).find((inner) => inner.type === type);
  return found;
}

/** 0 where a box is missing or damaged. */
function fieldOf(view: DataView, box: BoxReference | undefined, at: number): number {
  return box && box.start + at + 4 <= box.end ? view.getUint32(box.start + at) : 0;
}

/** Finds the `moov` box without reading any media. */
async function readIndex(read: ReadBytes, size: number): Promise<Uint8Array<ArrayBuffer> | UnsupportedTrack> {
  let window = { start: 0, bytes: new Uint8Array(0) };
  for (let at = 0, hops = 0; at + 8 <= size; hops++) {
    if (hops === NEAR_BOXES) {
      const index = await readLastIndex(read, at, size);
      if (index) return index;
    }
    if (at < window.start || at + 16 > window.start + window.bytes.length) {
      const length = Math.min(hops < NEAR_BOXES ? 16 : WINDOW, size - at);
      window = { start: at, bytes: await read(at, length) };
    }
    const view = viewOf(window.bytes.subarray(at - window.start));
    if (view.byteLength < 8) return DAMAGED;
    const { size: boxSize, head } = measure(view, 0, size - at);
    if (boxSize < head) return DAMAGED;
    if (typeAt(view, 4) === 'moov') {
      if (at + boxSize > size) return CUT_OFF;
      if (boxSize > LARGEST_INDEX) return DAMAGED;
      return read(at, boxSize);
    }
    at += boxSize;
  }
  return { unsupported: NO_INDEX };
}

/** A streamed film has a box for each picture and its index last: found from the end in one read. */
async function readLastIndex(
  read: ReadBytes,
  from: number,
  size: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const length = Math.min(TAIL, size - from);
  const bytes = await read(size - length, length);
  const view = viewOf(bytes);
  const moov = 0x6d6f6f76;
  for (let at = bytes.length - 8; at >= 0; at--) {
    if (bytes[at + 4] !== 0x6d || view.getUint32(at + 4) !== moov) continue;
    if (view.getUint32(at) !== bytes.length - at) continue;
    const movie = { type: 'moov', start: at + 8, end: bytes.length };
    return boxAt(bytes, movie, 'trak', 'mdia') ? bytes.subarray(at) : null;
  }
  return null;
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
  const { mediaTime = Number.NEGATIVE_INFINITY } = edits;
  // A cut that encodes nothing anew may begin within a picture. Players leave that one out, and begin with the next.
  let first = Number.POSITIVE_INFINITY;
  for (let index = 0; index < sizes.length; index++) {
    times[index] = decodeTime + shifts.values[index]!;
    if (times[index]! >= mediaTime) first = Math.min(first, times[index]!);
    decodeTime += durations.values[index]!;
  }
  const shift = Number.isFinite(first) ? first : mediaTime;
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

/** The codec of a sample entry as browsers name it, or null for one they don't know. */
export function codecOf(bytes: Uint8Array<ArrayBuffer>, entry: BoxReference): Codec | null {
  const kind = codecs.get(entry.type);
  const setup = kind && boxes(bytes, entry.start + VISUAL, entry.end).find((box) => box.type === kind.setup);
  if (!setup) return null;
  const record = bytes.slice(setup.start, setup.end);
  const codec = kind.name(entry.type, record);
  return kind.setup === 'vpcC' ? { codec } : { codec, description: record };
}

const hex = (value: number) => value.toString(16);
const twoDigits = (value: number) => String(value).padStart(2, '0');

interface CodecKind {
  setup: string;
  name(type: string, record: Uint8Array): string;
}
const h264: CodecKind = {
  setup: 'avcC',
  name: (type, record) =>
    `${type}.${[...record.subarray(1, 4)].map((byte) => hex(byte).padStart(2, '0')).join('')}`,
};
const hevc: CodecKind = { setup: 'hvcC', name: hevcName };
const codecs = new Map<string, CodecKind>([
  ['avc1', h264],
  ['avc3', h264],
  ['hvc1', hevc],
  ['hev1', hevc],
  ['av01', { setup: 'av1C', name: av1Name }],
  ['vp09', { setup: 'vpcC', name: vp9Name }],
]);

function hevcName(type: string, record: Uint8Array): string {
  const general = record[1]!;
  const flags = viewOf(record).getUint32(2);
  let reversed = 0;
  for (let bit = 0; bit < 32; bit++) reversed = reversed * 2 + ((flags >>> bit) & 1);
  const constraints = [...record.subarray(6, 12)];
  while (constraints.at(-1) === 0) constraints.pop();
  const space = ['', 'A', 'B', 'C'][general >> 6];
  const tier = general & 0x20 ? 'H' : 'L';
  return [
    `${type}.${space}${general & 31}`,
    hex(reversed),
    `${tier}${record[12]}`,
    ...constraints.map(hex),
  ].join('.');
}

function av1Name(_: string, record: Uint8Array): string {
  const [profile, level, more] = [record[1]! >> 5, record[1]! & 31, record[2]!];
  const depth = more & 0x20 ? '12' : more & 0x40 ? '10' : '08';
  return `av01.${profile}.${twoDigits(level)}${more & 0x80 ? 'H' : 'M'}.${depth}`;
}

/** The fields follow the box's version and flags. */
function vp9Name(_: string, record: Uint8Array): string {
  return `vp09.${[record[4]!, record[5]!, record[6]! >> 4].map(twoDigits).join('.')}`;
}

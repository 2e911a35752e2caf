/** What browsers fail on in MP4 and QuickTime files, told from the index alone. */
import {
  type BoxReference,
  boxAt,
  boxes,
  CUT_OFF,
  fieldOf,
  measure,
  NEAR_BOXES,
  NO_INDEX,
  type ReadBytes,
  readIndex,
  typeAt,
  viewOf,
} from './mp4-index.ts';
import { readVideoTrack, type VideoTrack } from './mp4-reader.ts';

/** Samples of all tracks of a file: a day of film with its sound. */
const MOST_CLAIMED = 10_000_000;
/** The letters of 'soun'. */
const SOUND = 0x736f756e;
const LARGEST_FRAGMENT_INDEX = 2 ** 24;
/** The flag of a fragment whose pictures each say how long after their decoding they show. */
const TIMES_DIFFER = 0x800;
/** Seconds, for films whose index doesn't tell it. */
const USUAL_REORDERING = 0.1;

const FIRST_BOX = /^(?:ftyp|wide|free|skip|mdat)$/;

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
 * of pictures), or key pictures are whole only later. A browser that seeks to such a key picture fails on them.
 */
export async function hasOpenGroups(read: ReadBytes, size: number): Promise<boolean> {
  const track = await readVideoTrack(read, size);
  if (track.unsupported !== undefined || !track.codec.startsWith('avc')) return false;
  let keyTime = Number.NEGATIVE_INFINITY;
  for (const { key, pts } of track.samples) {
    if (pts < keyTime) return true;
    if (key) keyTime = pts;
  }
  return (await renewalTime(read, track)) > 0;
}

/** The first bytes of a picture, with all that is said about it. */
const PICTURE_HEAD = 1024;
const [LAST_SLICE, SUPPLEMENT, RECOVERY_POINT] = [5, 6, 6];

/**
 * Some recorders of H.264 renew a film stripe by stripe, and call the picture a key picture with which a turn begins. How many
 * seconds such a turn takes: who begins to decode there has no whole picture before. 0 for other films.
 */
async function renewalTime(read: ReadBytes, { codec, samples, description }: VideoTrack): Promise<number> {
  const picture = samples.findLast(({ key }) => key);
  if (!picture || !description || !codec.startsWith('avc')) return 0;
  const bytes = await read(picture.offset, Math.min(picture.size, PICTURE_HEAD));
  const lengthBytes = (description[4]! & 3) + 1;
  for (let at = 0; at + lengthBytes < bytes.length; ) {
    const length = bytes.subarray(at, at + lengthBytes).reduce((sum, byte) => sum * 256 + byte, 0);
    at += lengthBytes;
    const type = bytes[at]! & 31;
    if (type > 0 && type <= LAST_SLICE) return 0;
    const count = type === SUPPLEMENT ? picturesToRecover(bytes.subarray(at + 1, at + length)) : 0;
    if (count > 0) return count * picture.duration;
    at += length;
  }
  return 0;
}

/** Looks through a supplement's messages, each of which follows its type and its size. */
function picturesToRecover(messages: Uint8Array): number {
  let at = 0;
  const number = () => {
    let value = 0;
    while (messages[at] === 255) value += messages[at++]!;
    return value + (messages[at++] ?? 0);
  };
  while (at < messages.length) {
    const [type, size] = [number(), number()];
    if (type === RECOVERY_POINT) {
      // The number plus one, after as many zeros as it has further digits.
      const bits = [0, 1, 2, 3].reduce((sum, byte) => sum * 256 + (messages[at + byte] ?? 0), 0);
      return (bits >>> (31 - 2 * Math.min(15, Math.clz32(bits)))) - 1;
    }
    at += size;
  }
  return 0;
}

/**
 * By how many seconds a key picture at most is stored before its turn, because pictures that show earlier follow it in the
 * file. Whoever looks for one of those by the order of storing finds that key picture. With the time that it takes until a
 * picture is whole from there on. 0 for files of other kinds.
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
  return most + (await renewalTime(read, track));
}

/** MP3 and AAC streams, which are frames and nothing else: only these tell how long one lasts, and where in it a time is. */

/** Kilobits a second, by a frame's number for them: of MPEG 1, and of its successors for lower frequencies. */
const RATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
] as const;
const FREQUENCIES = [44_100, 48_000, 32_000];
/** By a frame's number for its version. */
const SLOWNESS = [4, 0, 2, 1];
/** The first frame of an MP3 may hold a table of the whole. */
const TABLE = /Xing|Info|VBRI/;

/** Whether some seconds take more bytes than others and nothing says which: players reckon with the first ones. */
export async function isUneven(file: Blob): Promise<boolean> {
  const head = new Uint8Array(await file.slice(0, 10).arrayBuffer());
  const isTagged = String.fromCharCode(...head.subarray(0, 3)) === 'ID3';
  const tagSize = head.subarray(6).reduce((size, byte) => (size << 7) | byte, 0);
  const frames = isTagged ? file.slice(10 + tagSize) : file;
  const start = new Uint8Array(await frames.slice(0, 200).arrayBuffer());
  if (start[0] !== 0xff) return false;
  if ((start[1]! & 0xf6) === 0xf0) return true;
  return (
    !TABLE.test(String.fromCharCode(...start)) && hasSeveralRates(new Uint8Array(await frames.arrayBuffer()))
  );
}

function hasSeveralRates(bytes: Uint8Array): boolean {
  let first = 0;
  for (let at = 0; at + 4 <= bytes.length; ) {
    const [sync = 0, kind = 0, numbers = 0] = bytes.subarray(at, at + 3);
    const slowness = SLOWNESS[(kind >> 3) & 3]!;
    const rate = RATES[slowness === 1 ? 0 : 1][numbers >> 4];
    const frequency = FREQUENCIES[(numbers >> 2) & 3];
    // What follows the last frame is a tag.
    if (sync !== 0xff || (kind & 0xe6) !== 0xe2 || !slowness || !rate || !frequency) return false;
    first ||= rate;
    if (rate !== first) return true;
    const samples = slowness === 1 ? 1152 : 576;
    at += Math.floor((samples * 125 * rate * slowness) / frequency) + ((numbers >> 1) & 1);
  }
  return false;
}

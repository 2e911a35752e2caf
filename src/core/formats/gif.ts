/** Which GIF files move. */

const SIGNATURE = /^GIF8[79]a$/;
const HEAD = 13;
const EXTENSION = 0x21;
const PICTURE = 0x2c;

/** Whether a GIF holds a single picture. One that is damaged or cut off before a second one shows counts as moving. */
export async function isStillGif(file: Blob): Promise<boolean> {
  if (!SIGNATURE.test(await file.slice(0, 6).text())) return false;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const afterColours = (at: number, flags = 0) => at + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  const afterPieces = (from: number) => {
    let at = from;
    while (bytes[at]) at += bytes[at]! + 1;
    return at + 1;
  };

  let pictures = 0;
  for (let at = afterColours(HEAD, bytes[10]); ; ) {
    const block = bytes[at];
    if (block === EXTENSION) {
      at = afterPieces(at + 2);
    } else if (block === PICTURE) {
      if (++pictures > 1) return false;
      // The picture's place and size, its colours, and the width of its codes.
      at = afterPieces(afterColours(at + 10, bytes[at + 9]) + 1);
    } else {
      return block !== undefined && pictures === 1;
    }
  }
}

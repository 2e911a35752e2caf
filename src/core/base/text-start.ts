/** The first UTF-16 units of a text, for names of limited length. Half an emoji would show as a broken character. */
export function textStart(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
}

/** Of the 255 bytes that disks take, an ending and what is written beside the file need some. */
const MOST_BYTES = 220;

/** What disks take of a file's name. A Korean or Japanese letter has three bytes. */
export function fileNameStart(name: string, mostBytes = MOST_BYTES): string {
  return name.slice(0, new TextEncoder().encodeInto(name, new Uint8Array(mostBytes)).read);
}

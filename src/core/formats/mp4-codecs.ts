/** The codecs of MP4 and QuickTime files as browsers name them. */
import { type BoxReference, boxes, viewOf } from './mp4-index.ts';

export interface Codec {
  codec: string;
  description?: Uint8Array<ArrayBuffer>;
}

/** The fields of a picture's sample entry before the boxes inside it. */
export const VISUAL = 78;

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

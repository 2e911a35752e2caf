/** For tests: ZIP files written field by field, so that they can also be wrong. */

export interface CraftedEntry {
  name: string;
  /** The name in the local header, when it differs. */
  localName?: string;
  /** The bytes as they are stored. */
  data?: Uint8Array;
  /** Uncompressed size, when it is not the length of `data`. */
  size?: number;
  crc?: number;
  method?: number;
  flags?: number;
  /** Unix type and permission bits. */
  mode?: number;
  disk?: number;
  extra?: Uint8Array;
  /** Where its local header lies already, inside another entry's data. */
  offset?: number;
}

export function craftZip(entries: CraftedEntry[], { comment = '', count = entries.length } = {}): Uint8Array {
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const entry of entries) {
    const { data = new Uint8Array(), extra = new Uint8Array(), flags = 0, method = 0, crc = 0 } = entry;
    const size = entry.size ?? data.length;
    const shared = [u16(flags), u16(method), u32(0), u32(crc), u32(data.length), u32(size)];
    const localName = text(entry.localName ?? entry.name);
    const local = join([u32(0x04034b50), u16(20), ...shared, u16(localName.length), u16(0), localName, data]);
    const name = text(entry.name);
    directory.push(
      join([
        u32(0x02014b50),
        u16(0x031e),
        u16(20),
        ...shared,
        u16(name.length),
        u16(extra.length),
        u16(0),
        u16(entry.disk ?? 0),
        u16(0),
        u32((entry.mode ?? 0o100644) * 0x10000),
        u32(entry.offset ?? offset),
        name,
        extra,
      ]),
    );
    if (entry.offset !== undefined) continue;
    parts.push(local);
    offset += local.length;
  }
  const central = join(directory);
  const end = [u32(0x06054b50), u32(0), u16(count), u16(count), u32(central.length), u32(offset)];
  return join([...parts, central, ...end, u16(comment.length), text(comment)]);
}

export function join(parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

export const text = (value: string) => new TextEncoder().encode(value);

const u16 = (value: number) => new Uint8Array(new Uint16Array([value]).buffer);
const u32 = (value: number) => new Uint8Array(new Uint32Array([value]).buffer);

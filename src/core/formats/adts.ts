/** Splits an AAC stream with ADTS headers, as encoders write it, into the bare frames that films hold. */
import { t } from '../language/i18n.ts';

export interface AacFrames {
  /** The two bytes that a player sets its decoder up with. */
  config: Uint8Array<ArrayBuffer>;
  /** 1024 samples a channel each. */
  frames: Uint8Array<ArrayBuffer>[];
}

const SHORTEST_HEAD = 7;
const HEAD_WITH_CHECKSUM = 9;

export function parseAdts(bytes: Uint8Array<ArrayBuffer>): AacFrames {
  const frames: Uint8Array<ArrayBuffer>[] = [];
  let config: Uint8Array<ArrayBuffer> | undefined;
  for (let at = 0; bytes.length - at >= SHORTEST_HEAD; ) {
    const byte = (offset: number) => bytes[at + offset]!;
    if (byte(0) !== 0xff || (byte(1) & 0xf6) !== 0xf0) throw new Error(t('AAC 데이터 구분 실패'));
    const head = byte(1) & 1 ? SHORTEST_HEAD : HEAD_WITH_CHECKSUM;
    const length = ((byte(3) & 3) << 11) | (byte(4) << 3) | (byte(5) >> 5);
    if (length < head || at + length > bytes.length) throw new Error(t('AAC 프레임 길이 오류'));
    config ??= decoderConfig(byte(2), byte(3));
    frames.push(bytes.subarray(at + head, at + length));
    at += length;
  }
  if (!config) throw new Error(t('AAC 프레임이 없습니다.'));
  return { config, frames };
}

function decoderConfig(b2: number, b3: number): Uint8Array<ArrayBuffer> {
  const objectType = (b2 >> 6) + 1;
  const frequency = (b2 >> 2) & 15;
  const channels = ((b2 & 1) << 2) | (b3 >> 6);
  return new Uint8Array([(objectType << 3) | (frequency >> 1), ((frequency & 1) << 7) | (channels << 3)]);
}

/** Documents as they come from folders, packages and agents: anybody may have written them. */
import { isRecord } from '../base/checks.ts';
import { isBomb, type ZipEntry } from '../formats/zip-reader.ts';
import { decodeAnyText } from '../language/decode-text.ts';
import { t } from '../language/i18n.ts';
import { isWebAddress, type StoredProject, sourcesOf } from './package.ts';

const LISTS = ['layers', 'tracks', 'assets', 'fonts'] as const;

/** The first list of a document that is something else; "{}" when the whole of it is no document. */
export function brokenPart(value: unknown): string | undefined {
  if (!isRecord(value)) return '{}';
  return LISTS.find((key) => value[key] != null && !Array.isArray(value[key]));
}

/** Refuses what no editor could open, and tells the person which file it is. */
export function parseSavedDocument(content: string | Uint8Array, name: string): StoredProject {
  const damaged = (reason: string) =>
    new Error(`${t('프로젝트 파일이 손상되었습니다: ')}${name} (${reason})`);
  let value: unknown;
  try {
    const text = typeof content === 'string' ? content : decodeAnyText(content);
    // Some editors put a byte order mark before a text.
    value = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch (error) {
    throw damaged((error as Error).message);
  }
  const broken = brokenPart(value);
  if (broken) throw damaged(broken);
  return value as StoredProject;
}

/**
 * Packages and folders hold all their media. A document that names web addresses would tell others who opens it, or reach
 * into a network.
 */
export function refuseWebAddresses(document: StoredProject): void {
  const address = sourcesOf(document).find(isWebAddress);
  if (address === undefined) return;
  throw new Error(
    t('프로젝트 파일이 인터넷 주소를 불러오려고 해서 열지 않았습니다: ') + address.slice(0, 200),
  );
}

export function parsePackedDocument(content: string | Uint8Array, name: string): StoredProject {
  const document = parseSavedDocument(content, name);
  refuseWebAddresses(document);
  return document;
}

/** What may hold sounds or pictures that nothing has packed before, or that were filled up to a constant bitrate. */
const RAW = /\.(?:wave?|bmp|mov|qt|mkv|mp4|m4v)$/i;

export function checkInflation(entry: Pick<ZipEntry, 'size' | 'compressed'>, name: string): void {
  if (!isBomb(entry, { isRaw: RAW.test(name) })) return;
  const { size, compressed } = entry;
  throw new Error(`${t('프로젝트 파일이 손상되었습니다: ')}${name} (${compressed} → ${size})`);
}

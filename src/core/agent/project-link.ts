/** A whole project inside a link: its fragment, which browsers never send to a server. */
import { isRecord } from '../base/checks.ts';
import { decodeBase64, encodeBase64 } from '../formats/base64.ts';
import { inflateRaw } from '../formats/inflate.ts';
import { t } from '../language/i18n.ts';

/** The most that a link may carry, in bytes once it is inflated. */
export const MAX_AGENT_JSON = 2 * 1024 * 1024;

/** The project that an address carries behind its "#", still to be checked, or null when it carries none. */
export async function decodeProjectHash(hash: string): Promise<Record<string, unknown> | null> {
  try {
    const text = await projectText(hash);
    if (text === null) return null;
    if (text.length > MAX_AGENT_JSON) throw new Error('Too long');
    const project: unknown = JSON.parse(text);
    if (!isRecord(project)) throw new Error('Not an object');
    return project;
  } catch {
    throw new Error(t('링크의 프로젝트를 읽지 못했습니다. 주소가 잘리지 않았는지 확인하세요.'));
  }
}

/** What stands right behind a link, as a full stop or a bracket, comes along when somebody copies it. */
async function projectText(hash: string): Promise<string | null> {
  const fragment = hash.replace(/^#/, '');
  const packed = new URLSearchParams(fragment).get('p');
  if (packed !== null) {
    const base64 = packed.trim().replace(/[^\w+/=-]+$/, '');
    const data = new Blob([decodeBase64(base64.replaceAll('-', '+').replaceAll('_', '/'))]);
    const pieces = await inflateRaw(data, MAX_AGENT_JSON, () => new Error('Too long'));
    return new Blob(pieces).text();
  }
  if (!fragment.startsWith('json=')) return null;
  const text = decoded(fragment.slice('json='.length));
  return text.slice(0, text.lastIndexOf('}') + 1);
}

/** Some applications encode a link again that is encoded already. */
function decoded(text: string): string {
  try {
    const plain = decodeURIComponent(text);
    return plain.startsWith('%') ? decoded(plain) : plain;
  } catch {
    // Written by hand, a "%" may stand for itself.
    return text;
  }
}

export async function encodeProjectHash(spec: object): Promise<string> {
  const text = new Blob([JSON.stringify(spec)]).stream();
  const reader = text.pipeThrough(new CompressionStream('deflate-raw')).getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) pieces.push(piece.value);
  const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
  return `#p=${encodeBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')}`;
}

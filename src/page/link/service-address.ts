/** Where the page's project service is, and which sources are files of its project. */
import { t } from '#core/language/i18n.ts';

const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]']);

/** The address that a page's hash names, ending in "/"; null when the page has no service. */
export function bridgeBase(hash: string | null | undefined): string | null {
  const [, encoded] = /^#?bridge=(.+)$/s.exec(hash ?? '') ?? [];
  if (encoded === undefined) return null;
  let address: URL;
  try {
    address = new URL(decodeURIComponent(encoded));
  } catch {
    throw new Error(t('프로젝트 주소가 올바르지 않습니다.'));
  }
  const { protocol, hostname, username, password, search, hash: fragment, origin, pathname } = address;
  const isPlain = !username && !password && !search && !fragment;
  // No link may make the editor save a project to another machine.
  if (protocol !== 'http:' || !LOOPBACK.has(hostname) || !isPlain) {
    throw new Error(t('프로젝트는 이 컴퓨터(127.0.0.1)의 주소만 열 수 있습니다.'));
  }
  return `${origin}${pathname.replace(/\/?$/, '/')}`;
}

/** Whether a source names a file of the project folder as it is written. */
export function isBridgePath(source: unknown): source is string {
  return (
    typeof source === 'string' &&
    source !== '' &&
    !/^(?:data:|blob:|https?:|\/)/i.test(source) &&
    !source.split('/').includes('..')
  );
}

export const baseName = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** Whether a file of a package has a row of digits for a name, as new ones have until they are packed. People know it by another one. */
export const isNamedByContent = (path: string) =>
  /^media\/(?:[0-9a-f]{24}|[0-9a-f]{64}|[0-9a-f]+-[0-9a-f]{8})\b/.test(path);

/**
 * The service under a host name of the medium's own. Browsers open six connections to a host at most: five films that
 * fill their buffers would otherwise hold up every save. All names below `localhost` mean this computer.
 */
export function mediaBase(base: string, medium: string): string {
  let sum = 0;
  for (let at = 0; at < medium.length; at++) sum = (Math.imul(sum, 31) + medium.charCodeAt(at)) >>> 0;
  return base.replace(
    /^http:\/\/(?:127\.0\.0\.1|localhost)(?=[:/])/,
    `http://m${sum.toString(36)}.localhost`,
  );
}

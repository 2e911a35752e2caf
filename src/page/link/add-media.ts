/** Finds a free name for a file that joins a project folder. */
import { textStart } from '#core/base/text-start.ts';
import { t } from '#core/language/i18n.ts';
import { mediaExtension, stripExtension } from '#core/library/asset-names.ts';

/** What the file of an asset is called there: as the library calls the asset. */
export function assetFileName(name: string, bytes: Blob): string {
  const extension = mediaExtension('', bytes.type) || mediaExtension(name, '');
  return `${stripExtension(name) || 'media'}.${extension}`;
}

const MOST_TRIES = 99;
const LONGEST_STEM = 80;

/** Most disks have colons in names. After a single letter one would name a disk. */
function checkFolder(folder: unknown): asserts folder is string {
  const isSafe =
    typeof folder === 'string' &&
    !folder.startsWith('/') &&
    !folder.split('/').some((name) => name === '.' || name === '..') &&
    !/^[a-z]:|[\\\u0000-\u001f]/i.test(folder);
  if (!isSafe) throw new Error('Invalid asset folder');
}

/** `create` writes the file unless its path is taken, and tells whether it did. */
export async function addToFolder(
  name: string,
  folder: string,
  create: (path: string) => Promise<boolean>,
): Promise<string> {
  checkFolder(folder);
  const trimmed = folder.replace(/\/+$/, '');
  const prefix = trimmed && `${trimmed}/`;
  const dot = name.lastIndexOf('.');
  const [written, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  const safe = written.replace(/[\\/:*?"<>|#%\u0000-\u001f]+/g, '_').trim();
  const stem = textStart(safe, LONGEST_STEM) || 'media';
  for (let number = 1; number <= MOST_TRIES; number++) {
    const path = `${prefix}${stem}${number === 1 ? '' : `-${number}`}${extension}`;
    if (await create(path)) return path;
  }
  throw new Error(t('폴더에 쓸 파일 이름을 정하지 못했습니다: ') + name);
}

/** The names under which assets become files again, and the folder in which an imported file lands. */
import { fileNameStart, textStart } from '../base/text-start.ts';
import { namedText } from '../clips/names.ts';
import { isAudioSource } from '../clips/playback.ts';
import { fileSource, mediaType, SOUND, soundBase } from '../media/media-store.ts';
import type { Asset } from '../records/project.ts';

type NamedAsset = Pick<Asset, 'name' | 'src' | 'originalSrc'>;

/** The endings that a name may keep for each type; the first is the usual one. */
const ENDINGS: ReadonlyMap<string, readonly string[]> = new Map([
  ['image/png', ['png']],
  ['image/jpeg', ['jpg', 'jpeg']],
  ['image/webp', ['webp']],
  ['image/gif', ['gif']],
  ['image/svg+xml', ['svg']],
  ['image/avif', ['avif']],
  ['video/mp4', ['mp4', 'm4v']],
  ['video/quicktime', ['mov', 'qt']],
  ['video/webm', ['webm']],
  ['video/x-matroska', ['mkv']],
  ['audio/mpeg', ['mp3']],
  ['audio/wav', ['wav', 'wave']],
  ['audio/x-wav', ['wav', 'wave']],
  ['audio/mp4', ['m4a', 'mp4', 'aac']],
  ['audio/aac', ['aac', 'm4a']],
  ['audio/ogg', ['ogg', 'oga']],
  ['audio/opus', ['opus', 'ogg']],
  ['audio/flac', ['flac']],
]);

const ENDING = /\.([a-z0-9]{2,5})$/i;
const MAX_NAME = 150;
const MAX_FOLDER = 160;

function endingOf(name: string): string {
  return ENDING.exec(name)?.[1]?.toLowerCase() ?? '';
}

export function stripExtension(name: string): string {
  return name.replace(ENDING, '');
}

/** The ending that bytes of a type need. The name's own is kept where it fits, or where nobody knows better. */
export function mediaExtension(name: string, type: string): string {
  const own = endingOf(name);
  const fitting = ENDINGS.get(type);
  return own && (!fitting || fitting.includes(own)) ? own : (fitting?.[0] ?? '');
}

/** The file whose bytes an asset has: of a converted one its original, of a film's sound the film. */
export function assetFile({ src, originalSrc }: Pick<Asset, 'src' | 'originalSrc'>): string {
  return fileSource(originalSrc || src);
}

/** What every disk takes. */
export function safeFileName(name: string): string {
  const safe = textStart(name.replace(/[\\/:*?"<>|\u0000-\u001f]+/g, '_').trim(), MAX_NAME);
  const [ending = ''] = ENDING.exec(safe) ?? [];
  return fileNameStart(safe.slice(0, safe.length - ending.length)) + ending || 'asset';
}

/** The name at the end of an address. */
function fallbackName(asset: NamedAsset): string {
  const source = assetFile(asset);
  if (/^(?:data|blob):/.test(source)) return '';
  const name = source
    .replace(/[?#].*$/s, '')
    .split('/')
    .at(-1)!;
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** Whether an asset is the sound of a film, whose file is the whole film. */
export function isDerivedAudioAsset(asset: Pick<Asset, 'src' | 'originalSrc'>): boolean {
  const { src } = asset;
  const isView = soundBase(src) !== null || src.endsWith(SOUND) || isAudioSource(src);
  return isView && mediaType(assetFile(asset)).startsWith('video/');
}

/** A film's name without what its sound's name adds to it, in whichever language. */
export function derivedAudioName(asset: NamedAsset): string {
  const words = (['ko', 'en', 'ja'] as const).map((language) =>
    namedText('audioFrom', [''], language).replace(/[·\s]/g, ''),
  );
  const addition = new RegExp(`\\s*·\\s*(?:${words.join('|')})\\s*$`, 'i');
  const stem = stripExtension(asset.name.replace(addition, '').trim());
  return `${safeFileName(stem || stripExtension(fallbackName(asset)) || 'audio')}.m4a`;
}

export function exportFileName(asset: NamedAsset): string {
  if (isDerivedAudioAsset(asset)) return derivedAudioName(asset);
  const name = asset.name.trim() || fallbackName(asset) || 'asset';
  const own = endingOf(name);
  const type = mediaType(assetFile(asset));
  const wanted = mediaExtension(name, type);
  if (own === wanted) return safeFileName(name);
  const stem = own && wanted ? stripExtension(name) : name;
  // "clip.mp4.mov" of an MP4 has what it needs already.
  const isWhole = !wanted || (endingOf(stem) !== '' && mediaExtension(stem, type) === endingOf(stem));
  return isWhole ? safeFileName(stem) : `${safeFileName(stem)}.${wanted}`;
}

export function safeExportPath(path: string): string {
  const segments = path.split(/[\\/]/).filter((segment) => segment && segment !== '.' && segment !== '..');
  return segments.map(safeFileName).join('/');
}

/** Numbers names that are taken. `used` holds the paths so far in small letters, and gets this one. */
export function uniqueAssetPath(path: string, used: Set<string>): string {
  const safe = safeExportPath(path) || 'asset';
  const [, stem = safe, ending = ''] = /^(.*[^/])(\.[^./]*)$/s.exec(safe) ?? [];
  let free = safe;
  for (let number = 2; used.has(free.toLowerCase()); number++) free = `${stem}-${number}${ending}`;
  used.add(free.toLowerCase());
  return free;
}

const withoutEdges = (folder: string) => folder.replace(/^\/+|\/+$/g, '');

/** Where an asset of a folder lies in an export that begins at `root`. */
export function relativeAssetFolder(folder: string, root = ''): string {
  const [path, base] = [withoutEdges(folder), withoutEdges(root)];
  if (path === base) return '';
  return base && path.startsWith(`${base}/`) ? path.slice(base.length + 1) : path;
}

/** The folder of the library for a file that was chosen with its folder, below `base`. A Mac writes Korean names in parts. */
export function assetFolderForPath(relativePath: string, base = ''): string {
  const folders = relativePath
    .normalize()
    .split(/[\\/]/)
    .filter(Boolean)
    .slice(0, -1)
    .map((name) => name.replace(/[\u0000-\u001f]/g, '_').trim());
  const path = [withoutEdges(base), ...folders].filter((part) => part && part !== '.' && part !== '..');
  return withoutEdges(textStart(path.join('/'), MAX_FOLDER));
}

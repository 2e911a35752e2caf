/** Which files can be imported, and how each kind of them is read. */
import { AUDIO_EXT } from '../sound/sound-files.ts';

/** `convert` is for pictures that browsers can't draw. */
export type ImportRoute = 'sound' | 'video' | 'convert' | 'picture';

/** What a file tells of itself. Only files of a chosen folder have a path. */
export interface FileFacts {
  readonly name: string;
  readonly type: string;
  readonly webkitRelativePath?: string;
}

const ENDINGS: Readonly<Record<ImportRoute, ReadonlySet<string>>> = {
  sound: new Set(AUDIO_EXT),
  video: new Set([
    ...['mp4', 'm4v', 'mov', 'qt', 'webm', 'mkv', 'avi', 'wmv', 'asf', 'flv', 'mpg', 'mpeg', 'm2v', 'vob'],
    ...['ts', 'mts', 'm2ts', '3gp', '3g2', 'ogv'],
  ]),
  convert: new Set([
    ...['heic', 'heif', 'hif', 'tif', 'tiff', 'psd', 'tga', 'jp2', 'jxl', 'dng', 'exr', 'hdr', 'dds'],
    ...['pcx', 'ppm', 'pgm', 'pbm'],
  ]),
  picture: new Set([
    ...['png', 'jpg', 'jpeg', 'jfif', 'pjpeg', 'pjp', 'webp', 'avif', 'bmp', 'ico', 'cur', 'svg', 'apng'],
    'gif',
  ]),
};

const FOREIGN_SUBTITLES = new Set('vtt ass ssa smi sami sbv sub ttml dfxp lrc'.split(' '));

/** Whether a file holds subtitles that have to become an SRT file first. */
export function isForeignSubtitles({ name }: Pick<FileFacts, 'name'>): boolean {
  return FOREIGN_SUBTITLES.has(fileEnding(name));
}

/** A name without a dot is all ending. */
export function fileEnding(name: string): string {
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase();
}

export function importRoute({ name, type }: FileFacts): ImportRoute | null {
  const ending = fileEnding(name);
  if (ENDINGS.sound.has(ending) || type.startsWith('audio/')) return 'sound';
  // These move, as a rule.
  if (ending === 'gif' || ENDINGS.video.has(ending)) return 'video';
  if (type.startsWith('video/') && !ENDINGS.picture.has(ending)) return 'video';
  if (ENDINGS.convert.has(ending)) return 'convert';
  return ENDINGS.picture.has(ending) || type.startsWith('image/') ? 'picture' : null;
}

/** What plays is a film or a sound; GIFs count as pictures. */
export function playedKind(file: FileFacts): 'audio' | 'video' | null {
  const route = fileEnding(file.name) === 'gif' ? null : importRoute(file);
  return route === 'sound' ? 'audio' : route === 'video' ? 'video' : null;
}

/** Whether a file of a chosen folder is taken along; systems leave files of their own there. */
export function isImportableMedia(file: FileFacts): boolean {
  if (!file.name || file.name.startsWith('.')) return false;
  const folders = (file.webkitRelativePath ?? '').split(/[\\/]/);
  return !folders.includes('__MACOSX') && importRoute(file) !== null;
}

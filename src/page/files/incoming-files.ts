import { isSrtFile } from '#core/graphics/text/subtitles.ts';
import { type DropTarget, panels } from '../session/panels.ts';

/** Sends subtitles to their dialog, and all other files to the library. */
export function takeIncoming(files: readonly File[], target?: DropTarget): void {
  const subtitles = files.filter(isSrtFile);
  const media = files.filter((file) => !subtitles.includes(file));
  if (subtitles.length) panels.textEditor?.importSrtFiles(subtitles);
  if (media.length) panels.library?.importFiles(media, target);
}

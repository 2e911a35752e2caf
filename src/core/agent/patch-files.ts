/** A clip that is new, or shows another file, takes over what is known of its file. */

import { isRecord } from '../base/checks.ts';
import { showsMedia } from '../clips/clips.ts';
import { automaticName } from '../clips/names.ts';
import { mediaKindOf } from '../files/media-index.ts';
import { fileSource, SOUND } from '../media/media-store.ts';
import type { Layer, Project } from '../records/project.ts';
import { mediaFileName } from './agent-form.ts';
import { type ImportedSource, LENGTH_ERROR, writeOutPlayback } from './clip-media.ts';
import { takeFromLibrary } from './patch-records.ts';
import { soundFor } from './patch-sounds.ts';
import { registerStoredMedia } from './stored-documents.ts';

type Files = ReadonlyMap<string, ImportedSource>;

/** What a clip's fields say of its file, not of the clip. */
const OF_FILE = ['dimensions', 'originalSrc', 'poster', 'assetId'];
const OF_PLAYED_FILE = ['duration', 'fps', 'start', 'end', 'freeze', 'alpha'];

/** To be called before an operation; what it returns, after it, and names the clips that it added. */
export function filesTaken(project: Project, operation: unknown, files: Files): () => string[] {
  const { op, clip: written, value } = isRecord(operation) ? operation : {};
  if (op === 'add' && isRecord(written)) {
    return () => writeOut(project, files, project.layers.slice(-1));
  }
  const clip = project.layers.find(({ id }) => id === written);
  const playing =
    op === 'set' && isRecord(value) && isRecord(value.video) && value.video.duration !== undefined;
  const isExchange = op === 'set' && isRecord(value) && typeof value.src === 'string';
  if (clip && playing && !isExchange) return () => writeOut(project, files, [clip]);
  if (!isExchange || !clip?.src || !showsMedia(clip) || value.src === clip.src) return () => [];
  const old = clip.src;
  const sound = soundFor(project, clip);
  return () => {
    forgetFile(project, clip, old, value);
    if (sound && files.get(clip.src)?.video?.hasAudio) {
      const heard = sound.src;
      sound.src = clip.src + SOUND;
      forgetFile(project, sound, heard);
      if (!sound.nameCustom) Object.assign(sound, automaticName('audioFrom', clip.name));
    }
    return writeOut(project, files, [clip, ...(sound ? [sound] : [])]);
  };
}

function writeOut(project: Project, files: Files, clips: Layer[]): string[] {
  registerStoredMedia({ layers: clips });
  for (const { src, video } of clips) {
    const measured = files.get(fileSource(src))?.video?.duration;
    // How long a file is, the file says.
    if (video?.duration && measured && Math.abs(video.duration - measured) > LENGTH_ERROR) {
      Reflect.deleteProperty(video, 'duration');
    }
  }
  return writeOutPlayback(project, files, clips).map((id) => `added clip ${id}`);
}

/** Keeps what the operation writes. */
function forgetFile(
  project: Project,
  clip: Layer,
  old: string,
  value: Readonly<Record<string, unknown>> = {},
): void {
  const listed = project.assets?.find(({ src }) => src === old)?.name ?? mediaFileName(old);
  if (clip.name === listed && value.name === undefined) Reflect.deleteProperty(clip, 'name');
  for (const field of OF_FILE) if (value[field] === undefined) Reflect.deleteProperty(clip, field);
  takeFromLibrary(project, clip);
  if (!clip.video) return;
  if (mediaKindOf(clip.src) === 'image') {
    delete clip.video;
    return;
  }
  const written = isRecord(value.video) ? value.video : {};
  for (const field of OF_PLAYED_FILE) {
    if (written[field] === undefined) Reflect.deleteProperty(clip.video, field);
  }
}

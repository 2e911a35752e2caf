/**
 * Films and sounds are read until an export ends. Of one that is written anew meanwhile the export would show the old content
 * first, and then the new one.
 */
import { t } from '#core/language/i18n.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { isDrawn, isInOutput } from './clip-sources.ts';
import { unlessCanceled } from './export-cancel.ts';
import type { ExportOptions } from './export-job.ts';
import type { ByteSink } from './file-sink.ts';

/** The export's sink, which closes only while the project's files have the content that they have now. */
export async function unlessChanged(
  project: Project,
  { sink, signal }: Pick<ExportOptions, 'sink' | 'signal'>,
): Promise<ByteSink> {
  const clips = clipsOfFiles(project);
  const look = () => unlessCanceled(mapMedia(clips, contentOf), signal);
  const before = await look();
  return {
    write: (bytes) => sink.write(bytes),
    abort: () => sink.abort(),
    async close() {
      const now = await look();
      const changed = clips.find((_, at) => before[at] && now[at] && before[at] !== now[at]);
      if (!changed) return sink.close();
      throw new Error(t`내보내는 동안 “${changed.name}” 클립의 파일이 바뀌었습니다. 다시 내보내세요.`);
    },
  };
}

const fileOf = ({ originalSrc, src }: Layer) => localMediaFor(originalSrc ?? src);

/** One clip for each file. A film is known by its pictures rather than by its sound. */
function clipsOfFiles(project: Project): Layer[] {
  const films = project.layers.filter((clip) => clip.video && isDrawn(clip, project));
  const played = [...audibleClips(project), ...films].filter((clip) => isInOutput(clip, project));
  return [...new Map(played.map((clip) => [fileOf(clip)?.path, clip])).values()];
}

/** Null where nobody can tell. A file that is gone fails whoever still reads it. */
const contentOf = async (clip: Layer): Promise<string | null> =>
  (await fileOf(clip)
    ?.content()
    .catch(() => null)) ?? null;

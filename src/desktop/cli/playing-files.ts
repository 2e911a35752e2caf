/** How the project's videos and sounds play, where the document only names them: patches cut, join and move them. */
import { type ImportedSource, libraryMedia, playingFile } from '#core/agent/clip-media.ts';
import { operationsIn } from '#core/agent/patch-records.ts';
import { isRecord } from '#core/base/checks.ts';
import { isForeignSource, type StoredProject } from '#core/files/package.ts';
import { displaySize } from '#core/media/display-size.ts';
import { playedKind } from '#core/media/import-kinds.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { LocalProbe } from '#core/media/types.ts';
import type { OpenProject } from './open-projects.ts';
import { callService, readJson } from './service-client.ts';

/** Of the files in the library, and of those that clips name or will name. */
export async function playingFiles(
  document: StoredProject,
  operations: unknown,
  project: OpenProject,
): Promise<Map<string, ImportedSource>> {
  const media = libraryMedia(document);
  const unmeasured = (document.layers ?? []).filter(({ video }) => !video?.duration);
  const named = [...unmeasured, ...writtenClips(operations)].map(({ src }) => fileSource(src));
  for (const src of new Set(named)) {
    if (typeof src !== 'string' || media.has(src) || isForeignSource(src)) continue;
    if (!playedKind({ name: src, type: '' })) continue;
    // The check of the finished document tells what is wrong with a file.
    const file = await measure(src, project).catch(() => null);
    if (file) media.set(src, file);
  }
  return media;
}

/** What the operations write of clips. */
function writtenClips(operations: unknown): Record<string, unknown>[] {
  return operationsIn(operations).flatMap((operation) => {
    const { op, clip, value } = isRecord(operation) ? operation : {};
    const written = op === 'add' ? clip : op === 'set' && clip !== undefined ? value : undefined;
    return isRecord(written) ? [written] : [];
  });
}

async function measure(src: string, project: OpenProject): Promise<ImportedSource | null> {
  const answer = await callService(project, `local/probe?path=${encodeURIComponent(src)}`);
  const { duration, video, audio, alpha } = await readJson<LocalProbe>(answer);
  if (!duration) return null;
  // Only a browser knows how large pixels are shown that aren't square.
  const [width, height] = video?.squarePixels ? displaySize(video) : [0, 0];
  return playingFile(src, {
    ...{ duration, fps: video?.fps || 30, hasAudio: audio !== null },
    ...(alpha && { alpha }),
    ...(width > 0 && { dimensions: { width, height } }),
  });
}

/**
 * Programs that clean up caches take files out of the work copy of an older project, which alone has its edits. What the project's
 * own place still has comes back, and something else stands for the rest.
 */
import { mkdir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { missingMedium } from '#core/files/missing-medium.ts';
import { localSources, mediaNames, PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { mapMedia } from '../../system/media-tasks.ts';
import { errorMessage } from '../../system/request-error.ts';
import { ifThere, writeAtomic } from '../../system/stored-file.ts';
import { contentFile, provide } from '../content-media.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readHistory } from '../saved-history.ts';
import { restoreMedia } from './restore-media.ts';
import type { SourceMarker } from './source-marker.ts';

export interface MendOptions {
  /** The package, or the document of the folder. */
  source: string;
  /** Of a folder. */
  media: SourceMarker['media'];
  onDamaged(name: string): void;
  log(line: string): void;
}

/** False when nothing tells the present state any more: then the copy has to be made anew. */
export async function mendCopy(folder: string, options: MendOptions): Promise<boolean> {
  const { onDamaged, log } = options;
  const root = await realpath(folder);
  const history = await readHistory(root);
  let project = await readDocument(root);
  if (!project) {
    // The last undo step is the present state.
    project = history?.entries[history.index] ?? null;
    if (!project) return false;
    await writeAtomic(join(root, PROJECT_FILE), JSON.stringify(project), { durable: true });
  }

  const lostOf = async (sources: Iterable<string>) => {
    const isThere = async (src: string) => (await ifThere(stat(await resolveProjectPath(root, src))))?.size;
    const found = await mapMedia(sources, async (src) => ((await isThere(src)) ? [] : [src]));
    return found.flat();
  };
  const lost = await lostOf(localSources(project, history));
  if (!lost.length) return true;
  log(`work copy: ${lost.length} media are gone; looking for them in the project`);
  await bringMedia(root, options);
  const names = mediaNames(project, history);
  const shown = localSources(project);
  for (const src of await lostOf(lost)) {
    const file = await resolveProjectPath(root, src);
    await mkdir(dirname(file), { recursive: true });
    // Written in place it would reach the folder's file, which another program may be writing.
    await writeAtomic(file, missingMedium(src));
    if (shown.has(src)) onDamaged(names.get(src) ?? basename(src));
  }
  return true;
}

async function readDocument(root: string): Promise<StoredProject | null> {
  try {
    return parseSavedDocument(await readFile(join(root, PROJECT_FILE)), PROJECT_FILE);
  } catch {
    return null;
  }
}

/** All that the project's own place still has. */
export async function bringMedia(
  root: string,
  { source, media, log }: Omit<MendOptions, 'onDamaged'>,
): Promise<void> {
  await (media ? bringFiles(root, dirname(source), media) : restoreMedia(root, source)).catch((error) =>
    log(`work copy: ${errorMessage(error)}`),
  );
}

/** What a folder's files have been in the copy. Those that were written since are taken in anew later. */
async function bringFiles(root: string, folder: string, media: NonNullable<SourceMarker['media']>) {
  await mapMedia(Object.entries(media), async ([path, { src }]) => {
    const file = await resolveProjectPath(folder, path).catch(() => null);
    const content = file === null ? null : await contentFile(file).catch(() => null);
    if (content?.src === src) await provide(file!, await resolveProjectPath(root, src), content);
  });
}

/** Earlier work copies that lie beside the present one, since they may hold edits that are nowhere else. */
import { link, mkdir, readdir, readFile, rename, rm, rmdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { projectEqual } from '#core/document/project-merge.ts';
import {
  HISTORY_FILE,
  localSources,
  PROJECT_FILE,
  type SavedHistory,
  type StoredProject,
} from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { randomHex } from '../../system/digest.ts';
import { ifThere } from '../../system/stored-file.ts';
import { linkOrCopy } from '../content-media.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readHistory } from '../saved-history.ts';
import { contentHashOf, withClipAssets } from './packing.ts';

const MARK = '.recovery-';

/** Where a copy is put aside now: behind those that are there, also after the clock was set back. */
export async function placeAside(folder: string): Promise<string> {
  const last = Number((await copiesAside(folder)).at(-1)?.split(MARK).at(-1) ?? 0);
  return `${folder}${MARK}${Math.max(Date.now(), last + 1)}`;
}

/** Puts a second copy aside beside `successor`, which shares the media of the first, and gives its place. */
export async function copyAside(
  copy: string,
  successor: string,
  { document = PROJECT_FILE, histories = [HISTORY_FILE] } = {},
): Promise<string> {
  const unfinished = `${successor}.${randomHex(6)}.tmp`;
  await mkdir(unfinished, { recursive: true, mode: 0o700 });
  for (const name of histories) await ifThere(linkOrCopy(join(copy, name), join(unfinished, HISTORY_FILE)));
  await linkOrCopy(join(copy, document), join(unfinished, PROJECT_FILE));
  for (const source of await sourcesIn(unfinished)) {
    const places = [copy, unfinished].map((root) => resolveProjectPath(root, source).catch(() => null));
    const [file, medium] = await Promise.all(places);
    // An agent may have named one that lies nowhere in the project.
    if (!file || !medium) continue;
    await mkdir(dirname(medium), { recursive: true });
    await ifThere(linkOrCopy(file, medium));
  }
  const place = await placeAside(successor);
  await rename(unfinished, place);
  return place;
}

/** What agents export lies in this folder of a work copy, and is in no package. */
export const RENDERS = 'renders';

/** The oldest first. */
export async function copiesAside(folder: string): Promise<string[]> {
  const names = await readdir(dirname(folder));
  const copies = names.filter((name) => name.startsWith(`${basename(folder)}${MARK}`)).sort();
  return copies.map((name) => join(dirname(folder), name));
}

/**
 * Drops the copies whose work the present one, or a later one of them, has. The others share its media, which take up most of their room. Resolves
 * with those that can be opened, the newest last. Where the present one itself can't be, its undo steps are out of reach.
 */
export async function tidyPutAside(folder: string, { canOpen = true } = {}): Promise<string[]> {
  await bringRenders(folder);
  const copies = await copiesAside(folder);
  if (!copies.length) return [];
  const states = (await statesIn(folder)).slice(0, canOpen ? undefined : 1);
  const kept: string[] = [];
  for (const copy of copies.reverse()) {
    const [work, ...steps] = await statesIn(copy);
    if (work && states.some((state) => projectEqual(state, work))) {
      await rm(copy, { recursive: true, force: true });
      continue;
    }
    await shareMedia(copy, folder);
    if (!work) continue;
    kept.unshift(copy);
    states.push(work, ...steps);
  }
  return kept;
}

/** Takes what agents have exported out of the copies beside a folder and into it. */
export async function bringRenders(folder: string): Promise<void> {
  const target = join(folder, RENDERS);
  for (const copy of await copiesAside(folder)) {
    const renders = join(copy, RENDERS);
    const names = await ifThere(readdir(renders));
    if (!names) continue;
    await mkdir(target, { recursive: true });
    for (const name of names) {
      if (!(await ifThere(stat(join(target, name))))) await rename(join(renders, name), join(target, name));
    }
    await rm(renders, { recursive: true, force: true });
    // It may have held nothing else.
    await rmdir(copy).catch(() => {});
  }
}

/** Of a project that goes on elsewhere but stays here too: what agents have exported is then in both places. */
export async function shareRenders(folder: string, successor: string): Promise<void> {
  const names = (await ifThere(readdir(join(folder, RENDERS)))) ?? [];
  if (names.length) await mkdir(join(successor, RENDERS), { recursive: true });
  for (const name of names) await linkOrCopy(join(folder, RENDERS, name), join(successor, RENDERS, name));
}

/** What a copy's document holds, and then what each of its undo steps does. Nothing when nobody can read it. */
async function statesIn(folder: string): Promise<object[]> {
  try {
    const document = await readDocument(folder);
    const history = await readHistory(folder);
    return [document, ...(history?.entries ?? [])].map((state) => workIn(state, history));
  } catch {
    return [];
  }
}

/** Without what every save writes anew, and what is only selected. */
function workIn(state: StoredProject, history: SavedHistory | null): object {
  const work: Record<string, unknown> = { ...withClipAssets(state, history) };
  for (const key of ['name', 'savedAt', 'format', 'formatVersion']) delete work[key];
  for (const key of Object.keys(work)) if (key.startsWith('selected')) delete work[key];
  return work;
}

/**
 * Only files that are named by their content, which nobody writes into. Those that a program has taken out of the copy, as such do that
 * clean up caches, come back.
 */
async function shareMedia(copy: string, folder: string): Promise<void> {
  const size = (file: string) => ifThere(stat(file).then((info) => info.size));
  await mkdir(join(copy, 'media'), { recursive: true });
  const own = (await readdir(join(copy, 'media'))).map((name) => `media/${name}`);
  for (const medium of new Set([...own, ...(await sourcesIn(copy))])) {
    if (!contentHashOf(medium)) continue;
    const [old, present] = [join(copy, medium), join(folder, medium)];
    const [before, now] = [await size(old), await size(present)];
    if (now === null || (before !== null && before !== now)) continue;
    const shared = `${old}.${randomHex(4)}.tmp`;
    // Some disks have no links; there the copy keeps its own.
    await (before === null ? linkOrCopy : link)(present, shared)
      .then(() => rename(shared, old))
      .catch(() => {});
  }
}

/** The media that its document and its undo steps name. One of the two may be damaged. */
async function sourcesIn(folder: string): Promise<Iterable<string>> {
  const document = await readDocument(folder).catch(() => ({}));
  return localSources(document, await readHistory(folder));
}

const readDocument = async (folder: string): Promise<StoredProject> =>
  parseSavedDocument(await readFile(join(folder, PROJECT_FILE)), PROJECT_FILE);

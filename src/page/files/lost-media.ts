/**
 * Files that can't be read any more: the person has moved, renamed or changed them before they were copied. Colour bars and
 * silence take their places, so that everything else is saved, and bringing the file in again puts it back.
 */
import { backupMedia, type MediaItem, type MediaProject, mediaItems } from '#core/files/media-items.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { fileSource, mediaBlob, mediaType } from '#core/media/media-store.ts';
import { standInRecipe } from '#core/media/stand-in.ts';
import type { Project, Size } from '#core/records/project.ts';
import { damagedMedia } from '../media/decode.ts';
import { runWithFiles } from '../media/engine.ts';
import { findAgain, giveFile, hasCopy, isReadable, leaveMovedFiles } from '../media/kept-files.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { rebuild } from '../session/refresh.ts';
import { session } from '../session/session.ts';

/** Stands at the end of what takes a lost file's place, as a box that players pass over. */
const MARK = new TextEncoder().encode('\0\0\0\x18freevimbrel stand-in');

/** The item that is the medium, rather than one that only shows it. */
function ownerOf(source: string, projects: readonly MediaProject[]): MediaItem | undefined {
  const users = projects
    .flatMap((project) => [...mediaItems(project)])
    .filter((item) => itemSources(item).map(fileSource).includes(source));
  return users.find(({ src }) => src === source) ?? users[0];
}

async function makeStandIn(type: string, { name, dimensions, video }: MediaItem = {}): Promise<Blob> {
  const [kind] = type.split('/');
  if (kind === 'font') return new Blob([MARK], { type });
  if (kind === 'audio') return silence(video?.duration ?? 0);
  if (kind !== 'video') return colourBars(dimensions);
  const { extension, args } = standInRecipe({ type, size: dimensions, duration: video?.duration });
  const file = `lost.${extension}`;
  const run = { files: [], args: ['-hide_banner', ...args, file], outputs: [file] };
  // Without a network there may be no engine.
  const made = (await runWithFiles(run).catch(() => null))?.outputs[file];
  if (!made) throw new Error(t('미디어를 읽지 못했습니다: {0}', name ?? ''));
  return new Blob([made, MARK], { type: 'video/mp4' });
}

const SILENCE_RATE = 8000;

function silence(seconds: number): Blob {
  const frames = Math.ceil(seconds * SILENCE_RATE);
  return new Blob([wavHeader(frames, SILENCE_RATE, 1), new Int16Array(frames), MARK], { type: 'audio/wav' });
}

const BARS = ['#bfbfbf', '#bfbf00', '#00bfbf', '#00bf00', '#bf00bf', '#bf0000', '#0000bf'];

async function colourBars({ width, height }: Size = { width: 1280, height: 720 }): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  for (const [index, colour] of BARS.entries()) {
    context.fillStyle = colour;
    context.fillRect((index * width) / BARS.length, 0, width, height);
  }
  return new Blob([await canvas.convertToBlob(), MARK], { type: 'image/png' });
}

async function isStandIn(file: Blob): Promise<boolean> {
  const end = new Uint8Array(await file.slice(-MARK.length).arrayBuffer());
  return end.length === MARK.length && MARK.every((byte, index) => end[index] === byte);
}

/** Makes a stand-in for each lost file, given by its source with its type. `names` is what people call them. */
export async function makeStandIns(
  missing: ReadonlyMap<string, string>,
  projects: readonly MediaProject[],
): Promise<{ files: Map<string, Blob>; names: string[] }> {
  const files = new Map<string, Blob>();
  const names = new Set<string>();
  for (const [source, type] of missing) {
    const owner = ownerOf(source, projects);
    files.set(source, await makeStandIn(type || (owner?.video ? 'video/mp4' : 'image/png'), owner));
    if (owner?.name) names.add(owner.name);
  }
  return { files, names: [...names] };
}

/** Gives the clips' files that are there but can't be read a stand-in each. Resolves with what people call them. */
export async function replaceDamagedFiles(project: Project): Promise<string[]> {
  const damaged = (await damagedMedia(project)).filter((source) => mediaBlob(source));
  const types = new Map(damaged.map((source) => [source, mediaType(source)]));
  const { files, names } = await makeStandIns(types, [project]);
  for (const [source, file] of files) giveFile(source, file);
  return names;
}

/** What people call the files that were lost since the project was last saved. */
const lost = new Set<string>();

export const lostFiles = (): string[] => [...lost];

/** The project's own file lacks them now too, or another project is open. */
export const forgetLostFiles = (): void => lost.clear();

export function rememberLostFiles(names: readonly string[]): void {
  for (const name of names) lost.add(name);
}

/**
 * Gives each file of these documents that can't be read a stand-in. Resolves with what people call them. Copies can be taken
 * to be there, unless somebody has cleared the browser's data.
 */
export async function replaceLostFiles(
  projects: readonly MediaProject[],
  { trustCopies = false } = {},
): Promise<string[]> {
  const files = [...backupMedia(projects)].filter(([source]) => !(trustCopies && hasCopy(source)));
  let hasChanged = false;
  const missing = await mapMedia(files, async ([source, file]) => {
    if (await isReadable(file)) return [];
    if (!(await findAgain(source))) return [[source, file] as const];
    hasChanged = true;
    return [];
  });
  const names: string[] = [];
  for (const [source, file] of missing.flat()) {
    const standIn = await makeStandIns(new Map([[source, file.type]]), projects);
    // Meanwhile its copy may have been finished, or the person may have brought it back.
    if (mediaBlob(source) !== file) continue;
    giveFile(source, standIn.files.get(source)!);
    hasChanged = true;
    names.push(...standIn.names);
    rememberLostFiles(standIn.names);
  }
  if (hasChanged) {
    await leaveMovedFiles();
    rebuild();
  }
  return [...new Set(names)];
}

/** What is told after a save, a backup or a restore. */
export const lostNote = (names: readonly string[]): string =>
  names.length
    ? t(
        ' 읽을 수 없는 파일이 있어 그 자리를 비워 두었습니다: {0}. 같은 이름의 파일을 다시 가져오면 돌아옵니다.',
        names.join(', '),
      )
    : '';

/** Puts a file that comes in again behind the source that has lost it, which the library then goes on listing. */
export async function bringBack(name: string, media: ImportedFile): Promise<ImportedFile> {
  const file = mediaBlob(media.src);
  const original = media.originalSrc && mediaBlob(media.originalSrc);
  for (const { src, originalSrc, name: known } of session.state.assets ?? []) {
    const old = known === name ? mediaBlob(src) : null;
    if (!file || !old || !(await isStandIn(old))) continue;
    giveFile(src, file);
    if (original && originalSrc) giveFile(originalSrc, original);
    lost.delete(name);
    rebuild();
    return { ...media, src, ...(originalSrc && { originalSrc }) };
  }
  return media;
}

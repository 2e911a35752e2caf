/**
 * Files that can't be read any more: the person has moved, renamed or changed them before they were copied. Colour bars and
 * silence take their places, so that everything else is saved, and bringing the file in again puts it back.
 */
import { backupMedia, type MediaItem, type MediaProject, mediaItems } from '#core/files/media-items.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { fileSource, mediaBlob, mediaType, soundBase } from '#core/media/media-store.ts';
import { standInRecipe } from '#core/media/stand-in.ts';
import type { Project, Size } from '#core/records/project.ts';
import { askChoice } from '../kit/ask-choice.ts';
import { damagedMedia } from '../media/decode.ts';
import { runWithFiles } from '../media/engine.ts';
import { findAgain, giveFile, hasCopy, isReadable, keptName, leaveMovedFiles } from '../media/kept-files.ts';
import { type KnownFile, knownFile, standFor } from '../media/known-file.ts';
import { fingerprintBlob, mapMedia } from '../media/media-tasks.ts';
import { rebuild } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { projectPlace } from './project-place.ts';
import { findAtPlace } from './uncopied-files.ts';

/** What is known of a lost file's bytes. */
type LostFile = Partial<Pick<KnownFile, 'size' | 'crc'>>;

const NAME = 'vimbrel stand-in';
/** Box header, two numbers and the name. */
const MARK_BYTES = 8 + 16 + NAME.length;
const HEADER = `\0\0\0${String.fromCharCode(MARK_BYTES)}free`;

/** Stands at the end of what takes a lost file's place, as a box that players pass over, and tells the file again. */
function markOf({ size, crc }: LostFile): Uint8Array<ArrayBuffer> {
  const mark = new TextEncoder().encode(HEADER + '\0'.repeat(16) + NAME);
  const numbers = new DataView(mark.buffer, HEADER.length);
  numbers.setFloat64(0, size ?? Number.NaN);
  numbers.setFloat64(8, crc ?? Number.NaN);
  return mark;
}

/** What a file stands for, or null if it is no stand-in. Older ones don't tell the file. */
async function lostBehind(file: Blob): Promise<LostFile | null> {
  const mark = await file.slice(-MARK_BYTES).arrayBuffer();
  const text = new TextDecoder('latin1').decode(mark);
  if (!text.endsWith(NAME)) return null;
  if (!text.startsWith(HEADER)) return {};
  const numbers = new DataView(mark, HEADER.length);
  const [size, crc] = [numbers.getFloat64(0), numbers.getFloat64(8)];
  return { ...(size >= 0 && { size }), ...(crc >= 0 && { crc }) };
}

/** The item that is the medium, rather than one that only shows it. */
function ownerOf(source: string, projects: readonly MediaProject[]): MediaItem | undefined {
  const users = projects
    .flatMap((project) => [...mediaItems(project)])
    .filter((item) => itemSources(item).map(fileSource).includes(source));
  return users.find(({ src }) => src === source) ?? users[0];
}

async function makeStandIn(
  { type, ...known }: KnownFile,
  { name, dimensions, video }: MediaItem = {},
): Promise<Blob> {
  const [kind] = type.split('/');
  const mark = markOf(known);
  if (kind === 'font') return new Blob([mark], { type });
  if (kind === 'audio') return new Blob([...silence(video?.duration ?? 0), mark], { type: 'audio/wav' });
  if (kind !== 'video') return new Blob([await colourBars(dimensions), mark], { type: 'image/png' });
  const { extension, args } = standInRecipe({ type, size: dimensions, duration: video?.duration });
  const file = `lost.${extension}`;
  const run = { files: [], args: ['-hide_banner', ...args, file], outputs: [file] };
  // Without a network there may be no engine.
  const made = (await runWithFiles(run).catch(() => null))?.outputs[file];
  if (!made) throw new Error(t('미디어를 읽지 못했습니다: {0}', name ?? ''));
  return new Blob([made, mark], { type: 'video/mp4' });
}

const SILENCE_RATE = 8000;

function silence(seconds: number): BlobPart[] {
  const frames = Math.ceil(seconds * SILENCE_RATE);
  return [wavHeader(frames, SILENCE_RATE, 1), new Int16Array(frames)];
}

const BARS = ['#bfbfbf', '#bfbf00', '#00bfbf', '#00bf00', '#bf00bf', '#bf0000', '#0000bf'];

async function colourBars({ width, height }: Size = { width: 1280, height: 720 }): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  for (const [index, colour] of BARS.entries()) {
    context.fillStyle = colour;
    context.fillRect((index * width) / BARS.length, 0, width, height);
  }
  return canvas.convertToBlob();
}

/** Makes a stand-in for each lost file, given by its source. `names` is what people call them. */
export async function makeStandIns(
  missing: ReadonlyMap<string, KnownFile>,
  projects: readonly MediaProject[],
): Promise<{ files: Map<string, Blob>; names: string[] }> {
  const files = new Map<string, Blob>();
  const names = new Set<string>();
  for (const [source, known] of missing) {
    const owner = ownerOf(source, projects);
    const type = known.type || (owner?.video ? 'video/mp4' : 'image/png');
    const standIn = await makeStandIn({ ...known, type }, owner);
    standFor(standIn, known);
    files.set(source, standIn);
    if (owner?.name) names.add(owner.name);
  }
  return { files, names: [...names] };
}

/** Gives the clips' files that are there but can't be read a stand-in each. Resolves with what people call them. */
export async function replaceDamagedFiles(project: Project): Promise<string[]> {
  const damaged = (await damagedMedia(project)).filter((source) => mediaBlob(source));
  const types = new Map(damaged.map((source) => [source, { type: mediaType(source) }]));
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
  const known = new Map<string, KnownFile>();
  for (const [source, file] of missing.flat()) {
    known.set(keptName(source), await knownFile(file));
  }
  const atPlace = await findAtPlace(known, projectPlace());
  for (const [source, file] of missing.flat()) {
    const found = atPlace.get(keptName(source));
    const lostFile = new Map([[source, known.get(keptName(source))!]]);
    const standIn = found ? null : await makeStandIns(lostFile, projects);
    // Meanwhile its copy may have been finished, or the person may have brought it back.
    if (mediaBlob(source) !== file) continue;
    giveFile(source, found ?? standIn!.files.get(source)!);
    hasChanged = true;
    if (!standIn) continue;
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
        ' 읽을 수 없는 파일이 있어 그 자리를 비워 두었습니다: {0}. 같은 파일을 다시 가져오면 돌아옵니다.',
        names.join(', '),
      )
    : '';

/** The lost files of the live project, by source. */
async function findLost(): Promise<Map<string, LostFile>> {
  const found = await mapMedia(backupMedia([session.state]), async ([source, file]) => {
    const known = await lostBehind(file).catch(() => null);
    return known ? [[source, known] as const] : [];
  });
  return new Map(found.flat());
}

async function isSame({ size, crc }: LostFile, file: Blob): Promise<boolean> {
  return size === file.size && crc !== undefined && (await fingerprintBlob(file)).crc === crc;
}

/** Whether clips of the one can show the other. */
function isAlike({ dimensions, video }: MediaItem, media: ImportedFile): boolean {
  const { width, height } = media.dimensions;
  const seconds = Math.abs((video?.duration ?? 0) - (media.video?.duration ?? 0));
  return (
    dimensions?.width === width && dimensions.height === height && !video === !media.video && seconds < 0.1
  );
}

async function askToReplace(name: string): Promise<boolean> {
  const text = t('"{0}"은(는) 잃어버린 파일과 내용이 다릅니다. 그 자리에 넣을까요?', name);
  const choices = [
    { value: true, label: t('그 자리에 넣기') },
    { value: false, label: t('따로 가져오기') },
  ];
  return (await askChoice({ text, choices })) === true;
}

/**
 * Puts a file that comes in again behind the sources that have lost it, which the library then goes on listing. It is told by
 * its content, whatever it is called now. One that has only the name of a lost file takes its place if the person says so, or
 * says in `note` why it doesn't.
 */
export async function bringBack(
  file: File,
  media: ImportedFile,
): Promise<{ media: ImportedFile; note?: string }> {
  const bytes = mediaBlob(media.src);
  const original = media.originalSrc ? mediaBlob(media.originalSrc) : null;
  const missing = bytes ? await findLost() : new Map<string, LostFile>();
  if (!bytes || !missing.size) return { media };

  const found = new Map<string, Blob>();
  for (const [source, known] of missing) {
    for (const one of [bytes, original]) if (one && (await isSame(known, one))) found.set(source, one);
  }
  const isMissing = ({ src = '', originalSrc = '' }: MediaItem) =>
    missing.has(src) || missing.has(originalSrc);
  const isFound = ({ src = '', originalSrc = '' }: MediaItem) => found.has(src) || found.has(originalSrc);
  // The sound of a film comes back with it.
  const items = [...mediaItems(session.state)].filter(({ src }) => src && soundBase(src) === null);
  const namesake = items.some(isFound)
    ? undefined
    : items.find((item) => item.name === file.name && isMissing(item));
  if (namesake) {
    if (!isAlike(namesake, media)) {
      return { media, note: t('잃어버린 "{0}"과(와) 크기나 길이가 달라 따로 가져왔습니다.', file.name) };
    }
    const { src = '', originalSrc = '' } = namesake;
    const { size, crc } = missing.get(originalSrc) ?? missing.get(src)!;
    // What is converted anew has other bytes each time.
    const isComparable = (original ?? bytes).size === file.size && size !== undefined;
    const isOther = isComparable && (size !== file.size || crc !== undefined);
    if (isOther && !(await askToReplace(file.name))) return { media };
    found.set(src, bytes);
  }
  for (const { src = '', originalSrc = '' } of items.filter(isFound)) {
    if (missing.has(src)) found.set(src, bytes);
    if (original && missing.has(originalSrc)) found.set(originalSrc, original);
  }
  for (const [source, one] of found) {
    lost.delete(ownerOf(source, [session.state])?.name ?? '');
    if (missing.has(source)) giveFile(source, one);
  }
  rebuild();
  const { src = media.src, originalSrc = media.originalSrc } = items.find(isFound) ?? {};
  return { media: { ...media, src, ...(originalSrc && { originalSrc }) } };
}

/**
 * Files that can't be read: the person has moved, renamed or changed them before they were copied, the site's data were
 * cleared, or the browser finds them damaged. Something else shows in their places, so that everything else is saved. The
 * files themselves stay the project's own, and take their places again as soon as they can be read.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import {
  backupMedia,
  type MediaItem,
  type MediaProject,
  mediaItems,
  ownItems,
} from '#core/files/media-items.ts';
import { itemSources } from '#core/graphics/graphic-paint.ts';
import { t } from '#core/language/i18n.ts';
import {
  fileSource,
  isKnownMedia,
  onMediaRelease,
  registerMedia,
  releaseMedia,
  sourceBlob,
} from '#core/media/media-store.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { rasterShape } from '../draw/shape-canvas.ts';
import { damagedMedia } from '../media/decode.ts';
import {
  coveredFile,
  coverFile,
  findAgain,
  giveFile,
  isCovered,
  isReadable,
  keptName,
  keptNames,
  leaveMovedFiles,
  ownFile,
  uncoverFile,
} from '../media/kept-files.ts';
import { isGone, knownFile } from '../media/known-file.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { layOutAgentText, readableFonts, renderAgentText } from '../media/text-pictures.ts';
import { prepareGraphics } from '../session/history/apply.ts';
import { markSaved } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { draw, rebuild, renderTimeline } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { showCopy, showsCopy } from './converted-copies.ts';
import { projectPlace } from './project-place.ts';
import { makeStandIn } from './stand-ins.ts';
import { findAtPlace } from './uncopied-files.ts';
import { liveDocuments, lookAtUnseen, markUnseen } from './unseen-media.ts';

type Documents = readonly Partial<Pick<Project, 'layers' | 'assets' | 'fonts' | 'width'>>[];

/** The covered sources that the project's own file was saved without. */
const leftOut = new Set<string>();
onMediaRelease((source) => leftOut.delete(source));

/** The item that is each medium, rather than one that only shows it. People know it as the library calls it. */
export function ownersOf(documents: Documents): Map<string, MediaItem> {
  const owners = new Map<string, MediaItem>();
  const lists = documents.flatMap(({ assets, layers, fonts }) => [{ assets }, { layers, fonts }]);
  for (const list of lists) {
    for (const item of mediaItems(list as Partial<Project>)) {
      for (const source of itemSources(item).map(fileSource)) {
        const known = owners.get(source);
        if (!known || (known.src !== source && item.src === source)) owners.set(source, item);
      }
    }
  }
  return owners;
}

const namesOf = (sources: readonly string[], owners: ReadonlyMap<string, MediaItem>) => [
  ...new Set(sources.flatMap((source) => nameOf(source, owners.get(source)) ?? [])),
];

/** A picture that only fills a text or shape has no name of its own. */
function nameOf(source: string, { name, src, originalSrc }: MediaItem = {}): string | undefined {
  const isOwn = [src, originalSrc].map(fileSource).includes(source);
  return isOwn || !name ? name : t('“{0}” 안의 이미지', name);
}

const coveredIn = (documents: Documents) => [...backupMedia(documents as Project[]).keys()].filter(isCovered);

const lostIn = (documents: Documents) => coveredIn(documents).filter((source) => !showsCopy(source));

/** What people call the files of the live project that something else shows for, and that its own file may still hold. */
export function lostFiles(): string[] {
  const documents = liveDocuments();
  const sources = lostIn(documents).filter((source) => !leftOut.has(source));
  return sources.length ? namesOf(sources, ownersOf(documents)) : [];
}

/** A document beside its media goes on naming those that are missing. */
const staysNamed = (source: string, intoFolder: boolean) => intoFolder && session.linkedPaths.has(source);

/** Those of them that a save would leave out: damaged ones are saved as they are. */
export async function unreadableFiles({ intoFolder = false } = {}): Promise<string[]> {
  const documents = liveDocuments();
  const sources = coveredIn(documents).filter(
    (source) => !leftOut.has(source) && !staysNamed(source, intoFolder),
  );
  const isThere = await Promise.all(sources.map(coveredFile));
  return namesOf(
    sources.filter((_, index) => !isThere[index]),
    ownersOf(documents),
  );
}

/** The project's own file lacks them now, too. */
export function savedWithoutLostFiles({ intoFolder = false } = {}): void {
  for (const source of coveredIn(liveDocuments())) if (!staysNamed(source, intoFolder)) leftOut.add(source);
}

/** To be called before a file takes its place again. What was saved without it is to be saved anew. */
export function fileIsBack(source: string): void {
  if (leftOut.delete(source) || !isCovered(source)) markSaved(null);
}

/**
 * Finds the files of these documents that can't be read, and shows something else for those that are nowhere. Resolves with
 * what people call these. What was lost before and can be read again comes back. `trustCopies` spares the reading of files
 * that the browser has a copy of, and of those that were lost before.
 */
export async function replaceLostFiles(
  documents: Documents,
  { trustCopies = false } = {},
): Promise<string[]> {
  const sources = [...backupMedia(documents as Project[]).keys()];
  if (!sources.length) return [];
  const copies = new Set(trustCopies ? await keptNames().catch(() => []) : []);
  let hasChanged = false;
  const unread = await mapMedia(sources, async (source) => {
    // Reading one on a failing disk takes its time.
    if (trustCopies && isCovered(source)) return [];
    const file = ownFile(source)!;
    if (copies.has(keptName(source)) || (await isReadable(file))) return [];
    if (!(await findAgain(source))) return [[source, file] as const];
    hasChanged = true;
    return [];
  });
  const missing = new Map(unread.flat());
  for (const [source, found] of await findInProject(missing)) {
    missing.delete(source);
    if (isCovered(source)) fileIsBack(source);
    giveFile(source, found);
    hasChanged = true;
  }
  const returned = trustCopies ? [] : await returnFiles(sources.filter((source) => !missing.has(source)));
  for (const source of sources) if (!isCovered(source)) await lookAtUnseen(source).catch(() => {});
  const lost = [...missing].filter(([source]) => !isCovered(source));
  const names = lost.length ? await coverFiles(new Map(lost), documents) : [];
  if (hasChanged || lost.length || returned.length) {
    await leaveMovedFiles();
    showChanged();
  }
  return names;
}

/** Those that lie in the package or folder that the project belongs to. */
async function findInProject(missing: ReadonlyMap<string, Blob>): Promise<Map<string, Blob>> {
  // Drawings have no files of their own here (`registerPacked`), and come back when the project is opened again.
  const files = [...missing].filter(([, { type }]) => type !== 'image/svg+xml');
  const known = await mapMedia(
    files,
    async ([source, file]) => [keptName(source), await knownFile(file)] as const,
  );
  const atPlace = await findAtPlace(new Map(known), projectPlace());
  return new Map(
    [...missing].flatMap(([source, file]) => {
      const found = atPlace.get(keptName(source));
      return found && ownFile(source) === file ? [[source, found] as const] : [];
    }),
  );
}

/** Shows something else for each of these files. Resolves with what people call them. */
export async function coverFiles(files: ReadonlyMap<string, Blob>, documents: Documents): Promise<string[]> {
  const owners = ownersOf(documents);
  const isDrawn = ([source]: readonly [string, Blob]) => {
    const { src, text, shape } = owners.get(source) ?? {};
    return src === source && Boolean(text ?? shape);
  };
  let artist: ReturnType<typeof startDrawing> | undefined;
  // Texts and shapes come last: there may be pictures in them.
  const covered: string[] = [];
  for (const [source, file] of [...files].sort((a, b) => Number(isDrawn(a)) - Number(isDrawn(b)))) {
    const owner = owners.get(source);
    if (isDrawn([source, file])) artist ??= startDrawing(documents);
    const drawn = await artist?.then((draw) => draw(owner!)).catch(() => null);
    const standIn = drawn ?? (await makeStandIn(await knownFile(file), owner));
    // Meanwhile its copy may have been finished, or the person may have brought it back.
    if (ownFile(source) !== file || isCovered(source)) continue;
    if (drawn) {
      giveFile(source, drawn);
      continue;
    }
    coverFile(source, standIn);
    if (!owner?.dimensions) markUnseen(source);
    covered.push(source);
  }
  return namesOf(covered, owners);
}

/** The same for those of an opened package that its disk doesn't give. */
export async function coverGoneFiles(documents: Documents): Promise<void> {
  const sources = [...backupMedia(documents as Project[]).keys()];
  const files = sources.map((source) => [source, ownFile(source)!] as const);
  await coverFiles(new Map(files.filter(([, file]) => isGone(file))), documents);
}

/** Shows on the stage and on the bars what stands behind the sources now. */
export function showChanged(): void {
  rebuild();
  renderTimeline();
  draw();
  // Some fill texts and shapes.
  prepareGraphics(session.state);
  panels.files?.scheduleBackup();
}

function tellReturned(sources: readonly string[], owners: ReadonlyMap<string, MediaItem>): void {
  if (!sources.length) return;
  showChanged();
  const names = namesOf(sources, owners).join(', ');
  status(t('다시 읽을 수 있게 된 파일이 제자리로 돌아왔습니다: {0}', names));
}

/** The pictures of texts and shapes are drawn anew from their records: nobody has a file of them. */
async function startDrawing(documents: Documents): Promise<(item: MediaItem) => Promise<Blob>> {
  const readable = await readableFonts(documents.flatMap(({ fonts }) => fonts ?? []));
  const width = documents[0]?.width ?? session.state.width;
  return async (item) => {
    const { src } = item.text
      ? await renderAgentText(readable(item as Pick<Layer, 'text'>), width)
      : rasterShape(item.shape);
    const picture = await sourceBlob(src);
    releaseMedia(src);
    return picture;
  };
}

/**
 * A backup holds no pictures of texts that were yet to be drawn. They get new sources, and are drawn once somebody needs them.
 * Nobody has checked the documents yet.
 */
export async function nameUndrawnTexts(
  documents: readonly (MediaProject & Partial<Pick<Project, 'width'>>)[],
  sources = new Map<string, string>(),
): Promise<void> {
  for (const document of documents) {
    const items = ownItems(document);
    await nameUndrawnTexts(
      items.flatMap(({ scene }) => scene ?? []),
      sources,
    );
    const undrawn = items.filter(
      ({ src, text }) => text && typeof src === 'string' && !src.startsWith('data:') && !isKnownMedia(src),
    );
    if (!undrawn.length) continue;
    const readable = await readableFonts(document.fonts);
    for (const item of undrawn) {
      const before = item.src!;
      const draw = () => layOutAgentText(readable(item), document.width ?? session.state.width);
      // A damaged text is left to the check.
      const src = sources.get(before) ?? (await draw().catch(() => null))?.src;
      if (src) sources.set(before, src);
      item.src = src ?? before;
    }
  }
}

/** Gives the clips' files that are there but can't be shown a stand-in each. Resolves with what people call them. */
export async function replaceDamagedFiles(project: Project): Promise<string[]> {
  // Of what a service or the network gives there is no file to cover.
  const layers = project.layers.filter(({ src }) => ownFile(src));
  const damaged = (await damagedMedia({ layers })).flatMap((source) => {
    const file = ownFile(source);
    return file ? [[source, file] as const] : [];
  });
  return damaged.length ? coverFiles(new Map(damaged), [project]) : [];
}

/** Puts those of these files back that can be read and shown again. */
async function returnFiles(sources: readonly string[]): Promise<string[]> {
  const returned: string[] = [];
  for (const source of sources.filter(isCovered)) {
    const file = ownFile(source)!;
    if (!(await canShow(file)) || ownFile(source) !== file || !isCovered(source)) continue;
    fileIsBack(source);
    uncoverFile(source);
    returned.push(source);
  }
  return returned;
}

async function canShow(file: Blob): Promise<boolean> {
  if (!/^(?:image|video)\//.test(file.type)) return true;
  // An address of its own, since that of the source leads to what shows now.
  const trial = registerMedia(file.slice(0, file.size, file.type));
  const damaged = await damagedMedia({ layers: [{ src: trial }] }).finally(() => releaseMedia(trial));
  return !damaged.length;
}

/** The person may have put back what they had moved away, or the browser may be less busy now. */
export async function lookForLostFiles(): Promise<void> {
  const before = coveredIn([session.state]);
  if (!before.length) return;
  await replaceLostFiles([session.state]);
  const returned = before.filter((source) => !isCovered(source));
  tellReturned(returned, ownersOf([session.state]));
}

const converting = createSerialQueue();

/** Converts those of the live project's damaged files that only this browser can't show, which takes its time. */
export function showConvertedFiles(): Promise<void> {
  return converting.run(async () => {
    const owners = ownersOf([session.state]);
    for (const source of lostIn([session.state])) {
      if (await showCopy(source, owners.get(source))) tellReturned([source], owners);
    }
  });
}

let trial: Promise<void> | null = null;

/** For when an element fails: a file that lay in the library alone is first tried once it is on the timeline. */
export async function coverDamagedFiles(): Promise<void> {
  // The project's service looks after its files itself.
  if (panels.link?.project) return;
  trial ??= replaceDamagedFiles(session.state)
    .then((names) => {
      if (!names.length) return;
      showChanged();
      status(lostNote(names).trim());
      void showConvertedFiles();
    })
    .finally(() => {
      trial = null;
    });
  await trial;
}

/** What is told of a project that was opened. */
export const damagedNote = (names: Iterable<string>): string =>
  t('손상되었거나 없는 파일이 있습니다: {0}. 나머지는 그대로 열었습니다.', [...names].join(', '));

/** What is told after a save, a backup or a restore. */
export const lostNote = (names: readonly string[]): string =>
  names.length
    ? t(
        ' 읽을 수 없는 파일이 있어 그 자리를 비워 두었습니다. 같은 파일을 다시 가져오면 돌아옵니다: {0}',
        names.join(', '),
      )
    : '';

/**
 * An opened project folder is worked on in a copy. People and programs go on writing its media, in place or as new files, and
 * what they have written takes the place of what the project shows.
 */
import { randomUUID } from 'node:crypto';
import { readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { RenewedMedium } from '#core/desktop/project-service.ts';
import { soundId } from '#core/edits/split-sound.ts';
import { localSources, mapSources, type StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { fileSource } from '#core/media/media-store.ts';
import { refusalText } from '#core/records/diagnostics.ts';
import { sha } from '../system/digest.ts';
import { statSignature } from '../system/media-tasks.ts';
import { errorMessage, isReadError } from '../system/request-error.ts';
import { ifThere } from '../system/stored-file.ts';
import { type ContentFile, contentFile, provide } from './content-media.ts';
import { withMedium } from './medium-replacement.ts';
import { libraryEntry } from './packages/packing.ts';
import { readMarker, type SourceMarker, type TakenMedium, writeMarker } from './packages/source-marker.ts';
import { missingSource } from './packages/unread-entries.ts';
import { isSameFile, isToCome } from './packages/work-copies.ts';
import { resolveProjectPath } from './project-paths.ts';
import { commitDocument, parseDocument, type Service, savedHistory } from './service.ts';
import { validateProjectFile } from './validate-project.ts';

type TakenMedia = Readonly<Record<string, TakenMedium>>;

/** Takes in what was written since the last look. Runs inside the queue of changes. */
export async function renewMedia(service: Service): Promise<RenewedMedium[]> {
  const isFolder = service.storage === 'legacy' && !service.packageFile;
  const marker = isFolder ? await readMarker(service.root) : null;
  const folder = marker?.media && (await ifThere(realpath(dirname(service.source!.path))));
  if (!folder) return [];
  const renewed: RenewedMedium[] = [];
  const written: WrittenMedium[] = [];
  const shown = localSources(parseDocument(await service.store.readProject()));
  for (const [path, { src, signature: taken }] of Object.entries(marker.media!)) {
    const file = await resolveProjectPath(folder, path).catch(() => null);
    const info = file === null ? null : await stat(file).catch(() => null);
    if (!info?.isFile() || isToCome(info)) continue;
    const signature = statSignature(info);
    const old = isSameFile(taken, signature) ? [] : [src];
    // An undo brings back what stood for the file while it was missing.
    const missing = missingSource(path);
    if (missing !== src && shown.has(missing)) old.push(missing);
    for (const was of old) {
      try {
        written.push({ path, was, file: file!, content: await contentFile(file!), signature });
      } catch (error) {
        // One that could not be read before goes on being missing.
        if (taken || !isReadError(error)) renewed.push({ path, was, error: errorMessage(error) });
      }
    }
  }
  if (!written.length) return renewed;
  // Written in place, they are in the copy already, and no document fits some of them alone.
  const together = await takeIn(service, marker, written).catch(() => null);
  if (together) return [...renewed, ...together];
  for (const medium of written) {
    try {
      renewed.push(...(await takeIn(service, marker, [medium])));
    } catch (error) {
      renewed.push({ path: medium.path, was: medium.was, error: errorMessage(error) });
    }
  }
  return renewed;
}

/** Files that were missing are back in the saved undo steps too. To be called before an editor has read these. */
export async function renewHistory(service: Service): Promise<void> {
  const { media = {} } = (await readMarker(service.root)) ?? {};
  const returned = new Map(Object.entries(media).map(([path, { src }]) => [missingSource(path), src]));
  const history = await savedHistory(service);
  if (!history || !returned.size) return;
  const isMissing = (source: string) => (returned.get(source) ?? source) !== source;
  if (![...localSources({}, history)].some(isMissing)) return;
  const entries = history.entries.map((state) =>
    mapSources(state, (source) => returned.get(source) ?? source),
  );
  const previous = await service.store.readProject();
  const project = parseDocument(previous);
  await commitDocument(service, {
    ...{ project, bytes: previous, previous },
    history: { ...history, entries },
    announce: false,
  });
}

/** A file of the folder that somebody has written since it was taken in. */
interface WrittenMedium extends Pick<RenewedMedium, 'path' | 'was'> {
  file: string;
  content: ContentFile;
  signature: string;
}

/** Tells which of them the project shows. All others are looked at again, since an undo may bring them back. */
async function takeIn(
  service: Service,
  marker: SourceMarker,
  written: readonly WrittenMedium[],
): Promise<RenewedMedium[]> {
  const previous = await service.store.readProject();
  const media = { ...marker.media };
  const renewed: RenewedMedium[] = [];
  const replaced = new Map<string, string>();
  let project = parseDocument(previous);
  for (const { path, was, file, content, signature } of written) {
    const { src } = content;
    if (src !== was) {
      const isShown = localSources(project).has(was);
      // Undo steps may show one that was missing.
      if (!isShown && was !== missingSource(path)) continue;
      await provide(file, await service.inside(src), content);
      if (isShown) {
        const next = await withWritten(service, project, { path, was, src, media });
        project = next.project;
        for (const old of next.replaced) replaced.set(old, src);
        renewed.push({ path, was, src, ...(next.warnings.length && { warnings: next.warnings }) });
      } else replaced.set(was, src);
    }
    media[path] = { src, signature };
  }
  if (renewed.length) await commitRenewed(service, marker, { project, previous });
  for (const [was, src] of replaced) {
    // The folder may have its former file again.
    service.renewedMedia.delete(src);
    if (was !== src) service.renewedMedia.set(was, src);
  }
  marker.media = media;
  await writeMarker(service.root, marker);
  return renewed;
}

async function withWritten(
  service: Service,
  given: StoredProject,
  { path, was, src, media }: Pick<WrittenMedium, 'path' | 'was'> & { src: string; media: TakenMedia },
): Promise<{ project: StoredProject; warnings: string[]; replaced: string[] }> {
  let project = given;
  const twin = Object.keys(media).find((key) => key !== path && media[key]!.src === was);
  if (twin !== undefined) {
    project = await withOwnName(service, project, { path, was });
    // Its name may have been linked to the file that was written anew.
    const file = await service.inside(twin);
    const content = await contentFile(file);
    if (content.src === was) await provide(file, await service.inside(was), content);
  }
  const medium = twin === undefined ? was : path;
  const warnings: string[] = [];
  const replaced = [...copiesOf(project, medium), medium].filter((old) => localSources(project).has(old));
  for (const old of replaced) {
    const wasMissing = old === missingSource(path);
    const next = await withMedium(service, project, { old, src, title: path, wasMissing });
    project = next.project;
    warnings.push(...next.warnings);
  }
  return { project, warnings, replaced };
}

async function commitRenewed(
  service: Service,
  marker: SourceMarker,
  { project, previous }: { project: StoredProject; previous: Buffer },
): Promise<void> {
  const { ok, errors } = await validateProjectFile(project, service.root, {
    mediaService: service.media,
    previous: parseDocument(previous),
  });
  if (!ok) throw new Error(refusalText(errors));
  const revision = await commitDocument(service, { project, previous, announce: true });
  // Nobody has edited the copy by that.
  if (marker.document === sha(previous)) marker.document = revision;
}

/**
 * Equal files of the folder, such as stand-ins for pictures that are still to come, are one medium in the copy. What the folder's
 * document shows of this one goes by its path there, under which the copy has it too.
 */
async function withOwnName(
  { source }: Service,
  project: StoredProject,
  { path, was }: Pick<RenewedMedium, 'path' | 'was'>,
): Promise<StoredProject> {
  const document = source!.path;
  const { layers = [] } = parseSavedDocument(await readFile(document), basename(document));
  const named = layers.filter((clip) => localSources({ layers: [clip] }).has(path));
  // The editor has given films a clip of their sound.
  const ids = new Set(named.flatMap(({ id }) => [id, soundId(id)]));
  const shows = project.layers?.filter(({ src }) => src === was) ?? [];
  const own = shows.find(({ id }) => ids.has(id));
  const other = shows.find(({ id }) => !ids.has(id));
  const apart = project.layers?.map((clip) =>
    ids.has(clip.id)
      ? mapSources({ layers: [clip] }, (source) => (source === was ? path : source)).layers![0]!
      : clip,
  );
  // The library had one entry for all of them, called after the first.
  const assets = (project.assets ?? []).map((asset) =>
    asset.src === was && asset.name === own?.name && other ? { ...asset, name: other.name } : asset,
  );
  if (own) assets.push(libraryEntry(`asset-${randomUUID()}`, path, own));
  return { ...project, layers: apart, assets };
}

/** What the editor plays in the place of a film that browsers can't show. */
function copiesOf({ layers = [], assets = [] }: StoredProject, film: string): Set<string> {
  const played = [...layers, ...assets].filter(({ originalSrc }) => originalSrc === film);
  return new Set(played.map(({ src }) => fileSource(src)).filter((src) => src !== film));
}

/** Changes of the media library that come from outside the editor: imports, replacements and guarded deletions. */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { basename, dirname, join } from 'node:path';
import type { DeletionOutcome, DeletionRequest } from '#core/desktop/project-service.ts';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import {
  extensionOf,
  isForeignSource,
  isPackable,
  localSources,
  mapSources,
  PROJECT_FILE,
  type StoredProject,
} from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { decodeBase64 } from '#core/formats/base64.ts';
import { assetUsage } from '#core/library/asset-usage.ts';
import { importedFont, isFontFile } from '#core/library/imported-fonts.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset, Project, ProjectFont } from '#core/records/project.ts';
import { sha } from '../system/digest.ts';
import { fingerprintFile, rememberFingerprint } from '../system/media-tasks.ts';
import { RequestError } from '../system/request-error.ts';
import { syncFolder } from '../system/stored-file.ts';
import { assetExtension, contentFile, provide } from './content-media.ts';
import { makeRoom } from './disk-room.ts';
import { editedForm } from './edited-form.ts';
import { receiveFile } from './http/http.ts';
import { withMedium } from './medium-replacement.ts';
import { unpackPackage } from './packages/unpacking.ts';
import { resolveProjectPath } from './project-paths.ts';
import { commitDocument, parseDocument, type Service, savedHistory } from './service.ts';

/**
 * Changes with what the person sees of an asset, and with every byte behind it. The editor's next save completes the rest of its
 * record, and names the copy that it plays.
 */
async function deletionFingerprint(service: Service, asset: Asset): Promise<string> {
  const { id, name, src, originalSrc = src } = asset;
  const content = isForeignSource(originalSrc)
    ? sha(originalSrc)
    : (await service.media.identity(fileSource(originalSrc))).id;
  return sha(JSON.stringify([id, name, content]));
}

function fileDeletionRequest(service: Service, asset: Asset, revision: string): Promise<DeletionRequest> {
  return deletionFingerprint(service, asset).then((fingerprint) =>
    service.deletions.request(asset, revision, fingerprint),
  );
}

/** Files a request for every asset that the next document lacks; without any the change may go on. */
export async function protectAssetDeletions(
  service: Service,
  current: StoredProject,
  next: StoredProject,
  revision: string,
): Promise<DeletionRequest[]> {
  const kept = new Set((next.assets ?? []).map((asset) => asset?.id));
  const requests: DeletionRequest[] = [];
  for (const asset of current.assets ?? []) {
    if (!kept.has(asset.id)) requests.push(await fileDeletionRequest(service, asset, revision));
  }
  return requests;
}

/** Whether clips, fonts, scenes or anything that can be undone still need the asset's files. */
async function isUsed(service: Service, project: StoredProject, asset: Asset): Promise<boolean> {
  const history = await savedHistory(service);
  if (asset.scene) {
    // All scenes have the same picture.
    const states = [project, ...(history?.entries ?? [])];
    return states.some(({ scenes }) => scenes?.some(({ assetId }) => assetId === asset.id));
  }
  const used = assetUsage(project, history);
  return [asset.src, asset.originalSrc].some((source) => source && used.has(fileSource(source)));
}

/** The person's decision on a request. Runs inside the queue of changes. */
export async function resolveAssetDeletion(
  service: Service,
  id: string,
  choice: 'allow' | 'deny',
): Promise<DeletionOutcome> {
  if (choice !== 'allow' && choice !== 'deny') throw new Error('Choose allow or deny');
  const filed = await service.deletions.get(id);
  if (!filed) throw new Error('Unknown asset deletion request');
  const previous = await service.store.readProject();
  const revision = sha(previous);
  if (filed.status !== 'pending') {
    const { fingerprint: _fingerprint, ...request } = filed;
    return { request, revision };
  }
  if (choice === 'deny') return { request: await service.deletions.finish(id, 'denied'), revision };

  const project = parseDocument(previous);
  const asset = project.assets?.find((candidate) => candidate.id === filed.assetId);
  const fingerprint = asset && (await deletionFingerprint(service, asset).catch(() => null));
  if (!asset || fingerprint !== filed.fingerprint) {
    return { request: await service.deletions.finish(id, 'stale'), revision };
  }
  if (await isUsed(service, project, asset)) {
    throw new Error('Asset is now used by the timeline or undo history. Deletion was not allowed.');
  }
  if ((await service.store.diskRevision()) !== revision) {
    throw new Error('The project changed while reviewing deletion; review it again.');
  }
  const assets = project.assets!.filter((candidate) => candidate !== asset);
  const next = await commitDocument(service, { project: { ...project, assets }, previous, announce: true });
  return { request: await service.deletions.finish(id, 'approved'), removed: asset.id, revision: next };
}

/** Files a request of somebody who wants an asset gone. */
export async function requestRemoval(service: Service, id: string | null, revision: string) {
  const project = parseDocument(await service.store.readProject());
  if (project.fonts?.some((font) => font.id === id)) {
    throw new RequestError(409, 'Only the person can remove a font, in the list of fonts beside a text');
  }
  const asset = project.assets?.find((candidate) => candidate.id === id);
  if (!asset) throw new RequestError(404, 'Unknown asset id');
  if (await isUsed(service, project, asset)) {
    throw new RequestError(409, 'Asset is used by the timeline or undo history');
  }
  return fileDeletionRequest(service, asset, revision);
}

/** An upload and its fingerprint, outside the queue of changes: a large or stalled one holds nobody up. */
export async function receiveUpload(
  service: Service,
  request: IncomingMessage,
  name: string,
): Promise<{ file: string; discard: () => Promise<void> }> {
  const file = join(service.root, name);
  await makeRoom(service.cache, Number(request.headers['content-length'] ?? 0));
  await receiveFile(request, file);
  // It is remembered. Whoever needs it asks again, and learns of a failure then.
  await fingerprintFile(file).catch(() => {});
  return { file, discard: () => rm(file, { recursive: true, force: true }) };
}

interface StoredMedium {
  src: string;
  /** Takes the file out of the project again, for a change that is refused. One that was there before stays. */
  takeBack(): Promise<void>;
}

/**
 * Gives an uploaded file its content name inside the project; an equal file that is there stays. Other bytes under that name
 * are damaged, or somebody has written the file anew that it was linked to.
 */
export async function storeMedium(
  service: Service,
  upload: string,
  extension: string,
): Promise<StoredMedium> {
  const { hash, crc, size } = await fingerprintFile(upload);
  const src = `media/${hash}.${await assetExtension(upload, extension)}`;
  const target = await service.inside(src);
  const known = await fingerprintFile(target).catch(() => null);
  if (known?.hash === hash) return { src, takeBack: async () => {} };
  await mkdir(dirname(target), { recursive: true });
  await rename(upload, target);
  await syncFolder(dirname(target));
  await rememberFingerprint(target, { hash, crc, size });
  return { src, takeBack: async () => (known ? undefined : rm(target, { force: true })) };
}

export interface LibraryChange {
  project: StoredProject;
  asset: Asset | ProjectFont;
  deduplicated?: boolean;
  replaced?: true;
  /** What the change means for clips, where it isn't what was there. */
  warnings?: string[];
}

export function checkAssetExtension(name: string): string {
  const extension = extensionOf(name);
  if (!isPackable(extension)) throw new RequestError(400, 'Unsupported asset type');
  return extension;
}

/** Adds a file of the project to the library, unless it is there already. */
export function importAsset(project: StoredProject, src: string, name: string): LibraryChange {
  const isFont = isFontFile(src);
  const known = (isFont ? project.fonts : project.assets)?.find((medium) => medium.src === src);
  if (known) return { project, asset: known, deduplicated: true };
  const asset = { id: `asset-${randomUUID()}`, name, src } as Asset;
  if (isFont) {
    const font = importedFont(asset);
    const fonts = [...(project.fonts ?? []), font];
    return { project: { ...project, fonts }, asset: font, deduplicated: false };
  }
  return {
    project: { ...project, assets: [...(project.assets ?? []), asset] },
    asset,
    deduplicated: false,
  };
}

/** Adds an uploaded single-file project to the library as a scene. */
export async function importScene(
  service: Service,
  project: StoredProject,
  upload: string,
  name: string,
): Promise<LibraryChange> {
  const work = `${upload}.work`;
  try {
    await unpackPackage(upload, work);
    const source = parseSavedDocument(await readFile(join(work, PROJECT_FILE)), name);
    const names = new Map<string, string>();
    for (const medium of localSources(source, null)) {
      const file = await resolveProjectPath(work, medium);
      const content = await contentFile(file);
      await provide(file, await service.inside(content.src), content);
      names.set(medium, content.src);
    }
    const placeholder = await storePlaceholder(service);
    const next = { ...project };
    const named = mapSources(source, (medium) => names.get(medium) ?? medium);
    const managed = await editedForm(named, service.media.probe);
    const { id } = importSceneAsset(next as Project, managed as Project, name);
    const stored = mapSources({ assets: next.assets }, (medium) =>
      medium === GROUP_SOURCE ? placeholder : medium,
    );
    const asset = stored.assets!.find((candidate) => candidate.id === id)!;
    // How far texts reach is known once they are drawn.
    if (managed !== named) delete asset.bounds;
    const assets = next.assets!.map((candidate) => (candidate.id === id ? asset : candidate));
    return { project: { ...next, assets }, asset, deduplicated: false };
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

/** The picture of scenes as a file of the project, since packages hold no inline media. */
async function storePlaceholder(service: Service): Promise<string> {
  const bytes = decodeBase64(GROUP_SOURCE.slice(GROUP_SOURCE.indexOf(',') + 1));
  const src = `media/${sha(bytes)}.png`;
  const file = await service.inside(src);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, bytes, { flag: 'wx' }).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EEXIST') throw error;
  });
  return src;
}

/** Puts a file of the project in the place of an asset's. */
export async function replaceAsset(
  service: Service,
  project: StoredProject,
  asset: Asset,
  { src, displayName }: { src: string; displayName: string | null },
): Promise<LibraryChange> {
  const replaced = await withMedium(service, project, { old: asset.src, src, title: `Asset ${asset.id}` });
  // The library may list the old file once more, under another name. That entry keeps it, with its sound.
  const twins = project.assets!.filter(({ id, src }) => id !== asset.id && src === asset.src);
  const kept = new Set(twins.flatMap(({ id, audioAssetId }) => [id, audioAssetId]));
  const renamed = (candidate: Asset, index: number) => {
    if (kept.has(candidate.id)) return project.assets![index]!;
    if (candidate.id !== asset.id || !displayName) return candidate;
    const { nameKey: _nameKey, autoName: _autoName, ...rest } = candidate as Asset & { nameKey?: string };
    return { ...rest, name: displayName, nameCustom: true as const };
  };
  const assets = replaced.project.assets!.map(renamed);
  const { warnings } = replaced;
  return {
    project: { ...replaced.project, assets },
    asset: assets.find(({ id }) => id === asset.id)!,
    replaced: true,
    ...(warnings.length && { warnings }),
  };
}

export const uploadName = (kind: 'import' | 'scene' | 'upload') =>
  `.${kind}-${randomUUID()}.${kind === 'scene' ? 'vbrv' : 'tmp'}`;

export const fileNameOf = (name: string | null) => basename((name ?? '').replaceAll('\\', '/'));

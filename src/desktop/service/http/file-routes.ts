/** The files of a project over HTTP, without a change of its document; and what the service tells about itself. */
import { lstat, mkdir, readdir, rename, rm, rmdir, stat } from 'node:fs/promises';
import { basename, dirname, relative, sep } from 'node:path';
import { assetUsage } from '#core/library/asset-usage.ts';
import { hashFile } from '../../system/media-work.ts';
import { isMissing, RequestError } from '../../system/request-error.ts';
import { checkAssetExtension, fileNameOf, receiveUpload, storeMedium, uploadName } from '../asset-changes.ts';
import { listFolders } from '../folder-listing.ts';
import { renewMedia } from '../folder-media.ts';
import { probeMedia } from '../movie-probe.ts';
import { contentHashOf } from '../packages/packing.ts';
import { MARKER } from '../packages/source-marker.ts';
import { API_VERSION, parseDocument, type Service, savedHistory } from '../service.ts';
import { PROJECT_FILES } from '../targets.ts';
import type { RouteRequest } from './front.ts';
import { JSON_TEXT_TYPE, jsonBody, send, sendJson, serveFile, writeStream } from './http.ts';

/** These are written through routes of their own, which keep every revision. */
const PROTECTED = new Set([MARKER, ...PROJECT_FILES]);

/** Disks may ignore case, final dots and blanks, and what follows a colon. */
const nameOnDisk = (file: string) =>
  basename(file)
    .normalize('NFC')
    .toLowerCase()
    .replace(/:.*$/s, '')
    .replace(/[. ]+$/, '');

/**
 * The name is compared after `inside` has resolved the path, so `media/../project.vimbrel` is
 * caught. It holds in every folder: `sub/project.json` is refused too, and `project.vimbrel. ` is
 * reduced to the protected name first.
 */
async function unprotected(service: Service, path: string): Promise<string> {
  const file = await service.inside(path);
  const isProtected = PROTECTED.has(nameOnDisk(file));
  // The second test covers a document whose name is not in the set.
  if (isProtected || file === service.projectPath) throw new RequestError(403, 'Use /project');
  return file;
}

export function describeService({ service, response }: RouteRequest): void {
  const { storage, store, packageFile, projectPath, root, version } = service;
  const { damagedMedia, renewedMedia } = service;
  // A person knows an older project by its package, or by the folder around its document.
  const file = service.source?.path ?? packageFile;
  // What gives the project its name: the folder itself, the package file, or the folder around an
  // older document. A folder project in `films/trip` is thus called `trip`.
  const source = storage === 'folder' ? root : packageFile ? file! : dirname(file!);
  // An empty set or map has size 0, and spreading 0 adds nothing, so `damagedMedia` and
  // `renewedMedia` appear only when there is something to report.
  const description = {
    ...service.agents.context(),
    version,
    apiVersion: API_VERSION,
    file: basename(projectPath),
    linked: true,
    storage,
    projectFile: service.source?.path ?? projectPath,
    sourceArchive: packageFile && basename(file!),
    name: basename(source),
    folder: basename(source),
    package: store.archive && basename(file!),
    ...(damagedMedia.size && { damagedMedia: [...damagedMedia].sort() }),
    ...(renewedMedia.size && { renewedMedia: Object.fromEntries(renewedMedia) }),
  };
  sendJson(response, 200, description, JSON_TEXT_TYPE);
}

export function openEvents({ service, request, response }: RouteRequest): void {
  // The agents' side is told once the editor's stream closes.
  service.events.open(request, response, () => service.agents.disconnected());
}

/** The work copies of single-file and older projects are nobody's library folder. */
const servesFolder = (service: Service) => service.storage === 'folder';

export async function listFiles({ service, response }: RouteRequest): Promise<void> {
  // Other kinds of storage answer with an empty list, not with an error.
  sendJson(response, 200, servesFolder(service) ? await service.lookAtFolder() : [], JSON_TEXT_TYPE);
}

export async function listTree({ service, response }: RouteRequest): Promise<void> {
  const [files, folders] = servesFolder(service)
    ? await Promise.all([service.lookAtFolder(), listFolders(service.root)])
    : [[], []];
  sendJson(response, 200, { files, folders }, JSON_TEXT_TYPE);
}

/**
 * Gives the `Stats` rather than a boolean, as callers need the kind of entry or its inode. Any
 * failure of `stat` counts as absent.
 */
const exists = (file: string) => stat(file).catch(() => null);

export async function makeFolder({ service, request, response }: RouteRequest): Promise<void> {
  const { path } = await jsonBody<{ path?: unknown }>(request);
  if (typeof path !== 'string' || !path.trim()) throw new RequestError(400, 'A folder path is required');
  // Blanks go first, then outer slashes: ` /clips/intro/ ` becomes `clips/intro`.
  const folder = await service.inside(path.trim().replace(/^\/+|\/+$/g, ''));
  const there = await exists(folder);
  // A folder that is already there is fine: `mkdir` with `recursive` leaves it alone, and the
  // answer is the same 200.
  if (there && !there.isDirectory()) throw new RequestError(409, 'A file with that name exists');
  await mkdir(folder, { recursive: true });
  // Taken from the resolved folder and joined with slashes, so the answer has the same form on
  // Windows.
  const made = relative(service.root, folder).split(sep).join('/');
  service.events.announce('files', {});
  service.log(`made folder ${made}`);
  sendJson(response, 200, { path: made });
}

export async function moveFile({ service, request, response, isEditor }: RouteRequest): Promise<void> {
  const { from, to } = await jsonBody<{ from?: unknown; to?: unknown }>(request);
  if (typeof from !== 'string' || typeof to !== 'string' || !from || !to) {
    throw new RequestError(400, 'from and to are required');
  }
  // The checks and the rename share one `mutate`, so that no other change made through it comes
  // between finding a medium unused and moving it.
  await service.mutate(async () => {
    const source = await unprotected(service, from);
    const target = await unprotected(service, to);
    const moved = await exists(source);
    if (!moved) return send(response, 404, 'Not found');
    // Nothing to do, so it is neither logged nor announced.
    if (target === source) return send(response, 204);
    // The separator keeps `media` to `media2` allowed, while `media` to `media/inside` is refused.
    if (target.startsWith(source + sep)) throw new RequestError(400, 'A folder cannot move inside itself');
    const there = await exists(target);
    // Disks that ignore case find "trip" where "Trip" is wanted.
    const isItself = there?.ino === moved.ino && target.toLowerCase() === source.toLowerCase();
    // Both conditions of `isItself` are needed: a hard link shares the inode under an unrelated
    // name, and on a disk that respects case `Trip` and `trip` may be two files.
    if (there && !isItself) throw new RequestError(409, 'A file with that name exists');
    if (!isEditor) await checkUnused(service, source);
    await mkdir(dirname(target), { recursive: true });
    await rename(source, target);
    // Lets addresses with an identity still find the medium after the move; `readFile` asks for
    // its place through the same media service.
    await service.media.noteMove(source, target);
    service.events.announce('files', {});
    service.log(`moved ${from} to ${to}`);
    sendJson(response, 200, { from, to });
  });
}

/** Moving a medium away would be a way around the person's say in deletions. */
async function checkUnused(service: Service, source: string): Promise<void> {
  const project = parseDocument(await service.store.readProject());
  // The saved history counts as well, since an undo could bring back a layer that needs the file.
  for (const medium of assetUsage(project, await savedHistory(service))) {
    // A source that does not resolve to a place inside the project cannot be the file being moved,
    // so it is passed over.
    const file = await service.inside(medium).catch(() => null);
    // The second half covers folders: moving `media` is refused if anything below it is in use.
    if (file === source || file?.startsWith(source + sep)) {
      throw new RequestError(409, 'The project or its undo history uses this file');
    }
  }
}

export async function readFile({ service, request, response, params, query }: RouteRequest): Promise<void> {
  const file = await unprotected(service, params[0]!);
  const id = query.get('v');
  // With an identity the file may be served from another place than the path names, because the
  // medium was moved. Without one, whatever lies at the path now is served.
  await serveFile(request, response, id ? await service.media.placeOf(file, id) : file);
}

/** Names made of their content never change their meaning: other bytes would destroy a medium in use. */
async function checkContentName(path: string, upload: string): Promise<void> {
  // Brought to slashes and lower case first, so a content name is recognised on Windows and in
  // capitals too.
  const named = contentHashOf(path.split(sep).join('/').toLowerCase());
  // The upload is hashed only if the name claims a hash; other names may take any bytes.
  if (named && named !== (await hashFile(upload)).hash) {
    throw new RequestError(409, 'This name belongs to other content');
  }
}

export async function writeFile({ service, request, response, params }: RouteRequest): Promise<void> {
  const path = params[0]!;
  const file = await unprotected(service, path);
  const exclusive = request.headers['if-none-match'] === '*';
  // An early answer that spares the upload. Two requests can both pass it, so `exclusive` is
  // handed on to `writeStream` for the moment of publishing.
  if (exclusive && (await exists(file))) throw new RequestError(412, 'Exists');
  await mkdir(dirname(file), { recursive: true });
  // Uses the path relative to the root, not the one requested, so detours such as `..` do not hide
  // a content name.
  const check = (upload: string) => checkContentName(relative(service.root, file), upload);
  // Falsy when the same bytes are already there. Then nothing is logged or announced, but the
  // client still gets its 204.
  if (await writeStream(file, request, { publish: service.mutate, exclusive, check })) {
    service.log(`wrote ${path}`);
    service.events.announce('files', {});
  }
  send(response, 204);
}

export async function deleteFile({ service, response, params, isEditor }: RouteRequest): Promise<void> {
  const path = params[0]!;
  const file = await unprotected(service, path);
  // Comes before the look at the disk, so an agent gets this answer whether or not the file
  // exists.
  if (!isEditor) {
    return sendJson(response, 403, {
      code: 'ASSET_DELETION_APPROVAL_REQUIRED',
      error: 'Direct file deletion is reserved for the editor. Use assets remove to request user approval.',
    });
  }
  // `lstat` looks at a link itself, so a link to a folder is removed as a file and its target
  // stays.
  const info = await lstat(file).catch((error) => {
    // Only a missing entry becomes a 404; other errors, such as denied access, are passed on.
    if (isMissing(error)) return null;
    throw error;
  });
  if (!info) return send(response, 404, 'Not found');
  // Neither call is recursive, so a folder has to be emptied before it can go.
  if (!info.isDirectory()) await rm(file);
  else if ((await readdir(file)).length) throw new RequestError(409, 'Folder is not empty');
  else await rmdir(file);
  service.events.announce('files', {});
  service.log(`deleted ${path}`);
  send(response, 204);
}

export async function probeFile({ service, response, params }: RouteRequest): Promise<void> {
  sendJson(response, 200, await probeMedia(await service.inside(params[0]!)), JSON_TEXT_TYPE);
}

/** Stores a medium under its content name. The document is left to the editor. */
export async function importMedium({ service, request, response, query }: RouteRequest): Promise<void> {
  // Checked before the body is received, so an unfit type costs no upload.
  const extension = checkAssetExtension(fileNameOf(query.get('name')));
  const upload = await receiveUpload(service, request, uploadName('upload'));
  try {
    // Entered only once the upload is complete, so a slow sender does not keep other changes
    // waiting.
    const { src } = await service.mutate(async () => {
      await renewMedia(service);
      return storeMedium(service, upload.file, extension);
    });
    sendJson(response, 200, { src });
  } finally {
    // Also runs when storing fails, so the temporary file does not stay in the project.
    await upload.discard();
  }
}

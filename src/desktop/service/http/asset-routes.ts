/** The media library over HTTP, for agents: listed, read, filled, and emptied only with the person's consent. */

import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { resolveSceneProject } from '#core/edits/scenes/scene-library.ts';
import type { StoredProject } from '#core/files/package.ts';
import { fontUsers } from '#core/graphics/text/text-fonts.ts';
import { assetUsage } from '#core/library/asset-usage.ts';
import { isFontFile } from '#core/library/imported-fonts.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Asset, Project } from '#core/records/project.ts';
import { sha } from '../../system/digest.ts';
import { RequestError } from '../../system/request-error.ts';
import {
  checkAssetExtension,
  fileNameOf,
  importAsset,
  importScene,
  type LibraryChange,
  receiveUpload,
  replaceAsset,
  requestRemoval,
  storeMedium,
  uploadName,
} from '../asset-changes.ts';
import { renewMedia } from '../folder-media.ts';
import { packFolder } from '../packages/packing.ts';
import { commitDocument, parseDocument, type Service } from '../service.ts';
import { validateProjectFile } from '../validate-project.ts';
import type { RouteRequest } from './front.ts';
import { ifMatch, sendJson, serveFile } from './http.ts';

/**
 * Hands out the filed removals as they stand. An agent whose `remove` got a 202 learns here what
 * became of its request.
 */
export async function readDeletionRequests({ service, response }: RouteRequest): Promise<void> {
  sendJson(response, 200, { requests: await service.deletions.list() });
}

export async function readLibrary({ service, response }: RouteRequest): Promise<void> {
  // The revision below is hashed from the very bytes the listing is parsed from, so the two agree
  // even if a save comes in between.
  const bytes = await service.store.readProject();
  const project = parseDocument(bytes);
  const used = assetUsage(project);
  // Usage is keyed by file, so a source goes through `fileSource` before it is looked up.
  // `originalSrc` may be undefined, and then counts as unused.
  const uses = (source: string | undefined) => source !== undefined && used.has(fileSource(source));
  sendJson(response, 200, {
    revision: sha(bytes),
    deletionRequests: await service.deletions.list(),
    assets: [
      ...(project.assets ?? []).map((asset) => ({
        ...asset,
        used: uses(asset.src) || uses(asset.originalSrc),
      })),
      ...(project.fonts ?? []).map((font) => ({ ...font, used: isFontUsed(project, font) })),
    ],
  });
}

/**
 * Fonts are counted by id over the layers, not by source as media are. A document without layers
 * has no font users, hence the default.
 */
const isFontUsed = ({ layers = [] }: Partial<Project>, { id }: { id: string }) =>
  fontUsers(layers, id).length > 0;

/**
 * Reads the document anew on each call, so a caller inside `mutate` sees the state of that moment.
 * Assets are searched before fonts, and the first match wins if both hold the same id.
 */
async function findAsset(service: Service, id: string): Promise<{ project: Project; asset: Asset }> {
  const project = parseDocument(await service.store.readProject()) as Project;
  const listed = [...(project.assets ?? []), ...((project.fonts ?? []) as Asset[])];
  const asset = listed.find((candidate) => candidate.id === id);
  if (!asset) throw new RequestError(404, 'Unknown asset id');
  return { project, asset };
}

export async function readAsset({ service, response, params }: RouteRequest): Promise<void> {
  const { project, asset } = await findAsset(service, params[0]!);
  // A scene is answered before `fileSource` and the media identity are reached, since it is used
  // through the `assetId` of a scene and not through a file.
  if (asset.scene) {
    const used = (project.scenes ?? []).some((scene) => scene.assetId === asset.id);
    return sendJson(response, 200, { ...asset, kind: 'scene', used });
  }
  const source = fileSource(asset.src);
  const { id, size } = await service.media.identity(source);
  const used = isFontFile(source) ? isFontUsed(project, asset) : assetUsage(project).has(source);
  sendJson(response, 200, { ...asset, used, media: { id, size } });
}

export async function readAssetContent(context: RouteRequest): Promise<void> {
  const { service, request, response, params, query } = context;
  const { project, asset } = await findAsset(service, params[0]!);
  if (!asset.scene) {
    // Without an original on record, `original=1` falls back to the current source instead of
    // failing.
    const source = (query.get('original') === '1' && asset.originalSrc) || asset.src;
    return serveFile(request, response, await service.inside(fileSource(source)));
  }
  // The random part keeps two exports running at the same time from writing to, or removing, each
  // other's file.
  const file = join(service.cache, `scene-export-${randomUUID()}.vbrv`);
  try {
    await packFolder(service.root, file, {
      project: resolveSceneProject(project, asset),
      history: null,
      usedOnly: true,
      asFound: !service.store.archive,
      contentAddressed: true,
    });
    // The await matters: without it the `finally` would remove the export while it is still being
    // sent.
    await serveFile(request, response, file);
  } finally {
    // With `force`, a packing that failed before it made the file does not have its error replaced
    // by one about a missing file.
    await rm(file, { force: true });
  }
}

/** `import`, `replace` and `remove`; other names belong to no route. */
export async function writeLibrary(context: RouteRequest): Promise<unknown> {
  const { service, request, response, query, params } = context;
  const [change] = params;
  if (change !== 'import' && change !== 'replace' && change !== 'remove') return false;
  const id = query.get('id');
  // A first check, so that an outdated request fails before its body is received. It is repeated
  // inside `mutate`, because the project may change in the meantime.
  await checkRevision(context);
  if (change === 'remove') {
    // Nothing is removed here: the wish is filed together with the revision it was made against,
    // and 202 with `removed: false` tells the agent that the decision is still open or was taken
    // elsewhere.
    return service.mutate(async () => {
      const revision = await checkRevision(context);
      const filed = await requestRemoval(service, id, revision);
      sendJson(response, 202, {
        pending: filed.status === 'pending',
        removed: false,
        request: filed,
        revision,
      });
    });
  }
  const name = fileNameOf(query.get('name'));
  if (change === 'replace') {
    // Looked up before the upload, so an unknown id gets its 404 without a medium being received.
    // A missing id is searched as an empty string.
    const { asset } = await findAsset(service, id ?? '');
    // Refused if either side is a font, so a font can neither be replaced nor take the place of a
    // picture or film.
    if (isFontFile(asset.src) || isFontFile(name)) {
      throw new RequestError(409, 'Import the new font, and give its id to texts as fontFamily');
    }
  }
  // Only an import can be a scene; for a replacement the left side is already false, whatever the
  // file is called. For an import this also refuses an unfit extension before the body is read.
  const isScene = change === 'import' && checkAssetOrScene(name);
  const upload = await receiveUpload(service, request, uploadName(isScene ? 'scene' : 'import'));
  try {
    await service.mutate(async () => {
      await checkRevision(context);
      await renewMedia(service);
      if (isScene) {
        await commitChange(context, (project) => importScene(service, project, upload.file, name));
        return;
      }
      // The medium has to be in place before the document that names it is validated and
      // committed, which is why it may have to be taken back afterwards.
      const { src, takeBack } = await storeMedium(service, upload.file, checkAssetExtension(name));
      let isTaken = false;
      try {
        // Stays false both when validation answers 422 and when something throws, so a medium that
        // no committed document names is taken back in either case.
        isTaken = await commitChange(context, async (project) => {
          if (change === 'import') return importAsset(project, src, name);
          // The asset found before the upload may be outdated by now, so it is looked up again
          // within `mutate`.
          const { asset } = await findAsset(service, id ?? '');
          return replaceAsset(service, project, asset, { src, displayName: query.get('displayName') });
        });
      } finally {
        if (!isTaken) await takeBack();
      }
    });
  } finally {
    // Runs after success, refusal and failure alike, so no received file is left behind.
    await upload.discard();
  }
}

/** Answers with what has changed, or with what is wrong with that: false. */
async function commitChange(
  { service, response }: RouteRequest,
  make: (project: StoredProject) => Promise<LibraryChange>,
): Promise<boolean> {
  // These bytes are parsed twice: `make` may alter the project it is given, while the validator
  // needs the present state untouched to compare with.
  const previous = await service.store.readProject();
  // Whatever `make` returns besides the project becomes part of the answer to the client.
  const { project, ...answer } = await make(parseDocument(previous));
  const result = await validateProjectFile(project, service.root, {
    mediaService: service.media,
    present: parseDocument(previous),
  });
  // Answers by itself and returns false instead of throwing, so the caller must not send a second
  // response but still has to clean up.
  if (!result.ok) {
    sendJson(response, 422, result);
    return false;
  }
  const revision = await commitDocument(service, { project, previous, announce: true });
  sendJson(response, 200, { ...answer, revision });
  return true;
}

/** With "*" the change is made to the project as it is by then, whoever edits it meanwhile. */
async function checkRevision({ service, request }: RouteRequest): Promise<string> {
  const revision = await service.store.revision();
  // If `ifMatch` yields no value, that equals neither entry, and the change is refused with 412 as
  // well.
  if (![revision, '*'].includes(ifMatch(request)!))
    throw new RequestError(412, 'The project changed; list assets again');
  // The actual revision, also when the client sent "*", so that a removal request is filed against
  // a definite state.
  return revision;
}

/** A single-file project joins the library as a scene; any other file must be of a packable type. */
function checkAssetOrScene(name: string): boolean {
  if (/\.vbrv$/i.test(name)) return true;
  checkAssetExtension(name);
  return false;
}

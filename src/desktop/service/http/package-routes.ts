/** Copies of the served project as packages. */
import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isPackageName, type SavedHistory, type StoredProject } from '#core/files/package.ts';
import { sha } from '../../system/digest.ts';
import { RequestError } from '../../system/request-error.ts';
import { packFolder } from '../packages/packing.ts';
import { parseDocument } from '../service.ts';
import { validateProjectFile } from '../validate-project.ts';
import type { RouteRequest } from './front.ts';
import { ifMatch, jsonBody, PROJECT_BODY_LIMIT, sendJson } from './http.ts';

/**
 * What a client claims to send. `jsonBody` checks only that it is an object, so the name is still
 * tested below and `usedOnly` counts only when it is exactly true.
 */
interface CopyRequest {
  name?: unknown;
  project?: StoredProject;
  history?: SavedHistory | null;
  usedOnly?: unknown;
}

/** `archive` exports what the editor holds and insists on its revision; `package` takes the project as it is. */
export async function exportCopy({ service, request, response, segments }: RouteRequest): Promise<void> {
  // The body is read before the mutation starts, so a slow upload of up to 256 MB doesn't run
  // inside it.
  const { name, project, history, usedOnly } = await jsonBody<CopyRequest>(request, PROJECT_BODY_LIMIT);
  await service.mutate(async () => {
    if (typeof name !== 'string' || !isPackageName(name) || /[/\\]/.test(name)) {
      throw new Error('Choose an .vimbrel.zip file name');
    }
    // An opened archive gets its copy beside itself, wherever it lies now; a project folder gets
    // it at a path that `service.inside` resolves.
    const { archive } = service.store;
    const target = archive ? join(dirname(await archive.source.find()), name) : await service.inside(name);
    if (await stat(target).catch(() => null)) throw new RequestError(409, 'Export needs a new file name');
    const current = await service.store.readProject();
    const revision = sha(current);
    // The hash is taken of the very text that was read above, and the same value is compared again
    // before the commit.
    if (segments[0] === 'archive' && ifMatch(request) !== revision) {
      throw new RequestError(412, 'The project changed on disk');
    }
    const document = project ?? parseDocument(current);
    const result = await validateProjectFile(document, service.root, {
      mediaService: service.media,
      present: parseDocument(current),
    });
    if (!result.ok) return sendJson(response, 422, result);
    await packFolder(service.root, target, {
      project: document,
      history,
      usedOnly: usedOnly === true,
      contentAddressed: archive !== null,
      // Validation and packing take time, in which another program may write the project. A
      // different revision on disk stops the export here.
      async beforeCommit() {
        if ((await service.store.diskRevision()) !== revision) {
          throw new Error('The project changed while exporting');
        }
      },
    });
    // The revision is that of the project on disk, also where the copy was made from a document in
    // the request.
    sendJson(response, 200, { package: name, copy: true, linked: true, revision });
  });
}

/** Which media, by content, documents name. */
import { mediaRequests } from '#core/agent/agent-form.ts';
import type { MediaSource } from '#core/agent/types.ts';
import { isForeignSource, localSources, type StoredProject } from '#core/files/package.ts';
import { mapMedia } from '../system/media-tasks.ts';
import { parseDocument, type Service, savedHistory } from './service.ts';

/** The content ids of what the document and its undo history name; missing files have none. */
export async function mediaHashes(service: Service): Promise<Set<string>> {
  const project = parseDocument(await service.store.readProject());
  const sources = localSources(project, await savedHistory(service));
  const ids = await mapMedia(sources, (source) =>
    service.media.identity(source).then(
      ({ id }) => id,
      () => null,
    ),
  );
  return new Set(ids.filter((id) => id !== null));
}

/** What an editor loads for these documents. */
export async function mediaSources(
  service: Service,
  documents: readonly StoredProject[],
): Promise<MediaSource[]> {
  const named = documents.flatMap(mediaRequests).map(({ src }) => src);
  const paths = [...new Set(named)].filter((source) => !isForeignSource(source)).sort();
  return Promise.all(
    paths.map(async (path) => {
      const { id, size } = await service.media.identity(path);
      return { path, id, size };
    }),
  );
}

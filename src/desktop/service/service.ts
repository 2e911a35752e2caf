/** What the routes of one project service share, and the one way in which they change its document. */
import type { ListedFile } from '#core/desktop/project-service.ts';
import type { SavedHistory, StoredProject } from '#core/files/package.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import type { LocalMedia } from '../media/local-media.ts';
import { errorMessage, RequestError } from '../system/request-error.ts';
import type { AgentLog } from './agent/agent-log.ts';
import type { AgentSide } from './agent/agent-side.ts';
import type { AssetDeletions } from './asset-deletions.ts';
import type { Conflicts } from './conflicts.ts';
import { withRoom } from './disk-room.ts';
import type { EventStream } from './http/event-stream.ts';
import { writeIndexOf } from './media-index-file.ts';
import type { Mutate } from './mutation-queue.ts';
import type { SourceFile } from './packages/source-file.ts';
import type { StagedProject } from './packages/staging.ts';
import type { ProjectStore } from './project-store.ts';
import { parseHistory } from './saved-history.ts';
import type { EmbeddingStore } from './search/vector-store.ts';

/** Tells the editor which routes exist. */
export const API_VERSION = 5;

export interface VectorStores {
  media: EmbeddingStore;
  timeline: EmbeddingStore;
  audio: EmbeddingStore;
  assetAudio: EmbeddingStore;
}

/** A save of an editor that was written, by the name that the editor gave it. */
export interface AnsweredSave {
  id: string;
  revision: string;
  isMerged: boolean;
}

export interface Service extends Pick<StagedProject, 'root' | 'storage' | 'packageFile'> {
  projectId: string;
  /** What the person opened, unless that is served in place. */
  source: SourceFile | null;
  /** The live document. */
  projectPath: string;
  /** The cache root. */
  cache: string;
  version: string | null;
  /** What people call the media that were damaged or missing when the project was taken into its copy. */
  damagedMedia: ReadonlySet<string>;
  /** What has taken the place of each medium that somebody has written anew since then, by its former name. */
  renewedMedia: Map<string, string>;
  store: ProjectStore;
  lastSave: AnsweredSave | null;
  /** It goes on in another window. */
  hasMoved: boolean;
  mutate: Mutate;
  events: EventStream;
  conflicts: Conflicts;
  deletions: AssetDeletions;
  media: LocalMedia;
  agentLog: AgentLog;
  vectors: VectorStores;
  agents: AgentSide;
  /** Writes new vectors into the single-file project after a while. */
  packVectors(): void;
  /** The media in the project's folder. Tells the editors when they have changed since the last look. */
  lookAtFolder(): Promise<ListedFile[]>;
  /** Resolves a project-relative path. */
  inside(relative: string): Promise<string>;
  log(line: string): void;
}

export interface DocumentChange {
  project: StoredProject;
  /** The document's bytes, when they are not its compact JSON. */
  bytes?: Buffer;
  previous: Buffer;
  history?: SavedHistory | null;
  isByPerson?: boolean;
  /** Tells the editor to load the new revision. */
  announce: boolean;
}

/** The project's document, which another program may have written. */
export function parseDocument(bytes: Buffer): StoredProject {
  try {
    return JSON.parse(decodeAnyText(bytes));
  } catch (error) {
    throw new RequestError(409, `The project document on disk is unreadable: ${errorMessage(error)}`);
  }
}

/** The form in which merged documents are written. */
export const readableJson = (project: unknown) => Buffer.from(`${JSON.stringify(project, null, 1)}\n`);

/** Writes a new document, and the list of its media. Runs only inside the queue of changes. */
export async function commitDocument(service: Service, change: DocumentChange): Promise<string> {
  const { project, previous, history, isByPerson, announce } = change;
  // An agent that waited for that to open would never see its change again.
  if (service.hasMoved) throw new RequestError(503, 'The project is closing');
  const bytes = change.bytes ?? Buffer.from(JSON.stringify(project));
  const revision = await withRoom(service.cache, () =>
    service.store.persist({ project, bytes, previous, history, isByPerson }),
  );
  try {
    await writeIndexOf(service.root, project, history === undefined ? await savedHistory(service) : history);
  } catch (error) {
    service.log(`media index: ${errorMessage(error)}`);
  }
  service.conflicts.follow(project, isByPerson);
  if (announce) service.events.announce('change', { diskRevision: revision });
  return revision;
}

export async function savedHistory(service: Service): Promise<SavedHistory | null> {
  return parseHistory(await service.store.readHistory());
}

/**
 * The service of one open project: a loopback HTTP server that owns the project's files, its revisions and merges,
 * and tells its editors what happens.
 */
import { randomBytes } from 'node:crypto';
import { readFile, realpath, stat } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { basename, dirname, join } from 'node:path';
import type { AgentOp, CommandArgs, ServiceInfo, UnsavedWork } from '#core/agent/types.ts';
import type { DeletionOutcome } from '#core/desktop/project-service.ts';
import { mediaNames, PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { t } from '#core/language/i18n.ts';
import { mediaCacheRoot } from '../media/find-ffmpeg.ts';
import { createLocalMedia } from '../media/local-media.ts';
import type { MediaStatus } from '../media/media-jobs.ts';
import { sha } from '../system/digest.ts';
import { listenOnLoopback } from '../system/listen-on-loopback.ts';
import { errorMessage } from '../system/request-error.ts';
import { ensurePrivateFolder } from '../system/secrets.ts';
import { openLine } from '../system/shell-words.ts';
import { writeAtomic } from '../system/stored-file.ts';
import { createAgentLog } from './agent/agent-log.ts';
import { createAgentSession } from './agent/agent-session.ts';
import type { AgentAnswer } from './agent/agent-side.ts';
import { resolveAssetDeletion } from './asset-changes.ts';
import { createAssetDeletionRequests } from './asset-deletions.ts';
import { createConflicts } from './conflicts.ts';
import {
  canBePacked,
  type ExportedFile,
  type ExportOptions,
  exportFile,
  type MoveToCopy,
} from './export-file.ts';
import { createFolderLook } from './folder-listing.ts';
import { renewHistory, renewMedia } from './folder-media.ts';
import { createEventStream } from './http/event-stream.ts';
import { createFront } from './http/front.ts';
import { routes } from './http/routes.ts';
import { writeMediaIndex } from './media-index-file.ts';
import { mediaSources } from './media-lookups.ts';
import { createMutationQueue, type Mutate } from './mutation-queue.ts';
import { discardEdits } from './packages/deleted-projects.ts';
import { shareRenders } from './packages/put-aside.ts';
import { readRefused, setRefusedAside } from './packages/refused-work.ts';
import { followSource } from './packages/source-file.ts';
import { forgetEdits, readMarker } from './packages/source-marker.ts';
import { dropLeftovers, type Storage, stageProject } from './packages/staging.ts';
import type { UnpackProgress } from './packages/unpacking.ts';
import { occupy, PACKAGE_COPIES, passOn, placeForCopy } from './packages/work-copies.ts';
import { resolveProjectPath } from './project-paths.ts';
import { copyRecords, dropRecords } from './project-records.ts';
import { type Archive, createProjectStore } from './project-store.ts';
import { ensureProjectSupport, type SupportFile } from './project-support.ts';
import {
  ASSET_AUDIO_VECTORS,
  AUDIO_VECTORS,
  PROJECT_INDEX,
  TIMELINE_VECTORS,
} from './search/search-files.ts';
import { createEmbeddingStore } from './search/vector-store.ts';
import { API_VERSION, parseDocument, type Service } from './service.ts';
import { checkOwnFiles, packageTitle, projectFileIn, resolveTarget } from './targets.ts';
import { validateProjectFile } from './validate-project.ts';
import type { VerifyProgress } from './verified-media.ts';
import { watchDisk } from './watch-disk.ts';

export const APP_ORIGIN = 'app://vimbrel';

const PING_MS = 20_000;
const VECTOR_PACK_MS = 3000;

/** What a folder without a document begins with. */
const STARTER = { name: 'New project', width: 1280, height: 720, fps: 30, duration: 5, layers: [] };

export type StartProgress =
  | { phase: 'index' | 'cache' }
  | UnpackProgress
  | VerifyProgress
  | { phase: 'probe' | 'convert' | 'download'; file?: string; fraction?: number };

export interface ServiceOptions {
  /** The folder or file to open. */
  target?: string;
  /** A work folder to use instead of the usual one. */
  work?: string;
  port?: number;
  origins?: readonly string[];
  version?: string | null;
  supportFiles?: readonly SupportFile[];
  log?: (line: string) => void;
  /** The root of all cache folders. */
  cache?: string;
  ffmpeg?: string;
  onClosed?: () => unknown;
  /** Another program has moved the project's file, or a folder around it. */
  onMoved?: () => void;
  /** Serve a single-file project and write every save back to it. */
  singleFile?: boolean;
  /** Serve an older project from a copy, and never touch it. */
  stageLegacy?: boolean;
  onProgress?: (progress: StartProgress) => void;
  signal?: AbortSignal;
}

export interface ProjectService {
  /** The address that every route follows. */
  base: string;
  token: string;
  editorAuthorization: string;
  projectId: string;
  root: string;
  projectPath: string;
  storage: Storage;
  packageFile: string | null;
  /** The package or the document, where it was when somebody last looked. */
  readonly sourceFile: string;
  /** Looks where it is now: another program may have renamed it, or a folder around it. */
  findSource(): Promise<string>;
  /** A work copy with edits that could not be used any more, and was kept. */
  putAside: string | null;
  server: Server;
  hasEditor(): boolean;
  /** Grows while a save of long films gets on. */
  readonly writtenBytes: number;
  /** Relays a command to the connected editor. */
  request(op: AgentOp, args?: CommandArgs): Promise<AgentAnswer>;
  /** Runs `change` while nothing else changes the project. */
  withProjectLock: Mutate;
  /**
   * Whether this is where the project's file, or the folder around it, is now. Another program may have moved it here or away, and may
   * have put another project in its place.
   */
  isAt(path: string): Promise<boolean>;
  /** Whether saves reach what the person opened: a package may be gone, or another one by now. */
  hasItsFile(): Promise<boolean>;
  /** What the editor held last of what no save has taken. Null when there is nothing. */
  refusedWork(): Promise<UnsavedWork | null>;
  /** Puts that aside, as the editor's page has crashed. */
  setRefusedAside(): Promise<string | null>;
  /** The person has it in another file, or doesn't want it. */
  giveUpRefused(): Promise<void>;
  /** Whether a copy can be made of what is saved. Otherwise it takes what the editor holds. */
  canBePacked(): Promise<boolean>;
  /** While `move` opens the copy nobody changes the project. */
  exportFile(target: string, options?: ExportOptions, move?: MoveToCopy): Promise<ExportedFile>;
  /** Whether one is being written. */
  readonly isCopying: boolean;
  /** Saves wait for a copy that is being written. It is given up, as it is when the service closes. */
  endCopies(): void;
  /** The project goes on in another window, so nobody changes it here any more. */
  moveOn(): void;
  resolveAssetDeletion(id: string, choice: 'allow' | 'deny'): Promise<DeletionOutcome>;
  /** The package gets another path: what agents did and asked for is told there too. */
  copyRecordsTo(file: string): Promise<void>;
  close(): Promise<void>;
  /** After closing, once the package has another path: what was kept for the former one goes to the service of the new one. */
  giveWay(successor: Pick<ProjectService, 'root'>): Promise<void>;
  /** A package with all edits takes this project's place. It gets what agents exported, too. */
  giveWayToCopy(successor: Pick<ProjectService, 'root'>): Promise<void>;
}

export async function startProjectService(options: ServiceOptions = {}): Promise<ProjectService> {
  const { target = '.', cache = mediaCacheRoot(), signal, log = () => {}, onProgress = () => {} } = options;
  signal?.throwIfAborted();
  onProgress({ phase: 'index' });
  const singleFile = options.singleFile ?? /\.vbrv$/i.test(target);
  await ensurePrivateFolder(cache);
  const found = await resolveTarget(target);
  if (found.folder) await checkOwnFiles(found.folder);
  const damagedMedia = new Set<string>();
  const staged = await stageProject(found, {
    storage: singleFile ? 'archive' : options.stageLegacy ? 'legacy' : 'folder',
    cache,
    work: options.work,
    signal,
    onProgress,
    onReuse: () => onProgress({ phase: 'cache' }),
    onVerify: onProgress,
    onDamaged(name) {
      damagedMedia.add(name);
      log(`damaged or missing medium: ${name}`);
    },
    log,
  });
  const { root, storage, projectId = sha(root), formerId } = staged;
  await dropLeftovers(root);
  const projectPath = (await projectFileIn(root)) ?? join(root, PROJECT_FILE);
  // A copy that something cleans up at this moment must not pass for an empty project.
  if (storage === 'folder' && !(await stat(projectPath).catch(() => null))) {
    await writeAtomic(projectPath, `${JSON.stringify(STARTER, null, 2)}\n`);
  }
  signal?.throwIfAborted();
  const names = mediaNames(parseSavedDocument(await readFile(projectPath), basename(projectPath)));
  await writeMediaIndex(root, projectPath);
  await ensureProjectSupport(root, { files: options.supportFiles, log });

  const token = randomBytes(18).toString('base64url');
  const editorAuthorization = randomBytes(24).toString('base64url');
  if (formerId) {
    await copyRecords(cache, formerId, projectId);
    await dropRecords(cache, formerId);
  }
  const events = createEventStream();
  const queue = createMutationQueue();
  const inside = (relative: string) => resolveProjectPath(root, relative);
  const media = createLocalMedia({
    root,
    inside: resolveProjectPath,
    cache,
    ffmpeg: options.ffmpeg,
    log,
    onStatus(status) {
      events.announce('media-status', status);
      const progress = mediaProgress(status, names);
      if (progress) onProgress(progress);
    },
  });
  const source =
    staged.sourceFile === null
      ? null
      : followSource(staged.sourceFile, {
          copy: root,
          signature: async () => archive?.signature ?? (await readMarker(root))?.signature,
        });
  const archive: Archive | null = staged.archive && { ...staged.archive, source: source! };
  const store = await createProjectStore({ root, projectPath, archive, isCopy: storage !== 'folder', log });
  const cacheDir = join(cache, 'embeddings');
  const vectors = (file: string) => createEmbeddingStore({ root, cacheDir, file });
  const packer = createVectorPacker(queue.mutate, store.packArchive, log, archive !== null);
  const { version = null } = options;
  const serviceInfo = (): ServiceInfo => ({
    version,
    apiVersion: API_VERSION,
    ...(archive && { storage: 'archive', projectFile: archive.source.path }),
  });
  const service: Service = {
    ...{ root, storage, projectId, projectPath, source, cache, store, events, media, inside, log },
    packageFile: staged.packageFile,
    ...{ version, damagedMedia, renewedMedia: new Map(), lastSave: null, hasMoved: false },
    mutate: queue.mutate,
    conflicts: createConflicts(events.announce),
    deletions: createAssetDeletionRequests({
      root: cache,
      projectId,
      onChange: () => events.announce('asset-deletions', {}),
    }),
    agentLog: createAgentLog({ root: cache, projectId }),
    vectors: {
      media: vectors(PROJECT_INDEX),
      timeline: vectors(TIMELINE_VECTORS),
      audio: vectors(AUDIO_VECTORS),
      assetAudio: vectors(ASSET_AUDIO_VECTORS),
    },
    agents: createAgentSession({
      ...{ root, projectPath, projectId, serviceInfo, log },
      clients: events.clients,
      announce: events.announce,
      reopen: () => openLine(source?.path ?? root),
      revision: store.revision,
      readProject: store.readProject,
      revisionText: (revision) => store.remembered(revision)?.toString() ?? null,
      async validate(document) {
        const previous = parseDocument(await store.readProject());
        return validateProjectFile(document, root, { mediaService: media, previous });
      },
      sources: (documents) => mediaSources(service, documents as StoredProject[]),
      renewMedia: () => queue.mutate(() => renewMedia(service)),
    }),
    packVectors: packer.schedule,
    lookAtFolder: createFolderLook(root, () => events.announce('files', {})),
  };

  for (const { path, error } of await renewMedia(service)) if (error) log(`${path}: ${error}`);
  await renewHistory(service).catch((error) => log(`undo history: ${errorMessage(error)}`));

  const server = createServer(
    // A long upload is no stalled request, and a save must not meet a connection that is just being closed.
    { requestTimeout: 0, keepAliveTimeout: 60_000 },
    createFront({ service, routes, origins: options.origins ?? [APP_ORIGIN], token, editorAuthorization }),
  );
  const looks = watchDisk(service, () => {
    if (archive) events.announce('renamed', { name: packageTitle(archive.source.path) });
    options.onMoved?.();
  });
  const timers = [...looks, setInterval(events.ping, PING_MS)];
  const stopWork = async () => {
    media.close();
    for (const timer of timers) clearInterval(timer);
    await service.agents.close();
  };
  const port = await listenOnLoopback(server, options.port).catch(async (error) => {
    await stopWork();
    throw error;
  });

  const copies = new Set<AbortController>();
  const endCopies = () => {
    for (const copy of copies) copy.abort(new Error(t('내보내기를 취소했습니다.')));
  };
  async function close(): Promise<void> {
    endCopies();
    try {
      await packer.finish();
      await queue.close();
      await stopWork();
      events.close();
      await new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      });
    } finally {
      leave();
      await source?.close();
      await options.onClosed?.();
    }
  }
  let closing: Promise<void> | null = null;

  const running: ProjectService = {
    base: `http://127.0.0.1:${port}/${token}/`,
    ...{ token, editorAuthorization, projectId, root, projectPath, storage, server },
    packageFile: staged.packageFile,
    get sourceFile() {
      return source?.path ?? projectPath;
    },
    findSource: async () => source?.find() ?? projectPath,
    isAt: (path) => isServiceAt(service, path),
    hasItsFile: () => hasItsFile(service),
    putAside: staged.putAside ?? null,
    refusedWork: () => readRefused(root),
    setRefusedAside: () => queue.mutate(() => setRefusedAside(root)),
    giveUpRefused: () => queue.mutate(store.giveUpRefused),
    hasEditor: () => events.clients.size > 0,
    get writtenBytes() {
      return store.writtenBytes;
    },
    request: (op, args) => service.agents.request(op, args),
    withProjectLock: queue.mutate,
    canBePacked: () => canBePacked(service),
    get isCopying() {
      return copies.size > 0;
    },
    endCopies,
    async exportFile(file, choice = {}, move) {
      const copying = new AbortController();
      copies.add(copying);
      try {
        return await queue.mutate(async () => {
          const copy = await exportFile(service, file, { ...choice, signal: copying.signal });
          copies.delete(copying);
          if (!copy.lostMedia) await move?.(copy);
          return copy;
        });
      } finally {
        copies.delete(copying);
      }
    },
    moveOn() {
      service.hasMoved = true;
    },
    resolveAssetDeletion: (id, choice) => queue.mutate(() => resolveAssetDeletion(service, id, choice)),
    async copyRecordsTo(file) {
      const copy = await placeForCopy(join(cache, PACKAGE_COPIES), await realpath(file));
      await copyRecords(cache, projectId, basename(copy));
    },
    async giveWay(successor) {
      if (!archive) return;
      await passOn(root, { cache, successor: successor.root });
      await dropRecords(cache, projectId);
    },
    async giveWayToCopy(successor) {
      await shareRenders(root, successor.root);
      if (storage !== 'legacy') return;
      await queue.mutate(() => forgetEdits(root));
      // What was put aside is in the package now.
      const folder = dirname(source!.path);
      if (dirname(dirname(folder)) === (await realpath(cache))) await discardEdits(folder);
    },
    close() {
      closing ??= close();
      return closing;
    },
  };
  const leave = occupy(root, running);
  await source?.hold();
  return running;
}

/** One that is closing still writes its file. */
const hasItsFile = ({ store, mutate }: Service) => mutate(store.hasItsArchive).catch(() => true);

async function isServiceAt(service: Service, path: string): Promise<boolean> {
  const { source, projectPath } = service;
  // A folder stands for its document, and may hold other projects beside that.
  const found = (await projectFileIn(path)) ?? path;
  const file = await realpath(found).catch(() => found);
  if (!source) return file === projectPath;
  if (file !== source.path && !(await source.hasMovedTo(file))) return false;
  return (await source.find()) === file && hasItsFile(service);
}

/** Writes new vectors into the single-file project once no more have come for a while. */
function createVectorPacker(
  mutate: Mutate,
  pack: () => Promise<void>,
  log: (line: string) => void,
  isArchive: boolean,
) {
  let timer: NodeJS.Timeout | undefined;
  let running: Promise<void> = Promise.resolve();
  function packNow(): void {
    timer = undefined;
    running = mutate(pack).catch((error) => log(`vectors: ${errorMessage(error)}`));
  }
  return {
    schedule(): void {
      if (!isArchive) return;
      clearTimeout(timer);
      timer = setTimeout(packNow, VECTOR_PACK_MS);
    },
    async finish(): Promise<void> {
      if (timer) {
        clearTimeout(timer);
        packNow();
      }
      await running;
    },
  };
}

function mediaProgress(status: MediaStatus, names: ReadonlyMap<string, string>): StartProgress | null {
  const { phase } = status;
  if (phase !== 'probe' && phase !== 'convert' && phase !== 'download') return null;
  const path = 'path' in status ? status.path : undefined;
  const fraction = 'progress' in status ? status.progress : null;
  return {
    phase,
    ...(path !== undefined && { file: names.get(path) ?? path }),
    ...(fraction !== null && Number.isFinite(fraction) && { fraction }),
  };
}

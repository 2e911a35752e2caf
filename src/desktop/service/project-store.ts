/**
 * The document and its undo history on disk. A write puts new ones beside the old, lets a single-file project take them, and only then
 * moves them into place: wherever a kill ends it, the newest whole state is found again. Readers see only what was committed.
 */
import { mkdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { HISTORY_FILE, type SavedHistory, type StoredProject } from '#core/files/package.ts';
import { randomHex, sha } from '../system/digest.ts';
import { statSignature } from '../system/media-tasks.ts';
import { errorMessage, RequestError } from '../system/request-error.ts';
import { ifThere, readIfThere, syncFolder, writeAtomic } from '../system/stored-file.ts';
import {
  type ArchiveIdentity,
  archiveIdentity,
  archiveStatSignature,
  readPackage,
} from './packages/package-reader.ts';
import { lacksMedia, type PackOptions, packFolder } from './packages/packing.ts';
import {
  dropRefused,
  holdsRefused,
  REFUSED_DOCUMENT,
  REFUSED_HISTORY,
  secureRefused,
} from './packages/refused-work.ts';
import { renewCopy } from './packages/renew-copy.ts';
import { restoreHistory, restoreMedia } from './packages/restore-media.ts';
import type { SourceFile } from './packages/source-file.ts';
import { readMarker, writeMarker } from './packages/source-marker.ts';
import { createRevisions } from './revisions.ts';

/** The single-file project behind a work folder, and its identity when this service last read or wrote it. */
export interface Archive extends ArchiveIdentity {
  readonly source: SourceFile;
}

export interface StoreOptions {
  root: string;
  projectPath: string;
  archive: Archive | null;
  /** The folder is a copy, which the next opening searches for edits. */
  isCopy: boolean;
  log: (line: string) => void;
}

export interface Change {
  project: StoredProject;
  /** The exact bytes of the document. */
  bytes: Buffer;
  /** What the document held when the change began. */
  previous: Buffer;
  /** Null removes the history; without it the history stays. */
  history?: SavedHistory | null;
  /** A person's edits, which nobody can make again: when the package doesn't take them they are kept for its next opening. */
  isByPerson?: boolean;
}

interface PlannedWrite {
  file: string;
  /** Where the new content lies until it takes the file's place. */
  ready: string;
  /** Null removes the file. */
  bytes: Buffer | null;
  previous: Buffer | null;
}

/** Whoever asked for the change can make it again, from what the disk has now. */
class OutdatedWrite extends RequestError {}

/** The person then keeps their work in another file. */
export const CHANGED_OUTSIDE = 'The .vimbrel file changed outside the app; reopen it before saving';

/** Changes in the same instant may leave a file's times alone. */
const SETTLED_MS = 1000;

export type ProjectStore = Awaited<ReturnType<typeof createProjectStore>>;

export async function createProjectStore({ root, projectPath, archive, isCopy, log }: StoreOptions) {
  const historyPath = join(root, HISTORY_FILE);
  const folder = await folderId(root);
  const revisions = createRevisions();
  /** The state from before the write that is under way; `history` only when that write changes it. */
  let pending: { document: Buffer; history?: Buffer | null } | null = null;
  let writes = 0;
  /** The package didn't take the last save. */
  let isRefusing = false;
  let isGivenUp = false;
  let writtenBytes = 0;
  let seen = { revision: revisions.remember(await readFile(projectPath)), signature: '' };
  /** The last document here that the single-file project has. */
  let packed = seen.revision;
  /** The identity that the single-file project has had at the last looks for what others have written. */
  let foreign: { signature: string | null; looks: number } = { signature: null, looks: 0 };

  /** How often in a row the document was missing. */
  let looksWithout = 0;

  /** A file as of the last committed write, also while another write begins or ends. */
  async function readCommitted<T>(before: () => T | undefined, read: () => Promise<T>): Promise<T> {
    for (;;) {
      const known = pending ? before() : undefined;
      if (known !== undefined) return known;
      const started = writes;
      const bytes = await read();
      if (started === writes) return bytes;
    }
  }

  /** Another program may have deleted it. It is the last one then, until a save writes it anew. */
  async function readDocument(): Promise<Buffer> {
    return (await readIfThere(projectPath)) ?? revisions.newest() ?? readFile(projectPath);
  }

  const readProject = () => readCommitted(() => pending?.document, readDocument);
  const readHistory = () =>
    readCommitted(
      () => pending?.history,
      () => readIfThere(historyPath),
    );

  let marker = isCopy ? await readMarker(root) : undefined;

  /** Programs that clean up caches take an open copy away, too. What a save writes must find its project again. */
  async function restoreCopy(): Promise<void> {
    if (!isCopy) return;
    const found = await readMarker(root);
    if (found !== undefined) {
      marker = found;
      return;
    }
    await mkdir(root, { recursive: true, mode: 0o700 });
    if (marker) await writeMarker(root, marker, { durable: true });
  }

  const mark = ({ source, signature, content }: Archive, state: { dirty: boolean }) =>
    writeMarker(root, { file: source.path, signature, content, document: packed, ...state });

  const markClean = (of: Archive) =>
    mark(of, { dirty: false }).catch((error) => log(`cache marker: ${errorMessage(error)}`));

  /** Writes a change and returns its revision. Runs only inside the project's queue of changes. */
  async function persist({ project, bytes, previous, history, isByPerson }: Change): Promise<string> {
    const isKept = archive !== null && isByPerson === true && !isGivenUp;
    const ready = (file: string, kept: string) => (isKept ? join(root, kept) : `${file}.${randomHex(4)}.tmp`);
    // The document comes first: it may be newer than its undo history, and opens as one more step of that.
    const plan: PlannedWrite[] = [
      { file: projectPath, ready: ready(projectPath, REFUSED_DOCUMENT), bytes, previous },
    ];
    if (history !== undefined) {
      plan.push({
        file: historyPath,
        ready: ready(historyPath, REFUSED_HISTORY),
        bytes: historyBytes(history),
        previous: await readIfThere(historyPath),
      });
    }

    pending = { document: previous, history: plan[1]?.previous };
    writes += 1;
    try {
      await restoreCopy();
      if (archive) await mark(archive, { dirty: true });
      // A single-file project is safe in its package, unless that refuses this save as it did the last one.
      await makeReady(plan, { durable: !archive || isRefusing });
      if (archive) await writeBack(archive, { project, history });
      await putInPlace(plan, { durable: !archive });
      const revision = revisions.remember(bytes);
      seen = { revision, signature: '' };
      // An agent's change may lack what the person still has to save.
      if (isCopy && isByPerson)
        await dropRefused(root).catch((error) => log(`refused edits: ${errorMessage(error)}`));
      if (archive) {
        packed = revision;
        isRefusing = false;
        await markClean(archive);
      }
      return revision;
    } catch (error) {
      if (error instanceof OutdatedWrite) throw error;
      if (isKept && !isRefusing) await secureRefused(root);
      isRefusing = true;
      const isGone = !isCopy && !(await ifThere(stat(root)));
      throw new Error(`Project save failed: ${isGone ? CHANGED_OUTSIDE : errorMessage(error)}`, {
        cause: error,
      });
    } finally {
      writes += 1;
      pending = null;
      for (const { ready } of isKept ? [] : plan) {
        await rm(ready, { force: true }).catch((error) => log(`unfinished save: ${errorMessage(error)}`));
      }
    }
  }

  /** Writes the single-file project, by default with the work folder's own document and undo history. */
  async function writeBack(
    target: Archive,
    content: { project?: StoredProject; history?: SavedHistory | null },
  ) {
    if (!(await isOurs(target))) {
      throw new Error(CHANGED_OUTSIDE);
    }
    const file = target.source.path;
    if (content.history === undefined) await restoreHistory(root, file, log);
    const pack = (options: PackOptions = {}) =>
      packFolder(root, file, {
        ...content,
        ...options,
        append: true,
        contentAddressed: true,
        async beforeCommit(written) {
          // Packing a long film takes its time, in which another program may put a file of its own there.
          const info = await stat(file).catch(() => null);
          if (!info || archiveStatSignature(info) !== target.signature) {
            throw new Error('Package changed during save');
          }
          // Whoever looks for the package from now on must know a new file for it.
          target.signature = archiveStatSignature(await stat(written));
          await target.source.hold(written);
        },
        // A full disk refuses one save; the next one must find the file that this one left.
        onTakenBack(signature) {
          target.signature = signature;
        },
        onWritten(bytes) {
          writtenBytes += bytes;
        },
      });
    await pack().catch(async (error) => {
      if (!lacksMedia(error)) throw error;
      log(`work copy: ${errorMessage(error)}; looking for it in the project file`);
      await restoreMedia(root, file);
      await pack({ dropLostSteps: true });
    });
    // It may have been moved at once.
    Object.assign(target, await archiveIdentity(await target.source.find()));
  }

  return {
    archive,
    readProject,
    readHistory,
    revision: async () => sha(await readProject()),
    remember: revisions.remember,
    remembered: revisions.get,
    credit: revisions.credit,
    agentsValues: revisions.agentsValues,
    persist,

    /** Of media, into the single-file project. It grows while a save that takes its time gets on. */
    get writtenBytes() {
      return writtenBytes;
    },

    /** The revision that the document has on disk now, whoever wrote it. */
    diskRevision: async () => sha(await readDocument()),

    /** Whether another folder lies where the one did that was opened. */
    hasOtherFolder: async () => !isCopy && (await folderId(root)) !== folder,

    /** Whether another program has deleted the document, and puts no other one there. */
    async hasLostDocument(): Promise<boolean> {
      const isThere = !isCopy || pending !== null || (await ifThere(stat(projectPath))) !== null;
      looksWithout = isThere ? 0 : looksWithout + 1;
      return looksWithout > 1;
    },

    /** Nothing else may have the edits of an older project. Runs only inside the project's queue of changes. */
    async restoreDocument(): Promise<void> {
      if (await ifThere(stat(projectPath))) return;
      await restoreCopy();
      await writeAtomic(projectPath, await readDocument(), { durable: true });
      // An editor that loads anew asks for it.
      if (archive && (await isOurs(archive))) await restoreHistory(root, archive.source.path, log);
    },

    /** The revision that somebody else gave the document since the last look, or null. */
    async foreignChange(): Promise<string | null> {
      if (pending) return null;
      const started = writes;
      try {
        const info = await stat(projectPath);
        const settled = Date.now() - info.mtimeMs > SETTLED_MS;
        const signature = settled ? statSignature(info) : '';
        if (signature && signature === seen.signature) return null;
        const revision = sha(await readFile(projectPath));
        if (started !== writes) return null;
        const changed = revision !== seen.revision;
        seen = { revision, signature };
        return changed ? revision : null;
      } catch {
        return null;
      }
    },

    /** Whether somebody else has written the single-file project. Tells it once, when they seem to be done. */
    async hasForeignArchive(): Promise<boolean> {
      const info = archive && !pending ? await stat(archive.source.path).catch(() => null) : null;
      const signature = info && archiveStatSignature(info);
      foreign = { signature, looks: signature === foreign.signature ? foreign.looks + 1 : 1 };
      return signature !== null && signature !== archive!.signature && foreign.looks === 2;
    },

    /** Takes over what they have written, unless edits here wait for the project. Runs only inside the project's queue of changes. */
    async renewFromArchive(): Promise<void> {
      const documentHere = async () => sha(await readDocument());
      const hasEdits = packed !== (await documentHere()) || (await holdsRefused(root));
      if (!archive || hasEdits || (await isOurs(archive)) || archive.source.isTaken) return;
      Object.assign(archive, await renewCopy(root, projectPath, archive.source.path));
      await archive.source.hold();
      packed = await documentHere();
      await markClean(archive);
    },

    /** Whether the single-file project is as this service left it. Runs only inside the project's queue of changes. */
    hasItsArchive: async () => !archive || isOurs(archive),

    /** Keeps a person's edits that can't be merged with what the disk has now. Runs only inside the project's queue of changes. */
    async keepRefused({ bytes, history }: Pick<Change, 'bytes' | 'history'>): Promise<void> {
      if (!isCopy || isGivenUp) return;
      await restoreCopy();
      const kept = [{ ready: join(root, REFUSED_DOCUMENT), bytes }];
      const steps = { ready: join(root, REFUSED_HISTORY), bytes: historyBytes(history ?? null) };
      await makeReady(history === undefined ? kept : [...kept, steps], { durable: true });
    },

    /** The person needs nothing any more of what no save has taken. Runs only inside the project's queue of changes. */
    async giveUpRefused(): Promise<void> {
      isGivenUp = true;
      await dropRefused(root);
    },

    /** What another program has written here and the single-file project lacks, with what that has if it is still known. */
    async unpackedDocument(): Promise<{ document: Buffer; packed: Buffer | undefined } | null> {
      const document = await readDocument();
      return archive && sha(document) !== packed ? { document, packed: revisions.get(packed) } : null;
    },

    /** Packs what others have changed, such as vectors, into the single-file project. */
    async packArchive(): Promise<void> {
      if (!archive) return;
      if (!(await isOurs(archive))) {
        return log('vectors: the .vbrv changed outside the app; kept in the work folder');
      }
      await mark(archive, { dirty: true });
      const revision = sha(await readDocument());
      await writeBack(archive, {});
      packed = revision;
      await markClean(archive);
    },
  };
}

/** Programs that sync or copy files give them new times. Whoever changed the content has a newer project than we know. */
async function isOurs(archive: Archive): Promise<boolean> {
  const file = await archive.source.find();
  if (archive.source.isTaken) return false;
  const info = await stat(file).catch(() => null);
  if (info && archiveStatSignature(info) === archive.signature) return true;
  const found = await archiveIdentity(file, archive.size).catch(() => null);
  if (found?.content !== archive.content) return false;
  // Behind its end may lie what a disk error left of a save, but no newer content.
  const { archiveSize } = await readPackage(file);
  if (archiveSize > archive.size) return false;
  archive.signature = found.signature;
  return true;
}

async function folderId(root: string): Promise<string> {
  const { dev, ino } = await stat(root);
  return `${dev}:${ino}`;
}

const historyBytes = (history: SavedHistory | null) => history && Buffer.from(JSON.stringify(history));

async function makeReady(
  plan: readonly Pick<PlannedWrite, 'ready' | 'bytes'>[],
  safety: { durable: boolean },
): Promise<void> {
  for (const { ready, bytes } of plan) {
    if (bytes) await writeAtomic(ready, bytes, safety);
    else await rm(ready, { force: true });
  }
}

async function putInPlace(plan: readonly PlannedWrite[], { durable }: { durable: boolean }): Promise<void> {
  for (const write of plan) await checkUntouched(write);
  for (const { file, ready, bytes } of plan) {
    if (bytes) await rename(ready, file);
    else await rm(file, { force: true });
    if (durable) await syncFolder(dirname(file));
  }
  for (const { file, bytes } of plan) {
    const found = await readIfThere(file);
    const isUntouched = found && bytes ? found.equals(bytes) : found === bytes;
    if (!isUntouched) throw new Error('The project changed during save');
  }
}

/** A long undo history and a package take their time, in which another program may have written what this save would replace. */
async function checkUntouched({ file, previous }: PlannedWrite): Promise<void> {
  const found = await readIfThere(file);
  if (found && !previous?.equals(found)) throw new OutdatedWrite(412, 'The project changed on disk');
}

/**
 * The document and its undo history on disk. A write replaces them as a whole, takes a single-file project along,
 * and puts everything back when a step fails. Readers see only what was committed.
 */
import { link, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { HISTORY_FILE, type SavedHistory, type StoredProject } from '#core/files/package.ts';
import { randomHex, sha } from '../system/digest.ts';
import { statSignature } from '../system/media-tasks.ts';
import { errorMessage, RequestError } from '../system/request-error.ts';
import { readIfThere, writeAtomic } from '../system/stored-file.ts';
import {
  type ArchiveIdentity,
  archiveIdentity,
  archiveStatSignature,
  readPackage,
} from './packages/package-reader.ts';
import { lacksMedia, type PackOptions, packFolder } from './packages/packing.ts';
import { dropRefused, keepRefused } from './packages/refused-work.ts';
import { restoreMedia } from './packages/restore-media.ts';
import type { SourceFile } from './packages/source-file.ts';
import { writeMarker } from './packages/source-marker.ts';
import { createRevisions } from './revisions.ts';

/** The single-file project behind a work folder, and its identity when this service last read or wrote it. */
export interface Archive extends ArchiveIdentity {
  readonly source: SourceFile;
}

export interface StoreOptions {
  root: string;
  projectPath: string;
  archive: Archive | null;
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
  /** Null removes the file. */
  bytes: Buffer | null;
  previous: Buffer | null;
  backup: string;
  /** How far it came. */
  backedUp?: boolean;
  written?: boolean;
}

/** Whoever asked for the change can make it again, from what the disk has now. */
class OutdatedWrite extends RequestError {}

/** Changes in the same instant may leave a file's times alone. */
const SETTLED_MS = 1000;

export type ProjectStore = Awaited<ReturnType<typeof createProjectStore>>;

export async function createProjectStore({ root, projectPath, archive, log }: StoreOptions) {
  const historyPath = join(root, HISTORY_FILE);
  const revisions = createRevisions();
  /** The state from before the write that is under way; `history` only when that write changes it. */
  let pending: { document: Buffer; history?: Buffer | null } | null = null;
  let writes = 0;
  /** The package didn't take the last save. */
  let isRefusing = false;
  let isGivenUp = false;
  let writtenBytes = 0;
  let seen = { revision: revisions.remember(await readFile(projectPath)), signature: '' };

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

  const readProject = () =>
    readCommitted(
      () => pending?.document,
      () => readFile(projectPath),
    );
  const readHistory = () =>
    readCommitted(
      () => pending?.history,
      () => readIfThere(historyPath),
    );

  const mark = ({ source, signature }: Archive, state: { dirty: boolean }) =>
    writeMarker(root, { file: source.path, signature, ...state });

  /** Writes a change and returns its revision. Runs only inside the project's queue of changes. */
  async function persist({ project, bytes, previous, history, isByPerson }: Change): Promise<string> {
    const plan: PlannedWrite[] = [];
    const planned = (file: string, content: Buffer | null, before: Buffer | null) =>
      plan.push({ file, bytes: content, previous: before, backup: `${file}.${randomHex(8)}.tmp` });
    let previousHistory: Buffer | null | undefined;
    if (history !== undefined) {
      previousHistory = await readIfThere(historyPath);
      planned(historyPath, history && Buffer.from(JSON.stringify(history)), previousHistory);
    }
    planned(projectPath, bytes, previous);

    const keep = async () => {
      if (!archive || !isByPerson || isGivenUp) return;
      await keepRefused(root, { project, history }).catch((error) =>
        log(`refused edits: ${errorMessage(error)}`),
      );
    };
    // The next save is likely to be refused too, for which a disk may take its time.
    if (isRefusing) await keep();

    pending = { document: previous, history: previousHistory };
    writes += 1;
    try {
      if (archive) await mark(archive, { dirty: true });
      try {
        // A single-file project is safe in its package, from which the work folder can be made again.
        await writePlan(plan, { durable: !archive });
        if (archive) await writeBack(archive, { project, history });
      } catch (error) {
        const isRefused = !(error instanceof OutdatedWrite);
        if (isRefused && !isRefusing) await keep();
        isRefusing ||= isRefused;
        await restore(plan);
        throw isRefused ? new Error(`Project save failed: ${errorMessage(error)}`) : error;
      }
      const revision = revisions.remember(bytes);
      seen = { revision, signature: '' };
      return revision;
    } finally {
      writes += 1;
      pending = null;
      for (const { backup } of plan) {
        await rm(backup, { force: true }).catch((error) =>
          log(`project backup cleanup: ${errorMessage(error)}`),
        );
      }
    }
  }

  /** Brings the single-file project up to the work folder; afterwards the folder is clean again. */
  async function writeBack(
    target: Archive,
    content: { project?: StoredProject; history?: SavedHistory | null },
  ) {
    if (!(await isOurs(target))) {
      throw new Error('The .vimbrel file changed outside the app; reopen it before saving');
    }
    const file = target.source.path;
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
    if (content.project) {
      isRefusing = false;
      await dropRefused(root).catch((error) => log(`refused edits: ${errorMessage(error)}`));
    }
    // It may have been moved at once.
    Object.assign(target, await archiveIdentity(await target.source.find()));
    await mark(target, { dirty: false }).catch((error) => log(`cache marker: ${errorMessage(error)}`));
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
    diskRevision: async () => sha(await readFile(projectPath)),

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

    /** Whether the single-file project is as this service left it. Runs only inside the project's queue of changes. */
    hasItsArchive: async () => !archive || isOurs(archive),

    /** The person needs nothing any more of what no save has taken. Runs only inside the project's queue of changes. */
    async giveUpRefused(): Promise<void> {
      isGivenUp = true;
      await dropRefused(root);
    },

    /** Packs what changed beside the document, such as vectors, into the single-file project. */
    async packArchive(): Promise<void> {
      if (!archive) return;
      if (!(await isOurs(archive))) {
        return log('vectors: the .vbrv changed outside the app; kept in the work folder');
      }
      await mark(archive, { dirty: true });
      await writeBack(archive, {});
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

async function writePlan(plan: readonly PlannedWrite[], safety: { durable: boolean }): Promise<void> {
  for (const write of plan) {
    if (!write.previous) continue;
    // The old file under a second name needs no room. Some disks have no links.
    await link(write.file, write.backup).catch(() =>
      writeFile(write.backup, write.previous!, { flag: 'wx' }),
    );
    write.backedUp = true;
  }
  for (const write of plan) {
    if (write.bytes)
      await writeAtomic(write.file, write.bytes, { ...safety, beforeMove: () => checkUntouched(write) });
    else await rm(write.file, { force: true });
    write.written = true;
  }
  for (const write of plan) {
    if (!(await holdsOurs(write))) throw new Error('The project changed during save');
  }
}

/** Backups and a long undo history take their time, in which another program may have written what this save would replace. */
async function checkUntouched({ file, previous }: PlannedWrite): Promise<void> {
  const found = await readIfThere(file);
  if (found && !previous?.equals(found)) throw new OutdatedWrite(412, 'The project changed on disk');
}

/** Whether a file still is as this save left it. */
async function holdsOurs({ file, bytes }: PlannedWrite): Promise<boolean> {
  const found = await readIfThere(file);
  return found && bytes ? found.equals(bytes) : found === bytes;
}

/** The document goes back first. A file that somebody else changed meanwhile is left alone. */
async function restore(plan: readonly PlannedWrite[]): Promise<void> {
  for (const write of plan.toReversed()) {
    if (!write.written || !(await holdsOurs(write).catch(() => false))) continue;
    if (write.backedUp) await rename(write.backup, write.file).catch(() => {});
    else await rm(write.file, { force: true });
  }
}

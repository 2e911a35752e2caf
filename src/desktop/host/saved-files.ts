/**
 * Writes what pages save, and only where the person has said in the host's dialog. A file grows beside its place, takes
 * it when it is complete, and is removed when its page gives it up or goes, or by the next run after a kill.
 */
import { access, type FileHandle, open, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ReadableStream } from 'node:stream/web';
import { t } from '#core/language/i18n.ts';
import { randomHex } from '../system/digest.ts';
import { errorCode, errorMessage } from '../system/request-error.ts';
import { unfinishedPath } from '../system/stored-file.ts';
import type { Asker, Dialogs, HostWindow, PageObject } from './host.ts';
import type { ChosenFile, PickerOptions } from './save-picker.ts';

const WRITE_BYTES = 4 * 2 ** 20;

export interface SavedFiles {
  /** What the page's save picker asks for. */
  requests: PageObject['requests'];
  /** Adds a request's body to the file that the page is writing under this id. */
  receive(id: string, body: ReadableStream | null): Promise<Response>;
  /** Removes what the window's page has left unfinished. */
  forget(window: HostWindow): Promise<void>;
}

interface Surroundings {
  dialogs: Dialogs;
  /** The folder that the dialog begins in. */
  folder(): string;
  remember(folder: string): void;
  /** The files that the last run has left unfinished. */
  unfinished: readonly string[];
  noteUnfinished(files: readonly string[]): void;
}

interface Draft {
  window: HostWindow;
  path: string;
  temporary: string;
  file: FileHandle;
}

export function createSavedFiles(surroundings: Surroundings): SavedFiles {
  const { dialogs, folder, remember, noteUnfinished } = surroundings;
  /** Both go by ids that nobody can guess: any program on this machine can send requests to the host's server. */
  const chosen = new Map<string, { window: HostWindow; path: string }>();
  const drafts = new Map<string, Draft>();
  const unfinished = new Set(surroundings.unfinished);

  function settle(file: string): void {
    unfinished.delete(file);
    noteUnfinished([...unfinished]);
  }

  for (const file of unfinished) {
    access(dirname(file))
      .then(() => rm(file, { force: true }))
      .then(() => settle(file))
      // Its disk may be away, or takes no changes. Another run will find it.
      .catch(() => {});
  }

  async function choose({ window }: Asker, options: PickerOptions): Promise<ChosenFile | null> {
    const { suggestedName = '', types = [] } = options;
    const path = await dialogs.saveFile({
      title: t('다른 이름으로 저장'),
      start: join(folder(), basename(suggestedName)),
      filters: types.map(({ description = '', accept }) => ({
        name: description,
        extensions: Object.values(accept).flatMap((list) => [list].flat().map((dotted) => dotted.slice(1))),
      })),
      owner: window,
    });
    if (!path || window.isClosed) return null;
    remember(dirname(path));
    const id = randomHex(16);
    chosen.set(id, { window, path });
    return { id, name: basename(path) };
  }

  async function create(_: Asker, id: string): Promise<string> {
    const { window, path } = known(chosen, id);
    const temporary = unfinishedPath(path);
    const draft = { window, path, temporary, file: await open(temporary, 'wx') };
    noteUnfinished([...unfinished.add(temporary)]);
    const draftId = randomHex(16);
    drafts.set(draftId, draft);
    // Its page may have gone while the disk was busy.
    if (!chosen.has(id)) await discard(null, draftId);
    return draftId;
  }

  async function close(_: Asker, id: string): Promise<void> {
    const { file, temporary, path } = known(drafts, id);
    await file.datasync();
    await file.close();
    await rename(temporary, path);
    drafts.delete(id);
    settle(temporary);
  }

  async function discard(_: unknown, id: string): Promise<void> {
    const { file, temporary } = known(drafts, id);
    drafts.delete(id);
    await file.close().catch(() => {});
    await rm(temporary, { force: true });
    settle(temporary);
  }

  return {
    requests: { choose, create, close, discard },
    async receive(id, body) {
      try {
        await append(known(drafts, id).file, body);
        return new Response(null, { status: 204 });
      } catch (error) {
        return Response.json({ message: errorMessage(error), code: errorCode(error) }, { status: 500 });
      }
    },
    async forget(gone) {
      for (const [id, { window }] of chosen) if (window === gone) chosen.delete(id);
      const left = [...drafts].filter(([, { window }]) => window === gone);
      await Promise.all(left.map(([id]) => discard(null, id)));
    },
  };
}

/** The browser sends 16 KiB at a time. A write for each would take many times as long on a busy machine. */
async function append(file: FileHandle, body: ReadableStream<Uint8Array> | null): Promise<void> {
  let pieces: Uint8Array[] = [];
  let size = 0;
  const flush = async () => {
    await writeFile(file, Buffer.concat(pieces, size));
    pieces = [];
    size = 0;
  };
  for await (const piece of body ?? []) {
    pieces.push(piece);
    size += piece.length;
    if (size >= WRITE_BYTES) await flush();
  }
  await flush();
}

function known<Entry>(entries: ReadonlyMap<string, Entry>, id: string): Entry {
  const entry = entries.get(id);
  if (!entry) throw new Error('No such file');
  return entry;
}

/** The page's own save picker. The browser's would warn the person of "this site" in the title of its dialog. */
import type { Wire } from './page-side.ts';

/** What a page asks its save picker for. */
export interface PickerOptions {
  suggestedName?: string;
  types?: { description?: string; accept: Record<string, string | string[]> }[];
}

/** A file that the person chose, by the id under which the host lets the page write it. */
export interface ChosenFile {
  id: string;
  name: string;
}

/** Travels to the page as text, like the functions beside it. Bytes go to the host's server below `path`. */
export function offerSavePicker(wire: Wire, path: string): void {
  const NAMES: Record<string, string> = {
    ...{ ENOSPC: 'QuotaExceededError', EDQUOT: 'QuotaExceededError' },
    ...{ EACCES: 'NotAllowedError', EPERM: 'NotAllowedError', EROFS: 'NotAllowedError' },
    ENOENT: 'NotFoundError',
  };
  /** Pages know failures by the names that the browser gives them. */
  const fail = ({ message, code = '' }: { message: string; code?: string }): never => {
    throw new DOMException(message, NAMES[code] ?? 'InvalidStateError');
  };

  async function createWritable(file: string) {
    const id = await wire.ask('file', 'create', file).catch(fail);
    /** One part travels while the next one is made. */
    let sending: Promise<void> = Promise.resolve();

    /** The browser sends blobs many times as fast as arrays. */
    async function append(data: Blob | BufferSource | string): Promise<void> {
      const body = new Blob([data]);
      await sending;
      sending = fetch(path + id, { method: 'POST', body }).then(async (answer) => {
        if (!answer.ok) fail(await answer.json());
      });
      // Whoever writes next hears of a failure.
      sending.catch(() => {});
    }
    /** As with the browser's own streams, pages need not wait for one write before the next. */
    let turn: Promise<void> = Promise.resolve();

    return {
      write(data: Blob | BufferSource | string): Promise<void> {
        turn = turn.then(() => append(data));
        return turn;
      },
      async close(): Promise<void> {
        await turn;
        await sending;
        await wire.ask('file', 'close', id).catch(fail);
      },
      async abort(): Promise<void> {
        await wire.ask('file', 'discard', id).catch(fail);
      },
    };
  }

  Object.assign(globalThis, {
    async showSaveFilePicker(options: PickerOptions = {}) {
      const chosen = (await wire.ask('file', 'choose', options)) as ChosenFile | null;
      if (!chosen) throw new DOMException('The person closed the dialog.', 'AbortError');
      const { id, name } = chosen;
      return { kind: 'file', name, createWritable: () => createWritable(id) };
    },
  });
}

/** Files that another program may be writing just now: they are read again until they hold still. */
import { awakeStopwatch } from '#core/base/awake-time.ts';
import { t } from '#core/language/i18n.ts';
import { pause } from '../kit/next-frame.ts';
import type { OnProgress } from '../kit/work-panel.ts';
import { isReadable } from '../media/kept-files.ts';
import { stampOf } from './outside-writes.ts';

/** Milliseconds between two looks at a file, which shows no change in between once its program is done. */
const LOOK_MS = 250;
const PATIENCE_MS = 10_000;

interface SettledOptions {
  /** Gives the file as it is later. Without one the browser reads no more of a file that has changed. */
  handle: FileSystemFileHandle | null;
  onProgress?: OnProgress;
}

/** What `read` gives of a file, and the file that it was at last. */
export async function readSettled<T>(
  chosen: File,
  { handle, onProgress }: SettledOptions,
  read: (file: File) => Promise<T>,
): Promise<{ file: File; content: T }> {
  const waited = awakeStopwatch();

  /** The file once its program is done with it, or null when nobody has changed it. */
  async function written(before: File): Promise<File | null> {
    if (!handle) {
      if (await isReadable(before)) return null;
      throw busy(before);
    }
    for (let last = before; ; ) {
      await pause(LOOK_MS);
      await onProgress?.();
      const now = await handle.getFile();
      if (stampOf(now) === stampOf(last)) return last === before ? null : now;
      if (waited() > PATIENCE_MS) throw busy(before);
      last = now;
    }
  }

  for (let file = chosen; ; ) {
    try {
      return { file, content: await read(file) };
    } catch (error) {
      const next = (error as Error).name === 'AbortError' ? null : await written(file);
      if (!next) throw error;
      file = next;
    }
  }
}

const busy = ({ name }: File) =>
  new Error(t('{0}을(를) 읽지 못했습니다. 다른 프로그램이 쓰고 있다면 끝난 뒤에 다시 여세요.', name));

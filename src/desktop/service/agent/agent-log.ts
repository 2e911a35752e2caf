/** What agents did in a project, kept in the user's cache: entries in one file, the pictures they name beside it. */
import { appendFile, mkdir, rename, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { AgentLogEntry } from '#core/desktop/project-service.ts';
import { randomHex } from '../../system/digest.ts';
import { RequestError } from '../../system/request-error.ts';
import { withoutTokens } from '../../system/secrets.ts';
import { readIfThere, writeAtomic } from '../../system/stored-file.ts';
import { receiveFile } from '../http/http.ts';
import { createMutationQueue } from '../mutation-queue.ts';
import { logFolder } from '../project-records.ts';

/**
 * Admits 32 hex digits and one of two extensions. No separator or ".." fits, so a matching name
 * stays inside the picture folder.
 */
const IMAGE = /^[0-9a-f]{32}\.(?:png|jpg)$/;
const MAX_TEXT = 4000;
const MAX_PAGE = 200;
const MAX_IMAGE_BYTES = 67_108_864;

/**
 * Reduces an entry from outside to four known fields. A bad time becomes the present one, while a
 * bad image or seek is dropped. Tokens are taken out before the text is cut, because a token
 * halved at the limit might no longer be recognised.
 */
function clean(entry: Record<string, unknown>): AgentLogEntry {
  const { time, text, image, seek } = entry;
  const known = typeof time === 'string' && !Number.isNaN(Date.parse(time));
  return {
    time: (known ? new Date(time) : new Date()).toISOString(),
    text: withoutTokens(String(text ?? '')).slice(0, MAX_TEXT),
    ...(typeof image === 'string' && IMAGE.test(image) && { image }),
    ...(typeof seek === 'number' && Number.isFinite(seek) && seek >= 0 && { seek }),
  };
}

export function createAgentLog({
  root,
  projectId,
  limit = 2000,
}: {
  root: string;
  projectId: string;
  limit?: number;
}) {
  const folder = logFolder(root, projectId);
  const file = join(folder, 'log.jsonl');
  const images = join(folder, 'images');
  // Adding and clearing go through one queue, so that an append can't fall between the reading and
  // the rewriting of a compaction.
  const { mutate } = createMutationQueue();

  // A file that isn't there yet reads as an empty log.
  async function read(): Promise<AgentLogEntry[]> {
    const text = (await readIfThere(file))?.toString() ?? '';
    return text.split('\n').flatMap((line) => {
      try {
        return line ? [JSON.parse(line) as AgentLogEntry] : [];
      } catch {
        // An entry that is just being written, or one that was cut off.
        return [];
      }
    });
  }

  function imageFile(name: string): string {
    if (!IMAGE.test(name)) throw new RequestError(400, 'Bad image name');
    return join(images, name);
  }

  // Keeps the newest `limit` entries and deletes pictures that only dropped entries name. The file
  // is replaced first: an interruption then leaves spare pictures, not entries whose pictures are
  // gone.
  async function compact(entries: readonly AgentLogEntry[]): Promise<void> {
    const kept = entries.slice(-limit);
    await writeAtomic(file, kept.map((entry) => `${JSON.stringify(entry)}\n`).join(''));
    const named = new Set(kept.map((entry) => entry.image));
    for (const { image } of entries.slice(0, -limit)) {
      if (image && !named.has(image)) await rm(imageFile(image), { force: true });
    }
  }

  return {
    imageFile,

    // Counts from the newest entry. Of 100 entries, offset 0 and count 30 give the slice from 70
    // to 100, newest first, with `more` true. An offset past the beginning gives an empty page.
    async list({ offset = 0, count = 30 } = {}): Promise<{ entries: AgentLogEntry[]; more: boolean }> {
      const entries = await read();
      const end = Math.max(0, entries.length - offset);
      const start = Math.max(0, end - Math.min(MAX_PAGE, Math.max(1, count)));
      return { entries: entries.slice(start, end).reverse(), more: start > 0 };
    },

    add: (entry: Record<string, unknown>): Promise<AgentLogEntry> =>
      mutate(async () => {
        const cleaned = clean(entry);
        // Needed each time, since `clear` removes the whole folder.
        await mkdir(folder, { recursive: true });
        await appendFile(file, `${JSON.stringify(cleaned)}\n`);
        const entries = await read();
        // The margin of a tenth spares a rewrite at every entry: with a limit of 2000, the 2201st
        // triggers one that drops 201.
        if (entries.length > limit * 1.1) await compact(entries);
        return cleaned;
      }),

    /** Stores a picture and returns the name by which an entry can show it. */
    async saveImage(request: IncomingMessage, type = 'image/png'): Promise<string> {
      const name = `${randomHex(16)}.${type === 'image/jpeg' ? 'jpg' : 'png'}`;
      const target = imageFile(name);
      await mkdir(images, { recursive: true });
      // Received under a temporary name, so that a broken transfer never appears under the final
      // one.
      await receiveFile(request, `${target}.tmp`, MAX_IMAGE_BYTES);
      await rename(`${target}.tmp`, target);
      return name;
    },

    clear: () => mutate(() => rm(folder, { recursive: true, force: true })),
  };
}

export type AgentLog = ReturnType<typeof createAgentLog>;

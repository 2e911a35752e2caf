/** The projects that were opened last, with a picture of each. */
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '#core/base/checks.ts';
import { createSerialQueue } from '#core/base/serial-queue.ts';
import type { ListedProject, RecentProject } from '#core/desktop/bridge.ts';
import { projectFileIn } from '../service/targets.ts';
import { readRecord, writeRecord } from './stored-record.ts';

const MOST = 30;
/** Of an encoded path, so that file names stay within what disks take. */
const NAME_LENGTH = 120;
const DISK_MS = 1000;

export interface RecentOptions {
  /** The folder that holds `recent.json`. */
  folder: string;
  thumbnails: string;
  /** The list has changed. */
  onChange(): void;
}

export interface RecentProjects {
  readonly entries: readonly RecentProject[];
  remember(root: string, name: string): void;
  forget(root: string): void;
  /** The list as people see it. */
  list(): Promise<ListedProject[]>;
  storeThumbnail(root: string, picture: Uint8Array): void;
  /** The project has another place, and takes its picture along. */
  move(from: string, to: string): void;
}

export function openRecentProjects({ folder, thumbnails, onChange }: RecentOptions): RecentProjects {
  const file = join(folder, 'recent.json');
  const read = readRecord(file);
  let entries = (Array.isArray(read) ? read : []).filter(
    (entry): entry is RecentProject => isRecord(entry) && typeof entry.root === 'string',
  );

  function replace(next: RecentProject[]): void {
    entries = next;
    writeRecord(file, entries);
    onChange();
  }
  const others = (root: string) => entries.filter((entry) => entry.root !== root);
  const thumbnailFile = (root: string) =>
    join(thumbnails, `${Buffer.from(root).toString('base64url').slice(-NAME_LENGTH)}.png`);

  function thumbnail(root: string): string | null {
    try {
      return `data:image/png;base64,${readFileSync(thumbnailFile(root), 'base64')}`;
    } catch {
      return null;
    }
  }

  return {
    get entries() {
      return entries;
    },
    remember: (root, name) => replace([{ root, name, openedAt: Date.now() }, ...others(root)].slice(0, MOST)),
    forget: (root) => replace(others(root)),
    list: () =>
      Promise.all(
        entries.map(async (entry) => ({
          ...entry,
          exists: (await isThere(entry.root, DISK_MS)) ?? true,
          thumbnail: thumbnail(entry.root),
        })),
      ),
    storeThumbnail(root, picture) {
      mkdirSync(thumbnails, { recursive: true });
      writeFileSync(thumbnailFile(root), picture);
    },
    move(from, to) {
      try {
        copyFileSync(thumbnailFile(from), thumbnailFile(to));
      } catch {
        // The next closing makes one.
      }
      const isListed = entries.some((entry) => entry.root === to);
      replace(
        isListed
          ? others(from)
          : entries.map((entry) => (entry.root === from ? { ...entry, root: to } : entry)),
      );
    },
  };
}

/** One look at a time: each that a drive keeps waiting holds one of the few threads that read all files. */
const looks = createSerialQueue();
const looking = new Map<string, Promise<boolean>>();

/** A network drive that has gone may take minutes to say so. The answer is undefined when it takes longer than `patience`. */
export function isThere(root: string, patience: number): Promise<boolean | undefined> {
  let look = looking.get(root);
  if (!look) {
    look = looks.run(() => isProject(root)).finally(() => looking.delete(root));
    looking.set(root, look);
  }
  return Promise.race([look, wait(patience, undefined, { ref: false })]);
}

async function isProject(root: string): Promise<boolean> {
  const info = await stat(root).catch(() => null);
  return info !== null && (info.isFile() || (await projectFileIn(root)) !== null);
}

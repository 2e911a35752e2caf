/** The working state as the browser's backup holds it, and back. */
import { projectEqual } from '#core/document/project-merge.ts';
import { backupMedia, restoreMedia } from '#core/files/media-items.ts';
import { liveSources, mapSources } from '#core/files/package.ts';
import type { Asset, Layer, Project, Track } from '#core/records/project.ts';
import { desktop } from '../kit/desktop.ts';
import { keptName, nameKept, ownFile } from '../media/kept-files.ts';
import { dirty, historyState, keepHistory } from '../session/history/history.ts';
import { isLazy } from '../session/history/history-list.ts';
import type { HistoryEntry, Snapshot } from '../session/history/history-types.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { session } from '../session/session.ts';
import type { BackupHistory, BackupLabel, BackupRecord } from './backup.ts';
import { projectPlace } from './project-place.ts';
import { type WholeHistory, wholeHistory } from './whole-history.ts';

const REFERENCE = 'backup-media:';

/** `unreadable` are the undo steps that were found to be lost, and don't hold the others back. */
export function backupRecord(
  withHistory = keepHistory(),
  unreadable: readonly HistoryEntry[] = [],
): BackupRecord {
  const history = withHistory ? wholeHistory(unreadable) : null;
  // Undo steps go on using their files, also where the backup doesn't hold the steps.
  const steps = historyState().entries.flatMap((entry) => (isLazy(entry) ? [] : entry));
  return { ...recordOf(snapshot(), steps), ...(history && { history: storedHistory(history) }) };
}

/** The document alone. */
export const quickRecord = (): BackupRecord => recordOf(snapshot());

function recordOf(live: Snapshot, steps: readonly Snapshot[] = []): BackupRecord {
  const { states, media } = storedStates([live]);
  const sources = backupMedia([live, ...steps]).keys();
  return {
    blobs: new Map(Array.from(sources, (source) => [keptName(source), ownFile(source)!])),
    project: states[0]!,
    media,
    savedAt: Date.now(),
    ...currentFacts(),
  };
}

/** What a backup tells of the live project beside its content. */
export function currentFacts(): BackupLabel {
  return {
    dirty: dirty(),
    isDownloaded: !dirty() && session.savedByDownload,
    fileName: session.projectName,
    projectNameIsDefault: session.projectNameIsDefault,
    frame: session.frame,
    // What a desktop window saves into is no file that the database takes.
    ...(!desktop && { place: projectPlace() }),
  };
}

/** Documents as they are stored: each inline picture once, however many of them show it. */
function storedStates(live: readonly Snapshot[]): { states: Snapshot[]; media: Record<string, string> } {
  const references = new Map<string, string>();
  const refer = (source: string) => {
    if (!source.startsWith('data:')) return keptName(source);
    let reference = references.get(source);
    if (!reference) {
      reference = REFERENCE + references.size;
      references.set(source, reference);
    }
    return reference;
  };
  // Undo steps share what an edit has left alone.
  const copies = new WeakMap();
  const states = live.map((state) => mapSources(state, refer, copies));
  const media = Object.fromEntries(Array.from(references, ([source, reference]) => [reference, source]));
  return { states, media };
}

function storedHistory({ entries, ...history }: WholeHistory): BackupHistory {
  const { states, media } = storedStates(entries);
  return { ...history, entries: shareEqual(states), media };
}

/**
 * Undo steps differ in little. What is equal becomes one record in all of them, and the browser then copies it once: this
 * makes a backup of a long history several times cheaper.
 */
function shareEqual(states: readonly Snapshot[]): Snapshot[] {
  const [shareClip, shareTrack, shareAsset] = [
    createShare<Layer>(),
    createShare<Track>(),
    createShare<Asset>(),
  ];
  return states.map((state) => ({
    ...state,
    layers: state.layers.map(shareClip),
    ...(state.tracks && { tracks: state.tracks.map(shareTrack) }),
    ...(state.assets && { assets: state.assets.map(shareAsset) }),
  }));
}

function createShare<Item extends { id: string }>(): (item: Item) => Item {
  const latest = new Map<string, Item>();
  return (item) => {
    const before = latest.get(item.id);
    if (before && projectEqual(before, item)) return before;
    latest.set(item.id, item);
    return item;
  };
}

/** Registers the files anew. The documents still have to be checked. */
export function fromBackup({ blobs, project, history, media }: BackupRecord): {
  project: Project;
  history: WholeHistory | null;
} {
  const restored = restoreMedia(blobs);
  for (const name of blobs.keys()) nameKept(restored(name), name);
  const revive = (state: Snapshot, pictures: Record<string, string> = {}) => {
    const inline = new Map(Object.entries(pictures));
    return liveSources(state, (source) => inline.get(source) ?? restored(source));
  };
  const usable = history?.entries?.length && history.entries[history.index];
  return {
    project: revive(project, media),
    history: usable
      ? {
          ...{ index: history.index, meta: history.meta },
          entries: history.entries.map((entry) => revive(entry, history.media ?? media)),
        }
      : null,
  };
}

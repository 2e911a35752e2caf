/** The working state as the browser's backup holds it, and back. */
import { projectEqual } from '#core/document/project-merge.ts';
import { backupMedia, restoreMedia } from '#core/files/media-items.ts';
import { liveSources, mapSources } from '#core/files/package.ts';
import type { Asset, Layer, Project, Track } from '#core/records/project.ts';
import { dirty, keepHistory } from '../session/history/history.ts';
import type { HistoryEntry, Snapshot } from '../session/history/history-types.ts';
import { snapshot } from '../session/history/snapshot.ts';
import { session } from '../session/session.ts';
import type { BackupRecord } from './backup.ts';
import { type WholeHistory, wholeHistory } from './whole-history.ts';

const REFERENCE = 'backup-media:';

/** `unreadable` are the undo steps that were found to be lost, and don't hold the others back. */
export function backupRecord(
  withHistory = keepHistory(),
  unreadable: readonly HistoryEntry[] = [],
): BackupRecord {
  const live = snapshot();
  const history = withHistory ? wholeHistory(unreadable) : null;
  const references = new Map<string, string>();
  // Each inline picture is stored once, however many steps show it.
  const refer = (source: string) => {
    if (!source.startsWith('data:')) return source;
    let reference = references.get(source);
    if (!reference) {
      reference = REFERENCE + references.size;
      references.set(source, reference);
    }
    return reference;
  };
  return {
    blobs: backupMedia([live, ...(history?.entries ?? [])]),
    project: mapSources(live, refer),
    ...(history && {
      history: { ...history, entries: shareEqual(history.entries.map((entry) => mapSources(entry, refer))) },
    }),
    media: Object.fromEntries(Array.from(references, ([source, reference]) => [reference, source])),
    savedAt: Date.now(),
    dirty: dirty(),
    fileName: session.projectName,
    projectNameIsDefault: session.projectNameIsDefault,
  };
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
  const inline = new Map(Object.entries(media ?? {}));
  const revive = (state: Snapshot) => liveSources(state, (source) => inline.get(source) ?? restored(source));
  const usable = history?.entries?.length && history.entries[history.index];
  return {
    project: revive(project),
    history: usable ? { ...history, entries: history.entries.map(revive) } : null,
  };
}

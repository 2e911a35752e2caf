/** The page's link to the service of its project. */

import type { TextPicture } from '#core/agent/agent-project.ts';
import type { ConflictList, ListedFile, ServiceDescription } from '#core/desktop/project-service.ts';
import type { HistoryEntry } from '../session/history/history-types.ts';
import type { BridgeClient } from './client.ts';
import type { WatchHandlers } from './event-stream.ts';
import type { ExchangedProject } from './exchanged-document.ts';
import type { MediaCache } from './media-cache.ts';
import { bridgeProgress, type MediaProgress } from './media-progress.ts';

/** What follows when something happens to a link. Given with its first open. */
export interface BridgeHooks {
  /** Looks for a newer document on the disk, and brings it in. */
  lookAgain(): Promise<void>;
  /** Answers the events of the service. */
  handlers(b: Bridge): WatchHandlers;
  /** Brings the library in line with the project's folder. */
  syncFiles(options: { initial: boolean }): Promise<void>;
  /** Asks the service what waits for the person's decision. */
  refreshDecisions(): void;
}

/** One opened service. A first open makes a new record; a reload keeps it. Each field names who writes it. */
export interface Bridge extends MediaCache {
  readonly client: BridgeClient;
  readonly hooks: BridgeHooks;
  /** Every open and reload. */
  info: ServiceDescription;
  /** Where the file of each of the page's sources lies in the project. */
  paths: Map<string, string>;
  /** The entity tag of the document as it was last loaded or saved; null before the first open is done. */
  version: string | null;
  /** The newest revision on the disk that the page knows of. */
  diskRevision: string | null;
  /** The revision that an open or reload last made live. Saves leave it. */
  appliedRevision: string | null;
  /** Revisions that the disk has had, the newest last. A page that is up to date has their changes. */
  contained: readonly string[];
  /** The document as it was last loaded or saved: what the next merge starts from. */
  base: ExchangedProject | null;
  /** The captions' pictures by clip, each with the key of what it shows. */
  readonly textMedia: Map<string, { key: string; media: TextPicture }>;
  /** What the library calls the project's files, or called them before it was rid of them. */
  readonly libraryNames: Map<string, string>;
  /** Every file that the document on the disk names. */
  referenced: Set<string>;

  // Owned by folder-sync.ts.
  /** Where files have gone that were renamed since the project was opened. */
  readonly renamed: Map<string, string>;
  /** The folder's own folders. */
  folders: string[];
  /** The folder as the last look found it. */
  readonly known: Map<string, ListedFile>;
  /** Files that have vanished and may yet come back under another name. */
  readonly pending: Map<string, ListedFile & { since: number }>;

  /** The disk has changes that the page has yet to load: until then every save has to be merged. */
  behind: boolean;
  /** A field may have changed the document without an undo step, or the disk holds such a change. */
  typed: boolean;
  /** A save took a value that the person might yet give up, and what is disputed since isn't known. */
  isTypedSaved: boolean;
  /** The undo step that was live when saving was last tried; null with something typed since. */
  tried: HistoryEntry | null;
  /** The save of which nobody knows whether it arrived, with the version that it was made for. */
  unanswered: { save: PreparedSave; version: string | null } | null;
  /** The project's undo history is older than its document. */
  historyDue: boolean;
  /** The first open still runs. */
  initializing: boolean;
  /** An open or reload has come to its end. */
  fullyLoaded: boolean;
  readonly progress: MediaProgress;
  conflicts: ConflictList['conflicts'];
  resolved: ConflictList['resolved'];
  /** Closes the event stream. */
  stop(): void;
  transportConnected: boolean;
  /** Why the last open, reload or look at the disk failed. While it is set nothing is saved. */
  error: string | null;
  /** The revision on the disk that doesn't load. It is given up when it is wrong itself, or files that it lacks are overdue. */
  awaited: { revision: string | null; isGivenUp: boolean } | null;
  /** Why the last save failed. */
  saveError: string | null;
  /** It failed since the project's file is gone, is another one or write-protected: no waiting helps. */
  isHomeless: boolean;
  /** The person was asked for another file. */
  isCopyOffered: boolean;
}

/** A document on its way to the service. */
export interface PreparedSave {
  /** The same when it is sent again. */
  id: string;
  /** The undo step that counts as saved afterwards. */
  entry: HistoryEntry | null;
  document: ExchangedProject;
  /** The document as it is written. */
  text: Blob;
  /** Null deletes the saved undo history; without one it stays as it is. */
  history: Blob | null | undefined;
  /** The undo history was too long to come along. */
  isHistoryDue: boolean;
}

/** The record of an opening that has just begun. */
export function createBridge(
  client: BridgeClient,
  { hooks, info, diskRevision }: Pick<Bridge, 'hooks' | 'info' | 'diskRevision'>,
): Bridge {
  return {
    client,
    hooks,
    info,
    diskRevision,
    version: null,
    appliedRevision: null,
    contained: [],
    base: null,
    paths: new Map(),
    media: new Map(),
    originalMedia: new Map(),
    textMedia: new Map(),
    libraryNames: new Map(),
    referenced: new Set(),
    saved: new Set(),
    renamed: new Map(),
    folders: [],
    known: new Map(),
    pending: new Map(),
    behind: false,
    typed: false,
    isTypedSaved: false,
    tried: null,
    unanswered: null,
    historyDue: false,
    initializing: true,
    fullyLoaded: false,
    transportConnected: false,
    error: null,
    awaited: null,
    saveError: null,
    isHomeless: false,
    isCopyOffered: false,
    conflicts: [],
    resolved: [],
    progress: bridgeProgress(client),
    stop() {},
  };
}

/** Older services keep no undo history. */
export const keepsHistory = ({ info }: Bridge): boolean => info.apiVersion >= 5;

/** Null while the page has no service. */
export let bridge: Bridge | null = null;

export function setBridge(next: Bridge | null): void {
  bridge = next;
}

/** The entity tag without its quotes is the revision. */
export function revisionOf(tag: string): string;
export function revisionOf(tag: string | null): string | null;
export function revisionOf(tag: string | null): string | null {
  return tag?.replaceAll('"', '') ?? null;
}

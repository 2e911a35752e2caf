/**
 * The contract between a project service and its editor: what the service's routes answer, and what it tells unasked.
 * Agents' commands and their answers are in agent/types.ts.
 */

import type { AgentContext } from '../agent/types.ts';
import type { LocalProbe } from '../media/types.ts';

/**
 * `folder`: a folder served in place. `archive`: a single-file project served from a work copy and written back on every
 * save. `legacy`: an older project served from a copy, whose own files never change.
 */
export type ProjectStorage = 'folder' | 'archive' | 'legacy';

export interface ServiceDescription extends Omit<AgentContext, 'app' | 'activeExport'> {
  /** The application's version. */
  version: string | null;
  /** Rises with what the routes can do. */
  apiVersion: number;
  storage: ProjectStorage;
  name: string;
  folder: string;
  /** The file name of a single-file project. */
  package: string | null;
  /** What people call the media that were damaged or missing when the project was opened. */
  damagedMedia?: string[];
  /** What has taken the place of each medium that was written anew since then, by its former path. */
  renewedMedia?: Record<string, string>;
  linked: boolean;
}

/** A property that the person and somebody else changed at once, kept until the person decides. */
export interface StoredConflict {
  key: string;
  /** Keys and ids; `$order` stands for the order of a list, `$times` for when a clip plays and which part of its content. */
  path: string[];
  /** The clip whose effect is in dispute. The path follows that from lane to lane. */
  clipId?: string;
  base?: unknown;
  /** The person's value, which stayed in the document. */
  mine?: unknown;
  /** The other side's value, which was not written. Missing when that side deleted the item. */
  theirs?: unknown;
  source: 'agent' | 'external';
  /** The value that stayed is another agent's: the person did nothing. */
  mineByAgent?: true;
  at: string;
  entityName?: string;
}

export type ConflictChoice = 'mine' | 'theirs';

export interface ResolvedConflict extends Pick<StoredConflict, 'key' | 'path' | 'theirs' | 'source' | 'at'> {
  choice: ConflictChoice;
}

export interface ConflictList {
  conflicts: StoredConflict[];
  resolved: ResolvedConflict[];
}

export type DeletionStatus = 'pending' | 'approved' | 'denied' | 'stale';

/** An agent asks to delete a library asset. Nothing goes before the person has allowed it. */
export interface DeletionRequest {
  id: string;
  assetId: string;
  name: string;
  src: string;
  originalSrc: string | null;
  /** The project's revision when the request was filed. */
  revision: string;
  status: DeletionStatus;
  requestedAt: string;
  resolvedAt?: string;
}

/** What became of a request. */
export interface DeletionOutcome {
  request: DeletionRequest;
  /** The asset's id, when it was deleted. */
  removed?: string;
  revision: string;
}

/** One line of the log of what agents did. */
export interface AgentLogEntry {
  time: string;
  text: string;
  /** A picture of the log. */
  image?: string;
  /** A time on the timeline to jump to, in seconds. */
  seek?: number;
}

export interface ListedFile {
  path: string;
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

export interface MediaIdentity {
  /** SHA-256 of the bytes. */
  id: string;
  size: number;
}

/** What the header of a media file tells. */
export interface FileProbe {
  size: number;
  type: string;
}

/** A file that the editor can play. */
export interface PreparedMedia extends LocalProbe, MediaIdentity {
  ready: true;
  local: true;
  /** The file to play, and the file that was asked for. */
  path: string;
  original: string;
  /** What is played is a copy. */
  proxy: boolean;
  /** Of a copy: where the cache has it. */
  key?: string;
  name?: string;
}

export type LocalScrubCopy =
  | { ready: true; key: string; name: string; path: string; width: number; height: number }
  | { ready: false; reason: 'alpha' | 'small' };

/** How far a job with a media file is. */
export interface MediaJobStatus {
  phase: string;
  path?: string;
  /** 0 to 1, or null when nobody can tell. */
  progress?: number | null;
  error?: string;
}

/** A file that was written anew in the folder of an opened project. */
export interface RenewedMedium {
  path: string;
  /** Its former name in the document. */
  was: string;
  src?: string;
  warnings?: string[];
  /** Why the project goes on with what it had. */
  error?: string;
}

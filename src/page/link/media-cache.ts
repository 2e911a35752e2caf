/** What a link has loaded of its project's files. */
import type { ImportedSource } from '#core/agent/clip-media.ts';

/** What a document's expansion takes, and where the files behind it lie in the project. */
export interface MediaRecord extends ImportedSource {
  /** The file that `src` plays. */
  sourcePath?: string;
  /** The file that `originalSrc` plays. */
  originalPath?: string;
}

interface CachedMedium {
  /** SHA-256 of the file. */
  id: string;
  media: MediaRecord;
}

/** What a link has loaded, by the path that documents name. */
export interface MediaCache {
  readonly media: Map<string, CachedMedium>;
  /** Files that only stand behind another medium, as a camera's film behind its copy. */
  readonly originalMedia: Map<string, CachedMedium>;
  /** Files that this page has written. */
  readonly saved: Set<string>;
  readonly paths: ReadonlyMap<string, string>;
}

/** What was loaded of a file counts for its new path too. The old one keeps its record: a document may still name it. */
export function followFile({ media, originalMedia }: MediaCache, from: string, to: string): void {
  for (const cache of [media, originalMedia]) {
    for (const [path, { id, media: record }] of [...cache]) {
      const { sourcePath, originalPath } = record;
      if (![path, sourcePath, originalPath].includes(from)) continue;
      const moved = { ...record };
      if (sourcePath === from) moved.sourcePath = to;
      if (originalPath === from) moved.originalPath = to;
      cache.set(path === from ? to : path, { id, media: moved });
    }
  }
}

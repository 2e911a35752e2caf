/** What documents say of a file, for when nobody can read the file itself. */
import { fileSource } from '../media/media-store.ts';
import type { Size } from '../records/project.ts';
import { type MediaProject, mediaItems } from './media-items.ts';

interface DescribedMedium {
  /** Of the picture. */
  dimensions?: Size | undefined;
  /** Seconds. */
  duration: number;
  /** It is a film or a sound. */
  isPlayed: boolean;
}

const USUAL_SECONDS = 10;

export function describedMedium(path: string, documents: readonly MediaProject[]): DescribedMedium {
  const items = documents.flatMap((document) => [...mediaItems(document)]);
  const played = items.flatMap(({ src, video }) => (video && fileSource(src) === path ? [video] : []));
  // Documents that are written by hand lack lengths, and name parts of the file all the same.
  const least = Math.max(USUAL_SECONDS, ...played.map(({ end }) => end ?? 0));
  return {
    dimensions: items.find(({ src, dimensions }) => src === path && dimensions)?.dimensions,
    duration: played.find(({ duration }) => duration)?.duration ?? least,
    isPlayed: played.length > 0,
  };
}

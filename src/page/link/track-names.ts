/** Agents give the tracks of their clips no name: they are called after the first clip. */
import { definedOnly } from '#core/base/clone.ts';
import { clipTrackId } from '#core/clips/clips.ts';
import type { StoredProject } from '#core/files/package.ts';
import type { Project } from '#core/records/project.ts';

/** A document in which tracks keep the name that the person knows when their last clip is gone. */
export function withKnownNames(document: StoredProject, { tracks: shown = [] }: Project): StoredProject {
  const { tracks, layers = [] } = document;
  if (!tracks) return document;
  const used = new Set(layers.map(clipTrackId));
  const named = tracks.map((track) => {
    const known = shown.find(({ id }) => id === track.id);
    if (!known || used.has(track.id) || track.name !== undefined || track.autoName) return track;
    const { name, autoName, nameCustom } = known;
    return { ...track, ...definedOnly({ name, autoName, nameCustom }) };
  });
  return { ...document, tracks: named };
}

/** Taking clips out of a document. */
import { withDescendants } from '../document/group-model.ts';
import type { Project } from '../records/project.ts';

/** Removes clips with their effect ranges, and with the members and inner tracks of groups. Changes the project. */
export function removeClips(project: Project, ids: Iterable<string>): void {
  const gone = withDescendants(project, ids);
  project.tracks = project.tracks?.filter((track) => !track.groupId || !gone.has(track.groupId));
  for (const lane of (project.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    lane.effects = lane.effects.filter((range) => !range.clipId || !gone.has(range.clipId));
  }
  project.layers = project.layers.filter((clip) => !gone.has(clip.id));
}

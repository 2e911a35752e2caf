/**
 * The kind by which a clip is drawn on the timeline. A video lies there as a group with its sound, and looks like a
 * video, as long as nothing else is in that group.
 */

import { indexed } from '#core/clips/project-index.ts';
import { isGroup } from '#core/document/group-model.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { type ClipMediaKind, clipMediaKind } from '../../session/selection.ts';

export function shownKind(clip: Layer | undefined, { layers }: Pick<Project, 'layers'>): ClipMediaKind {
  const kind = clipMediaKind(clip);
  if (!clip || !isGroup(clip)) return kind;
  const films = indexed(layers, 'filmGroups', filmGroups) ?? filmGroups(layers);
  return films.has(clip.id) ? 'video' : kind;
}

/** The groups of nothing but one video and its sound. */
function filmGroups(layers: readonly Layer[]): Set<string> {
  const members = new Map<string, string>();
  for (const clip of layers) {
    if (clip.groupId) members.set(clip.groupId, `${members.get(clip.groupId) ?? ''} ${clipMediaKind(clip)}`);
  }
  return new Set([...members].filter(([, kinds]) => FILM.has(kinds)).map(([id]) => id));
}
const FILM: ReadonlySet<string> = new Set([' video audio', ' audio video']);

/** What one side has deleted while the other one worked on it, as somebody can still choose it, and how it comes back. */
import { isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { clipTrackId } from '../clips/clips.ts';
import { isAudioSource } from '../clips/playback.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import { projectEqual, valueAt } from '../document/project-merge.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { beginInFilm, growOverContent } from './group-lengths.ts';
import { byId } from './sides.ts';

/** A clip with all that went with it. */
export interface KeptClip extends Layer {
  /** What a group holds. */
  layers?: Layer[];
  /** The tracks behind its own, which may have gone with it. */
  behind?: string[];
}

export function keptClip(project: Project, id: string): KeptClip {
  const clip = clone(project.layers.find((other) => other.id === id)!);
  if (isGroup(clip)) {
    beginInFilm(project, clip);
    growOverContent(project, clip);
  }
  const members = groupDescendants(project, id);
  const behind = tracksBehind(project, clipTrackId(clip));
  return {
    ...clip,
    ...(members.length && { layers: clone(members) }),
    ...(behind.length && { behind }),
  };
}

/** Whether a document has the value that somebody could choose. */
export function isChosen(document: unknown, path: readonly string[], value: unknown): boolean {
  const own = path.length === 2 && isRecord(value) ? { ...value, behind: undefined } : value;
  return projectEqual(own, valueAt(document, path));
}

function tracksBehind({ tracks, layers }: Project, id: string): string[] {
  const ids = [...new Set(tracks?.map((track) => track.id) ?? layers.map(clipTrackId))];
  return ids.slice(0, Math.max(0, ids.indexOf(id)));
}

/** Puts a clip back with all that was deleted with it. Changes the project. */
export function restoreClip(project: Project, { layers = [], behind = [], ...clip }: KeptClip): void {
  const isBehind = (id: string) => behind.includes(id);
  if (project.tracks?.every(({ id }) => id !== clipTrackId(clip))) {
    const place = project.tracks.findLastIndex(({ id }) => isBehind(id)) + 1;
    const kind = isAudioSource(clip.src) && { kind: 'audio' };
    const track = { id: clipTrackId(clip), name: clip.name, ...kind, effectTracks: [] } as Track;
    project.tracks.splice(place, 0, track);
  }
  const restored = byId(clone([clip, ...layers] as Layer[]));
  const known = byId(project.layers);
  project.layers = project.layers.map((other) => restored.get(other.id) ?? other);
  const next = project.layers.findLastIndex((other) => isBehind(clipTrackId(other))) + 1;
  const gone = [...restored.values()].filter(({ id }) => !known.has(id));
  project.layers.splice(next, 0, ...gone);
  // Its group may have been dissolved since.
  const left = byId(project.layers);
  for (const back of project.layers) if (back.groupId && !left.has(back.groupId)) delete back.groupId;
}

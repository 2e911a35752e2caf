/** Which tracks the timeline shows, and where: in one of the two sections, or inside the group that owns them. */
import { type ClipKind, trackKind } from '#core/clips/clips.ts';
import { trackById } from '#core/clips/project-index.ts';
import { groupParent, isGroup, trackParentId } from '#core/document/group-model.ts';
import { type TrackView, trackGroups } from '#core/document/track-order.ts';
import type { Project } from '#core/records/project.ts';
import type { TimelineState } from '../timeline-state.ts';

export interface TrackNode extends TrackView {
  kind: ClipKind;
}

/** By the id of the owning group, and by null for those outside of groups. Media tracks come first. */
export type TrackTree = ReadonlyMap<string | null, readonly TrackNode[]>;

export function trackTree({ shown }: TimelineState): TrackTree {
  const tree = new Map<string | null, TrackNode[]>();
  for (const track of trackGroups(shown.layers, shown.tracks)) {
    const parent = trackParentId(shown, track) ?? null;
    const node = { ...track, kind: trackKind(track, track.clips) };
    const siblings = tree.get(parent);
    if (siblings) siblings.push(node);
    else tree.set(parent, [node]);
  }
  for (const [parent, tracks] of tree) {
    const isAudio = ({ kind }: TrackNode) => Number(kind === 'audio');
    tree.set(
      parent,
      tracks.toSorted((a, b) => isAudio(a) - isAudio(b)),
    );
  }
  return tree;
}

/** The tracks that hold the groups around a track: their rows stay tall with it. */
export function memberTracks(project: Project, trackId: string | null): ReadonlySet<string> {
  const found = new Set<string>();
  for (let id = trackId; id; ) {
    const track = trackById(project.tracks, id);
    const parentId = track && trackParentId(project, track);
    const group = parentId ? groupParent(project, { groupId: parentId }) : undefined;
    id = group && isGroup(group) && group.trackId && !found.has(group.trackId) ? group.trackId : null;
    if (id) found.add(id);
  }
  return found;
}

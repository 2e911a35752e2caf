/** What is picked together. The sets may hold items that are gone; reading them through here drops those. */

import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import { clipSpan, type Span } from '#core/clips/time-span.ts';
import { groupAncestors, isGroup, playedSpan } from '#core/document/group-model.ts';
import { sceneTimelineProject } from '#core/edits/scenes/scene-edit.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, EffectTrack } from '#core/records/effects.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import { panels } from './panels.ts';
import { sceneSeconds, session } from './session.ts';

export function clipById(id: string | null | undefined): Layer | undefined {
  return session.state.layers.find((clip) => clip.id === id);
}

/** The clip whose outline a shape follows: it stands where that does. */
export function followedClip({ followContour }: Layer): Layer | undefined {
  return followContour && clipById(followContour.sourceId);
}

/** When a clip shows. A group that was cut holds its members whole, and shows a part of them. */
export function seenSpan(clip: Layer): Span {
  const seconds = sceneSeconds();
  return playedSpan(session.state, clip, seconds) ?? clipSpan(clip, seconds);
}

/** For what was begun with a clip that an undo or an agent may have removed meanwhile. */
export function remainingClip(id: string): Layer {
  const clip = clipById(id);
  if (!clip) throw new Error(t('클립이 삭제되었습니다.'));
  return clip;
}

/** The clip and, where its group has no clip of its own, everybody in that group. */
export function withGroup(id: string): string[] {
  const { state } = session;
  const clip = clipById(id);
  if (!clip?.groupId || isGroup(clip) || groupAncestors(state, clip).length) return [id];
  const members = state.layers.filter((other) => other.groupId === clip.groupId);
  return members.length > 1 ? members.map((member) => member.id) : [id];
}

/** Whether a group around the clip is picked itself, so that the clip goes along anyway. */
const isInPickedGroup = (clip: Layer) =>
  groupAncestors(session.state, clip).some((group) => session.multiSelection.has(group.id));

/** The outermost group around a clip, or a track, that is closed on the timeline: it acts as one clip on the stage. */
export function closedAncestor(clip: Pick<Layer, 'groupId' | 'trackId'>): Layer | null {
  const closed = groupAncestors(session.state, clip).filter((group) => !session.expandedGroups.has(group.id));
  return closed.at(-1) ?? null;
}

const shownProject = () => sceneTimelineProject(session.state, panels.sceneLane?.activeId);

/** The ids of all clips that the timeline leaves out while it shows one scene alone. Nobody deletes what they don't see. */
export function clipsOutsideScene(): ReadonlySet<string> {
  if (!panels.sceneLane?.activeId) return new Set();
  const shown = new Set(withProjectIndex(() => shownProject().layers));
  return new Set(session.state.layers.flatMap((clip) => (shown.has(clip) ? [] : [clip.id])));
}

/**
 * The ids of those that come after all that the timeline shows on their track. They stay where they are when that gets shorter or
 * longer: nobody would see them fall out of step with their own scenes. There are none while a clip of another scene, which can be
 * picked on the stage, is among those `edited`.
 */
export function clipsBehindScene(edited: readonly string[]): ReadonlySet<string> {
  const hidden = clipsOutsideScene();
  if (!hidden.size || edited.some((id) => hidden.has(id))) return new Set();
  const reached = new Map<string, number>();
  const { layers } = session.state;
  for (const clip of layers) {
    const track = clipTrackId(clip);
    if (!hidden.has(clip.id)) reached.set(track, Math.max(reached.get(track) ?? 0, clipStart(clip)));
  }
  const isBehind = (clip: Layer) => clipStart(clip) > (reached.get(clipTrackId(clip)) ?? -1);
  return new Set(layers.flatMap((clip) => (hidden.has(clip.id) && isBehind(clip) ? [clip.id] : [])));
}

/** The clips that the timeline shows: none inside closed groups, and of a scene that is shown alone only its own. */
export function clipsInSight(): Layer[] {
  return withProjectIndex(() => shownProject().layers.filter((clip) => !closedAncestor(clip)));
}

/** The same of tracks. */
export function tracksInSight(): Track[] {
  return (shownProject().tracks ?? []).filter(({ id }) => !closedAncestor({ trackId: id }));
}

/** The clips picked together, in the order of picking; empty with fewer than two. */
export function selectionSet(): string[] {
  const { multiSelection, selectedId, state } = session;
  if (!multiSelection.size) return [];
  const clips = new Map(state.layers.map((clip) => [clip.id, clip]));
  const isKept = (id: string) => {
    const clip = clips.get(id);
    return clip && !isAudioSource(clip.src) && !isInPickedGroup(clip);
  };
  const kept = withProjectIndex(() => [...multiSelection].filter(isKept));
  session.multiSelection = new Set(selectedId && kept.includes(selectedId) ? kept : []);
  return session.multiSelection.size > 1 ? kept : [];
}

/** Every lane with its track, from the top of the document to its end. */
export function effectRows(project: Project = session.state): { track: Track; lane: EffectTrack }[] {
  return (project.tracks ?? []).flatMap((track) =>
    (track.effectTracks ?? []).map((lane) => ({ track, lane })),
  );
}

export interface FoundSegment {
  track: Track;
  lane: EffectTrack;
  seg: EffectSegment;
}

/** Names an effect range: ids are unique only within their lane. */
export interface RangeAddress {
  trackId: string;
  laneId: string;
  id: string;
}

/** The address as one text, for what is picked together. */
export function rangeKey({ trackId, laneId, id }: RangeAddress): string {
  return [trackId, laneId, id].join('/');
}

export function keyOfSegment({ track, lane, seg }: FoundSegment): string {
  return rangeKey({ trackId: track.id, laneId: lane.id, id: seg.id });
}

/** The selected effect range as it is named in what is picked together. */
export function selectedRangeKey(): string | null {
  const selected = findSegment(session.selectedEffectId);
  return selected && keyOfSegment(selected);
}

/** `name` is the range's key, or its id: of several with one id the selected lane's is meant. */
export function findSegment(
  name: string | null | undefined,
  project: Project = session.state,
): FoundSegment | null {
  if (!name) return null;
  const [id, ...address] = name.split('/').reverse();
  const [laneId, trackId] = address.length
    ? address
    : [session.selectedEffectTrackId, session.selectedTrackId];
  let first: FoundSegment | null = null;
  for (const track of project.tracks ?? []) {
    for (const lane of track.effectTracks ?? []) {
      const seg = lane.effects.find((range) => range.id === id);
      if (!seg) continue;
      if (track.id === trackId && lane.id === laneId) return { track, lane, seg };
      first ??= { track, lane, seg };
    }
  }
  return address.length ? null : first;
}

/** The keys of the effect ranges picked together; empty with fewer than two. */
export function effectSelection(): string[] {
  const { multiEffects } = session;
  if (!multiEffects.size) return [];
  const kept = [...multiEffects].filter((key) => findSegment(key));
  session.multiEffects = new Set(kept.includes(selectedRangeKey() ?? '') ? kept : []);
  return session.multiEffects.size > 1 ? kept : [];
}

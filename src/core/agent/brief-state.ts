/** The editor's state without what an agent needs only now and then: enough to name clips and times in a patch. */
import type { AgentState, ClipState } from './types.ts';

const KEPT = [
  'projectId',
  'workdir',
  'ready',
  'diskRevision',
  'editorRevision',
  'pendingChanges',
  'unsaved',
  'mediaReady',
  'conflictPending',
  'project',
  'width',
  'height',
  'fps',
  'duration',
  'output',
  'scenes',
];

/** Without an editor, or while it opens the project, the state has no clips, and says what to do. */
export function briefState(state: Partial<AgentState> & Readonly<Record<string, unknown>>) {
  const { playhead, conflicts = [], selection, clips = [], tracks = [], recovery } = state;
  const kept = KEPT.filter((key) => state[key] !== undefined).map((key) => [key, state[key]] as const);
  return {
    ...Object.fromEntries(kept),
    ...(playhead && { playhead: playhead.time }),
    ...(conflicts.length && { conflicts: conflicts.length }),
    ...(!state.clips && recovery !== undefined && { recovery }),
    selection: (selection?.clips ?? []).map((clip) => clip.id),
    clips: clips.map(briefClip),
    tracksOrder: 'front to back',
    tracks: tracks.map(({ id, name, kind }) => ({ id, name, kind })).reverse(),
  };
}

function briefClip(clip: ClipState) {
  const { id, name, kind, sceneId, sceneOverflow, sceneInherited, track, start, end, text, groupId } = clip;
  return {
    id,
    name,
    kind,
    ...(sceneId && { sceneId, sceneOverflow, sceneInherited }),
    track,
    start,
    end,
    ...(text !== undefined && { text }),
    ...(groupId && { groupId }),
    ...(clip.hidden && { visible: false }),
  };
}

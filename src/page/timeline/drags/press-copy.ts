/**
 * The live document as it was when a drag began. Every step starts from there again: nothing adds up, and what a clip on
 * its way has pushed together comes back when it goes on.
 */
import { clone } from '#core/base/clone.ts';
import { growProject } from '#core/document/time-span.ts';
import type { Layer, Project } from '#core/document/types.ts';
import type { EffectTrack } from '#core/effects/types.ts';
import { retimeGroupEdit } from '../../session/group-upkeep.ts';
import { cancelTextCommit, commit } from '../../session/history/history.ts';
import { cloneProject } from '../../session/history/snapshot.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { reconcileEffects } from '../../session/track-upkeep.ts';

export interface PressCopy {
  readonly project: Project;
  /** Makes an edit of the document at the press, lets effects and the members of groups follow, and shows it. */
  edit(change: () => void): void;
  /** Puts every time back. What others have done meanwhile stays. */
  restore(): void;
}

/** What drags, and what follows them, change of a clip. */
const TIMED = ['timing', 'video', 'effects', 'groupOrigin', 'groupSpeed', 'groupTrimmed'] as const;

export function copyPress(): PressCopy {
  // What was typed before the drag is a step of its own.
  if (session.textCommitTimer) {
    cancelTextCommit();
    commit();
  }
  const project = cloneProject(session.state);
  const { effectClipTimes } = session;
  const clips = new Map(project.layers.map((clip) => [clip.id, clip]));
  const tracks = new Map(project.tracks?.map((track) => [track.id, track]));

  function restore(): void {
    const { state } = session;
    for (const clip of state.layers) {
      const copy = clips.get(clip.id);
      if (copy) restoreTimes(clip, copy);
    }
    for (const track of state.tracks ?? []) {
      const copy = tracks.get(track.id);
      if (copy?.effectTracks) track.effectTracks = copy.effectTracks.map(copyLane);
    }
    state.durationInFrames = project.durationInFrames;
    session.effectClipTimes = new Map(effectClipTimes);
  }

  return {
    project,
    restore,
    edit(change) {
      restore();
      try {
        change();
        const ends = session.state.layers.map((clip) => clip.timing?.end ?? 0);
        growProject(session.state, Math.max(0, ...ends));
        reconcileEffects();
        retimeGroupEdit();
      } catch (error) {
        restore();
        showError(error);
      }
      syncControls();
      draw();
    },
  };
}

function restoreTimes(clip: Layer, copy: Layer): void {
  for (const key of TIMED) {
    if (copy[key] === undefined) delete clip[key];
    else Object.assign(clip, { [key]: clone(copy[key]) });
  }
}

/** No drag changes the effects themselves. */
function copyLane(lane: EffectTrack): EffectTrack {
  return { ...lane, effects: lane.effects.map((range) => ({ ...range })) };
}

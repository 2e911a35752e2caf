/**
 * The live document as it was when a drag began, or before a time was typed. Every step starts from there again: nothing
 * adds up, and what a clip on its way has pushed together, or cut off, comes back when it goes on.
 */
import { clone } from '#core/base/clone.ts';
import { growProject } from '#core/clips/time-span.ts';
import type { EffectTrack } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { retimeGroupEdit } from './group-upkeep.ts';
import { endBurst } from './history/history.ts';
import { currentEntry } from './history/history-list.ts';
import type { Snapshot } from './history/history-types.ts';
import { lastGiven } from './history/outside-changes.ts';
import { cloneProject } from './history/snapshot.ts';
import { draw, syncControls } from './refresh.ts';
import { session } from './session.ts';
import { showError } from './status.ts';
import { reconcileEffects } from './track-upkeep.ts';

export interface PressCopy {
  readonly project: Project;
  /**
   * Makes an edit of the document at the press, and lets effects and the members of groups follow. Throws, with every time
   * put back, where they can't.
   */
  change(edit: () => void): void;
  /** The same, and shows it. Where it can't be, the status line says why. */
  edit(edit: () => void): void;
  /** Puts every time back. What others have done meanwhile stays. */
  restore(): void;
}

/** What drags, and what follows them, change of a clip. */
const TIMED = [
  'timing',
  'motion',
  'video',
  'effects',
  'trimmedEffects',
  'groupOrigin',
  'groupSpeed',
  'groupTrimmed',
  'partOf',
] as const;

export function copyPress(): PressCopy {
  // What was typed before the drag is a step of its own.
  endBurst();
  return copyOf(session.state, session.effectClipTimes);
}

function copyOf(source: Project, effectClipTimes: typeof session.effectClipTimes): PressCopy {
  const project = cloneProject(source);
  const clips = new Map(project.layers.map((clip) => [clip.id, clip]));
  const tracks = new Map(project.tracks?.map((track) => [track.id, track]));

  /** The clips that the last change has made. */
  let made: ReadonlySet<string> = new Set();
  /** Those that it has taken away, each with the id of the one before it. */
  let removed: readonly { clip: Layer; behind: string | undefined }[] = [];

  function restore(): void {
    const { state } = session;
    if (made.size) state.layers = state.layers.filter(({ id }) => !made.has(id));
    made = new Set();
    for (const { clip, behind } of removed) {
      const place = state.layers.findIndex(({ id }) => id === behind) + 1;
      state.layers = state.layers.toSpliced(place, 0, clip);
    }
    removed = [];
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
    session.fittedGroups.clear();
  }

  function change(edit: () => void): void {
    restore();
    const before = session.state.layers;
    const known = new Set(before.map(({ id }) => id));
    try {
      try {
        edit();
      } finally {
        const left = new Set(session.state.layers.map(({ id }) => id));
        made = new Set([...left].filter((id) => !known.has(id)));
        removed = before.flatMap((clip, place) =>
          left.has(clip.id) ? [] : { clip, behind: before[place - 1]?.id },
        );
      }
      const ends = session.state.layers.map((clip) => clip.timing?.end ?? 0);
      growProject(session.state, Math.max(0, ...ends));
      reconcileEffects();
      retimeGroupEdit();
    } catch (error) {
      restore();
      throw error;
    }
  }

  return {
    project,
    restore,
    change,
    edit(edit) {
      try {
        change(edit);
      } catch (error) {
        showError(error);
      }
      syncControls();
      draw();
    },
  };
}

/** They go with their steps: a project's media must not outlast it. */
const stepCopies = new WeakMap<Snapshot, PressCopy>();

/**
 * The document at the last undo step, for times that are typed or slid to. On the way to "12" a clip lasts one second: its
 * later effects would be gone for good.
 */
export function copyLastStep(): PressCopy {
  const before = currentEntry();
  const known = before && stepCopies.get(before);
  if (known) return known;
  // Typed words become a step by that.
  endBurst();
  const step = currentEntry();
  // Something else may have become a step between two digits.
  const given = lastGiven();
  if (!step || !given) return copyPress();
  const copy = copyOf(given, new Map(given.layers.map(({ id, timing }) => [id, timing])));
  stepCopies.set(step, copy);
  return copy;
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

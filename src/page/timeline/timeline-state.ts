/**
 * Everything that decides what the timeline's rows show. The rows are worked out from this record alone, so they are
 * tested without a page.
 */

import type { Span } from '#core/clips/time-span.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { CurveKind } from '../inspector/video/sound-curves.ts';
import type { RowHalves } from '../session/panels.ts';
import type { NearTime } from './near-time.ts';

export interface TimelineState {
  project: Project;
  /** The project, or while a scene is shown alone its part of the project. */
  shown: Project;
  /** The time that the tracks pane spans: positions are fractions of it. */
  seconds: number;
  pixelsPerSecond: number;

  selectedClip: string | null;
  /** The track whose row is selected. */
  selectedTrack: string | null;
  /** Its id is unique only within the track. */
  selectedLane: { readonly trackId: string | null; readonly id: string | null };
  selectedRange: string | null;
  /** Clips that are picked together. */
  pickedClips: ReadonlySet<string>;

  /** Tracks that show their effect lanes. */
  openTracks: ReadonlySet<string>;
  openGroups: ReadonlySet<string>;
  /** Groups whose member rows are always tall. */
  tallGroups: ReadonlySet<string>;
  /** Groups that have been open: their rows stay, hidden, once they are closed. */
  builtGroups: ReadonlySet<string>;
  /** Rows are low until they are selected. */
  compact: boolean;
  /** The media tracks are in the docked section below. */
  audioOnTop: boolean;
  /** The docked section shows its head only. */
  collapsed: boolean;

  /** So many tracks of each section have rows yet. */
  rowLimit: number;
  /** Whether a track's row has come near the view: until then it has no bars. */
  isNear(trackId: string): boolean;
  near: NearTime;
  /** The clip or effect whose bar has the focus. */
  focused: string | undefined;
  /** The curves that sound tracks show on their clips; null without the editor that draws them. */
  curves: ((trackId: string) => CurveKind | null) | null;
  /** The lane of scenes under the ruler, where there is one. */
  sceneRow: RowHalves | undefined;
}

/** Whether this clip is selected alone or together with others. */
export function isPicked({ selectedClip, pickedClips }: TimelineState, { id }: Layer): boolean {
  return id === selectedClip || pickedClips.has(id);
}

/** Whether a stretch of time, in seconds, comes near the view. */
export const isInNearTime = ({ near }: TimelineState, { start, end }: Span): boolean =>
  start <= near.to && end >= near.from;

/**
 * What the drags on the timeline have in common. They know times and rows but no elements: pointer.ts tells them where
 * the pointer is and shows what they answer, so they are tested without a page.
 */
import { MAX_SECONDS } from '#core/base/limits.ts';
import type { ClipKind } from '#core/clips/clips.ts';
import { inFrames, nearestFrame, type Span } from '#core/clips/time-span.ts';
import { type DragEdge, dragTimeRange, gridDelta, snapTimeDelta } from '#core/effects/time-range.ts';
import type { TimeRange } from '#core/records/effects.ts';

/** The pointer on the timeline. Times are seconds. */
export interface TimelinePointer {
  /** The time under it, which may lie outside of the timeline. */
  readonly time: number;
  /** How far it has gone since the press. */
  readonly delta: number;
  /** How near it clicks onto other things. */
  readonly reach: number;
  /** The step of the grid, 0 when it is off. */
  readonly grid: number;
  /** Nothing snaps. */
  readonly altKey: boolean;
  readonly under: RowsUnder;
}

/** The rows under the pointer. */
export interface RowsUnder {
  /** Null where a drop makes a new track; undefined beside all tracks. */
  readonly trackId?: string | null | undefined;
  readonly lane?: { readonly trackId: string; readonly laneId: string } | undefined;
}

/** What a step of a drag wants to be seen beside the rows themselves. */
export interface DragSigns {
  /** The time on which an edge has clicked. */
  line?: number | null;
  /** Where it would lie on the row under the pointer, or not: then that is taken. */
  landing?: Span & { readonly name: string; readonly blocked: boolean };
  /** The row under the pointer is another one, which shows whether it would take what is dragged. */
  target?: 'track' | 'effect';
}

export interface TimelineDrag {
  /** What is dragged can have a new track of this kind. */
  readonly newTrack?: ClipKind | undefined;
  /** Changes the live document to what the pointer asks for. */
  move(pointer: TimelinePointer): DragSigns;
  /** Ends it as one undo step. */
  end(): void;
  /** The pointer was lost on its way: what only a drop would do stays undone. */
  lose?(): void;
  /** Everything is again as it was at the press. */
  revert(): void;
}

export interface SnappedDelta {
  delta: number;
  /** The time that an edge clicked onto. */
  line: number | null;
}

/** How far a range, or one edge of it, really goes: onto something near, else onto the grid. */
export function snapDelta(
  range: Readonly<TimeRange>,
  edge: DragEdge,
  { delta, reach, grid, altKey }: Pick<TimelinePointer, 'delta' | 'reach' | 'grid' | 'altKey'>,
  targets: readonly number[],
  seconds: number,
): SnappedDelta {
  if (altKey) return { delta, line: null };
  const snap = snapTimeDelta(range, edge, delta, targets, reach, seconds);
  if (snap.target !== null) return { delta: snap.delta, line: snap.target };
  return { delta: gridDelta(range, edge, delta, grid, seconds), line: null };
}

/**
 * Where a range goes: by whole frames, but exactly onto what it has clicked onto. At another frame rate that lies between two,
 * and a frame would be left free or taken twice.
 */
export function snappedRange(
  range: Readonly<TimeRange>,
  edge: DragEdge,
  { delta, line }: SnappedDelta,
  fps: number,
): TimeRange {
  return dragTimeRange(range, edge, delta, MAX_SECONDS, fps, line === null ? nearestFrame : inFrames);
}

/** Which frames an agent means, and how pictures of them lie on a sheet. */
import { clamp, isFiniteNumber } from '#core/base/checks.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import type { Project, Size } from '#core/records/project.ts';
import { numberOr } from './command-values.ts';

const MAX_SHEET_FRAMES = 60;
/** More columns than leave a cell this wide show nothing. */
const NARROWEST_CELL = 48;

/**
 * Keeps rounding errors from losing the last step of a range: 0.3 / 0.1 gives 2.9999999999999996,
 * which Math.floor alone would turn into 2.
 */
const SAME_TIME = 1e-9;

export type SheetArgs = Partial<
  Record<'frame' | 'time' | 'from' | 'to' | 'every' | 'count' | 'cols' | 'width', unknown>
>;
type Timeline = Pick<Project, 'fps' | 'durationInFrames' | 'output'>;

function insideTimeline(frame: number, { durationInFrames }: Timeline): number {
  return clamp(nearestFrame(frame, 1), 0, durationInFrames - 1);
}

/** The frame of a command: by number, else by time, else where the playhead is. */
export function commandFrame({ frame, time }: SheetArgs, project: Timeline, playhead: number): number {
  const meant = isFiniteNumber(frame) ? frame : isFiniteNumber(time) ? time * project.fps : playhead;
  return insideTimeline(meant, project);
}

/**
 * Picks times within the range of the arguments, else of the output, and turns them into frames
 * only at the end. Times that fall on the same frame are merged, so fewer frames than `count` can
 * come back.
 */
export function sheetFrames(args: SheetArgs, project: Timeline): number[] {
  const { fps, durationInFrames, output } = project;
  const seconds = durationInFrames / fps;
  const start = numberOr(args.from, output?.start ?? 0);
  const end = Math.min(seconds, numberOr(args.to, output?.end ?? seconds));
  if (!(end > start)) throw new Error('The sheet range is empty');
  // The end is exclusive, so the last time lies one frame before it. In a range shorter than a
  // frame it falls back to the start, which leaves a single frame.
  const times = sheetTimes(args, start, Math.max(start, end - 1 / fps), fps);
  return [...new Set(times.map((time) => insideTimeline(time * fps, project)))];
}

function sheetTimes({ every, count }: SheetArgs, start: number, last: number, fps: number): number[] {
  // A step goes before a count and is at least one frame long. Past the cap the sheet keeps its
  // step and stops early instead of spreading out.
  if (isFiniteNumber(every) && every > 0) {
    const step = Math.max(every, 1 / fps);
    const times = Math.floor((last - start) / step + SAME_TIME) + 1;
    return Array.from({ length: clamp(times, 0, MAX_SHEET_FRAMES) }, (_, index) => start + index * step);
  }
  const wanted = clamp(Math.round(numberOr(count, 12)), 1, MAX_SHEET_FRAMES);
  // Spreading divides by `wanted - 1`, which is 0 here.
  if (wanted === 1) return [start];
  return Array.from({ length: wanted }, (_, index) => start + ((last - start) * index) / (wanted - 1));
}

export interface SheetLayout extends Size {
  columns: number;
  rows: number;
  gap: number;
  /** The height of the line under each cell, and of the head over all. */
  label: number;
  header: number;
  cellWidth: number;
  cellHeight: number;
  cell(index: number): { x: number; y: number };
}

export interface SheetOptions {
  cols?: unknown;
  width?: number;
  gap?: number;
  label?: number;
  header?: number;
}

/** A grid of `count` cells with the aspect of `size`. */
export function sheetLayout(
  count: number,
  size: Size,
  { cols, width = 1600, gap = 12, label = 30, header = 48 }: SheetOptions = {},
): SheetLayout {
  const usual = count <= 4 ? count : count <= 9 ? 3 : 4;
  // As many columns as keep their cells readable: 640 pixels hold floor(628 / 60) = 10, whatever
  // `cols` asks for.
  const fitting = Math.floor((width - gap) / (NARROWEST_CELL + gap));
  const columns = Math.max(1, Math.min(count, fitting, Math.round(numberOr(cols, 0)) || usual));
  const rows = Math.ceil(count / columns);
  const cellWidth = Math.floor((width - gap * (columns + 1)) / columns);
  const cellHeight = Math.round((cellWidth * size.height) / size.width);
  // The width is added up from whole cells, so it can fall short of the one asked for: ten cells
  // of 50 and eleven gaps of 12 make 632 of 640.
  return {
    ...{ columns, rows, gap, label, header, cellWidth, cellHeight },
    width: columns * cellWidth + gap * (columns + 1),
    height: header + rows * (cellHeight + label + gap) + gap,
    cell: (index) => ({
      x: gap + (index % columns) * (cellWidth + gap),
      y: header + gap + Math.floor(index / columns) * (cellHeight + label + gap),
    }),
  };
}

/** How the pictures of a clip bar are laid out. Lengths are pixels; places count from the bar's left edge. */
import { clamp } from '#core/base/checks.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import type { Layer, Size } from '#core/records/project.ts';

/** The height for which tiles are made: that of a tall row. */
const TILE_HEIGHT = 68;
const TILE = { least: 24, shape: [0.4, 3] } as const;
const GROUP_TILE = { least: 32, most: 216 } as const;
const MOST_TILES = 120;
/** A wider waveform is drawn around the view only. */
const WIDEST_WAVE = 4096;

export interface BarPart {
  from: number;
  to: number;
}

/** Of a picture of this shape. */
export function tileWidth({ width, height }: Partial<Size> = {}): number {
  const [flattest, widest] = TILE.shape;
  const shape = clamp((width || 16) / (height || 9), flattest, widest);
  return Math.max(TILE.least, Math.round(TILE_HEIGHT * shape));
}

/** Of a group in a project of this size. */
export function groupTileWidth({ width, height }: Size): number {
  return clamp(Math.round((TILE_HEIGHT * width) / height), GROUP_TILE.least, GROUP_TILE.most);
}

/** Tiles side by side over the whole bar, or so many around what is seen of a very long one. */
export interface FilmStrip {
  tile: number;
  first: number;
  count: number;
  /** How many would cover the bar. */
  total: number;
}

export function filmStrip(width: number, tile: number, seen: BarPart): FilmStrip {
  const total = Math.max(1, Math.ceil(width / tile));
  const count = Math.min(MOST_TILES, total);
  const middle = (seen.from + seen.to) / 2 / tile;
  return { tile, first: clamp(Math.round(middle - count / 2), 0, total - count), count, total };
}

/** The frame, counted from the clip's start, at the middle of a tile. */
export function tileFrame(index: number, { total }: FilmStrip, seconds: number, fps: number): number {
  const last = Math.max(0, Math.ceil(seconds * fps) - 1);
  return Math.min(last, Math.floor(((index + 0.5) / total) * seconds * fps));
}

/** The part of a bar for which its waveform is drawn. */
export function wavePart(width: number, seen: BarPart): BarPart {
  if (width <= WIDEST_WAVE) return { from: 0, to: width };
  const room = (WIDEST_WAVE - (seen.to - seen.from)) / 2;
  const from = clamp(seen.from - Math.max(0, room), 0, width - WIDEST_WAVE);
  return { from, to: from + WIDEST_WAVE };
}

/** Whether what is drawn still covers what is seen. */
export function covers(drawn: BarPart, seen: BarPart, width: number): boolean {
  return drawn.from <= Math.max(0, seen.from) && drawn.to >= Math.min(width, seen.to);
}

type Played = Pick<NonNullable<Layer['video']>, 'start' | 'end' | 'speed' | 'loop'>;

/**
 * The loudness for each of `count` columns between two moments of the clip, in seconds from its start; fewer when the
 * clip plays its source once and outlasts it.
 */
export function waveColumns(
  { values, duration }: Peaks,
  { start, end, speed, loop }: Played,
  { from, to }: { from: number; to: number },
  count: number,
): number[] {
  const period = (end - start) / speed;
  const indexAt = (time: number) => {
    const source = start + (time % period) * speed;
    return Math.min(values.length - 1, Math.floor((source / duration) * values.length));
  };
  const columns: number[] = [];
  for (let column = 0; column < count; column++) {
    const time = from + (column / count) * (to - from);
    if (!loop && time >= period) break;
    const first = indexAt(time);
    // A column that stands for several peaks shows the greatest.
    const next = indexAt(from + ((column + 1) / count) * (to - from));
    let peak = values[first] ?? 0;
    for (let index = first + 1; index < next; index++) peak = Math.max(peak, values[index]!);
    columns.push(peak);
  }
  return columns;
}

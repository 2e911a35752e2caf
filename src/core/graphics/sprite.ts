/** Sprite sheets: a still picture cut into cells that play as frames. Which cell shows depends on time alone. */

import { isId, isIntegerIn, isNumberIn, isRecord, roundTo } from '../base/checks.ts';
import { t } from '../language/i18n.ts';
import type { Sprite, SpriteAction, SpriteMode } from '../records/graphics.ts';
import type { Layer, Size } from '../records/project.ts';

export const SPRITE_MODES: readonly SpriteMode[] = ['loop', 'pingpong', 'once'];

export function normalizeSprite(value: unknown): Sprite | null {
  if (value == null) return null;
  const sheet = isRecord(value) ? value : {};
  const { columns, rows } = sheet;
  const fps = sheet.fps ?? 12;
  const actions = sheet.actions ?? [];
  if (isIntegerIn(columns, 1, 64) && isIntegerIn(rows, 1, 64)) {
    const count = sheet.count ?? columns * rows;
    if (
      isIntegerIn(count, 1, columns * rows) &&
      isNumberIn(fps, 0, 60) &&
      Array.isArray(actions) &&
      actions.length <= 32
    ) {
      return { columns, rows, count, fps, actions: normalizeActions(actions, count) };
    }
  }
  throw new Error(t('스프라이트 설정을 확인하세요.'));
}

function normalizeActions(actions: readonly unknown[], count: number): SpriteAction[] {
  const ids = new Set<string>();
  return Array.from(actions, (action) => {
    const { id, name, from, to } = isRecord(action) ? action : {};
    if (
      isId(id) &&
      !ids.has(id) &&
      typeof name === 'string' &&
      name.length <= 40 &&
      name.trim() &&
      isIntegerIn(from, 0, count - 1) &&
      isIntegerIn(to, from, count - 1)
    ) {
      ids.add(id);
      return { id, name: name.trim(), from, to };
    }
    throw new Error(t('스프라이트 동작 설정을 확인하세요.'));
  });
}

/** A range of the preset "sprite" that has begun, at the moment that is asked for. */
export interface SpriteMoment {
  /** It still plays; else it holds the last cell that it has shown. */
  running: boolean;
  /** Frames of the project since its start. */
  frame: number;
  effect: { spriteAction?: string; spriteFps?: number; spriteMode?: SpriteMode };
}

interface Run {
  from: number;
  length: number;
}

function cellOfRun({ from, length }: Run, mode: SpriteMode, step: number): number {
  if (length === 1) return from;
  if (mode === 'once') return from + Math.min(step, length - 1);
  if (mode === 'loop') return from + (step % length);
  const period = 2 * length - 2;
  const position = step % period;
  return from + (position < length ? position : period - position);
}

function steps(frames: number, fps: number, rate: number): number {
  // A product that falls a rounding error short of a whole number counts as that number.
  return Math.floor((frames / fps) * rate + 1e-6);
}

/** The cell to show; `local` counts the frames since the clip appeared. The moments come in the order of their starts. */
export function spriteFrameAt(
  sprite: Sprite,
  moments: readonly SpriteMoment[],
  local: number,
  fps: number,
): number {
  const sheet: Run = { from: 0, length: sprite.count };
  const shown = moments.find(({ running }) => running) ?? moments.at(-1);
  if (!shown) return cellOfRun(sheet, 'loop', steps(Math.max(0, local), fps, sprite.fps));
  const { spriteAction, spriteFps = sprite.fps, spriteMode = 'loop' } = shown.effect;
  const action = sprite.actions.find(({ id }) => id === spriteAction);
  const run = action ? { from: action.from, length: action.to - action.from + 1 } : sheet;
  return cellOfRun(run, spriteMode, steps(shown.frame, fps, spriteFps));
}

/** How much of a picture a clip shows at once: one cell of a sheet, otherwise all of it. */
export function shownSize({ width, height }: Size, sheet: unknown): Size {
  const { columns, rows } = normalizeSprite(sheet) ?? { columns: 1, rows: 1 };
  return { width: width / columns, height: height / rows };
}

/** The size of a clip's whole picture: of all cells, where it shows one at a time. */
export function sheetSize({ sprite, dimensions }: Pick<Layer, 'sprite' | 'dimensions'>): Size {
  const { width, height } = dimensions;
  if (!sprite) return { width, height };
  // A third of a side has no end of digits, so that three of them are not quite the side.
  return { width: roundTo(width * sprite.columns, 1e6), height: roundTo(height * sprite.rows, 1e6) };
}

/** A cell's window in fractions of the sheet. */
export function spriteWindow(
  { columns, rows, count }: Sprite,
  index: number,
): [u: number, v: number, width: number, height: number] {
  const cell = Math.min(Math.max(index, 0), count - 1);
  return [(cell % columns) / columns, Math.floor(cell / columns) / rows, 1 / columns, 1 / rows];
}

/** A grid for packing frames: close to square, never taller than wide. */
export function spriteGrid(frames: number): { columns: number; rows: number } {
  const columns = Math.ceil(Math.sqrt(frames));
  return { columns, rows: Math.ceil(frames / columns) };
}

/**
 * Warps bend a line as a whole: the fewer letters it has, the steeper each one turns, until they run into each other. Word
 * art for a short line takes as much of its warp as the letters have room for.
 */
import type { TextRecord, TextWarp } from '#core/records/graphics.ts';
import { layoutText } from '../../draw/text-canvas.ts';

/** The most that a warp bends a line which is as long as its letters are high. */
const ROOM: Partial<Record<TextWarp, number>> = {
  arc: 0.15,
  wave: 0.048,
  circle: 0.11,
};

export function uncrowded(text: TextRecord): Pick<TextRecord, 'warpBend'> {
  const { warp, warpBend, fontSize } = text;
  const room = ROOM[warp];
  if (room === undefined) return { warpBend };
  const widths = layoutText({ ...text, warp: 'none' })
    .lines.filter(({ items }) => items.length > 1)
    .map(({ width }) => width);
  if (!widths.length) return { warpBend };
  // Letters that are drawn together may leave a line without any width.
  const most = Math.round((100 * room * Math.max(0, Math.min(...widths))) / fontSize);
  return { warpBend: Math.sign(warpBend) * Math.min(Math.abs(warpBend), most) };
}

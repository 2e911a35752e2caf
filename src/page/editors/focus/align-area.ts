/** The align buttons put the area of a focus clip at the edges of the canvas, or of what its group shows, or in the middle. */

import { setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { alignOffset } from '../../session/commands/placements.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { session } from '../../session/session.ts';
import { focusArea, placeFocus } from './focus-area.ts';

export function alignArea(mode: AlignMode): boolean {
  const area = focusArea();
  if (!area?.clip.focus) return false;
  if (session.playing) setPlaying(false);
  const { x, y, radius } = area.shown;
  const box = { left: x - radius, right: x + radius, top: y - radius, bottom: y + radius };
  const way = alignOffset(box, mode, [area.clip], session.state);
  placeFocus(area, { x: x + way.x, y: y + way.y }, radius);
  recordEdit();
  return true;
}

/** The align buttons put the area of a focus clip at the canvas's edges, or in its middle. */

import type { Point } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';
import { setPlaying } from '../../session/clock.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { session } from '../../session/session.ts';
import { type Circle, focusArea, placeFocus } from './focus-area.ts';

export function alignArea(mode: AlignMode): boolean {
  const area = focusArea();
  if (!area?.clip.focus) return false;
  if (session.playing) setPlaying(false);
  placeFocus(area, alignedMiddle(mode, area.shown, session.state), area.shown.radius);
  recordEdit();
  return true;
}

function alignedMiddle(mode: AlignMode, { x, y, radius }: Circle, { width, height }: Size): Point {
  switch (mode) {
    case 'left':
      return { x: radius, y };
    case 'centerX':
      return { x: width / 2, y };
    case 'right':
      return { x: width - radius, y };
    case 'top':
      return { x, y: radius };
    case 'centerY':
      return { x, y: height / 2 };
    case 'bottom':
      return { x, y: height - radius };
    case 'center':
      return { x: width / 2, y: height / 2 };
  }
}

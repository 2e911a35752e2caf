/** Resize handles point where they really move, however their clip is turned and mirrored. */
import { isElement } from '../../kit/elements.ts';

/** Each corner and side from the middle of a box, to the right and down. */
const DIRECTIONS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  n: [0, -1],
  ne: [1, -1],
  e: [1, 0],
  se: [1, 1],
  s: [0, 1],
  sw: [-1, 1],
  w: [-1, 0],
  nw: [-1, -1],
};

/** The cursors for directions an eighth of a turn apart, from the right clockwise. */
const CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'] as const;

export function resizeCursor(x: number, y: number): string {
  const eighths = Math.round((Math.atan2(y, x) / Math.PI) * 4);
  return CURSORS[(eighths + 8) % 4]!;
}

/** Gives the handle under the pointer its cursor. */
export function pointCursor({ target }: Event): void {
  if (!isElement(target)) return;
  const { corner, gcorner } = target.dataset;
  const direction = DIRECTIONS[corner ?? gcorner ?? ''];
  if (!direction) return;
  const across = along(target, 'nw', 'ne');
  const down = along(target, 'nw', 'sw');
  const [x, y] = direction;
  target.style.cursor = resizeCursor(x * across.x + y * down.x, x * across.y + y * down.y);
}

/** The direction on the screen from one corner handle of a box to another. */
function along(handle: Element, from: string, to: string): { x: number; y: number } {
  const places = [from, to].map((corner) =>
    handle.parentElement!.querySelector(`:scope > .${corner}`)!.getBoundingClientRect(),
  );
  const x = places[1]!.x - places[0]!.x;
  const y = places[1]!.y - places[0]!.y;
  const length = Math.hypot(x, y) || 1;
  return { x: x / length, y: y / length };
}

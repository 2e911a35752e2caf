/** Moves and resizes a clip's shadow on the stage, and lines it up with its clip. */
import { clamp, roundTo } from '#core/base/checks.ts';
import { SHADOW_RANGES } from '#core/effects/looks/shadow.ts';
import { t } from '#core/language/i18n.ts';
import type { Point, Shadow } from '#core/records/effects.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { draw } from '../../session/refresh.ts';
import type { StageGesture, StagePointer } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { boundsOf, snapAxis } from '../../stage/gestures/snap-lines.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapOn, snapReach } from '../../stage/gestures/snapping.ts';
import { drawnClip, type ShownClip, shownClip } from '../transform/shown-clip.ts';
import { changeShadow } from './shadow-fields.ts';
import { type ShadowGeometry, shadowAt, shadowGeometry } from './shadow-geometry.ts';

/** The gesture of a press on the stage: on a corner of the shadow it resizes, anywhere else it moves. */
export function dragShadow(
  press: PointerEvent,
  corner: number | null,
  follow: () => void,
): StageGesture | null {
  const pressed = shownClip();
  const before = pressed && shadowGeometry(pressed);
  if (!before) return null;
  const clipId = pressed.clip.id;
  const from = toCanvasPoint(press);
  const change = (pointer: StagePointer, shown: ShownClip): Partial<Shadow> =>
    corner === null
      ? shadowAt(movedOffset(before, from, pointer, clipId), shown.parentMatrix, before.shadow.angle)
      : { size: sizeAt(before, corner, toCanvasPoint(pointer), pointer.altKey) };
  return {
    pointerId: press.pointerId,
    snaps: corner === null,
    revert: keepClips([clipId]),
    move(pointer) {
      const shown = drawnClip(clipId);
      if (!shown?.clip.shadow) return;
      changeShadow(shown.clip, change(pointer, shown), shown.lightAngle);
      draw();
      follow();
    },
  };
}

function sizeAt(
  { centre, clipCentre, clipCorners }: ShadowGeometry,
  corner: number,
  at: Point,
  fine: boolean,
) {
  const { x, y } = clipCorners[corner]!;
  const whole = Math.max(1, Math.hypot(x - clipCentre.x, y - clipCentre.y));
  const size = Math.hypot(at.x - centre.x, at.y - centre.y) / whole;
  return clamp(roundTo(size, fine ? 100 : 20), ...SHADOW_RANGES.size);
}

/** Where a moved shadow comes to lie: with Shift it stays on a line, and it clicks onto its clip before all others. */
function movedOffset(before: ShadowGeometry, from: Point, pointer: StagePointer, clipId: string): Point {
  const to = toCanvasPoint(pointer);
  const delta = { x: to.x - from.x, y: to.y - from.y };
  const locked = pointer.shiftKey ? (Math.abs(delta.x) >= Math.abs(delta.y) ? 'y' : 'x') : null;
  if (locked) delta[locked] = 0;
  const moved = { x: before.offset.x + delta.x, y: before.offset.y + delta.y };
  clearSnaps();
  if (!snapOn(pointer)) return moved;
  const clip = sidesOf(before.clipCorners);
  const shadow = sidesOf(before.corners);
  const lines = elementSnapLines({ skipShadowOf: clipId });
  const snap = (axis: 'x' | 'y') =>
    locked === axis
      ? null
      : snapAxis(
          shadow[axis].map((side) => side + delta[axis]),
          [...clip[axis], ...lines[axis]],
          snapReach(),
        );
  const hits = { x: snap('x'), y: snap('y') };
  markSnaps(lines, hits);
  return { x: moved.x + (hits.x?.d ?? 0), y: moved.y + (hits.y?.d ?? 0) };
}

/** The edges and the middle along both axes. */
function sidesOf(corners: readonly Point[]): Record<'x' | 'y', [number, number, number]> {
  const { l, r, t: top, b } = boundsOf(corners.map(({ x, y }) => [x, y] as const));
  return { x: [l, (l + r) / 2, r], y: [top, (top + b) / 2, b] };
}

/** Which of the edges and the middle meet, along each axis. */
const ALIGNED: Readonly<Record<AlignMode, { x?: 0 | 1 | 2; y?: 0 | 1 | 2 }>> = {
  left: { x: 0 },
  centerX: { x: 1 },
  right: { x: 2 },
  top: { y: 0 },
  centerY: { y: 1 },
  bottom: { y: 2 },
  center: { x: 1, y: 1 },
};

/** Tells whether there was a shadow to line up with its clip. */
export function alignShadow(mode: AlignMode): boolean {
  const shown = shownClip();
  const geometry = shown && shadowGeometry(shown);
  if (!geometry) return false;
  const clip = sidesOf(geometry.clipCorners);
  const shadow = sidesOf(geometry.corners);
  const step = (axis: 'x' | 'y') => {
    const side = ALIGNED[mode][axis];
    return side === undefined ? 0 : clip[axis][side] - shadow[axis][side];
  };
  const offset = { x: geometry.offset.x + step('x'), y: geometry.offset.y + step('y') };
  changeShadow(shown.clip, shadowAt(offset, shown.parentMatrix, geometry.shadow.angle));
  if (recordEdit()) status(t('그림자를 원본 클립 기준으로 정렬했습니다.'));
  return true;
}

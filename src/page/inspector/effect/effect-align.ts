/** While an effect is edited, the align buttons act on its own handle: a pivot, an anchor or the end of a move. */

import { roundTo } from '#core/base/checks.ts';
import { effectBoxAt } from '#core/effects/motion/effect-geometry.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { moveVector, zoomAnchors } from '#core/effects/motion/motion.ts';
import { effectsForLayer, rangeFrames, withRange } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, Point, ZoomAnchor } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { selectedTab } from '../../kit/elements.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { alignOffset } from '../../session/commands/placements.ts';
import type { AlignMode } from '../../session/editor-handles.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { active, session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { boundsOf } from '../../stage/gestures/snap-lines.ts';
import { MAX_DISTANCE, type MovePatch, setMove, wholeAngle } from './move-effect.ts';
import { pivotOf, setPivot } from './rotate-effect.ts';
import { setZoomSize } from './zoom-effect.ts';

/** Where a mode puts a point of a picture, in widths and heights from its centre; nothing for an axis it leaves. */
const POINTS: Readonly<Record<AlignMode, Partial<Point>>> = {
  left: { x: -0.5 },
  centerX: { x: 0 },
  right: { x: 0.5 },
  top: { y: -0.5 },
  centerY: { y: 0 },
  bottom: { y: 0.5 },
  center: { x: 0, y: 0 },
};

/** Tells whether the selected effect took the button, so that the clip stays. */
export function alignEffectTarget(mode: AlignMode): boolean {
  const clip = active();
  const range = selectedSegment();
  if (!clip || !range || selectedTab() !== 'effect') return false;
  const { effect } = range;
  switch (effect.preset) {
    case 'rotate': {
      const [x, y] = pivotOf(effect, clip);
      const point = { x, y, ...POINTS[mode] };
      if (setPivot(point.x, point.y)) finish(t('회전 중심을 클립 기준으로 정렬했습니다.'));
      return true;
    }
    case 'zoom': {
      const zoomAnchor = alignedAnchor(effect.zoomAnchor, mode);
      if (setZoomSize({ zoomAnchor })) finish(t('확대 고정 위치를 정렬 방향으로 바꿨습니다.'));
      return true;
    }
    case 'move': {
      const track = session.state.tracks?.find(({ id }) => id === session.selectedTrackId);
      const shown = !clip.focus && clip.visible && track?.visible !== false;
      if (shown && setMove(alignedMove(clip, range, mode, session.state))) {
        finish(t('끝 위치를 캔버스 기준으로 정렬했습니다.'));
      }
      return true;
    }
    default:
      return false;
  }
}

function finish(message: string): void {
  if (recordEdit()) status(message);
}

/** The anchor on the side that the mode names; the centre is stored as none. */
export function alignedAnchor(
  anchor: ZoomAnchor | undefined,
  mode: AlignMode,
): Exclude<ZoomAnchor, 'center'> | undefined {
  const wanted = { ...zoomAnchors[anchor ?? 'center'], ...POINTS[mode] };
  const names = Object.keys(zoomAnchors) as ZoomAnchor[];
  const found = names.find((name) => {
    const { x, y } = zoomAnchors[name];
    return x === wanted.x && y === wanted.y;
  });
  return found === 'center' ? undefined : found;
}

/**
 * The way on which the clip stands aligned where the move ends, as its guide shows that: also when the move is
 * switched off, goes back again, or lost its end in a cut.
 */
export function alignedMove(clip: Layer, range: EffectSegment, mode: AlignMode, project: Project): MovePatch {
  const { durationInFrames, fps, tracks } = project;
  const { start, end } = rangeFrames(wholeRange(range), durationInFrames, fps);
  const last = Math.max(start + 1, end) - 1;
  const animation = { progress: [{ time: 0, value: 1, curve: 'linear' as const }] };
  const arrived = { ...range, effect: { ...range.effect, animation } };
  const effects = withRange(effectsForLayer(clip, tracks) ?? [], arrived).map(wholeRange);
  const { corners } = effectBoxAt({ ...clip, effects }, { ...project, tracks: [] }, last, {
    selection: true,
  });
  const { l, r, t: top, b } = boundsOf(corners);
  const offset = alignOffset({ left: l, right: r, top, bottom: b }, mode, [clip], project);
  const delta = moveVector(range.effect);
  // What calculating leaves of no way at all has no direction.
  const x = roundTo(delta.x + offset.x, 1000) + 0;
  const y = roundTo(delta.y + offset.y, 1000) + 0;
  return {
    // 359.96 rounds up to a whole turn.
    moveAngle: roundTo(wholeAngle((Math.atan2(-y, x) * 180) / Math.PI), 10) % 360,
    moveDistance: Math.min(MAX_DISTANCE, Math.round(Math.hypot(x, y))),
  };
}

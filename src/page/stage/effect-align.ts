/** While an effect is edited, the align buttons act on its own handle: a pivot, an anchor or the end of a move. */
import { roundTo } from '#core/document/checks.ts';
import type { Layer, Project } from '#core/document/types.ts';
import { effectBoxAt } from '#core/effects/effect-geometry.ts';
import { moveVector, pivotInImage, zoomAnchors } from '#core/effects/motion.ts';
import { rangeFrames } from '#core/effects/time-range.ts';
import type { Effect, EffectSegment, Point, ZoomAnchor } from '#core/effects/types.ts';
import { alphaPivotEffect } from '#core/graphics/alpha-geometry.ts';
import { t } from '#core/language/i18n.ts';
import { selectedTab } from '../kit/elements.ts';
import type { AlignMode } from '../session/editor-handles.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { alignOffset, placementChanged } from '../session/placements.ts';
import { active, session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { boundsOf } from './snap-lines.ts';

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

const MAX_DISTANCE = 10_000;

/** The fields that change on the effect; those without a value go. Null when the effect refuses. */
export function alignedEffect(
  clip: Layer,
  range: EffectSegment,
  mode: AlignMode,
  project: Project,
): Partial<Effect> | null {
  const { effect } = range;
  const point = POINTS[mode];
  if (effect.preset === 'rotate') {
    const [x, y] = pivotInImage(alphaPivotEffect(effect, clip), clip.dimensions);
    return {
      rotatePivotX: roundTo(point.x ?? x, 1000),
      rotatePivotY: roundTo(point.y ?? y, 1000),
      rotateOriginX: undefined,
      rotateOriginY: undefined,
    };
  }
  if (effect.preset === 'zoom') {
    if (effect.animation?.zoom?.length) return null;
    const wanted = { ...zoomAnchors[effect.zoomAnchor ?? 'center'], ...point };
    const names = Object.keys(zoomAnchors) as ZoomAnchor[];
    const anchor = names.find((name) => {
      const { x, y } = zoomAnchors[name];
      return x === wanted.x && y === wanted.y;
    });
    return { zoomAnchor: anchor === 'center' ? undefined : anchor };
  }
  const { start, end } = rangeFrames(range, project.durationInFrames, project.fps);
  const last = Math.max(start + 1, end) - 1;
  const { l, r, t: top, b } = boundsOf(effectBoxAt(clip, project, last, { selection: true }).corners);
  const offset = alignOffset({ left: l, right: r, top, bottom: b }, mode, project);
  const vector = moveVector(effect);
  const [x, y] = [vector.x + offset.x, vector.y + offset.y];
  const angle = (Math.atan2(-y, x) * 180) / Math.PI;
  return {
    moveAngle: roundTo((angle + 360) % 360, 10) % 360,
    moveDistance: Math.min(MAX_DISTANCE, Math.round(Math.hypot(x, y))),
  };
}

/** Tells whether the selected effect took the button, so that the clip stays. */
export function alignEffectTarget(mode: AlignMode): boolean {
  const clip = active();
  const range = selectedSegment();
  if (!clip || !range || selectedTab() !== 'effect') return false;
  const { preset } = range.effect;
  if (preset === 'frameZoom') return panels.frameZoomEditor?.align(mode) ?? false;
  const message = MESSAGES[preset]?.();
  if (!message) return false;
  const track = session.state.tracks?.find(({ id }) => id === session.selectedTrackId);
  const hidden = clip.focus || !clip.visible || track?.visible === false;
  if (preset === 'move' && hidden) return true;
  const patch = alignedEffect(clip, range, mode, session.state);
  if (!patch) return true;
  for (const [key, value] of Object.entries(patch)) {
    if (value === undefined) Reflect.deleteProperty(range.effect, key);
    else Reflect.set(range.effect, key, value);
  }
  // The effect's bar shows the new values.
  session.timelineKey = '';
  placementChanged();
  status(message);
  return true;
}

const MESSAGES: Partial<Record<Effect['preset'], () => string>> = {
  rotate: () => t('회전 중심을 클립 기준으로 정렬했습니다.'),
  zoom: () => t('확대 고정 위치를 정렬 방향으로 바꿨습니다.'),
  move: () => t('끝 위치를 캔버스 기준으로 정렬했습니다.'),
};

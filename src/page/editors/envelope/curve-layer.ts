/** A clip's volume or pitch curve, drawn over its bar. */

import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import {
  CURVE_NAMES,
  type CurveKind,
  type CurvePoint,
  type CurveSelection,
  clipSeconds,
  curveOf,
  curvePoints,
  curveSelection,
  ENVELOPES,
  pointValue,
} from '../../inspector/video/sound-curves.ts';
import { keyed, showIn, type View, view } from '../../kit/view.ts';
import { curvePath, curveValueAt, duckedPath, guidePath, heightOf } from './curve-maths.ts';

/** Puts onto the bar what its track shows: a curve or nothing. `held` is the point that is being dragged. */
export function showCurve(bar: HTMLElement, clip: Layer, held: number | null = null): void {
  const kind = curveOf(clip);
  showIn(bar, [kind !== 'off' && curveLayer(clip, kind, held)]);
}

/**
 * Serves both the tip of a dragged point and the title of each dot, so the two read alike: a time
 * of 1.5 starts it as 1.50s.
 */
export function pointLabel(kind: CurveKind, point: CurvePoint): string {
  return `${point.time.toFixed(2)}s · ${ENVELOPES[kind].label(point)}`;
}

/**
 * Lines are paths in a box of 1000 by 100 that stretches with the bar, while points and bends are
 * elements placed in percent, which such stretching can't distort. The class names and
 * `data-index` are what `heldBy` in install.ts reads to tell what was pressed.
 */
function curveLayer(clip: Layer, kind: CurveKind, held: number | null): View {
  const points = curvePoints(clip, kind);
  const length = clipSeconds(clip);
  const duck = kind === 'volume' && clip.video?.duck;
  const selection = curveSelection(clip);
  // Sampled once for three paths: the outline, the curve and the one whose class marks a press on
  // the bare line.
  const curve = curvePath(kind, points, length);
  // Compared with null because 0 is a valid index. An index past the last point gives no tip.
  const tip = held === null ? undefined : points[held];
  return view(
    'span',
    { class: `envelope envelope-${kind}`, role: 'group', 'aria-label': CURVE_NAMES[kind]() },
    view(
      'svg',
      {
        class: 'envelope-lines',
        viewBox: '0 0 1000 100',
        preserveAspectRatio: 'none',
        'aria-hidden': 'true',
      },
      view('path', { class: 'envelope-guide', d: guidePath(kind) }),
      duck && view('path', { class: 'envelope-ducked', d: duckedPath(points, duck, length) }),
      view('path', { class: 'envelope-outline', d: curve }),
      view('path', { class: 'envelope-curve', d: curve }),
      view('path', { class: 'envelope-hit', d: curve }),
    ),
    ...bends(kind, points, length, selection),
    ...points.map((point, index) => dot(kind, point, index, length, selection)),
    tip && view('span', { class: 'envelope-tip', style: place(kind, tip, length) }, pointLabel(kind, tip)),
  );
}

/**
 * In a clip of 8 seconds a pitch of 0 at second 1 stands at 12.5% from the left and 50% from the
 * top.
 */
function place(kind: CurveKind, point: CurvePoint, length: number): Record<string, string> {
  return styleAt(point.time / length, heightOf(kind, pointValue(kind, point)));
}

const percent = (share: number) => `${Number((share * 100).toFixed(3))}%`;
const styleAt = (x: number, y: number) => ({ left: percent(x), top: percent(y) });

/** In the middle of each segment that rises or falls. */
function bends(
  kind: CurveKind,
  points: readonly CurvePoint[],
  length: number,
  selection: CurveSelection | null,
): View[] {
  // The last point starts no segment. `index` counts the flat segments that are left out too, so
  // it stays the index of the starting point.
  return points.slice(0, -1).flatMap((point, index) => {
    const next = points[index + 1]!;
    if (pointValue(kind, point) === pointValue(kind, next)) return [];
    // The handle is halfway in time, but its height is read off the curve below, so that it lies
    // on the line even where the segment is bent.
    const time = (point.time + next.time) / 2;
    const marks = [
      point.curve === 'smooth' && 'smooth',
      point.bend && 'bent',
      selection?.segment && selection.index === index && 'active',
    ];
    const props = {
      class: ['envelope-bend', ...marks.filter(Boolean)].join(' '),
      'data-index': index,
      style: styleAt(time / length, heightOf(kind, curveValueAt(kind, points, time))),
      title: t('위아래로 끌기: 곡선으로 휘기 · 더블클릭/우클릭: 직선'),
    };
    return [keyed(String(index), view('i', props))];
  });
}

function dot(
  kind: CurveKind,
  point: CurvePoint,
  index: number,
  length: number,
  selection: CurveSelection | null,
): View {
  // A point and the segment that starts from it share an index; `segment` tells which of them is
  // selected.
  const isActive = selection !== null && !selection.segment && selection.index === index;
  const props = {
    class: isActive ? 'envelope-point active' : 'envelope-point',
    'data-index': index,
    style: place(kind, point, length),
    title: `${pointLabel(kind, point)}\n${t('끌기: 이동 · 더블클릭/우클릭/Delete: 삭제')}`,
  };
  return keyed(String(index), view('i', props));
}

/** The video tab's controls of volume and pitch curves, and the keys that act on a selected point. */
import { isAudioSource } from '#core/clips/playback.ts';
import { SAME_TIME } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { control, isElement, listen } from '../../kit/elements.ts';
import { goesByKeys } from '../../kit/keep-focus.ts';
import { isTyping } from '../../kit/typing.ts';
import { syncControls } from '../../session/refresh.ts';
import { active } from '../../session/session.ts';
import {
  type CurveKind,
  clearCurve,
  clipSeconds,
  curveOf,
  curvePoints,
  curveView,
  deleteSelectedPoint,
  ENVELOPES,
  nudgeEnvelope,
  type SegmentShape,
  selectedPoints,
  setSegmentShape,
  setTrackCurve,
  shapeOf,
} from './sound-curves.ts';

/**
 * A press inside these elements keeps the selection, because they are what edits it: the point,
 * the bend handle and the controls that act on the selected point or segment.
 */
const OWN_PARTS = '.envelope-point, .envelope-bend, .envelope-controls';

/**
 * Binds the fields once; their handlers look up the selected clip and point at the moment of the
 * event. Both document listeners run in the capture phase, so they see a key or a press before the
 * element it is meant for.
 */
export function installCurveControls(): void {
  const mode = control<HTMLSelectElement>('envelopeMode');
  mode.addEventListener('change', () => setTrackCurve(active()?.trackId, mode.value as CurveKind | 'off'));
  const shape = control<HTMLSelectElement>('envelopeCurve');
  shape.addEventListener('change', () => setSegmentShape(shape.value as SegmentShape));
  control('envelopeDelete').addEventListener('click', deleteSelectedPoint);
  control('envelopeClear').addEventListener('click', clearCurve);

  // Ahead of the clip's bar, which may hold the focus and would delete or move the clip.
  listen(
    document,
    'keydown',
    (event) => {
      const { key, shiftKey, altKey, target } = event;
      // Whoever has gone on with Tab means the control with the focus.
      if (!curveView.selection || goesByKeys()) return;
      if (event.defaultPrevented || event.isComposing || isTyping(target) || isInMenu(target)) return;
      const isDelete = key === 'Delete' || key === 'Backspace';
      // nudgeEnvelope is asked for arrow keys alone and may still refuse: a segment ignores left
      // and right, and the last point starts no segment to bend. Delete on a segment is refused as
      // well.
      const acted = isDelete
        ? deleteSelectedPoint()
        : key.startsWith('Arrow') && nudgeEnvelope(key, shiftKey, altKey);
      // A refused key goes on untouched to the element with the focus and to the other listeners.
      if (!acted) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  listen(
    document,
    'pointerdown',
    ({ target }) => {
      // A target that is no element counts as outside and drops the selection.
      if (!curveView.selection || (isElement(target) && target.closest(OWN_PARTS))) return;
      curveView.selection = null;
      // The selection is gone at once, but the controls are refreshed only after this press has
      // been handled.
      setTimeout(syncControls);
    },
    true,
  );
}

/** Arrow keys walk through a menu that the keyboard has opened. */
function isInMenu(target: EventTarget | null): boolean {
  return isElement(target) && target.closest('[role="menu"], .menubar, dialog') !== null;
}

/**
 * The point's fields come from selectedPoints(), which reads the active clip and not `clip`, so
 * callers have to pass the active one for the two to agree.
 */
export function curveStates(clip: Layer): ControlStates {
  const kind = curveOf(clip);
  const found = selectedPoints();
  // A trimmed clip keeps the points behind its end, for when it is drawn out again.
  const end = clipSeconds(clip) + SAME_TIME;
  // With a clip of 1 second, a point at exactly 1 still counts thanks to the tolerance, and one at
  // 1.015 does not.
  const count = (of: CurveKind) => curvePoints(clip, of).filter(({ time }) => time < end).length;
  const [volume, pitch] = [count('volume'), count('pitch')];
  const summary = [
    ...(volume ? [t('볼륨 곡선 {0}개 지점', volume)] : []),
    ...(pitch ? [t('음높이 곡선 {0}개 지점', pitch)] : []),
  ];
  // The summary counts both curves, whichever is shown. The clear button looks at the shown curve
  // alone but includes points behind the clip's end, since clearing removes those too.
  return {
    envelopeControls: { hidden: !isAudioSource(clip.src) },
    envelopeMode: { value: kind },
    envelopeHint: { hidden: kind === 'off' },
    envelopePoint: { hidden: !found },
    ...(found && pointStates(found)),
    envelopeClear: { hidden: !curvePoints(clip).length },
    envelopeSummary: { hidden: !summary.length, text: summary.join(' · ') },
  };
}

function pointStates({
  kind,
  points,
  selection,
}: NonNullable<ReturnType<typeof selectedPoints>>): ControlStates {
  const { index, segment } = selection;
  const point = points[index]!;
  // Undefined for the last point, which has no stretch after it: its shape can't be chosen, and
  // the info text falls back to the point's own time and value.
  const next = points[index + 1];
  const time = point.time.toFixed(2);
  return {
    envelopePointInfo: {
      text:
        segment && next
          ? t('구간 {0}s → {1}s', time, next.time.toFixed(2))
          : `${time}s · ${ENVELOPES[kind].label(point)}`,
    },
    envelopeCurve: { value: shapeOf(point), disabled: !next },
    envelopeDelete: { hidden: segment },
  };
}

/** Edits the volume and pitch curves on the bars of sound clips: adds, moves and removes points, and bends segments. */
import type { Layer } from '#core/records/project.ts';
import {
  type CurveKind,
  type CurvePoint,
  clipSeconds,
  curveOf,
  curvePoints,
  curveView,
  forgetCurves,
  freeTime,
  setEnvelope,
} from '../../inspector/video/sound-curves.ts';
import { startDrag } from '../../kit/drag.ts';
import { control, isElement } from '../../kit/elements.ts';
import { finishTyping } from '../../kit/typing.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { syncControls } from '../../session/refresh.ts';
import { selectAlone } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
import { showCurve } from './curve-layer.ts';
import { bendSegment, insertPoint, movePoint, straighten, valueAtHeight } from './curve-maths.ts';

/** What of a curve was pressed. */
interface Held {
  part: 'point' | 'bend' | 'curve';
  /** Of the point, or of the one that a segment starts from. */
  index: number;
  clip: Layer;
  kind: CurveKind;
  bar: HTMLElement;
  layer: HTMLElement;
}

/** A press that travels less, in pixels, leaves a point at its value. */
const CLICK_REACH = 2;
/** How far a segment's handle has to be pulled before it bends, as a share of the curve's height. */
const BEND_THRESHOLD = 0.02;

/** Whether the press before the latest one, and the latest, put a new point onto a curve. */
let newPoints = [false, false];

export function installEnvelopeEditor(): void {
  panels.curveEditor = { attach: showCurve };
  addEditor({ projectReplaced: forgetCurves });
  const root = control('effectTimeline');
  // Ahead of the timeline, which would take the press for one on the clip.
  root.addEventListener('pointerdown', press, true);
  for (const type of ['click', 'dblclick', 'contextmenu'] as const) {
    root.addEventListener(type, (event) => react(type, event), true);
  }
}

function heldBy(target: EventTarget | null): Held | null {
  const part = isElement(target)
    ? target.closest<HTMLElement>('.envelope-point, .envelope-bend, .envelope-hit')
    : null;
  const layer = part?.closest<HTMLElement>('.envelope');
  const bar = layer?.parentElement;
  const clip = bar && clipById(bar.dataset.layerId);
  const kind = clip ? curveOf(clip) : 'off';
  if (!part || !layer || !bar || !clip || kind === 'off') return null;
  const name = part.matches('.envelope-point') ? 'point' : part.matches('.envelope-bend') ? 'bend' : 'curve';
  return { part: name, index: Number(part.dataset.index), clip, kind, bar, layer };
}

/** The pointer's place on the curve: the time in seconds, and the height from 0 at the top to 1. */
function placeOf({ clientX, clientY }: MouseEvent, { layer, clip }: Held): { time: number; height: number } {
  const { left, top, width, height } = layer.getBoundingClientRect();
  const share = (distance: number, size: number) => Math.max(0, Math.min(1, distance / Math.max(1, size)));
  return {
    time: share(clientX - left, width) * clipSeconds(clip),
    height: share(clientY - top, height),
  };
}

function press(event: PointerEvent): void {
  if (event.button !== 0 || !heldBy(event.target)) return;
  finishTyping(event.target);
  const held = heldBy(event.target);
  if (!held) return;
  const { part, clip, kind } = held;
  const points = curvePoints(clip, kind);
  const added = part === 'curve' ? insertPoint(kind, points, placeOf(event, held).time) : null;
  newPoints = [newPoints[1]!, added !== null];
  // A full curve leaves the press to the bar.
  if (part === 'curve' && !added) return;
  event.preventDefault();
  event.stopPropagation();
  if (part === 'bend') dragBend(event, held, points);
  else dragPoint(event, { ...held, index: added?.index ?? held.index }, points, added?.points ?? points);
}

/** While a curve is dragged the timeline leaves its bar alone. */
function select({ clip, index }: Held, segment: boolean): void {
  curveView.dragging = true;
  selectAlone(clip);
  curveView.selection = { clipId: clip.id, index, segment };
  syncControls();
}

function dragPoint(
  press: PointerEvent,
  held: Held,
  before: readonly CurvePoint[],
  pressed: readonly CurvePoint[],
): void {
  const { clip, kind, index, bar, layer } = held;
  let points = pressed;
  const show = (next: readonly CurvePoint[]) => {
    points = next;
    setEnvelope(clip.id, points, false);
    showCurve(bar, liveClip(held), index);
  };
  select(held, false);
  if (pressed !== before) show(pressed);
  startDrag(press, {
    holder: layer,
    threshold: CLICK_REACH,
    move(event) {
      const { time, height } = placeOf(event, held);
      const value = valueAtHeight(kind, height, !event.altKey);
      const free = event.shiftKey ? pressed[index]!.time : freeTime(points, index, time, clipSeconds(clip));
      show(movePoint(kind, points, index, { time: free, value }));
    },
    end: () => finish(held, points),
    restore: () => finish(held, before),
  });
}

function dragBend(press: PointerEvent, held: Held, before: readonly CurvePoint[]): void {
  const { clip, index, bar, layer } = held;
  const from = placeOf(press, held).height;
  let points = before;
  let isPulled = false;
  select(held, true);
  startDrag(press, {
    holder: layer,
    move(event) {
      const pull = from - placeOf(event, held).height;
      isPulled ||= Math.abs(pull) >= BEND_THRESHOLD;
      if (!isPulled) return;
      points = bendSegment(before, index, pull);
      setEnvelope(clip.id, points, false);
      showCurve(bar, liveClip(held));
    },
    end: () => finish(held, points),
    restore: () => finish(held, before),
  });
}

/** An undo from outside may have made all records anew. */
const liveClip = ({ clip }: Held): Layer => clipById(clip.id) ?? clip;

function finish(held: Held, points: readonly CurvePoint[]): void {
  // Also when the clip is gone: the timeline waits for the end of the drag.
  curveView.dragging = false;
  setEnvelope(held.clip.id, points);
  showCurve(held.bar, liveClip(held));
}

/** A double click, or the other button, removes a point and makes a segment straight. */
function react(type: 'click' | 'dblclick' | 'contextmenu', event: MouseEvent): void {
  const { target, clientX, clientY } = event;
  // A pointer that was captured clicks on what held it.
  const layer = isElement(target) && target.matches('.envelope');
  const held = heldBy(layer ? target.ownerDocument.elementFromPoint(clientX, clientY) : target);
  if (!held) return;
  const { part, clip, kind, index } = held;
  if (part === 'curve' && type === 'contextmenu') return;
  event.preventDefault();
  event.stopPropagation();
  // A double click on the bare line leaves the point that it began with.
  if (type === 'click' || part === 'curve' || (type === 'dblclick' && newPoints[0])) return;
  const points = curvePoints(clip, kind);
  if (!points[index]) return;
  if (part === 'point') curveView.selection = null;
  setEnvelope(clip.id, part === 'point' ? points.toSpliced(index, 1) : straighten(points, index));
}

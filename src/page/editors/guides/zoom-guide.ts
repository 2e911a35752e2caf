/**
 * The size that a zoom range gives its clip at the edited end, or at the playhead where it has keys: a box with corners to
 * drag, and the way that the clip's corners take from the range's start to its end.
 */
import { clamp, roundTo } from '#core/base/checks.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { zoomAnchors, zoomScaleAt } from '#core/effects/motion/motion.ts';
import { effectsForLayer } from '#core/effects/time-range.ts';
import { t } from '#core/language/i18n.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import { setZoomSize } from '../../inspector/effect/zoom-effect.ts';
import { editedSide, keyFramesOf } from '../../inspector/timing/range-motion.ts';
import { keepClips } from '../../session/keep-clips.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { createCanvasOverlay, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { showStep } from '../../stage/gestures/gestures.ts';
import { resizeCursor } from '../../stage/gestures/resize-cursors.ts';
import { clearSnaps, elementSnapLines, markSnaps, snapOn, snapReach } from '../../stage/gestures/snapping.ts';
import { between, clearOf, inSight, shareInSight, showLabel, twoToned } from './guide-marks.ts';
import { type Guide, type GuidedRange, guidedRange } from './guided-range.ts';
import { centreOf, drawnBox, outlineOf, pointOf } from './lone-clip.ts';
import { boxLines, snapScale } from './zoom-maths.ts';

/**
 * Clockwise from the top left, an order that `boxLines` relies on. The handles, the box's corners
 * and the grip shares are matched by their index in it.
 */
const CORNERS: Readonly<Record<string, Point>> = {
  nw: { x: -0.5, y: -0.5 },
  ne: { x: 0.5, y: -0.5 },
  se: { x: 0.5, y: 0.5 },
  sw: { x: -0.5, y: 0.5 },
};

/** A zoom that goes back and forth ends as it began: what it reaches in between is its end size. Keys say that themselves. */
function oneWay({ id }: EffectSegment): (range: EffectSegment) => EffectSegment {
  return (range) => {
    // Only the guided range loses its repeat, and only without zoom keys; the others pass through
    // unchanged, so they act on the box as they do in the picture.
    const { repeat, ...effect } = range.effect;
    return range.id === id && repeat && !effect.animation?.zoom?.length ? { ...range, effect } : range;
  };
}

/** The clip's box at a frame, in canvas pixels. */
interface SizedBox {
  scale: number;
  at(share: Point): Point;
  corners: readonly Point[];
}

/**
 * Null where the clip isn't drawn at that frame. The same edit goes into the drawn box and into
 * the scale, so that the percentage in the label belongs to the box on the canvas.
 */
function boxAt({ clip, stage, range }: GuidedRange, frame: number): SizedBox | null {
  const { state } = session;
  const edit = oneWay(range);
  const drawn = drawnBox(state, clip, frame, edit);
  if (!drawn) return null;
  const at = (share: Point) => stage.toCanvas(pointOf(drawn, share));
  const ranges = effectsForLayer(clip, state.tracks) ?? [];
  return {
    scale: zoomScaleAt(ranges.map(wholeRange).map(edit), frame, state.durationInFrames, state.fps),
    at,
    corners: Object.values(CORNERS).map(at),
  };
}

interface ZoomGeometry extends GuidedRange {
  isKeyed: boolean;
  now: SizedBox;
  /** At the key before the playhead. */
  earlier: SizedBox | null;
  /** The point that stays where it is, as a share of the box from its centre. */
  anchor: Readonly<Point>;
}

function zoomGeometry(): ZoomGeometry | null {
  const guided = guidedRange('zoom');
  if (!guided || guided.range.enabled === false) return null;
  const { range, first, last } = guided;
  const keyed = keyFramesOf(range, 'zoom');
  const { frame } = session;
  // The box of a keyed zoom is the one at the playhead, so away from the range there is none to
  // show.
  if (keyed && !guided.isUnderPlayhead) return null;
  // Strictly before the playhead: with keys at frames 0, 30 and 60 and the playhead on 30, the
  // earlier box is that of frame 0. Before the first key, or without keys, there is none.
  const before = keyed?.keys.map(keyed.frameOf).findLast((key) => key < frame);
  const now = boxAt(guided, keyed ? frame : editedSide.zoom === 'from' ? first : last);
  return (
    now && {
      ...guided,
      isKeyed: keyed !== null,
      now,
      earlier: before === undefined ? null : boxAt(guided, before),
      anchor: zoomAnchors[range.effect.zoomAnchor ?? 'center'],
    }
  );
}

export function createZoomGuide(): Guide {
  const overlay = createCanvasOverlay('effect-guide zoom-guide');
  const path = {
    links: overlay.line('path-link'),
    centre: overlay.line('path-center'),
    start: overlay.line('path-start'),
    end: overlay.line('path-end'),
  };
  const earlierBox = twoToned(overlay, 'guide-earlier');
  const box = twoToned(overlay, 'guide-box');
  const anchorDot = overlay.line('guide-dot');
  const earlierLabel = overlay.label('earlier');
  const label = overlay.label();
  // How far along the line from the anchor to its corner each handle sits, 1 being the corner
  // itself. It outlives a single draw, since the next share depends on the one before.
  let grips = { rangeId: '', shares: [1, 1, 1, 1] };
  const handles = Object.keys(CORNERS).map((corner) =>
    overlay.handle('zoom-handle', t('끌어서 선택한 시작/끝 크기 조절'), { zcorner: corner }),
  );

  function drawPath({ clip, stage, range, first, last }: GuidedRange): void {
    const { state } = session;
    // Where the clip isn't drawn at one of the two frames, that outline is empty; then no corner
    // finds its partner, and both the links and the centre line stay away.
    const [from, to] = [first, last].map((frame) => {
      const drawn = drawnBox(state, clip, frame, oneWay(range));
      return drawn ? outlineOf(state, clip, drawn).map(stage.toCanvas) : [];
    }) as [Point[], Point[]];
    path.start.draw(from, true);
    path.end.draw(to, true);
    const links = from.flatMap(({ x, y }, corner) => {
      const end = to[corner];
      return end ? `M${x} ${y}L${end.x} ${end.y}` : [];
    });
    path.links.drawPath(links.join(''));
    path.centre.draw(links.length ? [centreOf(from), centreOf(to)] : []);
  }

  return {
    overlays: [overlay.element],
    draw() {
      const geometry = zoomGeometry();
      overlay.show(geometry !== null);
      if (!geometry) return;
      const { now, earlier, anchor, isKeyed } = geometry;
      drawPath(geometry);
      box.draw(now.corners, true);
      const fixed = now.at(anchor);
      anchorDot.draw([fixed, fixed]);
      const middle = centreOf(now.corners);
      const { id } = geometry.range;
      if (grips.rangeId !== id) grips = { rangeId: id, shares: [1, 1, 1, 1] };
      // As long as its corner is out of sight, a handle stays where the hand left it.
      if (!session.drag) {
        // With 0.6 of the way in sight a handle goes to 0.6; if 0.8 comes into sight later it
        // stays at 0.6, and only a corner wholly in sight brings it back to 1. During a drag the
        // shares don't change, so the handle moves in proportion to the box.
        grips.shares = now.corners.map((corner, index) => {
          const farthest = shareInSight(fixed, corner);
          return farthest < 1 ? Math.min(farthest, grips.shares[index]!) : 1;
        });
      }
      for (const [index, handle] of handles.entries()) {
        const corner = CORNERS[handle.dataset.zcorner!]!;
        const place = now.at(corner);
        placeOnCanvas(handle, between(fixed, place, grips.shares[index]!));
        // The corner that is the anchor never moves, so pulling it couldn't scale anything.
        handle.hidden = corner.x === anchor.x && corner.y === anchor.y;
        // Taken from the corner's direction as drawn, so that the cursor also fits a turned box.
        handle.style.cursor = resizeCursor(place.x - middle.x, place.y - middle.y);
      }
      const percent = ({ scale }: SizedBox) => `${Math.round(scale * 100)}%`;
      const edited =
        editedSide.zoom === 'from' ? t('시작 크기 {0}', percent(now)) : t('끝 크기 {0}', percent(now));
      const place = inSight(now.corners[0]!);
      showLabel(label, place, isKeyed ? t('현재 키프레임 {0}', percent(now)) : edited);
      earlierBox.draw(earlier?.corners ?? [], true);
      earlierLabel.hidden = !earlier;
      if (earlier) {
        const beside = clearOf(inSight(earlier.corners[0]!), place);
        showLabel(earlierLabel, beside, t('이전 키프레임 {0}', percent(earlier)));
      }
    },
    grab(press, target) {
      // Worked out anew at the press, so the drag starts from the box as it is now. A press beside
      // the handles gives null and starts nothing.
      const geometry = target.closest('[data-zcorner]') ? zoomGeometry() : null;
      return geometry && dragCorner(press, geometry);
    },
  };
}

/** Scales the box about the point that its zoom leaves in place. */
function dragCorner(press: PointerEvent, { clip, now, anchor }: ZoomGeometry): StageGesture {
  // The fixed point, the starting distance and the box's lines are all taken once at the press.
  // Each move scales from these and not from the move before, so rounding and snapping don't add
  // up.
  const fixed = now.at(anchor);
  const distanceOf = (pointer: Pick<PointerEvent, 'clientX' | 'clientY'>) => {
    const { x, y } = toCanvasPoint(pointer);
    return Math.hypot(x - fixed.x, y - fixed.y);
  };
  // At least 4 canvas pixels, because every move divides by it: a press right at the anchor would
  // otherwise make the size leap or divide by zero.
  const start = Math.max(4, distanceOf(press));
  const lines = boxLines(now.corners);
  const field = editedSide.zoom === 'from' ? 'zoomFrom' : 'zoomTo';
  return {
    pointerId: press.pointerId,
    snaps: lines !== null,
    revert: keepClips([clip.id]),
    move(pointer) {
      clearSnaps();
      // A press 100 px from the anchor at scale 1.2, pulled out to 150 px, asks for 1.2 * 150 /
      // 100 = 1.8.
      const wanted = (now.scale * distanceOf(pointer)) / start;
      // A turned box has no lines to snap with, so it grows freely.
      const targets = lines && snapOn(pointer) ? elementSnapLines({ skip: clip.id }) : null;
      const snap =
        targets && snapScale(wanted, { scale: now.scale, fixed, lines: lines! }, targets, snapReach());
      if (snap) markSnaps(targets, { [snap.axis]: snap.hit });
      // A snap wins over the steps. Without one the size goes in twentieths, 1.83 becoming 1.85,
      // unless Alt is held.
      const scale = snap?.scale ?? (pointer.altKey ? wanted : roundTo(wanted, 20));
      // Whatever the pointer or a snap asks for, the size stays between 0.1 and 10 and is stored
      // in thousandths.
      if (setZoomSize({ [field]: roundTo(clamp(scale, 0.1, 10), 1000) })) showStep();
    },
  };
}

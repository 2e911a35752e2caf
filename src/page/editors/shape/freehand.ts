/** Drawing a shape by hand on the stage: a closed one is filled, an open one is a line. */
import { clamp } from '#core/base/checks.ts';
import { canvasPenPath, freehandShape } from '#core/graphics/shape/shape-drawing.ts';
import { withStrokeRoom } from '#core/graphics/shape/shape-stroke.ts';
import { parseSvgPath } from '#core/graphics/svg/svg-path.ts';
import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import type { PathPoint, ShapeRecord } from '#core/records/graphics.ts';
import { showControls } from '../../kit/control-states.ts';
import { control, listen, qs } from '../../kit/elements.ts';
import type { Editor } from '../../session/editors.ts';
import { type StageGesture, session } from '../../session/session.ts';
import { showError } from '../../session/status.ts';
import { createCanvasOverlay } from '../../stage/canvas-overlay.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { addShape } from './add-shape.ts';

const PRIMARY = 0;
const MOST_POINTS = 8192;
const LINE = { fillEnabled: false, strokeEnabled: true, stroke: '#ffffff', strokeWidth: 4 };

export interface Stroke {
  readonly points: readonly PathPoint[];
  add(point: Point): void;
}

/** Keeps a stroke of any length below a number of points: whenever it gets there, every second one goes. */
export function createStroke(start: Point): Stroke {
  let points: PathPoint[] = [[start.x, start.y]];
  let spacing = 1;
  return {
    get points() {
      return points;
    },
    add({ x, y }) {
      const [lastX, lastY] = points.at(-1)!;
      if (Math.hypot(x - lastX, y - lastY) < spacing) return;
      points.push([x, y]);
      if (points.length < MOST_POINTS) return;
      points = points.filter((_, index) => index % 2 === 0);
      spacing *= 2;
    },
  };
}

/** Returns what the stage asks of it. */
export function installFreehand(): Required<Pick<Editor, 'overlays' | 'holdsStage' | 'grab'>> {
  const overlay = createCanvasOverlay('freehand');
  const line = overlay.line('freehand-stroke');
  const isClosed = () => control<HTMLInputElement>('shapeFreehandClosed').checked;
  let isArmed = false;

  function arm(isOn: boolean): void {
    isArmed = isOn;
    control('stage').classList.toggle('freehand-drawing', isOn);
    overlay.show(false);
    showControls({
      shapeFreehand: { pressed: isOn },
      shapeDrawCancel: { hidden: !isOn },
      shapeDrawHint: {
        text: isOn
          ? t('캔버스를 끌어 자유 도형을 그리세요. 끝점 연결을 끄면 선으로 그립니다. Esc: 취소')
          : '',
      },
    });
  }

  function onCanvas(pointer: Pick<PointerEvent, 'clientX' | 'clientY'>): Point {
    const { x, y } = toCanvasPoint(pointer);
    const { width, height } = session.state;
    return { x: clamp(x, 0, width), y: clamp(y, 0, height) };
  }

  function startStroke(press: PointerEvent): StageGesture {
    const stroke = createStroke(onCanvas(press));
    const disarm = () => arm(false);
    return {
      pointerId: press.pointerId,
      endings: { cancel: 'restore', escape: 'restore', blur: 'restore' },
      follow(pointer) {
        const passed = pointer.getCoalescedEvents();
        for (const position of passed.length ? passed : [pointer]) stroke.add(onCanvas(position));
      },
      move() {
        const closed = isClosed();
        line.element.classList.toggle('open', !closed);
        line.draw(
          stroke.points.map(([x, y]) => ({ x, y })),
          closed,
        );
        overlay.show(true);
      },
      revert: disarm,
      end() {
        disarm();
        try {
          addStroke(stroke.points, isClosed());
        } catch (error) {
          showError(error);
        }
      },
    };
  }

  control('shapeFreehand').addEventListener('click', () => arm(!isArmed));
  control('shapeDrawCancel').addEventListener('click', () => arm(false));
  listen(
    document,
    'keydown',
    (event) => {
      // A dialog that is open takes the key itself.
      if (!isArmed || event.key !== 'Escape' || event.defaultPrevented || qs('dialog[open]')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      arm(false);
    },
    true,
  );
  return {
    overlays: [overlay.element],
    holdsStage: () => isArmed,
    grab: (press) => (isArmed && press.button === PRIMARY ? startStroke(press) : null),
  };
}

/** A stroke too small to be a shape adds nothing. */
function addStroke(points: readonly PathPoint[], closed: boolean): void {
  const drawn = freehandShape(points, { closed })?.shape;
  if (!drawn) return;
  const [[x, y], [inX, inY]] = [points[0]!, drawn.paths![0]![0]!];
  const { shape, corner } = closed
    ? { shape: filledLoop(drawn), corner: { x: 0, y: 0 } }
    : withStrokeRoom({ ...drawn, ...LINE });
  addShape(shape, {
    x: x - inX + corner.x + shape.width / 2,
    y: y - inY + corner.y + shape.height / 2,
  });
}

/**
 * Read back as a path, a loop ends on its first point, as those of every other closed path do. What was filled while it was
 * drawn stays filled, also where the stroke crosses itself.
 */
function filledLoop(drawn: ShapeRecord): ShapeRecord {
  return { ...drawn, paths: parseSvgPath(canvasPenPath(drawn.paths![0]!)), fillRule: 'nonzero' };
}

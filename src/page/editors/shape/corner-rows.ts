/** Rounding of single corners: a row for each, and a picture that tells which number is where. */
import { shapeVertices } from '#core/graphics/shape/shape-geometry.ts';
import { vertexCount } from '#core/graphics/shape/shapes.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import type { ShapeCorner, ShapeRecord } from '#core/records/graphics.ts';
import { showControl } from '../../kit/control-states.ts';
import { activeElement, control } from '../../kit/elements.ts';
import { bindFields, commitDraft, type Fields, type NumberField } from '../../kit/fields.ts';
import { svgElement } from '../../stage/svg-element.ts';
import { changeShape, editedShape, leadShape } from './edited-shape.ts';
import { hasInnerEdge } from './shape-fields.ts';

/** The box of the picture that the shape's own box fills. */
const PICTURE = { width: 160, height: 100 };
const MARK_RADIUS = 8;

type RadiusKey = 'outerRadius' | 'innerRadius';

/**
 * The index counts from zero while the label in the row counts from one: `shapeCorner0Outer`
 * belongs to the corner that is shown as 1.
 */
const idOf = (index: number, part: string) => `shapeCorner${index}${part}`;

/** Null lets the corner follow the common rounding again. */
function withCorner(
  shape: ShapeRecord,
  index: number,
  patch: Partial<ShapeCorner> | null,
): (ShapeCorner | null)[] {
  // Works on a copy, so the list of the given shape isn't touched. A shape without a list gets one
  // with a null for each vertex.
  const corners = shape.corners?.slice() ?? Array<null>(vertexCount(shape)).fill(null);
  // What the corner had stays unless the patch names it: `{ enabled: true, outerRadius: 20 }` with
  // `{ enabled: false }` becomes `{ enabled: false, outerRadius: 20 }`. That way a corner that is
  // switched off and on again has its radius back.
  corners[index] = patch && { enabled: true, ...corners[index], ...patch };
  return corners;
}

function radiusField(index: number, part: string, key: RadiusKey): NumberField<ShapeRecord> {
  return {
    id: idOf(index, part),
    limits: [-Infinity, Infinity],
    // Shows the common radius where the corner has none of its own, while `stored` then gives
    // undefined, so the two cases can be told apart.
    read: (shape) => shape.corners?.[index]?.[key] ?? shape[key],
    stored: (shape) => shape.corners?.[index]?.[key],
    write(shape, radius) {
      const corner: ShapeCorner = { enabled: true, ...shape.corners?.[index], [key]: radius };
      // As it was before a typed radius was refused, it may have none of its own.
      if (radius === undefined) delete corner[key];
      // A corner that only says it is enabled says no more than null, so it is stored as null. `{
      // enabled: false }` has one key too, but has to stay.
      const isPlain = corner.enabled && Object.keys(corner).length === 1;
      // Makes a fresh list of full length first, so that the next line writes into that and not
      // into one which another record may hold.
      shape.corners = withCorner(shape, index, null);
      if (!isPlain) shape.corners[index] = corner;
    },
    state: (shape) => ({
      disabled: shape.corners?.[index]?.enabled === false || (key === 'innerRadius' && !hasInnerEdge(shape)),
    }),
  };
}

/**
 * Builds a row, a mark in the picture and bound fields for each corner, and returns the `sync`
 * that fills them from the selected shape. Rows are made anew only when the type or the number of
 * corners changes.
 */
export function bindCornerRows(): Fields {
  const list = control('shapeCornerRows');
  const picture = control('shapeCornerDiagram');
  const outline = svgElement('polygon');
  // These three lists run parallel by the index of the corner, and `make` replaces them together.
  let marks: SVGGElement[] = [];
  let rows: HTMLElement[] = [];
  let fields: Fields[] = [];
  /** What the rows were made for. */
  let made = '';

  function radius(index: number, part: string, label: string): HTMLInputElement {
    const input = document.createElement('input');
    Object.assign(input, { type: 'number', min: '0', max: '4096', step: '0.1', ariaLabel: label });
    input.title = label;
    input.id = idOf(index, part);
    return input;
  }

  function row(index: number): HTMLElement {
    const element = document.createElement('div');
    element.className = 'corner-row';
    const name = index + 1;
    const toggle = document.createElement('input');
    Object.assign(toggle, { type: 'checkbox', id: idOf(index, 'Enabled') });
    toggle.ariaLabel = t('꼭짓점 {0} 둥글게 하기', name);
    const label = document.createElement('label');
    label.className = 'check';
    label.append(toggle, String(name));
    const reset = document.createElement('button');
    Object.assign(reset, { type: 'button', id: idOf(index, 'Reset'), textContent: '↺' });
    reset.className = 'square';
    reset.title = t('공통 둥글기 따르기');
    reset.ariaLabel = t('꼭짓점 {0} 공통 둥글기 따르기', name);
    reset.addEventListener('click', () => {
      // Read at the click, so changes that are still waiting are part of what is given.
      const shape = editedShape.record();
      if (!shape) return;
      shape.corners = withCorner(shape, index, null);
      commitDraft(editedShape, shape);
    });
    element.append(
      label,
      radius(index, 'Outer', t('꼭짓점 {0} 바깥쪽 둥글게', name)),
      radius(index, 'Inner', t('꼭짓점 {0} 안쪽 둥글게', name)),
      reset,
    );
    return element;
  }

  function bind(index: number): Fields {
    return bindFields(editedShape, {
      checks: [
        {
          id: idOf(index, 'Enabled'),
          // A corner that is null or missing counts as rounded; only an explicit false unticks the
          // box.
          read: ({ corners }) => corners?.[index]?.enabled !== false,
          write(shape, enabled) {
            shape.corners = withCorner(shape, index, { enabled });
          },
        },
      ],
      numbers: [radiusField(index, 'Outer', 'outerRadius'), radiusField(index, 'Inner', 'innerRadius')],
    });
  }

  // Drawn around the origin; `drawPicture` moves the whole group to its vertex. The small y brings
  // the digit down to the middle of the circle.
  function mark(index: number): SVGGElement {
    const element = svgElement('g');
    const number = svgElement('text', { y: 3 });
    number.textContent = String(index + 1);
    element.append(svgElement('circle', { r: MARK_RADIUS }), number);
    return element;
  }

  function make(count: number): void {
    const indexes = Array.from({ length: count }, (_, index) => index);
    rows = indexes.map(row);
    marks = indexes.map(mark);
    list.replaceChildren(...rows);
    picture.replaceChildren(outline, ...marks);
    // The fields name their controls by id only, so the rows are put into the page first.
    fields = indexes.map(bind);
  }

  function drawPicture(shape: ShapeRecord): void {
    // Width and height are scaled apart, so the picture is filled whatever the proportions: in a
    // shape of 200 × 100 the vertex (200, 50) lands on (160, 50).
    const points = shapeVertices(shape).map(([x, y]) => [
      (x / shape.width) * PICTURE.width,
      (y / shape.height) * PICTURE.height,
    ]);
    outline.setAttribute('points', points.join(' '));
    for (const [index, point] of points.entries()) {
      marks[index]!.setAttribute('transform', `translate(${point})`);
    }
  }

  /** Marks the corner whose row has the focus. */
  function showFocus(): void {
    const focused = activeElement();
    for (const [index, element] of rows.entries()) {
      marks[index]!.classList.toggle('active', element.contains(focused));
    }
  }
  list.addEventListener('focusin', showFocus);
  // Looks again once the handler is done, which clears the mark when the focus leaves the rows.
  // When it enters another row, `focusin` follows.
  list.addEventListener('focusout', () => queueMicrotask(showFocus));
  control('shapeCornerResetAll').addEventListener('click', () => {
    void changeShape({ corners: undefined } as Partial<ShapeRecord>);
  });

  function sync(): void {
    const shape = leadShape();
    const count = shape ? vertexCount(shape) : 0;
    // With no shape this is empty, as `made` is at the start, so nothing is built. Going from
    // `polygon 5` to `polygon 3` rebuilds, while a changed radius keeps the rows and the focus in
    // them.
    const wanted = shape ? `${shape.type} ${count}` : '';
    if (wanted !== made) make(count);
    made = wanted;
    if (!shape || !count) return;
    for (const { sync: show } of fields) show();
    for (const [index, element] of rows.entries()) {
      const corner = shape.corners?.[index];
      for (const [part, key] of [
        ['Outer', 'outerRadius'],
        ['Inner', 'innerRadius'],
      ] as const) {
        element
          .querySelector(`#${idOf(index, part)}`)!
          .classList.toggle('inherited', corner?.[key] === undefined);
      }
      showControl(element.querySelector<HTMLElement>(`#${idOf(index, 'Reset')}`)!, { disabled: !corner });
    }
    drawPicture(shape);
    showFocus();
  }
  onLocaleChange(() => {
    // The labels are translated when a row is made, so a new language needs new rows.
    made = '';
    sync();
  });
  return { sync };
}

/** The shape panel's part about form: which rows a type has, and what is said of it. */
import { REGULAR_SHAPES, SHAPE_TYPES, shapeLabel } from '#core/graphics/shape/shapes.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord, ShapeType } from '#core/records/graphics.ts';
import { type ControlStates, showControls, showOptions } from '../../kit/control-states.ts';
import { control, qsa } from '../../kit/elements.ts';
import { bindFields, type Fields } from '../../kit/fields.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active } from '../../session/session.ts';
import { bindCornerRows } from './corner-rows.ts';
import { changeShape, editedShape, leadShape } from './edited-shape.ts';
import { shapeFields } from './shape-fields.ts';
import { slantFields, slantPresets } from './slanted-sides.ts';

/**
 * Binds the form controls of the shape panel and decides which of its rows are visible. Binding
 * gathers three groups of fields and lets the preset buttons change the shape. What comes back has
 * one `sync`, which looks at the lead shape, sets the type list and the rows from it, and then
 * syncs the three groups.
 */
const ADJUSTABLE: readonly ShapeType[] = [
  ...(['chevron', 'rightArrow', 'leftArrow', 'upArrow', 'downArrow', 'doubleArrow'] as const),
  ...(['cross', 'speechBubble'] as const),
];

/** Whether the clip follows the outline of a film, which looks another way in every frame. */
export function followsFilm(clip = active()): boolean {
  // A missing clip, contour or source clip ends in undefined and so in false. An argument of
  // undefined falls back to the active clip.
  return clipById(clip?.followContour?.sourceId)?.video !== undefined;
}

export function bindShapePanel(): Fields {
  const fields = [
    bindFields(editedShape, shapeFields),
    bindFields(editedShape, slantFields),
    bindCornerRows(),
  ];
  for (const button of qsa('[data-shape-detail]')) {
    // The value of `data-shape-detail` must be a key of `slantPresets`, since the assertions check
    // nothing at run time.
    button.addEventListener('click', () => void changeShape(slantPresets[button.dataset.shapeDetail!]!));
  }

  // The options go in first, because the path option is then looked up among them. It stays listed
  // while disabled.
  function showTypes({ type }: ShapeRecord): void {
    const list = control<HTMLSelectElement>('shapeType');
    showOptions(
      list,
      SHAPE_TYPES.map((value) => ({ value, text: shapeLabel({ type: value }) })),
    );
    // The points of a path can't be made up.
    list.querySelector<HTMLOptionElement>('[value="path"]')!.disabled = type !== 'path';
  }

  return {
    sync() {
      const shape = leadShape();
      if (shape) {
        showTypes(shape);
        showControls(rowsOf(shape));
      }
      // The fields sync even when there is no lead shape; only the list and the rows are then left
      // as they were.
      for (const { sync } of fields) sync();
    },
  };
}

function rowsOf({ type }: ShapeRecord): ControlStates {
  // For a star, the rows for sides and star ratio get `hidden: false`, while the adjustment and
  // fill rule rows get `hidden: true`.
  const shownFor = (...types: readonly ShapeType[]) => ({ hidden: !types.includes(type) });
  // This asks about the active clip, not about the shape that was passed in.
  const isFilm = followsFilm();
  const regularHint =
    type === 'rightTriangle'
      ? t('정을 켜면 직각을 이루는 두 변의 길이가 같아집니다.')
      : t('사각형은 정사각형, 타원은 원, 삼각형·다각형은 정 모양입니다. 크기를 바꿔도 모양을 유지합니다.');
  return {
    shapeRegularRow: shownFor(...REGULAR_SHAPES),
    shapeRegularHint: { text: regularHint },
    shapeSidesRow: shownFor('polygon', 'star'),
    shapeAdjustmentRow: shownFor(...ADJUSTABLE),
    shapeStarRatioRow: shownFor('star'),
    shapeFillRuleRow: shownFor('path'),
    shapeTrapezoidDetails: shownFor('trapezoid'),
    shapeParallelogramDetails: shownFor('parallelogram'),
    shapeRoundingDetails: { hidden: type === 'path' },
    shapeCornerDetails: { hidden: type === 'path' || type === 'ellipse' },
    shapeVideoContourHint: { hidden: !isFilm },
    shapeScaleStrokeRow: { hidden: isFilm },
    shapeDashRows: { hidden: isFilm },
    shapeSurface: { hidden: isFilm },
  };
}

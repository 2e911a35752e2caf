/** How a shape is painted: the part of its panel that isn't about its form. */
import { clone, definedOnly } from '#core/base/clone.ts';
import { sameJson } from '#core/document/edit-history.ts';
import { GRAPHIC_LOOKS, graphicLook } from '#core/graphics/graphic-looks.ts';
import { normalizeGraphicPaint, PAINT_DEFAULTS } from '#core/graphics/graphic-paint.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeSurfaceStyle, SURFACE_DEFAULTS } from '#core/graphics/surface-style.ts';
import type { ShapeRecord, Surface } from '#core/records/graphics.ts';
import { drawShapeCanvas } from '../../draw/shape-canvas.ts';
import { showControls } from '../../kit/control-states.ts';
import { bindFields, type Fields, type Subject } from '../../kit/fields.ts';
import type { PanelError } from '../../session/panel-error.ts';
import { arrowOptions, lineFields } from './line-fields.ts';
import { bindLookGrid } from './look-grid.ts';
import { bindPaintFields } from './paint-fields.ts';
import { bindPaintLists, type LayeredPaint } from './paint-lists.ts';
import { bindSavedStyles } from './saved-styles.ts';
import { bindSurfaceFields } from './surface-fields.ts';

/** What of a shape belongs to its style. */
const STYLE_KEYS = [
  ...(['fill', 'fillEnabled', 'fillOpacity'] as const),
  ...(['stroke', 'strokeEnabled', 'strokeOpacity', 'strokeWidth', 'strokeStyle', 'strokeDashArray'] as const),
  ...(['strokeDashOffset', 'strokeCap', 'strokeJoin', 'strokeMiterLimit'] as const),
  ...(['paint', 'outlines', 'surface'] as const),
] satisfies (keyof ShapeRecord)[];

/** A border without settings of its own is a solid line with round ends. */
const BARE = pick({} as ShapeRecord, STYLE_KEYS);

/** The rounded card on which a look shows itself. */
const SAMPLE = { type: 'rectangle', width: 160, height: 90, outerRadius: 16, innerRadius: 12 };

type Look = LayeredPaint & Surface;

export interface EditedShape {
  readonly subject: Subject<ShapeRecord>;
  /** The shape that the panel shows. */
  record(): ShapeRecord | null;
  /** The id of its clip. */
  target(): string;
  change(patch: Partial<ShapeRecord>): void | Promise<void>;
  readonly error: PanelError;
}

function pick<T extends object, K extends keyof T>(record: T, keys: readonly K[]): Pick<T, K> {
  return Object.fromEntries(keys.map((key) => [key, record[key]])) as Pick<T, K>;
}

function styleOf(value: unknown): Partial<ShapeRecord> {
  return definedOnly(clone(pick(normalizeShape(value), STYLE_KEYS)));
}

/** The paint, outlines and relief of a shape as one flat record, which is how a text has them. */
function lookOf(shape: Subject<ShapeRecord>): Subject<Look> {
  const read = ({ paint, surface, outlines = [] }: ShapeRecord): Look => ({
    ...normalizeGraphicPaint(paint),
    ...normalizeSurfaceStyle(surface),
    outlines,
  });
  /** Only what differs, so that a shape keeps doing without what it never had. */
  function write(look: Look): ShapeRecord | null {
    const record = shape.record();
    if (!record) return null;
    const parts = {
      paint: pick(look, Object.keys(PAINT_DEFAULTS) as (keyof typeof PAINT_DEFAULTS)[]),
      surface: pick(look, Object.keys(SURFACE_DEFAULTS) as (keyof Surface)[]),
      outlines: look.outlines,
    };
    const before = read(record);
    for (const [key, part] of Object.entries(parts)) {
      const old = key === 'outlines' ? before.outlines : pick(before, Object.keys(part) as (keyof Look)[]);
      if (!sameJson(part, old)) Object.assign(record, { [key]: part });
    }
    return record;
  }
  return {
    record() {
      const record = shape.record();
      return record && read(record);
    },
    preview(look) {
      const record = write(look);
      if (record) shape.preview(record);
    },
    commit(look) {
      const record = write(look);
      return record !== null && shape.commit(record);
    },
    refuse: shape.refuse,
    keep: shape.keep,
  };
}

export function bindShapeAppearance(shape: EditedShape): Fields {
  const { subject, change } = shape;
  /** What a style doesn't have goes. */
  const apply = ({ paint, outlines = [], surface, ...style }: Partial<ShapeRecord>) =>
    change({
      ...style,
      paint: normalizeGraphicPaint(paint),
      outlines,
      surface: normalizeSurfaceStyle(surface),
    });
  bindSavedStyles({
    ...shape,
    prefix: 'shapeLook',
    storageKey: 'vimbrel.shape-styles',
    styleOf,
    apply: (style) => apply({ ...BARE, ...style }),
  });
  const showLooks = bindLookGrid(
    'shapeLooks',
    GRAPHIC_LOOKS,
    (canvas, look) => {
      canvas.width = SAMPLE.width;
      canvas.height = SAMPLE.height;
      drawShapeCanvas(canvas, { ...SAMPLE, ...graphicLook(look) });
    },
    (look) => void apply(graphicLook(look)),
  );
  const look = lookOf(subject);
  const fields = [
    bindFields(subject, lineFields),
    bindPaintFields(look, 'shape'),
    bindPaintLists(look, 'shape'),
    bindSurfaceFields(look, 'shape'),
  ];
  return {
    sync() {
      const record = shape.record();
      if (!record) return;
      showLooks();
      for (const { sync } of fields) sync();
      showControls({ shapeArrowOptions: arrowOptions(record) });
    },
  };
}

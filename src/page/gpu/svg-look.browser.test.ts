/*
 * Draws the same shape twice, once with the compositor and once by letting the browser show its
 * SVG as an image, and measures how far the pixels differ. Both pictures have the stage's size and
 * zoom, so that they can be compared pixel by pixel. Two tables of cases check the export, for
 * looks and for blend modes; the last test goes the other way and checks the outlines read from an
 * SVG. One compositor serves all cases, so its canvas is read right after each render.
 */
import { expect, test } from 'vitest';
import { ARROW_STYLES } from '#core/graphics/shape/arrow-styles.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { SVG_BLEND_MODES, type SvgExportOptions, shapeToSvg } from '#core/graphics/svg/svg-export.ts';
import { shapeFromSvg } from '#core/graphics/svg/svg-shape.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import { inkDifference, painted } from '../draw/testing/pixels.ts';
import { createCompositor } from './compositor.ts';
import { clip } from './test-frames.ts';

const SIZE = { width: 120, height: 90 };
/** Room for arrowheads. */
const MARGIN = 20;
const STAGE = { width: SIZE.width + 2 * MARGIN, height: SIZE.height + 2 * MARGIN };
/** Enlarged, so that soft edges count for little. */
const ZOOM = 3;
/**
 * A stage of 160 by 130 gives 480 by 390 pixels.
 */
const PIXELS = [STAGE.width * ZOOM, STAGE.height * ZOOM] as const;
const compositor = createCompositor(new OffscreenCanvas(...PIXELS));

const blue = { fill: '#4060ff', strokeEnabled: false };
/**
 * Puts the shape a margin away from the stage's corner. The backdrop is added only when `looks`
 * has a `blend` key, since a blend needs something below it; other shapes stand on an empty
 * canvas.
 */
function onStage(shape: ShapeRecord, looks = {}) {
  const node = clip('shape', SIZE, {
    shape,
    shapeSize: SIZE,
    matrix: [1, 0, 0, 1, MARGIN, MARGIN],
    ...looks,
  });
  const backdrop = clip('backdrop', STAGE, {
    shape: normalizeShape({ ...STAGE, ...blue }),
    shapeSize: STAGE,
  });
  compositor.render({ ...STAGE, layers: 'blend' in looks ? [backdrop, node] : [node] }, new Map(), {
    view: { scale: ZOOM, x: 0, y: 0 },
  });
  return painted(...PIXELS, (context) => context.drawImage(compositor.canvas, 0, 0));
}

/** The document as the browser draws it, its view placed on the stage. */
async function inBrowser(text: string) {
  // The text must have a viewBox with four numbers parted by single spaces; without one this
  // throws.
  const [x, y, width, height] = /viewBox="([^"]*)"/.exec(text)![1]!.split(' ').map(Number);
  const image = new Image();
  const size = `width="${width! * ZOOM}" height="${height! * ZOOM}"`;
  // One unit of the viewBox becomes `ZOOM` pixels, so curves are drawn at that size and not
  // enlarged afterwards. The root must have no width or height of its own, as XML refuses an
  // attribute given twice.
  const sized = text.replace('<svg ', `<svg ${size} `);
  image.src = `data:image/svg+xml,${encodeURIComponent(sized)}`;
  await image.decode();
  return painted(...PIXELS, (context) => {
    // A viewBox can begin outside the shape, as with a wide border: one from -6 lands at (20 - 6)
    // * 3 = 42 pixels, which leaves the shape's own origin at 60.
    context.drawImage(image, (MARGIN + x!) * ZOOM, (MARGIN + y!) * ZOOM);
  });
}

/**
 * A five-pointed star in one stroke. It crosses itself and winds twice around its middle, so the
 * even-odd rule leaves a hole there and `nonzero` fills it.
 */
const path = {
  type: 'path',
  paths: [
    [
      [10, 80],
      [60, 10],
      [110, 80],
      [20, 30],
      [100, 30],
    ],
  ],
};
const line = { ...path, closed: false, strokeWidth: 6 };
const gradient = { colorTo: '#ff0000', gradientStops: [{ offset: 0.3, color: '#00ff00' }] };
const points = { gradientFrom: { x: 0.2, y: 0.1 }, gradientTo: { x: 0.6, y: 0.9 } };

test.each<[string, object, SvgExportOptions?]>([
  ['a rectangle', {}],
  ['a wide border', { strokeWidth: 12, fillOpacity: 0.5 }],
  ['a translucent border', { strokeWidth: 12, strokeOpacity: 0.5, fillOpacity: 0.8 }],
  ['round corners', { outerRadius: 20, innerRadius: 14, strokeWidth: 6 }],
  ['corners that are round inside', { innerRadius: 30, strokeWidth: 12 }],
  ['corners that are round outside', { outerRadius: 30, strokeWidth: 16, strokeOpacity: 0.5 }],
  ['corners that are round outside alone', { type: 'cross', outerRadius: 20, strokeWidth: 12 }],
  ['an ellipse', { type: 'ellipse', strokeWidth: 6 }],
  ['a circle in a wider box', { type: 'ellipse', regular: true, strokeEnabled: false }],
  ['a star with round corners', { type: 'star', strokeWidth: 4, outerRadius: 6, innerRadius: 2 }],
  ['a speech bubble', { type: 'speechBubble', strokeWidth: 4, outerRadius: 10, innerRadius: 6 }],
  ['one round corner', { corners: [{ outerRadius: 30 }, null, null, null], strokeEnabled: false }],
  ['a border that leaves nothing', { type: 'rightArrow', strokeWidth: 40 }],
  ['dashes', { strokeStyle: 'dash', strokeWidth: 5, strokeDashOffset: 7 }],
  ['dots', { strokeStyle: 'dot', strokeWidth: 6 }],
  ['dashes of their own', { strokeStyle: 'custom', strokeDashArray: [10, 3, 2], strokeWidth: 4 }],
  ['a path with holes', { ...path, strokeWidth: 4 }],
  ['a path without holes', { ...path, fillRule: 'nonzero', strokeWidth: 4, strokeOpacity: 0.5 }],
  ['an open line', line],
  ['sharp joins', { ...line, strokeJoin: 'miter', strokeMiterLimit: 10, strokeOpacity: 0.5 }],
  ['a dashed line', { ...line, strokeStyle: 'dash', strokeCap: 'butt' }],
  ['a gradient', { paint: { ...gradient, gradientAngle: 30 } }],
  ['a gradient between points', { paint: { ...gradient, ...points } }],
  ['a radial gradient', { paint: { ...gradient, gradientType: 'radial' } }],
  ['a radial gradient from a point', { paint: { ...gradient, ...points, gradientType: 'radial' } }],
  ...ARROW_STYLES.slice(1).map((style): [string, object, SvgExportOptions] => [
    `an arrow with ${style}`,
    {
      ...line,
      strokeWidth: 4,
      startArrow: { type: style, scale: 0.8 },
      endArrow: style,
    },
    { arrowVector: true },
  ]),
])('a browser shows %s of an exported file as the editor does', async (_, looks, options) => {
  // The looks come last, so that a case can replace the defaults.
  const shape = normalizeShape({ ...SIZE, stroke: '#203040', ...looks });
  expect(inkDifference(onStage(shape), await inBrowser(shapeToSvg(shape, options)))).toBeLessThan(0.035);
});

test.each([...SVG_BLEND_MODES])(
  'a browser blends an exported file by %s as the editor does',
  async (blend) => {
    const shape = normalizeShape({ ...SIZE, strokeEnabled: false, fill: '#c08040', fillOpacity: 0.8 });
    const { width, height } = STAGE;
    // Covers the whole stage, from -20 to 140 across, in the backdrop's blue.
    const below = `<rect x="${-MARGIN}" y="${-MARGIN}" width="${width}" height="${height}" fill="${blue.fill}"/>`;
    // The view grows to the stage, or it would cut the backdrop off. The backdrop goes in after
    // the first line break, which has to follow the root's opening tag, so that it lies below the
    // shape.
    const text = shapeToSvg(shape, { blend })
      .replace(/viewBox="[^"]*"/, `viewBox="${-MARGIN} ${-MARGIN} ${width} ${height}"`)
      .replace('\n', `\n${below}\n`);
    expect(inkDifference(onStage(shape, { blend }), await inBrowser(text))).toBeLessThan(0.01);
  },
);

test('an imported drawing has the outlines that a browser shows', async () => {
  const { width, height } = SIZE;
  // Packs in shorthand that a reader of paths must get right: in `1130 5` the arc's two flags run
  // into its end point, 30 and 5, and `m35 0` after `z` counts from the start of the closed part,
  // which gives 40 and 5.
  const text = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-5 -5 ${width} ${height}">
    <defs><path id="leaf" d="M0 0Q10-15 20 0T0 0z"/></defs>
    <path d="M5 5h20v10l-10 5H5zm35 0c10 0 10 20 0 20s-10-20 0-20M55 15a8 12 30 1130 5L60 25"/>
    <g transform="translate(5 40) rotate(10)">
      <rect width="30" height="20" rx="6" transform="skewX(15)"/><ellipse cx="55" cy="12" rx="12" ry="8"/>
      <use href="#leaf" x="75" y="10" transform="scale(1.1 .9)"/><polygon points="5 25 30,25 15,38"/>
    </g>
  </svg>`;
  const { paths, fillRule } = shapeFromSvg(text, { maxWidth: width, maxHeight: height });
  // Black without a border is how SVG paints elements that set neither fill nor stroke.
  const shape = normalizeShape({
    ...SIZE,
    type: 'path',
    paths,
    fillRule,
    fill: '#000000',
    strokeEnabled: false,
  });
  // Moves the origin of the view to 0 and the drawing by 5 to match, which shows the same picture
  // but lets `inBrowser` place it exactly at the margin, where the shape is.
  const seen = text
    .replace(/viewBox="[^"]*"/, `viewBox="0 0 ${width} ${height}"`)
    .replace('<defs>', '<g transform="translate(5 5)"><defs>');
  expect(inkDifference(onStage(shape), await inBrowser(seen.replace('</svg>', '</g></svg>')))).toBeLessThan(
    0.035,
  );
});

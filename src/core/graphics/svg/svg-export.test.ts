/*
 * Checks the SVG text that `shapeToSvg` writes, which shapes `svgNeedsRaster` says need a picture,
 * and which inputs are refused. Much of the markup is compared as literal text, so the order of
 * attributes, the line breaks and the form of numbers all count as behaviour here. A few small
 * records are shared and spread into variants, so that a test names just what differs from them.
 * The first group looks at output, and the two tables after it run one check for each row.
 */
import { describe, expect, it } from 'vitest';
import { parseXml } from '../../formats/xml.ts';
import { normalizeShape } from '../shape/shapes.ts';
import {
  rasterFingerprint,
  SVG_BLEND_MODES,
  type SvgExportOptions,
  shapeToSvg,
  svgNeedsRaster,
} from './svg-export.ts';

const png = 'data:image/png;base64,AAAA';
/**
 * Without a border the markup needs no clip path and no second use of the outline, which keeps the
 * expected text short. Type and size are left to the defaults, a rectangle of 400 by 300.
 */
const plain = { fill: '#76a9ff', strokeEnabled: false };
const settings = /^도형 설정 오류$/;
/**
 * Tied to the start of the message only, so its end may vary. Pictures that are markup or come
 * from elsewhere are refused with this same message, not just those that are too long.
 */
const size = /^도형이 너무 커서/;
/**
 * The coordinates test rounding to three decimals: 12.3456 becomes 12.346, and -0.0004 must be
 * written as 0 and not as -0.
 */
const line = {
  type: 'path',
  closed: false,
  paths: [
    [
      [0, 0.0004],
      [400, -0.0004],
      [12.3456, 300],
    ],
  ],
};

describe('an exported shape', () => {
  it('is its outline and its colours, line by line', () => {
    const d = 'M 0 0 L 400 0 L 400 300 L 0 300 Z';
    expect(shapeToSvg(plain)).toBe(
      [
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 300">',
        `<g fill="#76a9ff" fill-opacity="1"><path d="${d}"/></g>`,
        '</svg>',
      ].join('\n'),
    );
    // The default border is written with a width of 4 and clipped to the outline, so only its
    // inner half of 2 shows. The offset of 3 is written although there is no dash pattern.
    const lines = shapeToSvg({ ...plain, strokeEnabled: true, strokeDashOffset: 3 }).split('\n');
    expect(lines.slice(1, -1)).toEqual([
      `<defs><clipPath id="vimbrel-clip"><path d="${d}"/></clipPath></defs>`,
      `<g fill="#76a9ff" fill-opacity="1"><path d="${d}" id="vimbrel-shape"/></g>`,
      '<use href="#vimbrel-shape" fill="none" stroke="#ffffff" stroke-width="4" stroke-opacity="1"' +
        ' stroke-linejoin="round" stroke-dashoffset="3" clip-path="url(#vimbrel-clip)"/>',
    ]);
  });

  it('writes short numbers and open lines', () => {
    // An open line has no inside to clip to, so its width stays 1.5 and isn't doubled, and the
    // path carries the stroke itself.
    const [, path] = shapeToSvg({
      ...line,
      strokeStyle: 'dash',
      strokeDashOffset: 1,
      strokeWidth: 1.5,
    }).split('\n');
    expect(path).toBe(
      '<path d="M 0 0 L 400 0 L 12.346 300" fill="none" fill-rule="evenodd" stroke="#ffffff" stroke-width="1.5"' +
        ' stroke-opacity="1" stroke-linejoin="round" stroke-linecap="round" stroke-dasharray="6 3" stroke-dashoffset="1"/>',
    );
    // Unlike the closed shape above, an open line without a dash pattern drops its offset.
    expect(shapeToSvg({ ...line, strokeDashOffset: 1 })).not.toContain('stroke-dash');
    expect(shapeToSvg({ ...line, strokeEnabled: false })).not.toContain('stroke');
  });

  it('draws an ellipse as two half arcs', () => {
    // An arc that ends where it starts draws nothing, so a whole ellipse takes two halves, here
    // with radii 200 and 150 in the box of 400 by 300.
    expect(shapeToSvg({ ...plain, type: 'ellipse' })).toContain(
      'd="M 0 150 A 200 150 0 1 0 400 150 A 200 150 0 1 0 0 150 Z"',
    );
  });

  it('is all border where its border is too wide for a part of it, as on the canvas', () => {
    const bordered = { type: 'rightArrow', stroke: '#0000ff', strokeOpacity: 0.5 };
    // At a width of 33 the fill and its gradient give way to a single area in the border's colour
    // and opacity. At 30, below, the border is still a stroke, written at twice its width.
    const lines = shapeToSvg({ ...bordered, strokeWidth: 33, paint: { colorTo: '#ffffff' } }).split('\n');
    expect(lines).toHaveLength(3);
    expect(lines[1]).toMatch(/^<g fill="#0000ff" fill-opacity="0.5"><path d="[^"]+"\/><\/g>$/);
    expect(shapeToSvg({ ...bordered, strokeWidth: 30 })).toContain('stroke-width="60"');
  });

  it('groups its drawing for a blend mode', () => {
    const lines = shapeToSvg(plain, { blend: 'colorDodge' }).split('\n');
    expect([lines[1], lines.at(-2)]).toEqual(['<g style="mix-blend-mode:color-dodge">', '</g>']);
    // The normal mode must add no group at all, so the text equals that of a call without options.
    expect(shapeToSvg(plain, { blend: 'normal' })).toBe(shapeToSvg(plain));
    expect(SVG_BLEND_MODES).toHaveLength(11);
  });

  it('holds a picture over its invisible outline', () => {
    const look = { ...plain, paint: { texture: 'grid' } };
    // The outline stays in the document at opacity 0, and the picture is drawn over it. Without
    // bounds the picture takes the shape's own box.
    expect(shapeToSvg(look, { rasterSrc: png }).split('\n')[1]).toBe(
      `<path d="M 0 0 L 400 0 L 400 300 L 0 300 Z" opacity="0"/><image href="${png}" width="400" height="300"/>`,
    );
  });

  it('carries an arrow’s record, with what its picture covers and its fingerprint', () => {
    // The picture reaches from -5 to 415 and so covers the whole box of 0 to 400; the view box
    // then follows the picture and not the shape.
    const rasterBounds = { x: -5, y: 0, width: 420, height: 300 };
    const root = parseXml(shapeToSvg({ ...line, endArrow: 'mark' }, { rasterSrc: png, rasterBounds }));
    expect(root.attributes.get('viewBox')).toBe('-5 0 420 300');
    // The attribute is JSON in URI encoding. It holds the normalized record, not the one passed
    // in, so defaults are part of what is compared.
    expect(JSON.parse(decodeURIComponent(root.attributes.get('data-vimbrel-shape')!))).toEqual({
      shape: normalizeShape({ ...line, endArrow: 'mark' }),
      bounds: rasterBounds,
      fingerprint: rasterFingerprint(png),
    });
    // The published values of the hash.
    expect([rasterFingerprint(''), rasterFingerprint('a')]).toEqual(['811c9dc5', 'e40c292c']);
  });
});

// Several rows come in pairs, in which the same feature is once in effect and once off, hidden or
// without the border it belongs to: only what would be drawn may call for a picture.
it.each([
  ['a plain shape', plain, false],
  ['a linear gradient', { paint: { colorTo: '#000000' } }, false],
  ['an angular gradient', { paint: { colorTo: '#000000', gradientType: 'angular' } }, true],
  [
    'an angular gradient that is off',
    { fillEnabled: false, paint: { colorTo: '#000000', gradientType: 'angular' } },
    false,
  ],
  ['a fill layer', { paint: { fills: [{}] } }, true],
  ['a hidden fill layer', { paint: { fills: [{ visible: false }] } }, false],
  ['outlines', { outlines: [{ color: '#000000', width: 1, gap: 0, opacity: 1 }] }, true],
  [
    'outlines without a border',
    { strokeEnabled: false, outlines: [{ color: '#000000', width: 1, gap: 0, opacity: 1 }] },
    false,
  ],
  ['a bevel', { surface: { bevelSize: 1 } }, true],
  ['an open line with a texture', { ...line, paint: { texture: 'grid' } }, false],
  ['an arrow', { ...line, startArrow: 'mark' }, true],
])('%s is beyond plain SVG: %s', (_, shape, needed) => {
  expect(svgNeedsRaster(shape)).toBe(needed);
});

const arrow = { ...line, endArrow: 'mark' };
/**
 * Runs from -1e7 to 1e7 and so does cover the shape's box, which leaves the distance as the reason
 * for refusal.
 */
const far = { x: -1e7, y: 0, width: 2e7, height: 300 };
// Each row should break one rule only, so that its message can't come from another check. An empty
// record stands for the default shape, whose border is what the mask row relies on; `plain`
// switches that border off. The picture beyond 8 MiB passes the limit by just the length of `png`.
it.each<[string, object, SvgExportOptions, RegExp]>([
  ['a texture without a picture', { paint: { texture: 'grid' } }, {}, settings],
  ['a blend mode that SVG lacks', plain, { blend: 'add' }, /^알 수 없는 합성 방식$/],
  [
    'a picture that misses the box',
    plain,
    { rasterSrc: png, rasterBounds: { x: 1, y: 0, width: 400, height: 300 } },
    settings,
  ],
  ['bounds of nothing', plain, { rasterBounds: { x: 0, y: 0, width: 400, height: 300 } }, settings],
  ['a picture from far away', plain, { rasterSrc: png, rasterBounds: far }, settings],
  ['lines for a shape without heads', line, { arrowVector: true }, settings],
  ['lines and a picture', arrow, { arrowVector: true, rasterSrc: png }, settings],
  ['an arrow that can’t be seen', { ...arrow, strokeOpacity: 0 }, { arrowVector: true }, settings],
  ['a picture that is markup', plain, { rasterSrc: `${png}"/><script/>` }, size],
  ['a picture from elsewhere', plain, { rasterSrc: 'http://example.com/a.png' }, size],
  ['a picture beyond 8 MiB', plain, { rasterSrc: png + 'A'.repeat(8 * 1024 * 1024) }, size],
  ['a mask over a border', {}, { maskSrc: png }, settings],
  ['a mask over an open line', { ...line, strokeEnabled: false }, { maskSrc: png }, settings],
  ['a mask that is markup', plain, { maskSrc: `${png}"` }, settings],
  ['a window without a mask', plain, { paintUv: [0, 0, 1, 1] }, settings],
  ['an empty window', plain, { maskSrc: png, paintUv: [0, 0, 0, 1] }, settings],
])('refuses %s', (_, shape, options, message) => {
  // The message is matched too, as an error of another kind, such as a TypeError, would otherwise
  // pass for a refusal.
  expect(() => shapeToSvg(shape, options)).toThrow(message);
});

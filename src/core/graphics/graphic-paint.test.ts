/*
 * Exercises paint and surface normalizing together with the gradient geometry, the listing and
 * rewriting of picture sources, and the ready-made materials. Most cases pass loose input through
 * a normalizer and then check the completed record or the pixels computed from it. Refusals are
 * recognised by their Korean message, so a change to that source text breaks them. The last case
 * ties the modules together by sending each material through the text normalizer.
 */
import { describe, expect, it } from 'vitest';
import { GRAPHIC_LOOKS, textGraphicLook } from './graphic-looks.ts';
import { graphicGradient, mapGraphicSources, normalizeGraphicPaint, paintSources } from './graphic-paint.ts';
import { normalizeSurfaceStyle, styleShadow, surfaceInnerShadows } from './surface-style.ts';
import { normalizeText } from './text/text.ts';

/**
 * Only the source varies, so a refused row can fail on nothing but the source check.
 */
const image = (src: string) => ({ fills: [{ type: 'image', src }] });

describe('paint', () => {
  it('is completed, and stays as it is when completed again', () => {
    // The unknown `label` and `z` and the swapped order of `to` and `from` show that the result is
    // built field by field and not copied from the input.
    const paint = normalizeGraphicPaint({
      label: 1,
      colorTo: '#ABCDEF',
      fills: [
        { to: { y: 1, x: 2 }, from: { x: 0, y: 0, z: 1 }, id: 'a' },
        { type: 'image', src: 'asset/a.png' },
      ],
    });
    expect(paint.fills[0]).toEqual({
      type: 'solid',
      color: '#ffffff',
      colorTo: '#000000',
      angle: 90,
      opacity: 1,
      visible: true,
      blendMode: 'normal',
      id: 'a',
      from: { x: 0, y: 0 },
      to: { x: 2, y: 1 },
    });
    // An image fill starts at angle 0, where the colour fill above got 90.
    expect(paint.fills[1]).toMatchObject({ angle: 0, mode: 'cover', align: 'center', interlaceAxis: 'x' });
    // Comparing the JSON text also catches a changed order of keys, which `toEqual` would let
    // pass.
    expect(JSON.stringify(normalizeGraphicPaint(paint))).toBe(JSON.stringify(paint));
    expect(paint).not.toHaveProperty('label');
  });

  // Each row breaks one rule, several just past the limit: 3.01 where a point may reach 3, nine
  // fills where eight fit, a scale of 0.2 below 0.25. The drive letter in `C:` is read as an
  // address scheme and refused as an unknown one.
  it.each([
    [{ colorTo: '#abc' }],
    [{ gradientFrom: { x: 0, y: 0 } }],
    [{ gradientFrom: { x: 0, y: 0 }, gradientTo: { x: 3.01, y: 0 } }],
    [
      {
        gradientStops: [
          { offset: 0.5, color: '#000000' },
          { offset: 0.5, color: '#000000' },
        ],
      },
    ],
    [{ fills: Array(9).fill({}) }],
    [{ fills: [{ id: 'a' }, { id: 'a' }] }],
    [{ textureScale: 0.2 }],
    [image('javascript:alert(1)')],
    [image('file:///etc/passwd')],
    [image('C:\\picture.png')],
    [image('data:image/gif;base64,AAAA')],
    [image('a\nb.png')],
  ])('refuses %j', (value) => {
    expect(() => normalizeGraphicPaint(value)).toThrow('채우기 설정 오류');
  });

  // Scheme and encoding match in either case, yet the source comes back exactly as written.
  it('takes pictures of the project, of the web and of the page', () => {
    const data = ['DATA:image/webp;BASE64,AAAA', 'data:image/svg+xml;base64,AAAA'];
    for (const src of ['asset/a b.png', 'https://example.org/a', 'blob:x', ...data]) {
      expect(normalizeGraphicPaint(image(src)).fills[0]).toMatchObject({ src });
    }
  });

  // This message comes from normalizeBlend, which runs before the general fill check. Names are
  // case-sensitive.
  it('names an unknown blend mode', () => {
    expect(() => normalizeGraphicPaint({ fills: [{ blendMode: 'Multiply' }] })).toThrow(
      '알 수 없는 합성 방식',
    );
  });

  it('spans gradients from corner to corner, and round ones without stretching them', () => {
    const gradient = (paint: object, width: number, height: number) =>
      graphicGradient(normalizeGraphicPaint({ colorTo: '#000000', ...paint }), '#ffffff', width, height);
    expect(gradient({ gradientAngle: 0 }, 200, 100)).toMatchObject({
      from: { x: 0, y: 50 },
      to: { x: 200, y: 50 },
    });
    // At 45 degrees the reach is (0.7071 × 200 + 0.7071 × 100) / 2 = 106.07 to each side, so
    // 212.13 in all.
    const diagonal = gradient({ gradientAngle: 45 }, 200, 100);
    expect(Math.hypot(diagonal.to.x - diagonal.from.x, diagonal.to.y - diagonal.from.y)).toBeCloseTo(
      212.13,
      2,
    );
    // Half the diagonal of this box is about 0.71, so the minimum radius of 1 applies: 0.5 + 1 =
    // 1.5.
    expect(gradient({ gradientType: 'radial' }, 1, 1).to).toEqual({ x: 1.5, y: 0.5 });
  });

  it('lists and rewrites its pictures without touching the record', () => {
    const text = normalizeText({
      content: 'a',
      label: { icon: 'icon.png' },
      fills: [{ type: 'image', src: 'a.png', visible: false }, {}],
    });
    // The hidden picture is listed too, while the empty fill has become a solid one and has no
    // source.
    expect(paintSources(text)).toEqual(['a.png', 'icon.png']);
    const mapped = mapGraphicSources({ text }, (src) => `new/${src}`);
    expect(paintSources(mapped.text)).toEqual(['new/a.png', 'new/icon.png']);
    expect(paintSources(text)).toEqual(['a.png', 'icon.png']);
  });
});

describe('surface relief', () => {
  const shadow = { color: '#112233', blur: 4, offsetX: 1, offsetY: 2, opacity: 0.5 };

  it('stores only what departs from an inner shadow’s defaults, and keeps a single one single', () => {
    const plain = normalizeSurfaceStyle({
      innerShadow: { ...shadow, spread: 0, visible: true, blendMode: 'normal' },
    });
    expect(plain.innerShadow).toEqual(shadow);
    // An empty list is refused, and so is a shadow that lacks its opacity.
    expect(() => normalizeSurfaceStyle({ innerShadow: [] })).toThrow('표면 설정 오류');
    expect(() => normalizeSurfaceStyle({ innerShadow: { ...shadow, opacity: undefined } })).toThrow(
      '표면 설정 오류',
    );
  });

  it('lights a bevel from its angle and turns an embossing round', () => {
    // The hidden shadow must add nothing, which is why only the bevel's light and shade remain.
    const bevel = normalizeSurfaceStyle({ bevelSize: 2, innerShadow: [{ ...shadow, visible: false }] });
    const [light, shade, ...rest] = surfaceInnerShadows(bevel);
    expect(rest).toEqual([]);
    expect(light).toMatchObject({ color: '#ffffffa6', blur: 0 });
    // A size of 2 at 45 degrees gives 2 × 0.7071 = √2 on both axes; the shade is its mirror image.
    expect([light!.x, light!.y]).toEqual([expect.closeTo(Math.SQRT2, 6), expect.closeTo(Math.SQRT2, 6)]);
    expect(shade).toMatchObject({ x: -light!.x, y: -light!.y, color: '#000000a6' });
    expect(surfaceInnerShadows({ ...bevel, bevelMode: 'emboss' })[0]!.x).toBeCloseTo(-Math.SQRT2, 6);
  });

  it('scales shadows to the picture', () => {
    const surface = normalizeSurfaceStyle({ innerShadow: { ...shadow, spread: 3, blendMode: 'add' } });
    expect(styleShadow(shadow).color).toBe('#11223380');
    // The factors are 2 across and 4 down: x is 1 × 2 and y is 2 × 4, while blur and spread are
    // doubled like x. An opacity of 0.5 is written as the alpha byte 80, and `add` becomes the
    // canvas name `lighter`.
    expect(surfaceInnerShadows(surface, 2, 4)).toEqual([
      { x: 2, y: 8, blur: 8, spread: 6, color: '#11223380', blendMode: 'lighter' },
    ]);
  });

  it('makes valid word art of every material', () => {
    for (const look of GRAPHIC_LOOKS) {
      const { patch } = textGraphicLook(look);
      // The normalizer must hand back each value of the patch unchanged, so a new material with a
      // value out of range fails here.
      expect(normalizeText({ ...patch, content: 'a' })).toMatchObject(patch);
    }
  });
});

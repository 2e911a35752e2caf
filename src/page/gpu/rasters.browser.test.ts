/*
 * Checks which canvas and which node come back for texts, shapes and painted masks. Canvases are
 * compared by identity with `toBe`, because textures are uploaded by the object, so an equal but
 * new canvas would count as a change. Where reuse matters, one set of rasters goes through a
 * series of calls; where only sizes or places matter, a fresh set is made. The arrow tests follow
 * the node, whose boxes or window must fit a picture that reaches out of the shape's box.
 */
import { describe, expect, it } from 'vitest';
import { identity, type Matrix } from '#core/base/matrix.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Matrix3 } from '#core/records/effects.ts';
import { createRasters } from './rasters.ts';

const box = { x: 10, y: 20, width: 200, height: 100 };
const clip = (looks: Partial<SceneLayer>): SceneLayer => ({
  id: 'a',
  width: 220,
  height: 140,
  matrix: identity(),
  content: box,
  region: box,
  opacity: 1,
  warps: [],
  ...looks,
});
const zoom = (scale: number): Matrix => [scale, 0, 0, scale, 0, 0];

describe('rasters', () => {
  it('stay the same canvas until something about them changes', () => {
    const rasters = createRasters(8192);
    const text = normalizeText({ content: '하나 둘', reveal: 'words' });
    const first = rasters.text(clip({ text, textWords: 1 }), 'a', 1280);
    // A copy of the text will do, as the key holds its JSON and not the object.
    expect(rasters.text(clip({ text: { ...text }, textWords: 1 }), 'a', 1280)).toBe(first);
    expect(rasters.text(clip({ text, textWords: 2 }), 'a', 1280)).not.toBe(first);
    const shape = clip({ shape: normalizeShape({ width: 200, height: 100 }), shapeSize: box });
    const drawn = rasters.shape(shape, zoom(1)).canvas;
    expect([drawn.width, drawn.height]).toEqual([448, 224]);
    // This zoom ends at the same raster size, so the key is equal.
    expect(rasters.shape(shape, zoom(1.05)).canvas).toBe(drawn);
    // An id that is new to the shelf still finds a raster of any other id with an equal key.
    expect(rasters.shape({ ...shape, id: 'copy' }, zoom(1)).canvas).toBe(drawn);
    expect(rasters.shape(shape, zoom(2)).canvas).not.toBe(drawn);
    // A window of half the width doubles the whole shape: 200 / 0.5 is 400 output pixels across,
    // before rounding to a raster size.
    expect(rasters.shape(clip({ ...shape, uv: [0, 0, 0.5, 1] }), zoom(1)).canvas.width).toBe(832);
  });

  it('have as many pixels down as across for a closed shape: its pictures and patterns keep their form', () => {
    for (const scale of [0.3, 1, 2.7]) {
      const shapeSize = { width: 200, height: 15 };
      const flat = clip({ shape: normalizeShape(shapeSize), shapeSize, content: { ...box, height: 15 } });
      const { width, height } = createRasters(8192).shape(flat, zoom(scale)).canvas;
      expect(width / 200, `zoom ${scale}`).toBeCloseTo(height / 15, 1);
    }
  });

  it('draw painted masks at the size of the pass, within limits', () => {
    const rasters = createRasters(8192);
    const node = clip({ brushMask: { base: 'full', strokes: [] } });
    // 4096 × 4096 is four times the most pixels a mask may have, so each side shrinks by √(1/4) to
    // 2048.
    const mask = rasters.brushMask(node, 4096, 4096);
    expect([mask.width, mask.height]).toEqual([2048, 2048]);
    expect(rasters.brushMask(node, 4096, 4096)).toBe(mask);
    rasters.forget(new Set(['a']));
    expect(rasters.brushMask(node, 4096, 4096)).toBe(mask);
    rasters.forget(new Set(['b']));
    expect(rasters.brushMask(node, 4096, 4096)).not.toBe(mask);
  });
});

describe('an arrow', () => {
  const shape = normalizeShape({
    type: 'path',
    closed: false,
    width: 100,
    height: 100,
    strokeWidth: 10,
    paths: [
      [
        [0, 50],
        [100, 50],
      ],
    ],
    endArrow: 'circle',
  });
  const arrow = clip({ shape, shapeSize: { width: 100, height: 50 } });

  it('widens its node by what reaches out of the box', () => {
    // The box is twice the layout size, so bounds that begin at -12 put the content at 10 - 2 × 12
    // = -14.
    const { canvas, node } = createRasters(8192).shape(arrow, zoom(1));
    // In layout pixels the head reaches 20 past the end, plus half a stroke and its margin.
    expect(node.content).toEqual({
      x: -14,
      y: expect.any(Number),
      width: 2 * 144,
      height: expect.any(Number),
    });
    expect(node.region).toEqual(node.content);
    expect(canvas.width / canvas.height).toBeCloseTo(node.content.width / node.content.height, 1);
    const warped = createRasters(8192).shape({ ...arrow, warps: [{ scale: 20 } as never] }, zoom(1)).node;
    expect(warped.fieldRegion).toEqual(box);
    expect(warped.region.x).toBe(-14 - 12);
  });

  it('keeps a camera window in its place', () => {
    const { uv } = createRasters(8192).shape({ ...arrow, uv: [0.5, 0, 0.5, 1] }, zoom(1)).node;
    // The window starts at layout pixel 50, which is 62 pixels into a picture that begins at -12
    // and is 144 wide.
    expect(uv![0]).toBeCloseTo((50 + 12) / 144);
    expect(uv![2]).toBeCloseTo(50 / 144);
  });

  it('is cut off where its head reaches over the horizon of a corner pin', () => {
    const pinned = (h: Matrix3) =>
      createRasters(8192).shape({ ...arrow, homography: { h, inv: h } }, zoom(1)).node;
    const whole = pinned([1, 0, 0, 0, 1, 0, 0, 0, 1]);
    // Depth is 1 - x / 230, and the whole picture would end at 274. The box's edge at 210 has a
    // depth of 20 / 230; a hundredth of that is left at 229.8, where the content is cut.
    const { content, uv } = pinned([1, 0, 0, 0, 1, 0, -1 / 230, 0, 1]);
    const right = content.x + content.width;
    expect(right).toBeGreaterThan(box.x + box.width);
    expect(right).toBeLessThan(230);
    // The part that stays shows the same of the picture.
    expect(whole.content.x + uv![0] * whole.content.width).toBeCloseTo(content.x);
    expect(uv![2] * whole.content.width).toBeCloseTo(content.width);
  });
});

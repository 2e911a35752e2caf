/*
 * Checks how a clip's blurs, shadow and lights are carried from stage pixels into its shape's own
 * pixels, and how large a picture must be to hold them. One builder supplies an untransformed
 * layer, and each case overrides only what it tests. Looks are either resolved from a matrix or
 * handed straight to the extent, so the two steps are tested apart.
 */
import { describe, expect, it } from 'vitest';
import type { Matrix } from '../base/matrix.ts';
import { cornerHomography } from '../effects/warp/corner-pin.ts';
import { shapeExtent, shapeLooks } from './shape-pixels.ts';
import type { SceneLayer } from './types.ts';

const shape = { width: 100, height: 50 };
const content = { x: 0, y: 0, width: 100, height: 50 };
/**
 * Content and shape are the same size here, so one stage pixel is one shape pixel unless the
 * matrix scales.
 */
const node = (looks: Partial<SceneLayer>): SceneLayer => ({
  id: 'a',
  ...shape,
  matrix: [1, 0, 0, 1, 0, 0],
  content,
  region: content,
  opacity: 1,
  warps: [],
  ...looks,
});
const quarterTurn: Matrix = [0, 1, -1, 0, 30, 7];
const shadow = { rgb: [0, 0, 0], opacity: 1, blur: 8, x: 20, y: 0, size: 1 } as const;
const noLooks = { scale: 1, blurs: [] };

describe('looks in the pixels of a shape', () => {
  it('turn against the clip', () => {
    const looks = shapeLooks(node({ matrix: quarterTurn, shadow: { ...shadow, rgb: [0, 0, 0] } }), shape);
    expect([looks.shadow!.x, looks.shadow!.y].map(Math.round)).toEqual([0, -20]);
    const blurs = [{ amount: 4, mode: 'directional' as const, angle: 0 }];
    const eighth = Math.SQRT1_2;
    const turned = shapeLooks(node({ matrix: [eighth, eighth, -eighth, eighth, 0, 0], blurs }), shape);
    // The clip is turned clockwise, so what runs level on the canvas rises along the shape.
    expect(turned.blurs[0]!.angle).toBeCloseTo(45);
  });

  it('shrink with what the clip enlarges, about the same places', () => {
    const blurs = [{ amount: 4, x: 30, y: 17, radius: 10, feather: 20 }];
    // The matrix doubles lengths, so the scale is 0.5. The centre lies (0, 10) from the
    // translation (30, 7), and the inverse turn makes that (5, 0).
    const looks = shapeLooks(node({ matrix: [0, 2, -2, 0, 30, 7], blurs }), shape);
    expect(looks.blurs[0]).toMatchObject({ amount: 2, x: 5, y: 0, radius: 5, feather: 10 });
  });
});

describe('what a shape covers with its looks', () => {
  it('is never less than its box', () => {
    const small = { x: 10, y: 10, width: 20, height: 20 };
    expect(shapeExtent(node({}), shape, small, noLooks)).toEqual({ x: 0, y: 0, ...shape });
  });

  it('grows by blurs, lights and the shadow', () => {
    const blurs = [{ amount: 2 }, { amount: 0 }];
    // Amount 2 reaches ceil(3 * 2) + 2 = 8, and the lights add 3. The zero blur is dropped, else
    // its fixed 2 would count.
    expect(shapeExtent(node({}), shape, content, { ...noLooks, blurs }, 3)).toEqual({
      x: -11,
      y: -11,
      width: 122,
      height: 72,
    });
    const doubled = { ...shadow, rgb: [0, 0, 0] as [number, number, number], size: 2 };
    // Twice the box and twice the soft edge of 14, moved by 20.
    expect(shapeExtent(node({}), shape, content, { ...noLooks, shadow: doubled })).toEqual({
      x: -58,
      y: -53,
      width: 256,
      height: 156,
    });
  });

  it('follows the corners of a pinned picture', () => {
    const homography = cornerHomography(content, { tl: [-0.5, 0] });
    expect(shapeExtent(node({ homography }), shape, content, noLooks)).toMatchObject({ x: -50, width: 150 });
  });
});

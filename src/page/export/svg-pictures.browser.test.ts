/*
 * Compares what the SVG export makes of special shapes with what is known to be on the stage. For
 * an arrow with looks, one scene is drawn by the compositor and again from the picture that
 * svgArrowAppearance gives, placed by the matrix of its scene layer, and the two must agree. For a
 * shape that follows a source, svgContourShape traces a painted picture or a film encoded on the
 * spot, and the points are held against known edges. Both groups build small projects whose layer
 * order matters, since the helpers pick the layer under test by its index.
 */
import { describe, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { DEFAULT_LIGHT } from '#core/effects/looks/light.ts';
import { DEFAULT_SHADOW } from '#core/effects/looks/shadow.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { sceneLayerAt } from '#core/frame/scene-tree.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { setLocale } from '#core/language/i18n.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { contextOf } from '../draw/canvas.ts';
import { inkBox, inkDifference, painted } from '../draw/testing/pixels.ts';
import { closeCompositor, createCompositor } from '../gpu/compositor.ts';
import { runWithFiles } from '../media/engine.ts';
import { svgAppearancePixelRatio, svgArrowAppearance } from './svg-arrow-appearance.ts';
import { type ContourCallbacks, svgContourShape } from './svg-contour.ts';

// The refusals below are matched by their Korean text, so the language has to be set before any of
// them is thrown.
setLocale('ko');

const STAGE = { width: 400, height: 300 };
const range = (effect: Partial<Effect>): EffectSegment =>
  ({ id: 'range', start: 0, end: null, effect, enabled: true }) as EffectSegment;

describe('an arrow beyond plain lines', () => {
  // A line along the middle of a box of 100 by 60, with a head at its end. Shadows, blurs and the
  // head can reach beyond that box, which is why the bounds of a look are asked for and not
  // assumed.
  const shape = normalizeShape({
    type: 'path',
    width: 100,
    height: 60,
    closed: false,
    paths: [
      [
        [0, 30],
        [100, 30],
      ],
    ],
    endArrow: 'triangle',
    strokeWidth: 8,
  });
  // The arrow has to stay the first layer, as appearance() reads layers[0]. The looks are spread
  // last and so can replace the placement too, which the stretched case relies on. A groupId in
  // them also adds the group of that id, turned by 90 degrees and scaled by 0.8.
  const arrow = (looks: Partial<Layer>): Project => {
    const placement = { x: 10, y: -20, scale: 0.5, rotation: 30 };
    const clip = testClip('arrow', { shape, dimensions: { width: 100, height: 60 }, placement, ...looks });
    if (!looks.groupId) return testProject([clip], STAGE);
    const turned = { x: 0, y: 0, scale: 0.8, rotation: 90 };
    const group = testClip(looks.groupId, { group: true, dimensions: STAGE, placement: turned });
    return testProject([clip, group], STAGE);
  };
  const FRAME = 20;
  const appearance = (project: Project) => svgArrowAppearance(project.layers[0]!, project, FRAME);

  test.each<[string, Partial<Layer>]>([
    ['a blur', { effects: [range({ preset: 'blur', blurFrom: 4, blurTo: 4 })] }],
    [
      'a blur in one direction',
      { effects: [range({ preset: 'blur', blurFrom: 8, blurTo: 8, blurMode: 'directional', blurAngle: 0 })] },
    ],
    ['a shadow', { shadow: { ...DEFAULT_SHADOW, distance: 20, blur: 6 } }],
    [
      'a shadow in a turned group',
      { groupId: 'group', shadow: { ...DEFAULT_SHADOW, distance: 20, blur: 6 } },
    ],
    ['a light', { effects: [range({ preset: 'light', light: { ...DEFAULT_LIGHT, rim: 1, shade: 1 } })] }],
    ['a pinned corner', { corners: { tl: [0, 0], tr: [0.1, 0.3], br: [0, 0], bl: [0, 0] } }],
    ['waves', { effects: [range({ preset: 'wobble-v2' })] }],
  ])('looks with %s as it does on the canvas', (_, looks) => {
    const project = arrow(looks);
    const scene = sceneFrame(project, FRAME);
    const canvas = document.createElement('canvas');
    Object.assign(canvas, STAGE);
    const compositor = createCompositor(canvas);
    // The scene holds nothing but a shape and perhaps its group, so the map of frame sources can
    // be empty.
    compositor.render(scene, new Map());
    // Copied into a 2D canvas right after rendering and before the compositor is closed, so that
    // the comparison doesn't depend on what becomes of the GPU's canvas.
    const expected = painted(STAGE.width, STAGE.height, (context) => context.drawImage(canvas, 0, 0));
    closeCompositor(compositor);

    const look = appearance(project)!;
    const { x, y, width, height } = look.bounds;
    const { matrix, content } = sceneLayerAt(scene, 'arrow')!;
    const placed = painted(STAGE.width, STAGE.height, (context) => {
      // Three steps lead from the arrow's own units to the stage: the layer's matrix, the corner
      // of its content, and the scale from the shape's size to the content's. The bounds of the
      // look are in the shape's units, so they are applied last.
      context.setTransform(...matrix);
      context.translate(content.x, content.y);
      context.scale(content.width / shape.width, content.height / shape.height);
      context.drawImage(look.canvas, x, y, width, height);
    });
    // Not zero, because the placed picture is resampled by a 2D canvas while the expected one
    // comes from the compositor, and their edges differ slightly.
    expect(inkDifference(expected, placed)).toBeLessThan(0.06);
    // Two pixels for each unit of the shape, the ratio that svgAppearancePixelRatio gives to
    // pictures of this size.
    expect([look.canvas.width, look.canvas.height]).toEqual([2 * width, 2 * height]);
  });

  test('needs no picture where its lines say it all', () => {
    // Null tells the caller that there is no look to paint.
    expect(appearance(arrow({}))).toBeNull();
  });

  test.each<[string, Partial<Layer>, RegExp]>([
    ['a blend mode', { blend: 'screen' }, /^혼합 방식이 적용된 화살표/],
    [
      'a shadow on a clip that is stretched',
      { shadow: DEFAULT_SHADOW, placement: { x: 0, y: 0, scale: 1, scaleX: 2 } },
      /^이 변형과 효과 조합/,
    ],
    [
      'a pin that sees its horizon',
      { corners: { tl: [0, 0.45], tr: [0, -1.5], br: [0, 1.5], bl: [0, -0.45] } },
      /^도형이 너무 커서/,
    ],
  ])('is refused with %s', (_, looks, message) => {
    // The error comes synchronously, so the call is wrapped for expect to catch it. Each pattern
    // covers the beginning of the message alone, enough to tell the three reasons apart.
    expect(() => appearance(arrow(looks))).toThrow(message);
  });

  test('has two pixels for one where that fits', () => {
    // Here the area decides: 4096 × 4096 pixels still fit, 4098 × 4096 don't, although a side of
    // 4098 is far below the 8192 allowed.
    expect(svgAppearancePixelRatio(2048, 2048, 8192)).toBe(2);
    expect(svgAppearancePixelRatio(2049, 2048, 8192)).toBe(1);
    // Here the side decides: 2 × 2048 is just the 4096 allowed and 2 × 2049 is over it, while the
    // area is small.
    expect(svgAppearancePixelRatio(2048, 100, 4096)).toBe(2);
    expect(svgAppearancePixelRatio(2049, 100, 4096)).toBe(1);
  });
});

describe('a shape that follows an outline', () => {
  // The triangle only stands in until an outline is traced. The box is twice the size of the 80 by
  // 60 picture below, so a result in the source's units would show.
  const shape = normalizeShape({
    type: 'path',
    width: 160,
    height: 120,
    strokeEnabled: false,
    paths: [
      [
        [0, 0],
        [1, 0],
        [1, 1],
      ],
    ],
  });
  // The source needs the id that followContour names, and the contour has to come second, where
  // trace() looks for it.
  const following = (source: Layer, looks: Partial<Layer> = {}): Project => {
    const contour = testClip('contour', {
      shape,
      dimensions: { width: 160, height: 120 },
      followContour: { sourceId: 'source', threshold: 8, tolerance: 1 },
      ...looks,
    });
    return testProject([source, contour], STAGE);
  };
  const trace = (project: Project, frame = 0, callbacks?: ContourCallbacks) =>
    svgContourShape(project.layers[1]!.shape!, project.layers[1]!, project, frame, undefined, callbacks);

  test('takes the outline of a picture, in its own size', async () => {
    // A data URL from a canvas is a PNG by default and loses nothing, so the corners can be
    // compared exactly. The rectangle spans 20 to 60 across and 10 to 40 down; doubled, that is 40
    // to 120 and 20 to 80.
    const src = painted(80, 60, (context) => context.fillRect(20, 10, 40, 30)).toDataURL();
    const traced = await trace(following(testClip('source', { src, dimensions: { width: 80, height: 60 } })));
    expect(traced.fillRule).toBe('evenodd');
    expect(traced.paths).toEqual([
      [
        [40, 20],
        [120, 20],
        [120, 80],
        [40, 80],
      ],
    ]);
  });

  test('stays as it is without a link, and needs its source', async () => {
    const source = testClip('source', { dimensions: { width: 80, height: 60 } });
    const project = following(source);
    const [, contour] = project.layers;
    const { followContour: _, ...free } = contour!;
    // The very same object comes back, not an equal copy.
    expect(await svgContourShape(shape, free, project, 0)).toBe(shape);
    // Takes the source away. The contour was picked out before, as it is no longer at index 1 now.
    project.layers.shift();
    await expect(svgContourShape(shape, contour!, project, 0)).rejects.toThrow(/^연결된 원본이 없습니다/);
  });

  test('takes the outline that a film has at the frame, and its look', { timeout: 60_000 }, async () => {
    // In frame n the first n + 1 eighths of the picture are there.
    const [width, height, frames] = [64, 48, 8];
    const data = new Uint8Array(width * height * 4 * frames);
    // The index runs through all frames in a row. Pixels that aren't filled stay zero and so
    // transparent, which gives the film an outline to trace.
    for (let pixel = 0; pixel < data.length / 4; pixel += 1) {
      const frame = Math.floor(pixel / (width * height));
      if (pixel % width < (frame + 1) * 8) data.fill(255, 4 * pixel, 4 * pixel + 4);
    }
    // The film needs its alpha: yuva420p keeps it, and libvpx can't encode transparency with
    // alternate reference frames on.
    const { outputs } = await runWithFiles({
      files: [{ name: 'raw', data }],
      args: [
        ...['-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${width}x${height}`, '-r', '10', '-i', 'raw'],
        ...['-c:v', 'libvpx', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0', '-b:v', '2M', 'film.webm'],
      ],
      outputs: ['film.webm'],
    });
    const src = registerMedia(new File([outputs['film.webm']!], 'film.webm', { type: 'video/webm' }));
    const source = testClip('source', {
      src,
      dimensions: { width, height },
      video: { duration: 0.8, fps: 10 },
    });
    // With no distance the shadow lies around the shape on all sides, so it can be looked for left
    // of the edge.
    const project = following(source, { blend: 'multiply', shadow: { ...DEFAULT_SHADOW, distance: 0 } });
    const [onVideoFrame, onVideoAppearance, onVideoBlend] = [vi.fn(), vi.fn(), vi.fn()];
    // 0.5 s, whose picture covers six eighths.
    const traced = await trace(project, 15, { onVideoFrame, onVideoAppearance, onVideoBlend });
    const xs = traced.paths!.flat().map(([x]) => x);
    expect(Math.min(...xs)).toBeCloseTo(0, 0);
    // Six eighths of 64 are 48 columns, and 48 × 160 / 64 = 120. The codec softens the edge, hence
    // the tolerance; the frames before and after would end at 100 and 140.
    expect(Math.abs(Math.max(...xs) - 120)).toBeLessThanOrEqual(4);

    expect(onVideoBlend).toHaveBeenCalledWith('multiply', false);
    const [mask, uv, bounds] = onVideoFrame.mock.calls[0]!;
    expect(uv).toEqual([0, 0, 1, 1]);
    expect(bounds.x).toBeLessThan(0);
    expect([mask.width, mask.height]).toEqual([bounds.width, bounds.height]);
    // The mask has one pixel a unit and begins at bounds.x, so adding that turns its columns into
    // the shape's units.
    expect(Math.abs(inkBox(mask).right + bounds.x - 120)).toBeLessThanOrEqual(3);
    // The look has its shadow, the silhouette has none.
    const [look] = onVideoAppearance.mock.calls[0]!;
    // Column -bounds.x is the shape's left edge, where the film begins; three pixels before it
    // only a shadow can be.
    const shade = contextOf(look).getImageData(-bounds.x - 3, look.height / 2, 1, 1).data[3]!;
    expect(shade).toBeGreaterThan(5);
    expect(contextOf(mask).getImageData(-bounds.x - 3, look.height / 2, 1, 1).data[3]).toBe(0);

    await expect(trace(following({ ...source, visible: false }))).rejects.toThrow(
      /^현재 프레임에 연결된 영상이/,
    );
    forgetMedia([]);
  });
});

/*
 * Checks the placement arithmetic with worked numbers, then what reframing a project to another
 * canvas or frame rate does to it. The first half calls the box, snapping and resizing functions
 * directly on small layers that two builders make. The second half builds whole projects, sends
 * them through `reframeProject` and reads the outcome back from the records or from
 * `visualBounds`. Unless a case passes a canvas, boxes are measured on one of 1280 by 720, whose
 * centre is (640, 360).
 */
import { describe, expect, it } from 'vitest';
import { savable, testClip, testProject } from '../document/testing.ts';
import { clipEffects } from '../edits/effect-placement.ts';
import { reframeProject } from '../edits/resize-canvas.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { textPlacement } from '../graphics/text/text-placement.ts';
import type { Layer, Placement, Project, Size } from '../records/project.ts';
import { rememberAlpha } from './alpha-geometry.ts';
import {
  layerBounds,
  lockAspect,
  normalizePlacement,
  placementTransform,
  resizePlacement,
  selectionBounds,
  snapDragEdge,
  snapPlacement,
  visualBounds,
} from './placement.ts';
import { nearestFrame } from './time-span.ts';

const at = (fields: Partial<Placement> = {}): Placement => ({ x: 0, y: 0, scale: 1, ...fields });
/**
 * A picture of 1024 by 576 exactly fills its 80% share of the default canvas, so at scale 1 its
 * pixels are canvas pixels. The cases below lean on that to keep their numbers simple.
 */
const picture = (width: number, height: number, fields: Partial<Layer> = {}): Layer =>
  testClip('a', { dimensions: { width, height }, placement: at(), ...fields } as never);

describe('the placement record', () => {
  // Both offsets lie exactly on the limit, which is inclusive: 13440 is 10.5 widths of 1280, and
  // 7560 is 10.5 heights of 720. The unknown `note` is dropped, while `keepAspect: false` survives
  // because only undefined flags are skipped.
  it('has its defaults and reaches ten canvases out', () => {
    expect(normalizePlacement()).toEqual(at());
    expect(normalizePlacement({ y: -7560, x: 13440, note: 1, keepAspect: false })).toEqual(
      at({ x: 13440, y: -7560, keepAspect: false }),
    );
  });

  // Each value breaks one rule: no record at all, half a pixel beyond the limit, a stretch below
  // the minimum, more than a full turn, and a number where a boolean is required.
  it.each([
    [null, '이미지 배치 설정 오류'],
    [{ x: 13440.5 }, '이미지 배치 범위 오류: x'],
    [{ scaleX: 0 }, '이미지 배치 범위 오류: scaleX'],
    [{ rotation: 361 }, '이미지 배치 범위 오류: rotation'],
    [{ flipX: 1 }, '반전 설정 오류'],
  ])('refuses %j', (value, message) => {
    expect(() => normalizePlacement(value)).toThrow(message);
  });
});

it('writes its transform as text', () => {
  expect(placementTransform()).toBe('rotate(0deg) scale(1, 1)');
  expect(placementTransform({ rotation: 30, flipX: true, scaleY: 2 })).toBe('rotate(30deg) scale(-1, 2)');
});

describe('boxes', () => {
  // The tighter axis decides. For 2000 by 1000 the factors are 1024 / 2000 = 0.512 and 576 / 1000
  // = 0.576, so 0.512 gives 1024 by 512. A group may fill the whole canvas, and a framed one takes
  // its frame's size unscaled.
  it.each([
    ['a picture', picture(1024, 576), 1024, 576],
    ['a wide picture', picture(2000, 1000), 1024, 512],
    ['a group', picture(1280, 720, { group: true }), 1280, 720],
    [
      'a framed group',
      picture(1280, 720, { group: true, frame: { x: 0, y: 0, width: 300, height: 200 } }),
      300,
      200,
    ],
  ])('measure %s', (_, layer, width, height) => {
    expect(layerBounds(layer)).toMatchObject({ width, height, cx: 640, cy: 360 });
  });

  it('turn with the picture and hug its opaque part', () => {
    // At scale 0.5 the box is 512 by 256, and a quarter turn swaps the sides. The cosine of 90
    // degrees is not exactly 0 in floating point, hence the approximate comparison.
    const turned = picture(1024, 512, { placement: at({ rotation: 90, scale: 0.5 }) });
    expect(visualBounds(turned).width).toBeCloseTo(256);
    expect(visualBounds(turned).height).toBeCloseTo(512);

    // Must come before the boxes are measured: without known bounds `selectionBounds` falls back
    // to the whole picture. Only the left half is opaque here, so the whole box from 128 to 1152
    // shrinks to 128 to 640.
    rememberAlpha('seen', 8, { bounds: { x: 0, y: 0, width: 512, height: 576 }, paths: [] });
    const half = picture(1024, 576, {
      src: 'seen',
      alphaSelection: { mode: 'image', threshold: 8, padding: 0 },
    });
    expect(selectionBounds(half)).toMatchObject({ left: 128, right: 640, cx: 384 });
    expect(visualBounds(half, at({ flipX: true }))).toMatchObject({ left: 640, right: 1152 });
    // Mirrored or resized, the visible part stays where it is.
    const wider = resizePlacement(half, half.placement, 'e', 256, 0, undefined, { fromCenter: true });
    // Dragging from the centre counts twice, so 256 pixels add 512 to a visible width of 512.
    // Scaling alone would move the visible centre from 384 to 128; `preserveSelectionCenter` adds
    // 256 to x to undo that.
    expect(wider.scale).toBeCloseTo(2);
    expect(visualBounds(half, wider).cx).toBeCloseTo(384);
  });
});

it('locks the proportions at the current width', () => {
  // Comparing entries also pins the order of the keys: `scaleY` is removed and appended again
  // after `keepAspect`.
  const free = at({ scaleX: 2, scaleY: 0.5, keepAspect: false });
  expect(Object.entries(lockAspect(free))).toEqual(
    Object.entries(at({ scaleX: 2, keepAspect: true, scaleY: 2 })),
  );
  // Without a `scaleX` there is no width to copy, so `scaleY` simply goes.
  expect(lockAspect(at({ scaleY: 2 }))).toEqual(at({ keepAspect: true }));
});

describe('snapping', () => {
  it('moves to the canvas and to other clips', () => {
    // The clip is drawn 57.6 pixels square. Its centre at 644 is 4 from the canvas centre, and its
    // bottom at 488.8 is 0.6 below the top of b at 488.2, which gives y 99.4. The hidden c would
    // offer a line just 1 away and must not count.
    const layer = picture(100, 100, { placement: at({ scale: 0.1 }) });
    const { placement, guides } = snapPlacement(layer, at({ x: 4, y: 100, scale: 0.1 }), [
      { ...layer, id: 'b', placement: at({ x: 300, y: 157, scale: 0.1 }) },
      { ...layer, id: 'c', placement: at({ y: 101, scale: 0.1 }), visible: false },
    ]);
    expect([placement.x, placement.y]).toEqual([0, expect.closeTo(99.4)]);
    expect(guides.map((guide) => guide.axis)).toEqual(['x', 'y']);
    expect(snapPlacement(layer, at({ x: 4 }), [], { enabled: false }).placement.x).toBe(4);
  });

  it('takes the first of two lines at equal distance', () => {
    const edge = (_axis: string, _key: string, delta: number) => 10 + delta / 2;
    const lines = { x: [14, 6], y: [] };
    expect(snapDragEdge([{ axis: 'x', key: 'left' }], lines, 5, edge)).toEqual({
      axis: 'x',
      target: 14,
      delta: 8,
    });
    expect(snapDragEdge([{ axis: 'x', key: 'left' }], lines, 3, edge)).toBeNull();
    expect(snapDragEdge([{ axis: 'x', key: 'left' }], lines, 5, () => 10)).toBeNull();
  });
});

describe('resizing', () => {
  const small = picture(1024, 576, { placement: at({ scale: 0.1 }) });
  // The box is 102.4 by 57.6, so 51.2 widens it by half and shifts the centre by 25.6. The
  // mirrored clip's west handle is drawn on the right, and the turned clip's north handle points
  // right, so the same drag enlarges both.
  it.each([
    ['an edge', 'e', {}, {}, { scale: 0.15, x: 25.6 }],
    ['an edge about the centre', 'e', {}, { fromCenter: true }, { scale: 0.2, x: 0 }],
    ['one axis', 'e', { keepAspect: false }, {}, { scale: 0.1, scaleX: 1.5, x: 25.6 }],
    ['a mirrored clip', 'w', { flipX: true }, {}, { scale: 0.15, x: 25.6 }],
    ['a turned clip', 'n', { rotation: 90 }, {}, { scale: 0.1 + 5.12 / 57.6, x: 25.6 }],
  ] as const)('moves %s and keeps the other side', (_, handle, fields, options, expected) => {
    const resized = resizePlacement(
      small,
      at({ scale: 0.1, ...fields }),
      handle,
      51.2,
      0,
      undefined,
      options,
    );
    for (const [key, value] of Object.entries(expected)) {
      expect(resized[key as 'x'], key).toBeCloseTo(value, 6);
    }
  });
});

describe('another canvas or frame rate', () => {
  it('keeps everything at its relative place', () => {
    const frame = { x: 128, y: 72, width: 640, height: 360 };
    const project = testProject(
      [
        testClip('a', { placement: at({ x: 100, y: 40 }) }),
        testClip('g', { group: true, frame, dimensions: { width: 1280, height: 720 } }),
      ],
      { scenes: [{ id: 's', name: 'S', start: 0, end: 1, bounds: frame }] },
    );
    // Both sides grow by 1.5, and so do offsets and frames. The clip's scale stays 1, because its
    // fitted size already follows the canvas.
    const result = reframeProject(project, { width: 1920, height: 1080, fps: 60 }, 299);
    expect(result.project.scenes[0]!.bounds).toEqual({ x: 192, y: 108, width: 960, height: 540 });
    expect([result.frame, result.project.durationInFrames]).toEqual([598, 600]);
    const [clip, group] = savable(result.project).layers;
    expect(clip!.placement).toEqual(at({ x: 150, y: 60 }));
    expect(group).toMatchObject({
      dimensions: { width: 1920, height: 1080 },
      frame: { x: 192, y: 108, width: 960, height: 540 },
    });
  });

  it('keeps moves in the picture, and slides, shadows and borders as large as what they are on', () => {
    const effect = { preset: 'move', moveAngle: 90, moveDistance: 400 };
    const effects = [
      { id: 'r', clipId: 'a', start: 0, end: 1, effect },
      { id: 's', clipId: 'a', start: 1, end: 2, effect: { preset: 'enter', transitionMotion: 'slide-left' } },
    ];
    const project = testProject(
      [
        testClip('a', {
          dimensions: { width: 800, height: 300 },
          shape: normalizeShape({ width: 800, height: 300, strokeWidth: 12 }),
          shadow: { distance: 20 } as never,
        }),
      ],
      { tracks: [{ id: 'a', effectTracks: [{ id: 'fx', effects }] }] as never },
    );
    const on = (size: Size, from = project) => reframeProject(from, size).project;
    const looks = (film: Project) => {
      const [{ shadow, shape }] = savable(film).layers as [Layer];
      const [move, slide] = clipEffects(film, 'a').map(({ segment }) => segment.effect);
      return [move!.moveDistance, slide!.strength, shadow!.distance, shadow!.angle, shape!.strokeWidth];
    };
    expect(looks(on({ width: 1920, height: 1080 }))).toEqual([600, 1.5, 30, 315, 18]);
    // The way upwards gets longer, and the picture smaller.
    const upright = on({ width: 720, height: 1440 });
    // The upward move follows the height, 1440 / 720 = 2. The rest follows the picture's fit,
    // which falls from 1.28 to 0.72, a ratio of 0.5625: the shadow's 20 becomes 11.25.
    expect(looks(upright)).toEqual([800, 0.5625, 11.25, 315, 6.75]);
    expect(looks(on({ width: 1280, height: 720 }, upright))).toEqual([400, 1, 20, 315, 12]);
  });

  it('keeps the lines of texts, which break by the canvas', () => {
    const text = { content: 'ab' };
    const project = savable(testProject([testClip('free', { text } as never)], { width: 1280, height: 720 }));
    // The text keeps the old canvas width of 1280 as its layout width. With only the frame rate
    // changed, none is set.
    const widthOn = (canvas: object) => reframeProject(project, canvas).project.layers[0]!.text!.layoutWidth;
    expect(widthOn({ width: 720, height: 1280 })).toBe(1280);
    expect(widthOn({ width: 1280, height: 720, fps: 60 })).toBeNull();
  });

  it('keeps all subtitles in the picture, with letters as large as one another', () => {
    const upright = { width: 720, height: 1280 };
    const subtitle = (id: string, width: number, height: number, more: object = {}) => {
      const dimensions = { width, height };
      const placement = { ...textPlacement(dimensions, upright, { subtitle: true }), ...more };
      return testClip(id, { text: { content: 'ab', role: 'subtitle' }, dimensions, placement } as never);
    };
    const on = (canvas: Size, from: Project) => savable(reframeProject(from, canvas).project);
    const boxes = (project: Project) =>
      project.layers.map((layer) => {
        // Drawn width over the clip's own width tells how large the letters are. The project
        // itself serves as the canvas.
        const { top, bottom, width } = visualBounds(layer, undefined, project);
        return [width / layer.dimensions.width, top, bottom].map((value) => Number(value.toFixed(4)));
      });
    const lines = [
      subtitle('short', 60, 70),
      subtitle('two', 640, 140),
      subtitle('top', 600, 70, { y: -541 }),
    ];
    const project = testProject(lines, upright);
    const square = on({ width: 1080, height: 1080 }, project);
    expect(boxes(square)).toEqual([
      [1.5, 921, 1026],
      [1.5, 816, 1026],
      [1.5, 54, 159],
    ]);
    expect(boxes(on(upright, square))).toEqual(boxes(project));
    // Six lines, for which the canvas has no room.
    const many = on({ width: 1280, height: 400 }, testProject([subtitle('many', 640, 420)], upright));
    // Between 20 and 380 there are 360 pixels for a height of 420, and 360 / 420 is 0.8571.
    expect(boxes(many)).toEqual([[0.8571, 20, 380]]);
  });

  it('keeps the playhead on the first frame of a clip, and the last one of the film', () => {
    const film = testProject([], { fps: 24, durationInFrames: 101 });
    // Frame 49 at 24 fps falls at 122.5 frames of 60 fps and the end at 252.5, so both depend on
    // how halves are rounded.
    const { project, frame } = reframeProject(film, { fps: 60 }, 49);
    expect([frame, project.durationInFrames]).toEqual([49, 101].map((time) => nearestFrame(time / 24, 60)));
  });

  it('can be saved when the project ends between two new frames', () => {
    // The end lies at 239.2 frames of 24 fps. The output range is cut to frame 239, but with a
    // scene that lasts to the end the film gets 240 frames, which cover it.
    const end = 299 / 30;
    const fields = { durationInFrames: 299, output: { start: 0, end } };
    const plain = reframeProject(testProject([], fields), { fps: 24 }, 298).project;
    expect([savable(plain).durationInFrames, plain.output!.end]).toEqual([239, 239 / 24]);
    const scenes = [{ id: 's', name: 'S', start: 0, end }];
    expect(
      savable(reframeProject(testProject([], { ...fields, scenes }), { fps: 24 }).project).durationInFrames,
    ).toBe(240);
  });
});

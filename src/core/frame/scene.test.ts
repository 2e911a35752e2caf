/*
 * Builds small projects in memory, turns one frame of each into a scene and checks the nodes that
 * come out: their order, matrices, picture windows, looks and lights. Most cases go through the
 * helpers `project`, `range`, `ids` and `node`, then `sceneFrame`; only the first tests the matrix
 * parser alone. Two pieces of module state outlive a test: `viewOverride`, which its own group
 * clears after each case, and the remembered contours, which are kept apart by giving each picture
 * its own data URL. Expected numbers assume the canvas of 1000 by 500 and 30 frames a second.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { applyMatrix, identity, parseTransform } from '../base/matrix.ts';
import { rememberContour } from '../clips/alpha-geometry.ts';
import { testClip, testProject, WAV } from '../document/testing.ts';
import { splitVideoClip } from '../edits/clip-cuts.ts';
import { splitGroup } from '../edits/groups/group-edit.ts';
import { DEFAULT_LAMP } from '../effects/looks/lamp.ts';
import { DEFAULT_LIGHT } from '../effects/looks/light.ts';
import { DEFAULT_SHADOW } from '../effects/looks/shadow.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import type { Effect, EffectSegment } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { sceneFrame, viewOverride } from './scene.ts';
import { omitSceneLayer, sceneLayerAt, sceneLayers } from './scene-tree.ts';
import type { FrameScene } from './types.ts';

/**
 * Twice as wide as high, so that a mix-up of width and height shows in the numbers. An unmoved box
 * has its centre at 500, 250.
 */
const CANVAS = { width: 1000, height: 500 };
const dimensions = { width: 400, height: 400 };

function project(layers: Layer[], fields: Partial<Project> = {}): Project {
  return testProject(layers, { ...CANVAS, ...fields });
}

/**
 * With an end of null and a start of 0, an effect is not limited to a part of its clip. The cast
 * lets a test name just the settings it is about.
 */
const range = (id: string, effect: Partial<Effect>, times: Partial<EffectSegment> = {}): EffectSegment =>
  ({ id, start: 0, end: null, effect, enabled: true, ...times }) as EffectSegment;

/**
 * Top level only: members of a group or clips below a focus clip do not appear here, which is what
 * lets tests tell nesting from a flat list.
 */
const ids = (scene: FrameScene) => scene.layers.map((node) => node.id);
/**
 * Searches every level by exact id, so a copy such as `a#view` is not mistaken for `a`. The node
 * comes back as it stands in the tree, with a matrix that leads only to its own stage; for a place
 * on the canvas use `sceneLayerAt`. It throws so that a missing node fails by name and not as a
 * property of undefined.
 */
const node = (scene: FrameScene, id: string) => {
  const found = sceneLayers(scene).find((layer) => layer.id === id);
  if (!found) throw new Error(`${id} is not in the scene`);
  return found;
};

test('transform lists become matrices, the first function outermost', () => {
  // Percentages are taken of the box given below, 200 by 100, so 50% across is 100. In the last
  // case the shift of 1 happens inside the scaling and comes out as 2.
  const cases: [string, number[]][] = [
    ['', [1, 0, 0, 1, 0, 0]],
    ['translate(50%, 10px)', [1, 0, 0, 1, 100, 10]],
    ['scale(2)', [2, 0, 0, 2, 0, 0]],
    ['translate(10px, 0) rotate(90deg)', [0, 1, -1, 0, 10, 0]],
    ['scale(2, 3) translate(1px)', [2, 0, 0, 3, 2, 0]],
  ];
  for (const [text, expected] of cases) {
    const matrix = parseTransform(text, 200, 100);
    // Compared with a tolerance, since the cosine of 90 degrees comes out as a tiny number and not
    // as exactly 0.
    for (const [index, value] of expected.entries()) expect(matrix[index], text).toBeCloseTo(value, 9);
  }
});

test('only clips that show something at the frame become nodes, in drawing order', () => {
  const tracks = [{ id: 'hidden', visible: false, kind: 'media', name: 'x' }] as Track[];
  const document = project(
    [
      testClip('picture'),
      testClip('sound', { src: WAV, video: { hasAudio: true } }),
      testClip('invisible', { visible: false }),
      testClip('later', { timing: { start: 5, end: 6 } }),
      testClip('on-hidden-track', { trackId: 'hidden' }),
      testClip('front'),
    ],
    { tracks },
  );
  // Frame 30 is second 1, before `later` starts. The sound has video settings and still gets no
  // node, because its source decides.
  expect(ids(sceneFrame(document, 30))).toEqual(['picture', 'front']);
  // Frame 150 is second 5 exactly, so a clip already shows on the frame of its start. It slots in
  // between the others because order follows the project's list and not the start times.
  expect(ids(sceneFrame(document, 150))).toEqual(['picture', 'later', 'front']);
});

test('a clip is fitted into its box and turned about its centre', () => {
  const placement = { x: 100, y: 0, scale: 1, rotation: 90, flipX: true };
  const { width, height, content, matrix } = sceneFrame(
    project([testClip('a', { dimensions, placement })]),
    0,
  ).layers[0]!;
  expect([width, height, content]).toEqual([400, 400, { x: 0, y: 0, ...dimensions }]);
  // The box is 400 square and centred, then shifted by 100, so its middle lands on 500 + 100, 250.
  // Turning and mirroring must leave that point alone.
  expect(applyMatrix(matrix, 200, 200)).toEqual({ x: 600, y: 250 });
  // Mirrored first, then turned: the top left corner ends at the bottom right.
  const corner = applyMatrix(matrix, 0, 0);
  // From the centre the corner is at -200, -200. Mirroring makes that 200, -200 and the quarter
  // turn 200, 200, hence 800, 450. Turned first and mirrored second, it would end at 400, 50.
  expect([corner.x, corner.y]).toEqual([expect.closeTo(800), expect.closeTo(450)]);
});

test('a group holds its members on a stage of its own', () => {
  const document = project([
    testClip('inner', { groupId: 'group', dimensions, shadow: { ...DEFAULT_SHADOW } }),
    testClip('other', { groupId: 'group' }),
    testClip('group', { group: true, dimensions: CANVAS, placement: { x: 100, y: 50, scale: 0.5 } }),
  ]);
  const scene = sceneFrame(document, 0);
  expect(ids(scene)).toEqual(['group']);
  expect(ids(scene.layers[0]!.children!)).toEqual(['inner', 'other']);
  const inner = sceneLayerAt(scene, 'inner')!;
  // The member's centre is the middle of the group's stage, so it lands where the group's own
  // centre does: 500 + 100, 250 + 50.
  expect(applyMatrix(inner.matrix, 200, 200)).toEqual({ x: 600, y: 300 });
  // Half of 1000 by 500 around 600, 300 starts at 600 - 250, 300 - 125. This matrix stops at the
  // stage and leaves out the member's own placement.
  expect(applyMatrix(inner.parentMatrix, 0, 0)).toEqual({ x: 350, y: 175 });

  // Asked for by a group's id, a stage skips the finishing step, as the lamps around the group are
  // not part of it. Lights and shadow therefore stay under `pendingLight`, while the whole frame
  // has a finished `shadow`.
  const stage = sceneFrame(document, 0, 'group');
  expect(ids(stage)).toEqual(['inner', 'other']);
  expect(stage.layers[0]).toMatchObject({ pendingLight: { lights: [], shadow: DEFAULT_SHADOW } });
  expect(stage.layers[0]!.shadow).toBeUndefined();
  expect(node(scene, 'inner').shadow).toBeDefined();
});

test('a focus clip takes what lies below it at its level', () => {
  const focus = { preset: 'blur', blurMode: 'focus', blurFrom: 20 } as Layer['focus'];
  // Clips are added from back to front, so at its turn the focus clip finds only `below` in the
  // list and replaces the list with itself. `above` is added afterwards and stays sharp.
  const scene = sceneFrame(project([testClip('below'), testClip('focus', { focus }), testClip('above')]), 0);
  expect(ids(scene)).toEqual(['focus', 'above']);
  expect(scene.layers[0]).toMatchObject({
    adjustment: true,
    matrix: identity(),
    blurs: [{ mode: 'focus', amount: 20, x: 500, y: 250 }],
    children: { ...CANVAS, layers: [{ id: 'below' }] },
  });
  // With nothing below it the focus clip still becomes a node, with an empty stage inside.
  expect(sceneFrame(project([testClip('focus', { focus })]), 0).layers[0]!.children!.layers).toEqual([]);
});

test.each([{}, { rotation: 90 }, { flipX: true }, { scaleX: 3 }])(
  'a clip with the placement %j is blurred along its way',
  (placement) => {
    // 120 pixels a second.
    const effects = [
      range('go', { preset: 'move', moveAngle: 30, moveDistance: 1196 }),
      range('blur', { preset: 'blur', blurMode: 'motion' }),
    ];
    const clip = testClip('a', { effects, placement: { x: 0, y: 0, scale: 1, ...placement } });
    // The blur pass is worked out from the effects, the frame and the project, without the
    // placement. A turned, mirrored or stretched box must therefore give the same angle and amount
    // as a plain one.
    const [blur] = node(sceneFrame(project([clip]), 5), 'a').blurs!;
    expect(blur).toMatchObject({ angle: expect.closeTo(30, 6), amount: expect.closeTo(1, 6) });
  },
);

describe('trails', () => {
  const trail = range('echo', { preset: 'trail' });
  const move = range('go', { preset: 'move', moveDistance: 300 });

  test('show the clip as it was, the oldest copy first and faintest', () => {
    const scene = sceneFrame(project([testClip('a', { effects: [trail, move] })]), 5);
    expect(ids(scene)).toEqual(['a#trail-echo-2', 'a#trail-echo-1', 'a']);
    const [old, recent, clip] = scene.layers;
    // Copies come before the clip in the list and so are drawn behind it. The older one has three
    // quarters of the opacity of the newer.
    expect([old!.opacity, recent!.opacity, clip!.opacity]).toEqual([0.375, 0.5, 1]);
    expect(old).toMatchObject({ originId: 'a', sourceId: 'a', afterimage: true });
    // The second copy at frame 5 stands where the clip was at frame 1, four frames back. The trail
    // is left out here so that the first node is the clip itself.
    const earlier = sceneFrame(project([testClip('a', { effects: [move] })]), 1).layers[0]!;
    expect(old!.matrix).toEqual(earlier.matrix);
  });

  test('of a video draw past frames from sources of their own', () => {
    const scene = sceneFrame(project([testClip('v', { video: {}, effects: [trail] })]), 5);
    const [old, , clip] = scene.layers;
    // The copies need another moment of the same video at once, so they cannot share the clip's
    // source as those of a still picture do.
    expect(old!.sourceId).toBe('v#trail-echo-2');
    expect(clip!.videoTime! - old!.videoTime!).toBeCloseTo(4 / 30, 6);
  });

  test('of a group are copies down to its members', () => {
    const document = project([
      testClip('one', { groupId: 'group' }),
      testClip('two', { groupId: 'group' }),
      testClip('group', { group: true, effects: [trail] }),
    ]);
    // At frame 2 the second copy would lie four frames back, before the start, so the first node
    // is already the newer copy.
    const copy = sceneFrame(document, 2).layers[0]!;
    expect([copy.id, ...ids(copy.children!)]).toEqual([
      'group#trail-echo-1',
      'one#trail-echo-1',
      'two#trail-echo-1',
    ]);
  });
});

describe('camera windows that an editor shows', () => {
  // The map belongs to the module, not to a project, so a window left in it would also change
  // later scenes that have a clip of the same id.
  afterEach(() => viewOverride.clear());

  test('replace the sampled one and can keep the whole picture behind it', () => {
    const document = project([testClip('a', { dimensions })]);
    viewOverride.set('a', { zoom: 2, x: 0.5, y: 0.5, ghost: true });
    const [ghost, clip] = sceneFrame(document, 0).layers;
    // Zoom 2 around the middle shows half of each side, starting at a quarter.
    expect(clip).toMatchObject({ id: 'a', uv: [0.25, 0.25, 0.5, 0.5] });
    expect(ghost).toMatchObject({ id: 'a#view', sourceId: 'a', opacity: 0.3, warps: [], videoTime: null });
    // The whole picture is enlarged so that the part in the camera window falls on the box: 400
    // times 2 is 800, starting at (0.5 - 0.5 * 2) * 400 = -200.
    expect(ghost!.content).toEqual({ x: -200, y: -200, width: 800, height: 800 });
    // The ghost goes along with its clip because omission looks at `sourceId` before `id`.
    expect(ids(omitSceneLayer(sceneFrame(document, 0), 'a'))).toEqual([]);

    // Of a sprite sheet the picture is the cell that shows.
    const sprite = { columns: 2, rows: 1, count: 2, fps: 10, actions: [] };
    // The override set above still holds. The ghost ignores the camera but not the sheet, so it
    // gets the full left cell.
    const [cell] = sceneFrame(project([testClip('a', { dimensions, sprite })]), 0).layers;
    expect(cell).toMatchObject({ id: 'a#view', uv: [0, 0, 0.5, 1] });
  });

  test.each(['dissolve', 'push-left'] as const)('can be seen at both ends of a clip: during a %s', (type) => {
    const old = testClip('old', { dimensions, timing: { start: 0, end: 2 } });
    const next = testClip('next', {
      ...{ dimensions, timing: { start: 1, end: 3 } },
      transitionIn: { from: 'old', type },
    });
    const document = project([old, next]);
    const alone = { zoom: 1, x: 0.5, y: 0.5, withoutTransitions: true };
    const { fps } = document;
    // The two clips overlap from second 1 to 2. These are the first frame of `next`, 30, and the
    // last of `old`, 59.
    const [first, last] = [fps, 2 * fps - 1];
    // The same clip alone in a project has no transition, so its matrix is the resting place to
    // compare with.
    const stillAt = (id: string) => node(sceneFrame(project([{ ...old, id }]), 0), id).matrix;

    viewOverride.set('next', alone);
    expect(node(sceneFrame(document, first), 'next')).toMatchObject({ opacity: 1, matrix: stillAt('next') });
    // Needed before the second half: with its own transition still switched off, `next` would not
    // count as coming in over `old` and would stay in the scene.
    viewOverride.clear();
    viewOverride.set('old', alone);
    const scene = sceneFrame(document, last);
    // `next` is left out altogether, since its transition comes from the clip whose camera is
    // being edited.
    expect(ids(scene)).toEqual(['old']);
    expect(node(scene, 'old').matrix).toEqual(stillAt('old'));
  });

  test('of a group keep all that stands in it, as far as its frame shows it', () => {
    const members = [testClip('inner', { groupId: 'a', dimensions })];
    const group = testClip('a', {
      group: true,
      dimensions: CANVAS,
      frame: { x: 250, y: 125, width: 500, height: 250 },
    });
    viewOverride.set('a', { zoom: 2, x: 0.5, y: 0.5, ghost: true });
    const scene = sceneFrame(project([...members, group]), 0);
    // The ghost drops the camera but keeps the group's frame: 250 of 1000 and 125 of 500 are a
    // quarter, and the frame is half as large as the stage.
    expect(scene.layers[0]).toMatchObject({ id: 'a#view', uv: [0.25, 0.25, 0.5, 0.5] });
    expect(ids(scene.layers[0]!.children!)).toEqual(['inner#view']);
    // A clip is found where it is, not in the copy.
    expect(scene.layers[1]!.children!.layers[0]).toBe(node(scene, 'inner'));
  });
});

test('a sprite shows one cell, and a camera moves inside it', () => {
  const sprite = { columns: 4, rows: 2, count: 8, fps: 10, actions: [] };
  const zoomed = range('zoom', { preset: 'frameZoom', viewFromZoom: 2, viewToZoom: 2 });
  const scene = sceneFrame(
    project([testClip('a', { sprite }), testClip('b', { sprite, effects: [zoomed] })]),
    // The sixth cell.
    15,
  );
  // Frame 15 is half a second, which at 10 cells a second is index 5: second column, second row of
  // a sheet of 4 by 2.
  expect(scene.layers[0]!.uv).toEqual([0.25, 0.5, 0.25, 0.5]);
  // The camera's window of a quarter to three quarters is taken within the cell: 0.25 + 0.25 *
  // 0.25 is 0.3125, and 0.5 + 0.25 * 0.5 is 0.625.
  expect(scene.layers[1]!.uv).toEqual([0.3125, 0.625, 0.125, 0.25]);
});

test('a missing colour table leaves the rest of a correction, or nothing', () => {
  const color = (effect: Partial<Effect>) => [
    range('color', { preset: 'color', lut: 'lut-gone', ...effect }),
  ];
  const scene = sceneFrame(
    project([testClip('a', { effects: color({}) }), testClip('b', { effects: color({ hue: 20 }) })]),
    0,
  );
  // Without its table this correction changes nothing, so no grade is left to draw. The other one
  // keeps its hue and just loses the table.
  expect(scene.layers[0]!.grade).toBeUndefined();
  expect(scene.layers[1]!.grade).toMatchObject({ hue: 20, lut: undefined });
});

describe('lights', () => {
  test('turn towards a lamp outside of the turned group that their clip is in', () => {
    const light = range('light', { preset: 'light', light: { ...DEFAULT_LIGHT }, lightSource: 'lamp' });
    const placement = { x: 0, y: 0, scale: 1, rotation: 90 };
    const scene = sceneFrame(
      project([
        testClip('lit', { groupId: 'group', effects: [light] }),
        testClip('group', { group: true, dimensions: CANVAS, placement }),
        testClip('lamp', { lamp: { ...DEFAULT_LAMP }, placement: { x: 0, y: -200, scale: 0.2 } }),
      ]),
      0,
    );
    // Up on the canvas is left in a group that lies on its right side.
    expect(node(scene, 'lit').lightAngle).toBeCloseTo(180);
  });

  test.each(['lamp', 'group'])('go on turning towards their lamp once its %s is cut', (id) => {
    // Only the effect names the lamp, by id. After a cut two clips stand for what was one, and the
    // light has to find the piece that shows.
    const effects = [range('light', { preset: 'light', light: { ...DEFAULT_LIGHT }, lightSource: 'lamp' })];
    const placement = { x: 0, y: -200, scale: 0.2 };
    const timing = { start: 0, end: 4 };
    const film = project([
      testClip('lit', { effects, timing }),
      testClip('lamp', { lamp: { ...DEFAULT_LAMP }, placement, timing, groupId: 'group' }),
      testClip('group', { group: true, dimensions: CANVAS, timing }),
    ]);
    // The group is cut in place within the project; a cut lamp comes back as pieces that take its
    // position in the list.
    if (id === 'group') splitGroup(film, id, 2);
    else film.layers.splice(1, 1, ...splitVideoClip(film.layers[1]!, 2, film.fps, 'rest'));
    // Frame 75 is second 2.5, past the cut at 2, so the later piece is the one tested. The lamp is
    // still 200 above the clip, and up is 90 degrees.
    expect(node(sceneFrame(film, 75), 'lit').lightAngle).toBeCloseTo(90);
  });

  test('turn towards their lamp; the main one comes last and casts the shadow', () => {
    const light = (id: string, angle: number, lightSource?: string) =>
      range(id, { preset: 'light', light: { ...DEFAULT_LIGHT, angle }, lightSource });
    const scene = sceneFrame(
      project([
        testClip('lit', {
          effects: [light('main', 10, 'lamp'), light('second', 45)],
          shadow: { ...DEFAULT_SHADOW, followLight: true },
        }),
        testClip('lamp', { lamp: { ...DEFAULT_LAMP }, placement: { x: 0, y: -200, scale: 0.2 } }),
      ]),
      0,
    );
    const lit = node(scene, 'lit');
    expect(lit.pendingLight).toBeUndefined();
    expect(lit.lightAngle).toBeCloseTo(90);
    // The list is reversed from the effects: `second` at 45 degrees comes first. The main light's
    // own 10 degrees give way to the lamp's 90, so it points straight up, which is -1 as y grows
    // downwards.
    expect(lit.lights!.map(({ dir }) => dir[1])).toEqual([expect.closeTo(-Math.SQRT1_2), expect.closeTo(-1)]);
    // Away from a light above, the shadow falls straight down.
    expect([lit.shadow!.x, lit.shadow!.y]).toEqual([
      expect.closeTo(0),
      expect.closeTo(DEFAULT_SHADOW.distance),
    ]);
  });
});

describe('shapes that follow an outline', () => {
  const shape = normalizeShape({
    type: 'path',
    width: 200,
    height: 200,
    paths: [
      [
        [0, 0],
        [200, 0],
        [0, 200],
      ],
    ],
    strokeEnabled: true,
    strokeWidth: 4,
    fillEnabled: true,
    fill: '#ff0000',
  });
  const contour = (sourceId: string, fields: Partial<Layer> = {}) =>
    testClip('contour', {
      shape,
      dimensions: { width: 200, height: 200 },
      followContour: { sourceId, threshold: 8, tolerance: 1 },
      ...fields,
    });

  test('lie over a video inside a group and take its time', () => {
    const scene = sceneFrame(
      project([
        testClip('video', { dimensions, video: {}, groupId: 'group' }),
        testClip('other', { groupId: 'group' }),
        testClip('group', { group: true, dimensions: CANVAS, placement: { x: 50, y: 0, scale: 0.5 } }),
        contour('video'),
      ]),
      30,
    );
    const follower = node(scene, 'contour');
    const video = sceneLayerAt(scene, 'video')!;
    // The follower has no group of its own and lies on the canvas, yet ends up exactly on the
    // video, so the group's shift and halving must be part of its matrix.
    expect(follower.matrix).toEqual(video.matrix);
    expect(follower).toMatchObject({
      sourceId: 'video',
      contourVideoTime: video.videoTime,
      fill: { rgb: [1, 0, 0], opacity: 1 },
      stroke: { width: 8 },
      shape: undefined,
    });
  });

  test('take a picture’s loops once those are traced', () => {
    const document = project([
      testClip('picture', { dimensions, src: 'data:image/png;base64,AAAB' }),
      contour('picture'),
    ]);
    // Until a picture has been traced, the shape keeps its own paths. This has to be checked
    // before the contour is remembered below.
    expect(node(sceneFrame(document, 0), 'contour').shape!.paths).toEqual(shape.paths);
    const loop: [number, number][] = [
      [0, 0],
      [400, 0],
      [400, 100],
    ];
    const picture = { width: 2 * shape.width, height: 2 * shape.height };
    // The threshold 8 and tolerance 1 are those in `followContour`. The loop is in the traced
    // picture's pixels, 400 square, and is scaled to the shape's 200, so 400, 100 becomes 200, 50.
    rememberContour('data:image/png;base64,AAAB', 8, 1, { ...picture, bounds: null, paths: [loop] });
    expect(node(sceneFrame(document, 0), 'contour').shape!.paths).toEqual([
      [
        [0, 0],
        [200, 0],
        [200, 50],
      ],
    ]);
  });

  test('leave out the other cells of a sprite sheet, also where a camera looks past its own', () => {
    const sprite = { columns: 2, rows: 1, count: 2, fps: 0, actions: [] };
    const scene = sceneFrame(project([testClip('sprite', { dimensions, sprite }), contour('sprite')]), 0);
    // The outline is limited to the left half, the one cell that shows. The cell is kept apart
    // from `uv`, which a camera may change.
    expect(node(scene, 'contour').cell).toEqual([0, 0, 0.5, 1]);
  });

  test('are left out without anything to show or to follow', () => {
    const plain = { ...shape, fillEnabled: false, strokeEnabled: false };
    const video = testClip('video', { dimensions, video: {} });
    expect(ids(sceneFrame(project([video, contour('video', { shape: plain })]), 0))).toEqual(['video']);
    const hidden = { ...video, visible: false };
    expect(ids(sceneFrame(project([hidden, contour('video')]), 0))).toEqual([]);
    const clear = testClip('clear', { dimensions, src: 'data:image/png;base64,AAAC' });
    // Traced and found empty differs from not yet traced: here the follower disappears, where an
    // untraced picture would leave it its own paths. The separate source keeps the loop remembered
    // earlier out of this case.
    rememberContour(clear.src, 8, 1, { bounds: null, paths: [] });
    expect(ids(sceneFrame(project([clear, contour('clear')]), 0))).toEqual(['clear']);
  });
});

/*
 * Checks how a scene travels from the timeline to the media library and back. The first group of
 * tests covers which clips a scene takes in and the rectangle they fill. The next cuts a scene out
 * as a project of its own, and the last imports such a project as an asset and places it in the
 * same or another document. Most tests follow that order: register the area, extract, import,
 * place, then read the clips of the new scene. Times are in seconds, and the default test canvas
 * is 1280 by 720 at 30 frames per second.
 */
import { describe, expect, test } from 'vitest';
import { GROUP_SOURCE, groupDescendants, groupParent } from '../../document/group-model.ts';
import { sceneMembers } from '../../document/scene-model.ts';
import { PNG, savable, testClip, testProject, WAV } from '../../document/testing.ts';
import { lutEntry } from '../../effects/looks/lut.ts';
import { contourBox } from '../../graphics/contour-frame.ts';
import { normalizeShape } from '../../graphics/shape/shapes.ts';
import type { Layer, Project, ProjectFont } from '../../records/project.ts';
import { createGroup, splitGroup } from '../groups/group-edit.ts';
import { removeClips } from '../remove-clips.ts';
import { registerSceneArea, sceneAreaCandidates, sceneBounds, transformScene } from './scene-area.ts';
import { extractScene, importSceneAsset, resolveSceneProject, sceneDisplayName } from './scene-library.ts';
import { placeSceneAsset } from './scene-place.ts';

const at = (start: number, end: number | null) => ({ timing: { start, end } });
/**
 * Returns the live record, not a copy, so tests also use it to change a clip in place. The id must
 * exist, as the result is asserted to be defined.
 */
const layer = (project: Project, id: string) => project.layers.find((clip) => clip.id === id)!;
const picture = (name: string) => `data:image/png;base64,${name}`;
const font = (id: string, src = 'AAAA'): ProjectFont => ({
  id: `userfont-${id}`,
  name: id,
  src: `data:font/ttf;base64,${src}`,
});
/**
 * Returns an array of one effect track so that it can be spread in front of other tracks. The ids
 * are fixed, so a second lane in the same project would repeat them.
 */
const lane = (clipId: string, effect: object, start: number, end: number) => [
  { id: 'fx', effects: [{ id: 'r', clipId, start, end, effect, enabled: true }] },
];
const lut = lutEntry({ name: 'Film', size: 2, data: new Uint8Array(24) });

describe('the area of a scene', () => {
  test('holds its clips as they are placed, groups as a whole', () => {
    // The box is 1024 × 0.1 = 102.4 wide and 51.2 high, and the quarter turn swaps the two sides.
    const small = {
      dimensions: { width: 1024, height: 512 },
      placement: { x: 100, y: 0, scale: 0.1, rotation: 90 },
    };
    const shape = normalizeShape(contourBox(small.dimensions));
    const followContour = { sourceId: 'a', threshold: 8, tolerance: 1 };
    const project = testProject([
      testClip('a', small),
      testClip('b', { src: WAV, video: {} }),
      // Around "a", wherever that was when it was made.
      testClip('line', { shape, dimensions: small.dimensions, followContour }),
    ]);
    // The centre lies at 640 + 100 = 740 and 360, and half of each side is taken off to get the
    // corner. The result is the box of "a" alone: neither "b" nor the contour line "line" widens
    // it.
    expect(sceneBounds(project)).toEqual({
      x: expect.closeTo(740 - 25.6),
      y: expect.closeTo(360 - 51.2),
      width: expect.closeTo(51.2),
      height: expect.closeTo(102.4),
    });
    // On its own, "b" gives no smaller box, so the area is the whole canvas.
    expect(sceneBounds(project, [layer(project, 'b')])).toEqual({ x: 0, y: 0, width: 1280, height: 720 });
    createGroup(project, ['a', 'b'], { id: 'g' });
    // Once "a" is in a group, its small box no longer counts and the width is that of the canvas.
    expect(sceneBounds(project).width).toBe(1280);
  });

  // Group "g" holds "a" and "b" and lasts from 0 to 10, so it reaches over both scenes. Clip "c"
  // lies wholly in "s", and "d" begins exactly where "s" ends.
  const staged = () => {
    const project = testProject(
      [testClip('a', at(0, 10)), testClip('b', at(3, 4)), testClip('c', at(3, 4)), testClip('d', at(6, 8))],
      {
        scenes: [
          { id: 's', name: 'S', start: 2, end: 6 },
          { id: 't', name: 'T', start: 6, end: 9 },
        ],
      },
    );
    createGroup(project, ['a', 'b'], { id: 'g' });
    return project;
  };

  test('takes in what lies in its time, groups whole', () => {
    const project = staged();
    // Scene "s" runs from 2 to 6. The group sticks out on both sides and is marked as crossing,
    // "c" is inside, and "d" at 6 to 8 only touches the edge and is left out.
    expect(sceneAreaCandidates(project, 's').map(({ root, crossing }) => [root.id, crossing])).toEqual([
      ['g', true],
      ['c', false],
    ]);
    // Naming a member finds the group it belongs to, and an id that no clip has is passed over
    // instead of failing.
    expect(sceneAreaCandidates(project, 's', ['b', 'none'])).toHaveLength(1);
    expect(registerSceneArea(project, 's', { includeCrossing: false })).toEqual(['c']);
    // Registering the same scene again takes in the crossing group as well, with its members
    // listed after it.
    expect(registerSceneArea(project, 's')).toEqual(['g', 'a', 'b', 'c']);
    const saved = savable(project);
    // Overflow is noted for each clip by its own time: "a" at 0 to 10 leaves the scene, while "b"
    // at 3 to 4 does not, though both sit in one group.
    expect([layer(saved, 'a').sceneOverflow, layer(saved, 'b').sceneOverflow]).toEqual([true, false]);
    expect(saved.scenes[0]!.bounds).toMatchObject({ width: 1280 });
    // The group also overlaps "t" from 6 to 9, but it already belongs to "s", and a clip can't be
    // taken over by a second scene.
    expect(() => registerSceneArea(project, 't')).toThrow('Already belongs to another scene: Group');
  });

  test('takes in the half of a cut group that shows in it', () => {
    const project = staged();
    // The first part keeps the id "g" and runs from 0 to 6, and the second gets the id "rest" and
    // runs from 6 to 10. Each half then overlaps just one scene, but still sticks out: "g" before
    // 2 and "rest" after 9.
    splitGroup(project, 'g', 6, { partId: 'rest' });
    const found = (id: string) =>
      sceneAreaCandidates(project, id).map(({ root, crossing }) => [root.id, crossing]);
    expect([found('s'), found('t')]).toEqual([
      [
        ['g', true],
        ['c', false],
      ],
      [
        ['d', false],
        ['rest', true],
      ],
    ]);
    // With the scene now at 0 to 6, the first half fits exactly, so it is taken in even when
    // crossing clips are excluded.
    project.scenes[0]!.start = 0;
    expect(registerSceneArea(project, 's', { includeCrossing: false })).toContain('g');
    savable(project);
  });

  // In the first row, the neighbours overlap the scene by less than a microsecond. In the second,
  // 52/30 is about 1.733 and its nearest frame at 24 per second is 42/24 = 1.75, so "a" reaches
  // 1/60 s into the scene, less than one frame of 1/24 s. Neither may count as belonging to it.
  test.each([
    ['edits have rounded that to microseconds', [10 / 3, 20 / 3], [3.333334, 3.333333, 6.666667, 6.666666]],
    ['clips lie on the nearest frames of another rate', [52 / 30, 107 / 30], [1.75, 1.75, 86 / 24, 86 / 24]],
  ] as const)('leaves out what only meets it, also where %s', (_, [start, end], [a, b, until, c]) => {
    const project = testProject(
      [testClip('a', at(0, a)), testClip('b', at(b, until)), testClip('c', at(c, 8))],
      { fps: 24, scenes: [{ id: 's', name: 'S', start, end }] },
    );
    expect(registerSceneArea(project, 's')).toEqual(['b']);
    // In the second row "b" ends at 86/24, also 1/60 s after the scene, and that is too little to
    // count as overflow.
    expect(layer(project, 'b').sceneOverflow).toBe(false);
    savable(project);
  });

  test('moves with everything in it', () => {
    const project = staged();
    registerSceneArea(project, 's');
    layer(project, 'c').placement = { x: 100, y: 0, scale: 1 };
    // The area shrinks from 1280 to 640 wide, a scale of 0.5, and its centre moves to 320, 180.
    // Placements are offsets from the canvas centre, so "c" lands at 100 × 0.5 − 320 = −270 and
    // the group at −320.
    transformScene(project, 's', { x: 0, y: 0, width: 640, height: 360 });
    const saved = savable(project);
    expect(layer(saved, 'c').placement).toMatchObject({ x: -270, y: -180, scale: 0.5 });
    expect(layer(saved, 'g').placement).toMatchObject({ x: -320, y: -180, scale: 0.5 });
    // A group carries its members along, so "a" must keep its own placement. Changing both would
    // apply the move twice.
    expect(layer(saved, 'a').placement).toEqual({ x: 0, y: 0, scale: 1 });
    expect(() => transformScene(project, 's', { x: 0, y: 0, width: 0, height: 1 })).toThrow(
      'Invalid scene rectangle',
    );
    expect(() => transformScene(project, 'x', { x: 0, y: 0, width: 1, height: 1 })).toThrow('Unknown scene');
  });
});

/** A scene with a lamp, a text with a font of its own and a graded picture, which dissolves from the lamp. */
function filmed(): Project {
  // The lamp begins at 8, two seconds before the scene at 10 to 15, which gives the extracted
  // project a lead-in. Clip "out", font "c" and asset "asset-other" are there to be left behind:
  // "out" overlaps the scene in time but has no scene id.
  const project = testProject(
    [
      testClip('lamp', { ...at(8, 12), lamp: { kind: 'glow' } as never, sceneId: 's', sceneOverflow: true }),
      testClip('text', {
        ...at(10, 15),
        text: {
          content: 'Hi',
          fontFamily: 'userfont-a',
          runs: [{ start: 0, end: 1, fontFamily: 'userfont-b' }],
        } as never,
        sceneId: 's',
      }),
      testClip('pic', {
        src: picture('Picture1'),
        ...at(11, 14),
        sceneId: 's',
        transitionIn: { from: 'lamp', type: 'dissolve' },
      }),
      testClip('out', at(0, 20)),
    ],
    {
      durationInFrames: 600,
      scenes: [{ id: 's', name: 'Part 1: Intro', start: 10, end: 15 }],
      fonts: [font('a'), font('b', 'BBBB'), font('c', 'CCCC')],
      luts: [lut],
      tracks: [
        { id: 'lamp', name: 'L' },
        {
          id: 'pic',
          name: 'P',
          effectTracks: [
            ...lane('pic', { preset: 'color', lut: lut.id }, 11, 12),
            {
              id: 'light',
              effects: [
                {
                  id: 'l',
                  clipId: 'pic',
                  start: 11,
                  end: 12,
                  effect: { preset: 'light', lightSource: 'lamp' },
                },
              ],
            },
          ],
        },
      ] as never,
      assets: [
        { id: 'asset-pic', src: picture('Picture1'), name: 'Pic' },
        { id: 'asset-other', src: picture('Picture2'), name: 'Other' },
      ] as never,
    },
  );
  return project;
}

describe('a scene as a project of its own', () => {
  test('starts with its earliest clip and carries what its clips use', () => {
    const scene = extractScene(filmed(), 's');
    // The lamp's start at 8 becomes zero. The project lasts until 15, which is 7 s or 210 frames,
    // and the output range marks the scene itself at 10 − 8 = 2 to 15 − 8 = 7.
    expect(scene).toMatchObject({
      name: 'Part 1: Intro',
      durationInFrames: 210,
      output: { start: 2, end: 7 },
      scenes: [],
    });
    const saved = savable(scene);
    expect(saved.layers.map(({ id, timing }) => [id, timing!.start])).toEqual([
      ['lamp', 0],
      ['pic', 3],
      ['text', 2],
    ]);
    // Effect ranges on tracks hold timeline times, so they must shift by the same 8 s as the
    // clips: 11 to 12 becomes 3 to 4.
    expect(saved.tracks![1]!.effectTracks![0]!.effects[0]).toMatchObject({ start: 3, end: 4 });
    // Font "b" is named only by a run within the text and still has to come along, so two of the
    // three fonts remain.
    expect([saved.fonts!.length, saved.luts!.length, saved.assets!.map(({ id }) => id)]).toEqual([
      2,
      1,
      ['asset-pic'],
    ]);
  });

  test.each([
    [{ x: 0, y: 0, width: 10000, height: 300 }, 4096, 123],
    [{ x: 5, y: 5, width: 20, height: 20 }, 64, 64],
  ])('can be cropped to %j', (bounds, width, height) => {
    const project = filmed();
    project.scenes[0]!.bounds = bounds;
    expect(savable(extractScene(project, 's', { cropCanvas: true }))).toMatchObject({ width, height });
  });
});

describe('a scene in the library', () => {
  const library = () => {
    const project = filmed();
    // The returned asset is the same object that now stands in the project's list, so tests that
    // change it change the library.
    const asset = importSceneAsset(project, extractScene(project, 's'), 'Part 1: Intro.scene');
    return { project, asset };
  };

  test('shares the media of the library and gets a folder that can be written', () => {
    const { project, asset } = library();
    // The name keeps its colon, while the folder gets a hyphen in its place, and the ".scene"
    // ending is dropped from both.
    expect(asset).toMatchObject({
      name: 'Part 1: Intro',
      scenePath: 'scene/Part 1- Intro',
      src: GROUP_SOURCE,
    });
    const saved = savable(project);
    expect(saved.assets!.map(({ id }) => id).slice(0, 2)).toEqual(['asset-pic', 'asset-other']);
    // The two assets from before and the scene itself: the picture was already in the library
    // under the same source, so no copy of it is added.
    expect(saved.assets).toHaveLength(3);
    expect(layer(asset.scene!, 'pic').assetId).toBe('asset-pic');
    expect(layer(asset.scene!, 'text').assetId).toBeUndefined();
    expect(sceneDisplayName(asset)).toBe('Part 1: Intro.scene');
    expect(sceneDisplayName({ name: 'Intro.SCENE' })).toBe('Intro.scene');
  });

  test('brings media along that the library lacks, a video with its sound', () => {
    const project = testProject([]);
    const video = { duration: 4 } as Layer['video'];
    // Four clips share three media: "v" names its asset, "s" matches the sound asset by source
    // only, and "p" and "q" show one picture that has no asset yet.
    const source = testProject(
      [
        testClip('v', { video: {}, assetId: 'v' }),
        testClip('p', { src: PNG }),
        testClip('q', { src: PNG }),
        testClip('s', { src: WAV, video: {} }),
      ],
      {
        assets: [
          { id: 'v', src: 'data:video/mp4;base64,AAAA', name: 'V', video, audioAssetId: 's' },
          { id: 's', src: WAV, name: 'S', video },
        ] as never,
      },
    );
    importSceneAsset(project, source, 'Intro');
    // The second import adds no media, as their sources are known by then. Its folder differs from
    // the first only in case, which still counts as taken, so it becomes "intro-2".
    importSceneAsset(project, source, 'intro.vbrv');
    const saved = savable(project);
    const assets = saved.assets!;
    expect(assets.map(({ scenePath, folder }) => scenePath ?? folder)).toEqual([
      'scene/Intro/assets',
      'scene/Intro/assets',
      'scene/Intro/assets',
      'scene/Intro',
      'scene/intro-2',
    ]);
    // The sound got a new id in the library, and the video's link must follow from "s" to that id.
    expect(assets[0]!.audioAssetId).toBe(assets[1]!.id);
    const scene = assets[3]!.scene!;
    expect(scene.assets!.map(({ id }) => id)).toEqual(assets.slice(0, 3).map(({ id }) => id));
    expect(layer(scene, 'q').assetId).toBe(assets[2]!.id);
  });

  test('follows media that were replaced since', () => {
    const { project, asset } = library();
    const media = project.assets!.find(({ id }) => id === 'asset-pic')!;
    // The replacement is found by asset id. Matching by source would fail here, because the scene
    // still stores the old picture.
    media.src = picture('Picture3');
    expect(layer(resolveSceneProject(project, asset), 'pic').src).toBe(media.src);
    expect(() => resolveSceneProject(project, media)).toThrow('Not a scene asset');
  });

  test('is placed as a new scene whose clips name one another', () => {
    const { project, asset } = library();
    asset.scene!.tracks![0]!.solo = true;
    savable(project);
    // The old scene and its marks have to go, or the copy at 12 to 17 would overlap it at 10 to
    // 15. The old clips stay on the timeline as ordinary ones.
    project.scenes = [];
    for (const clip of project.layers) {
      delete clip.sceneId;
      delete clip.sceneOverflow;
    }
    // The start snaps to the frame grid: 3.02 × 30 = 90.6, which rounds to frame 91.
    const first = placeSceneAsset(project, asset.id, 3.02);
    const second = placeSceneAsset(project, asset.id, 12);
    const saved = savable(project);
    expect(saved.scenes).toMatchObject([
      { id: first, name: 'Part 1: Intro', start: 91 / 30, assetId: asset.id },
      { id: second, start: 12, end: 17 },
    ]);
    const [lamp, pic] = sceneMembers(saved, first);
    // The lamp keeps its lead of 2 s before the scene: frame 91 − 60 = 31.
    expect(lamp).toMatchObject({ timing: { start: 31 / 30 }, sceneOverflow: true });
    // Placed clips get new ids, so references between them, here the dissolve and below the light
    // source, have to point to the new lamp and not to the original one.
    expect(pic!.transitionIn!.from).toBe(lamp!.id);
    const track = saved.tracks!.find(({ id }) => id === pic!.trackId)!;
    expect(track.effectTracks![1]!.effects[0]!.effect.lightSource).toBe(lamp!.id);
    // The document already holds these fonts and the colour table, so placing the scene twice adds
    // no duplicates.
    expect([saved.fonts!.length, saved.luts!.length]).toEqual([3, 1]);
    // The solo flag set in the stored scene must not reach the document, where it would affect the
    // tracks around it.
    expect(saved.tracks!.some(({ solo }) => solo)).toBe(false);
    expect(() => placeSceneAsset(project, asset.id, 16.9)).toThrow('Scenes cannot overlap');
    expect(() => placeSceneAsset(project, 'asset-pic', 30)).toThrow('Not a scene asset');
  });

  test('is placed between others that were made at another frame rate', () => {
    const scenes = [{ id: 's', name: 'S', start: 2, end: 4 }];
    const project = testProject([testClip('a', at(2, 4))], { fps: 24, scenes });
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    // The gap is exactly as long as the scene and lies on frames of 1/30 s, while the project runs
    // at 24. Since 49/30 × 24 = 39.2, snapping the start to frame 39 would push the scene into its
    // neighbour.
    const [start, end] = [49 / 30, 49 / 30 + 2];
    project.scenes = [
      { id: 's', name: 'S', start: 0, end: start },
      { id: 't', name: 'T', start: end, end: 9 },
    ];
    delete layer(project, 'a').sceneId;
    delete layer(project, 'a').sceneOverflow;
    const id = placeSceneAsset(project, asset.id, start);
    expect(savable(project).scenes.find((scene) => scene.id === id)).toMatchObject({ start, end });
  });

  test('takes over from no clip outside of it, over which it may be placed', () => {
    const transitionIn = { from: 'long', type: 'dissolve' } as const;
    const project = testProject(
      [testClip('long', at(0, 9)), testClip('next', { ...at(2, 4), transitionIn })],
      {
        scenes: [{ id: 's', name: 'S', start: 2, end: 4 }],
      },
    );
    // Only "next" joins the scene, because "long" at 0 to 9 crosses it. The dissolve then names a
    // clip that the scene doesn't have.
    registerSceneArea(project, 's', { includeCrossing: false });
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    const [placed] = sceneMembers(project, placeSceneAsset(project, asset.id, 5));
    expect(placed).toMatchObject(at(5, 7));
    // "long" is still on the timeline at 5 to 7, so a kept transition could find it by its id. It
    // is removed instead.
    expect(placed!.transitionIn).toBeUndefined();
  });

  test('leaves an effect without an end of its own on its clip, which may be shorter than the scene', () => {
    const project = testProject([testClip('short', { ...at(0, 2) }), testClip('long', { ...at(0, 4) })], {
      scenes: [{ id: 's', name: 'S', start: 0, end: 4 }],
    });
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    // An open end means the end of the clip. "short" lasts 2 s of the scene's 4, so the range has
    // to close at 7 and not at 9.
    const blur = { id: 'b', start: 0, end: null, effect: { type: 'blur', amount: 4 } };
    asset.scene!.layers.find(({ id }) => id === 'short')!.effects = [blur] as never;
    const id = placeSceneAsset(project, asset.id, 5);
    const [placed] = sceneMembers(project, id);
    // Gathers the ranges from the clip and from the tracks, so the check holds wherever placing
    // stores them, and also shows that there is just one.
    const ranges = [
      ...(placed!.effects ?? []),
      ...project.tracks!.flatMap(({ effectTracks }) => effectTracks ?? []).flatMap(({ effects }) => effects),
    ];
    expect(ranges).toMatchObject([{ start: 5, end: 7 }]);
  });

  test('brings its fonts and colour tables to a document that lacks them, if there is room', () => {
    const { asset } = library();
    const target = testProject([], { assets: [asset] });
    placeSceneAsset(target, asset.id, 5);
    const { fonts, luts, layers } = savable(target);
    expect([fonts!.length, luts]).toEqual([2, [lut]]);
    const { text } = layers.find((clip) => clip.text)!;
    expect([text!.fontFamily, text!.runs![0]!.fontFamily]).toEqual(fonts!.map(({ id }) => id));

    // Each of the 32 fonts has a different source, none equal to those of the scene, so no
    // existing font can stand in for the ones it brings.
    const full = testProject([], {
      assets: [asset],
      fonts: Array.from({ length: 32 }, (_, index) => font(`${index}`, `AA${index + 10}`)),
    });
    const before = JSON.stringify(full);
    expect(() => placeSceneAsset(full, asset.id, 5)).toThrow('글꼴은 최대 32개입니다.');
    // A refused placement must leave no trace, such as clips or a colour table added before the
    // fonts failed.
    expect(JSON.stringify(full)).toBe(before);
  });

  test('comes back where it was when a photo or a light reaches over the canvas', () => {
    const photo = testClip('photo', { ...at(0, 4), placement: { x: 500, y: 100, scale: 1 } });
    const light = testClip('light', { ...at(0, 4), lamp: { kind: 'glow' } as never });
    light.placement = { x: 300, y: -300, scale: 1 };
    const project = testProject([photo, light], { scenes: [{ id: 's', name: 'S', start: 0, end: 4 }] });
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    const id = placeSceneAsset(project, asset.id, 5);
    const placed = sceneMembers(savable(project), id).map(({ placement }) => placement);
    // The first two layers are the originals. The copies must match their placements, although the
    // offsets push the picture and the light past the canvas edge.
    expect(placed).toMatchObject(project.layers.slice(0, 2).map(({ placement }) => placement));
  });

  test('looks the same on another canvas, borders, corners, textures and reliefs too', () => {
    const shadow = { color: '#000000', opacity: 1, offsetX: 3, offsetY: -4 };
    const shape = normalizeShape({
      ...{ strokeWidth: 12, outerRadius: 30 },
      paint: { texture: 'halftone', textureScale: 1.5 },
      surface: { bevelSize: 5, innerShadow: { ...shadow, blur: 7 } },
    });
    const title = testClip('a', { ...at(0, 3), shape, dimensions: { width: 400, height: 300 } });
    const project = testProject([title], { scenes: [{ id: 's', name: 'S', start: 0, end: 3 }] });
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    // Fixes the area to the full canvas, so the factor on the target is exactly 2560 / 1280 = 2.
    // Every size in pixels doubles with it, and so does the texture scale.
    asset.bounds = { x: 0, y: 0, width: 1280, height: 720 };
    const target = testProject([], { width: 2560, height: 1440, assets: project.assets! });
    const id = placeSceneAsset(target, asset.id, 0);
    const [placed] = sceneMembers(savable(target), id);
    expect(placed!.shape).toMatchObject({
      ...{ strokeWidth: 24, outerRadius: 60 },
      paint: { textureScale: 3 },
      surface: { bevelSize: 10, innerShadow: { blur: 14, offsetX: 6, offsetY: -8 } },
    });
  });

  test('leaves films their length where they begin and end between two frames', () => {
    const project = testProject([testClip('a', at(123 / 60, 167 / 60))], {
      ...{ fps: 60, durationInFrames: 180 },
      scenes: [{ id: 's', name: 'S', start: 0, end: 3 }],
    });
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    const target = testProject([], { assets: project.assets! });
    const [film] = sceneMembers(target, placeSceneAsset(target, asset.id, 0));
    // At 30 frames per second the ends fall on 61.5 and 83.5. Both go up, to 62 and 84, which
    // keeps the length of 44/60 s = 22 frames.
    expect(film!.timing).toEqual({ start: 62 / 30, end: 84 / 30 });
  });

  test('leaves no empty frame in a group that ends between two frames, at whatever rate it is placed', () => {
    const source = testProject([
      testClip('g', { group: true, src: GROUP_SOURCE, groupSpeed: 0.7, ...at(0, 171.4 / 30) }),
      testClip('a', { groupId: 'g', ...at(0, 171 / 30) }),
    ]);
    const target = testProject([], { fps: 60 });
    placeSceneAsset(target, importSceneAsset(target, source, 'S').id, 0);
    // Rounded directly to 60 frames per second, the group's end would be 342.8 and so frame 343,
    // one more than its member fills. Both have to end at 342.
    expect(target.layers.map(({ timing }) => timing!.end)).toEqual([342 / 60, 342 / 60]);
  });

  test('ends with what is seen of its films, whatever was cut off behind', () => {
    const project = testProject([testClip('film', { video: {}, ...at(0, 10) }), testClip('b', at(0, 10))], {
      scenes: [{ id: 's', name: 'S', start: 1, end: 6 }],
    });
    createGroup(project, ['film', 'b'], { id: 'g' });
    removeClips(project, [splitGroup(project, 'g', 6)]);
    registerSceneArea(project, 's');
    const asset = importSceneAsset(project, extractScene(project, 's'), 'S');
    const target = testProject([], { assets: project.assets!, durationInFrames: 1 });
    placeSceneAsset(target, asset.id, 0);
    // The target grows from one frame to the 5 s of the scene, 150 frames. Counting the film's
    // former end at 10 would give 9 s, or 270 frames.
    expect(savable(target).durationInFrames).toBe(150);
  });

  test('goes into a group where it would begin before the timeline', () => {
    const { asset } = library();
    const project = testProject([], { assets: [asset] });
    const id = placeSceneAsset(project, asset.id, 1);
    const saved = savable(project);
    const [container] = saved.layers.filter((clip) => clip.sceneId === id);
    // Placed at 1, the lamp would begin at 1 − 2 = −1. The container starts at 0 instead and hides
    // that part, while its members keep their times, including the negative one. It counts as
    // overflow because it begins before the scene does.
    expect(container).toMatchObject({ group: true, timing: { start: 0, end: 6 }, sceneOverflow: true });
    const members = groupDescendants(saved, container!.id);
    expect(members.map(({ timing }) => timing!.start).toSorted()).toEqual([-1, 1, 2]);
    expect(members.every((clip) => groupParent(saved, clip) === container)).toBe(true);
  });
});

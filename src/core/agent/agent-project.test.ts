/*
 * Checks that forms written by hand, patched or stored expand into documents that the editor
 * accepts, and that documents turn back into forms. Most cases go through `open`, which hands the
 * expansion the named media and one drawn caption and then normalizes the result, so a failure in
 * either step fails the test. Cases that need other media or the bare result call the expansion,
 * the patching, the playback writing or the media requests themselves. The sources are registered
 * once while the module loads, and the tests share them.
 */
import { describe, expect, test } from 'vitest';
import { normalizeProject } from '../document/project.ts';
import { testClip, testProject } from '../document/testing.ts';
import { sourcesOf } from '../files/package.ts';
import { sceneFrame } from '../frame/scene.ts';
import { registerMedia, soundOf } from '../media/media-store.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { mediaFileName, mediaRequests } from './agent-form.ts';
import { expandAgentProject, textsToDraw, toAgentProject } from './agent-project.ts';
import { type ImportedSource, playingFile, writeOutPlayback } from './clip-media.ts';
import { applyPatch } from './patch.ts';

/**
 * Its size is what tests on dimensions calculate with, such as the cells of a sprite sheet.
 */
const picture: ImportedSource = {
  src: registerMedia(new Blob(['png'], { type: 'image/png' })),
  dimensions: { width: 800, height: 600 },
};
/**
 * Four seconds with sound. Later cases rest on both: ends are held to 4, and `hasAudio` is what
 * makes the expansion split off a clip for the sound.
 */
const film: ImportedSource = {
  src: registerMedia(new Blob(['mp4'], { type: 'video/mp4' })),
  dimensions: { width: 640, height: 360 },
  video: {
    duration: 4,
    fps: 25,
    start: 0,
    end: 4,
    speed: 1,
    loop: true,
    muted: true,
    volume: 1,
    hasAudio: true,
  },
};
/**
 * The drawn picture of a text. It shares its source with the picture but has a size of its own, by
 * which the two can be told apart.
 */
const caption = { src: picture.src, dimensions: { width: 400, height: 80 } };
/**
 * The keys are the names as the forms write them, not the registered sources.
 */
const media = new Map([
  ['A.png', picture],
  ['v.mp4', film],
]);

/** What the editor opens: each expansion must be a document that it accepts. */
function open(spec: object, used: string[] = []) {
  // Drawn texts are looked up by clip id, so a text clip in these tests has to be called `title`
  // to get this picture.
  const texts = new Map([['title', caption]]);
  // Only the media listed in `used` are handed over. The tests that expect a missing medium depend
  // on this.
  const given = new Map(used.map((name) => [name, media.get(name)!]));
  return normalizeProject(expandAgentProject(spec, { media: given, texts }));
}

test('a film stays the original of its copy when another clip names it to be played', () => {
  const [src, originalSrc] = ['copy', 'camera'].map((bytes) =>
    registerMedia(new Blob([bytes], { type: 'video/mp4' })),
  ) as [string, string];
  // The entry for the copy does not know its original; only the one for the camera file carries
  // both sources. The link for the saved items therefore has to come from what they write
  // themselves.
  const given = new Map([
    ['copy.mp4', film],
    ['camera.mov', { ...film, src, originalSrc }],
  ]);
  const saved = { id: 'saved', name: 'Saved', src: 'copy.mp4', originalSrc: 'camera.mov' };
  // One clip and one asset name copy and original, and one of each names the camera file alone.
  // All four must end with the same original.
  const spec = { layers: [saved, { src: 'camera.mov' }], assets: [saved, { id: 'bare', src: 'camera.mov' }] };
  const { layers, assets } = normalizeProject(expandAgentProject(spec, { media: given }));
  // The sounds split off from the films have ids that end in `-audio`. Without them two clips and
  // two assets remain, hence the four expected values.
  const films = [...layers, ...assets!].filter(({ id }) => !id.endsWith('-audio'));
  expect(films.map((item) => item.originalSrc)).toEqual(Array(4).fill(originalSrc));
});

test('a picture needs nothing but its name', () => {
  const project = open({ layers: [{ src: 'A.png' }] }, ['A.png']);
  // With no length given and a clip without an end, the project lasts 5 seconds: 150 frames at 30
  // a second.
  expect(project).toMatchObject({ width: 1280, height: 720, fps: 30, durationInFrames: 150 });
  expect(project.layers).toMatchObject([
    {
      id: 'layer-1',
      trackId: 'layer-1',
      name: 'A.png',
      src: picture.src,
      dimensions: picture.dimensions,
      placement: { x: 0, y: 0, scale: 1 },
      timing: { start: 0, end: null },
    },
  ]);
  expect(project.assets).toMatchObject([{ id: 'asset-A-png', name: 'A.png', src: picture.src }]);
});

test('a sprite sheet shows one cell at its own proportions', () => {
  const { layers } = open({ layers: [{ src: 'A.png', sprite: { columns: 4, rows: 2 } as never }] }, [
    'A.png',
  ]);
  const { width, height } = picture.dimensions!;
  // Four columns and two rows of a picture of 800 by 600 make a cell of 200 by 300.
  expect(layers[0]!.dimensions).toEqual({ width: width / 4, height: height / 2 });
});

test('the font of a scene in the library is no picture of its own there', () => {
  const font = { src: registerMedia(new Blob(['ttf'], { type: 'font/ttf' })) } as ImportedSource;
  const fonts = [{ id: 'userfont-a', name: 'A', src: 'a.ttf' }];
  const scene = { layers: [{ id: 'inner', src: 'A.png' }], fonts };
  const spec = { layers: [], assets: [{ id: 'scene', src: 'A.png', scenePath: 'scene/a', scene }] };
  const given = new Map([...media, ['a.ttf', font]]);
  const { assets } = expandAgentProject(spec, { media: given }) as unknown as { assets: object[] };
  // An array given to `toMatchObject` must also agree in length, so a fourth entry made from
  // `a.ttf` would fail here. The film is listed although the form never names it, because it was
  // among the media handed over.
  expect(assets).toMatchObject([
    { id: 'scene', scene: { fonts: [{ src: font.src }] } },
    {},
    { name: 'v.mp4' },
  ]);
});

test('a film that a program put into the library has its sound there, as one has that a person imported', () => {
  const film = { id: 'film', name: 'Film', src: 'v.mp4', folder: 'Sea' };
  const { assets } = open({ layers: [{ src: 'A.png' }], assets: [film] }, ['A.png', 'v.mp4']);
  // The sound stands before its film, takes over its folder and is linked by `audioAssetId`. The
  // film itself is muted, or the sound would be there twice.
  expect(assets).toMatchObject([
    { id: 'film-audio', folder: 'Sea', video: { muted: false, hasAudio: true } },
    { id: 'film', audioAssetId: 'film-audio', video: { muted: true, hasAudio: false } },
    { name: 'A.png' },
  ]);
  // The id that the sound would get is taken by another asset here. The sound has to move on to
  // `film-audio-2`, and the film's link has to follow it.
  const other = { id: 'film-audio', name: 'Logo', src: 'A.png' };
  expect(open({ layers: [], assets: [film, other] }, ['A.png', 'v.mp4']).assets).toMatchObject([
    { id: 'film-audio-2' },
    { id: 'film', audioAssetId: 'film-audio-2' },
    { id: 'film-audio', name: 'Logo' },
  ]);
});

test('a film may be named to its exact end, which lies a little behind the length in hundredths', () => {
  // The same end is written on the clip and on its asset, as both are checked against the length
  // of the file.
  const upTo = (end: number) => {
    const film = { src: 'v.mp4', video: { end } };
    return open({ layers: [film], assets: [{ id: 'film', name: 'Film', ...film }] }, ['v.mp4']);
  };
  const { layers, assets } = upTo(4.0033);
  // An end of 4.0033 is brought back to the 4 seconds of the film, while 4.1 lies too far behind
  // it and is refused.
  expect([...layers, ...assets!].map(({ video }) => video!.end)).toEqual([4, 4, 4]);
  expect(() => upTo(4.1)).toThrow('영상 재생 설정 오류');
});

test('a camera moves, though the editor starts its own ranges at their end', () => {
  // The first range names just its preset, so the `viewInstant` that the editor gives its own new
  // ranges must be left out. The second writes it out and must keep it.
  const effects = [
    { effect: 'frameZoom' },
    { at: 1, effect: { preset: 'frameZoom', viewToZoom: 2, viewInstant: true } },
  ];
  // `at` counts from the start of the clip: with a clip that starts at 2, `at: 1` becomes 3 on the
  // timeline.
  const { tracks } = open({ layers: [{ src: 'A.png', timing: { start: 2 }, effects }] }, ['A.png']);
  const ranges = tracks![0]!.effectTracks!.flatMap((lane) => lane.effects);
  expect(ranges.map(({ start, effect }) => [start, effect.viewInstant])).toEqual([
    [2, undefined],
    [3, true],
  ]);
});

test('a blur of which only the beginning is told stays as strong', () => {
  const effects = [{ effect: { preset: 'blur', blurFrom: 30 } }];
  const project = open({ layers: [{ src: 'A.png', timing: { end: 2 }, effects }] }, ['A.png']);
  // Frames 0 and 59 are the first and last of a clip of two seconds. If the preset's own `blurTo`
  // were laid under the written range, the blur would change on its way to the last frame.
  expect([0, 59].map((frame) => sceneFrame(project, frame).layers[0]!.blur)).toEqual([30, 30]);
});

test('a light of which nothing is told looks the same on another canvas', () => {
  const effects = [{ effect: { preset: 'light' } }];
  const written = {
    width: 640,
    height: 360,
    layers: [{ id: 'a', src: 'A.png', timing: { end: 2 }, effects }],
  };
  const lightOf = (film: object) => {
    const [{ effectTracks }] = open(film, ['A.png']).tracks as [Track];
    return effectTracks![0]!.effects[0]!.effect.light;
  };
  // The width of the rim is a length in pixels and so has to double along with the canvas, from
  // 640 to 1280. It is compared apart from the rest of the look.
  const { rimWidth, ...look } = lightOf(written)!;
  const { project } = applyPatch(written as never, { op: 'reframe', width: 1280, height: 720 });
  // Keys after the spread replace those of `look`, so softness and depth are compared with fixed
  // numbers and not with their values on the small canvas.
  expect(lightOf(project)).toMatchObject({
    ...look,
    rimWidth: 2 * rimWidth,
    rimSoftness: 8,
    reliefDepth: 24,
  });
});

test('more captions than one lane has room for, each with a fade, open on one track', () => {
  // Each clip has one short range and none of them share a clip, so only the number of ranges can
  // call for more lanes.
  const layers = Array.from({ length: 40 }, (_, second) => ({
    ...{ id: `c${second}`, src: 'A.png', trackId: 'captions' },
    timing: { start: second, end: second + 1 },
    effects: [{ duration: 0.5, effect: 'enter' }],
  }));
  const { tracks } = open({ layers }, ['A.png']);
  const lanes = tracks![0]!.effectTracks!;
  expect(lanes.flatMap((lane) => lane.effects)).toHaveLength(40);
  // A lane holds 16 ranges, so 40 are dealt out as 16, 16 and 8. The ids must differ as well:
  // `fx-captions`, then the same with `-1`, then with `-1-1`.
  expect(new Set(lanes.map((lane) => lane.id)).size).toBe(3);
});

test('a track without a name takes that of its first clip, also when it is written out', () => {
  const layers = ['a', 'b', 'c'].map((id) => ({ id, name: `Clip ${id}`, src: 'A.png' }));
  // A clip without a `trackId` lies on a track with its own id. Track `a` is written out with
  // nothing but its id, `b` has a name to keep, and `c` is only implied by its clip, which puts it
  // behind the written ones.
  const { tracks } = open({ layers, tracks: [{ id: 'a' }, { id: 'b', name: 'Mine' }] }, ['A.png']);
  expect(tracks!.map(({ name }) => name)).toEqual(['Clip a', 'Mine', 'Clip c']);
});

test('a copy without a name is called after the clip, and by its words if it has any', () => {
  const copy = { autoName: { key: 'copy', args: ['Sea'], rendered: 'Sea 복사' } };
  const { layers } = open(
    {
      layers: [
        { ...copy, src: 'A.png' },
        { ...copy, id: 'title', text: { content: 'Land' } },
      ],
    },
    ['A.png'],
  );
  // The words of a text win over the name it was copied with. Neither name counts as one that a
  // person chose, so `nameCustom` stays unset.
  expect(layers.map(({ name, nameCustom }) => [name, nameCustom])).toEqual([
    ['Sea 복사', undefined],
    ['Land', undefined],
  ]);
});

test('a track without a name follows the reader’s language like its first clip', () => {
  // The rendered name is English, while the tests run in Korean. The name is made again from key
  // and arguments, for the clip and for the track that borrows it.
  const autoName = { key: 'audioFrom', args: ['Wave'], rendered: 'Wave · Audio' };
  const { layers, tracks } = open({ layers: [{ name: autoName.rendered, autoName, src: 'A.png' }] }, [
    'A.png',
  ]);
  expect([layers[0]!.name, tracks![0]!.name]).toEqual(['Wave · 음성', 'Wave · 음성']);
});

// A side that is not given becomes 200, each on its own: a width of 90 alone makes 90 by 200. In
// the last row the size of the clip fills in for a shape without one.
test.each([
  [{ shape: { type: 'star' } }, { width: 200, height: 200 }],
  [{ shape: { type: 'star', width: 90 } }, { width: 90, height: 200 }],
  [
    { shape: { type: 'star' }, dimensions: { width: 300, height: 50 } },
    { width: 300, height: 50 },
  ],
])('a shape may leave out its size: %j', (clip, size) => {
  const [layer] = open({ layers: [clip] }).layers;
  // Clip and shape are held against the same size, since the two must not differ.
  expect(layer).toMatchObject({ dimensions: size, shape: size });
});

describe('the sound of a video', () => {
  // The film begins at its second 1 and stands at second 2 of the timeline. Three of its four
  // seconds are left to play, so clip and sound both end at 5.
  const spec = { layers: [{ src: 'v.mp4', video: { volume: 0.5, start: 1 }, timing: { start: 2 } }] };

  test('becomes a clip and an asset of its own, and plays once', () => {
    const project = open(spec, ['v.mp4']);
    const sound = soundOf(film.src);
    expect(project.tracks!.map((track) => track.id)).toEqual(['layer-1-audio', 'layer-1']);
    // The volume moves to the sound clip and the film goes back to 1. The sound does not loop
    // although the film's file says so, and it ends with the picture.
    expect(project.layers).toMatchObject([
      {
        id: 'layer-1-audio',
        src: sound,
        timing: { start: 2, end: 5 },
        video: { start: 1, end: 4, volume: 0.5, loop: false, muted: false, hasAudio: true },
      },
      { id: 'layer-1', timing: { start: 2, end: 5 }, video: { volume: 1, muted: true, hasAudio: false } },
    ]);
    expect(project.assets).toMatchObject([
      { id: 'asset-v-mp4-audio', src: sound },
      { id: 'asset-v-mp4', audioAssetId: 'asset-v-mp4-audio' },
    ]);
    expect(project.durationInFrames).toBe(150);
  });

  test('is as loud as the track on which the film was written, unless its own track says otherwise', () => {
    const mix = { gain: -12, pan: 0.5, solo: true, role: 'voice' };
    const layers = [{ id: 'film', src: 'v.mp4', trackId: 'take' }];
    // Opens the film on the given tracks and returns the track made for its sound, which is named
    // after the film's track.
    const sound = (...tracks: object[]) =>
      open({ layers, tracks }, ['v.mp4']).tracks!.find(({ id }) => id === 'take-audio');
    expect(sound({ id: 'take', ...mix, visible: false })).toMatchObject(mix);
    // A sound track that the form writes out keeps its own gain of 3 instead of taking over the
    // -12 of the film's track.
    expect(sound({ id: 'take', ...mix }, { id: 'take-audio', gain: 3 })).toMatchObject({ gain: 3 });
    // Here the clip holds the registered source already, because the map that `writeOutPlayback`
    // gets is keyed by it.
    const clips = [{ ...layers[0]!, src: film.src }] as unknown as Layer[];
    const project = { layers: clips, tracks: [{ id: 'take', ...mix } as Track] };
    // Changes the project in place, so the new track is looked for in the same object afterwards.
    writeOutPlayback(project, new Map([[film.src, film]]));
    expect(project.tracks).toEqual([
      { id: 'take', ...mix },
      { id: 'take-audio', ...mix },
    ]);
  });

  test('is not split again in a saved document', () => {
    // This clip already has the id and the source that splitting the film would produce. Splitting
    // again would add a third clip.
    const saved = { id: 'layer-1-audio', src: 'v.mp4#audio' };
    const project = open({ layers: [saved, { ...spec.layers[0], id: 'layer-1' }] }, ['v.mp4']);
    expect(project.layers.map((clip) => clip.id)).toEqual(['layer-1-audio', 'layer-1']);
  });

  test('stays with a saved film that somebody lets play it', () => {
    const video = { duration: 4, muted: false, hasAudio: true };
    const dimensions = { width: 640, height: 360 };
    const { layers } = open({ layers: [{ id: 'film', src: 'v.mp4', dimensions, video }] }, ['v.mp4']);
    // A single entry is expected, so the test fails if a sound clip is split off from a film that
    // is set to play its own sound.
    expect(layers).toMatchObject([{ id: 'film', video }]);
  });

  test('is silent as long as the film plays backwards', () => {
    const { layers } = open({ layers: [{ src: 'v.mp4', video: { reverse: true } }] }, ['v.mp4']);
    // The sound clip is still made, but muted and marked as `silenced`, which tells it from one
    // that was muted by hand.
    expect(layers).toMatchObject([{ video: { muted: true, silenced: true } }, { video: { reverse: true } }]);
  });
});

test('the name that a text gets from its words ends with a whole character', () => {
  // The emoji takes two UTF-16 units, the 40th and the 41st. A cut after 40 units would leave half
  // a character at the end of the name, so the name stops after 39.
  const text = { content: `${'x'.repeat(39)}👋 and more` };
  const { layers, tracks } = open({ layers: [{ id: 'title', text }] });
  expect([layers[0]!.name, tracks![0]!.name]).toEqual(['x'.repeat(39), 'x'.repeat(39)]);
});

test('a text keeps its font size wherever it is moved; a subtitle sits low', () => {
  const text = { content: '제목\n둘째 줄' };
  const [title] = open({ layers: [{ id: 'title', text, placement: { x: 100 } }] }).layers;
  expect(title).toMatchObject({ name: '제목', dimensions: caption.dimensions });
  const { x, y, scale } = title!.placement;
  // 1024 is 0.8 of the default canvas width of 1280. The scale follows from the width of the drawn
  // picture, here 400, and is not touched by the placement that the form gives.
  expect([x, y, scale]).toEqual([100, 0, 400 / 1024]);
  const [subtitle] = open({ layers: [{ id: 'title', text: { ...text, role: 'subtitle' } }] }).layers;
  // With a caption 80 high this is 324 - 40 = 284, which puts the lower edge of the picture, and
  // not its middle, at 0.45 of the height below the centre.
  expect(subtitle!.placement.y).toBe(0.45 * 720 - 40);
});

// The new words are drawn 400 wide. Saved at 200 with scale 0.5, the picture is now twice as wide,
// so the scale doubles to 1 and the letters stay as large as they were. With an equal or unknown
// size the saved scale stands.
test.each([
  ['longer', { width: 200, height: 80 }, 1],
  ['the same', caption.dimensions, 0.5],
  ['of an unknown size', undefined, 0.5],
])('a saved text whose words became %s keeps the size of its letters', (_, dimensions, scale) => {
  const saved = { id: 'title', text: { content: 'New words' }, dimensions, placement: { x: 7, scale: 0.5 } };
  expect(open({ layers: [saved] }).layers[0]!.placement).toMatchObject({ x: 7, scale });
});

describe('effect ranges on a clip', () => {
  // On a clip that starts at 1 this range runs from 2 to 4 on the timeline.
  const range = { at: 1, duration: 2, effect: 'shake' };
  const clip = (effects: object[], timing = { start: 1, end: 9 }) => ({
    id: 'a',
    src: 'A.png',
    timing,
    effects,
  });
  const lanesOf = (spec: object) =>
    open(spec, ['A.png']).tracks!.find((track) => track.id === 'a')!.effectTracks!;

  test('move to a lane of its track', () => {
    // Neither range has an id, so they are numbered by their place on the clip. The strength of
    // the shake comes from its preset, while the written one of the blur is kept.
    const lanes = lanesOf({ layers: [clip([range, { at: 4, effect: { preset: 'blur', strength: 2 } }])] });
    expect(lanes).toMatchObject([
      {
        id: 'fx-a',
        effects: [
          { id: 'a-fx-1', clipId: 'a', start: 2, end: 4, effect: { preset: 'shake', strength: 0.5 } },
          { id: 'a-fx-2', start: 5, effect: { preset: 'blur', strength: 2 } },
        ],
      },
    ]);
  });

  test('fill all lanes of a track, also where four are on a clip at the same time', () => {
    // The later spread replaces the id `a` of the helper. All clips share one track, and each has
    // four shakes as long as itself, which therefore meet.
    const layers = Array.from({ length: 64 }, (_, index) => ({
      ...clip(Array(4).fill({ effect: 'shake' }), { start: index, end: index + 1 }),
      ...{ id: `c${index}`, trackId: 'a' },
    }));
    // 64 clips with four ranges make 256, exactly 16 lanes of 16. The ranges of one clip go to
    // four different lanes: clips 0 to 15 fill the first four, clip 16 begins the next four, and
    // so on.
    expect(lanesOf({ layers }).map(({ effects }) => effects.length)).toEqual(Array(16).fill(16));
  });

  test('disappear when they only repeat a lane, and are refused when they contradict it', () => {
    const stored = { id: 'r', start: 2, end: 4, effect: { preset: 'shake' }, enabled: true };
    const tracks = [{ id: 'a', effectTracks: [{ id: 'fx-a', effects: [{ ...stored, clipId: 'a' }] }] }];
    // Id, clip and content agree with the range on the lane, so the one on the clip is dropped and
    // no second lane appears.
    expect(lanesOf({ layers: [clip([stored])], tracks })).toHaveLength(1);
    // Under another id the same range counts as a new one. Ranges from clips go to lanes added
    // behind the written ones, which gives `fx-a-1`.
    expect(lanesOf({ layers: [clip([{ ...stored, id: 'new' }])], tracks }).map((lane) => lane.id)).toEqual(
      expect.arrayContaining(['fx-a', 'fx-a-1']),
    );
    // The same id with another end is a contradiction. The message names the lane's range as the
    // place to edit, and the diagnostic points to the range on the clip.
    expect(() => lanesOf({ layers: [clip([{ ...stored, end: 5 }])], tracks })).toThrow(
      expect.objectContaining({
        code: 'EFFECT_CONFLICT',
        message: 'Inline effect conflicts with its lane; edit tracks.0.effectTracks.0.effects.0',
        diagnostic: expect.objectContaining({ path: 'layers.0.effects.0', effectId: 'r' }),
      }),
    );
  });
});

test('effects of a film that its group has cut off at its beginning may begin there', () => {
  // The first range takes the start of its clip, -1. The second counts from there as well: `at: 0`
  // with a duration of 2 runs from -1 to 1.
  const effects = [{ effect: 'zoom' as const }, { at: 0, duration: 2, effect: 'shake' as const }];
  // `cutOff` is declared further down, which works because the test bodies run only after the
  // whole module has been evaluated.
  const early = { ...cutOff, id: 'a', timing: { start: -1, end: 3, preRoll: true }, effects };
  const { tracks } = open({ layers: [{ id: 'g', group: true, timing: { end: 2 } }, early] }, ['A.png']);
  const ranges = tracks!.flatMap(({ effectTracks = [] }) => effectTracks.flatMap((lane) => lane.effects));
  expect(ranges).toMatchObject([
    { start: -1, preRoll: true },
    { start: -1, end: 1, preRoll: true },
  ]);
});

const cutOff = { src: 'A.png', groupId: 'g', timing: { start: 0, end: 8 } };

// A length in frames wins over one in seconds. A scene that ends at 7.8 gives 187.2 frames at 24 a
// second, rounded up to 188. A group that ends at 3 cuts off its clip of 8 seconds, which leaves
// 90 frames; without that end all 240 count.
test.each([
  [{ duration: 7, fps: 24 }, 168],
  [{ duration: 7, durationInFrames: 100 }, 100],
  [{ fps: 24, scenes: [{ id: 'a', name: 'A', start: 0.8, end: 7.8 }] }, 188],
  [{ layers: [{ id: 'g', group: true, timing: { end: 3 } }, cutOff] }, 90],
  [{ layers: [{ id: 'g', group: true }, cutOff] }, 240],
])('%j lasts %i frames', (length, frames) => {
  // The row is spread last, so rows with layers of their own replace the single picture.
  expect(open({ layers: [{ src: 'A.png' }], ...length }, ['A.png']).durationInFrames).toBe(frames);
});

test('a saved document opens as the one that was saved', () => {
  const clips = [
    testClip('a', { src: picture.src }),
    testClip('b', { src: film.src, video: { duration: 4, muted: true } }),
  ];
  const project = testProject(clips, { scenes: [], markers: [{ id: 'm', time: 1 }] });
  const names = new Map([
    [picture.src, 'A.png'],
    [film.src, 'v.mp4'],
  ]);
  const form = toAgentProject(project, { name: 'Film', nameOf: (src) => names.get(src)! });
  expect(form).toMatchObject({ name: 'Film', layers: [{ src: 'A.png' }, { src: 'v.mp4' }] });
  expect(form).not.toHaveProperty('assets');
  // The way through JSON shows that the form is plain data, as it has to be to be stored as a
  // file.
  const again = open(JSON.parse(JSON.stringify(form)), ['A.png', 'v.mp4']);
  expect(again.layers.map(({ id, src, timing }) => ({ id, src, timing }))).toEqual(
    project.layers.map(({ id, src, timing }) => ({ id, src, timing: timing ?? expect.anything() })),
  );
});

test('a project that comes back asks for the files of its pictures alone', () => {
  const layers = [
    { id: 'title', text: { content: 'Words', label: { icon: 'A.png' } } },
    { id: 'shape', shape: { type: 'star' } },
    { id: 'lamp', lamp: { kind: 'glow' } },
    { id: 'group', group: true },
  ];
  // Each source but the picture's is called `media`. If the form kept the drawn picture of a
  // shape, lamp or group, that name would turn up among the requests.
  const nameOf = (src: string) => (src === picture.src ? 'B.png' : 'media');
  const form = toAgentProject(open({ layers }, ['A.png']), { nameOf });
  expect(mediaRequests(form).map(({ src }) => src)).toEqual(['B.png']);
});

test('a scene in the library opens with a clip of every kind, whose pictures stay out of the library', () => {
  const dimensions = { width: 200, height: 200 };
  const shape = { type: 'star', ...dimensions };
  // Each key is both the id of a clip and the field that makes it a clip of that kind.
  const clips = { text: { content: 'Words' }, shape, lamp: {}, focus: {}, group: true };
  const layers = Object.entries(clips).map(([kind, record]) => ({
    ...{ id: kind, [kind]: record, src: `scene/Opening/assets/${kind}.png`, dimensions },
  }));
  const scene = { version: 2, durationInFrames: 30, layers };
  const asset = { id: 'opening', name: 'Opening', kind: 'scene', scenePath: 'scene/Opening', scene };
  const spec = { layers: [], assets: [{ ...asset, src: 'media/cover.png' }] };
  // Hands over just what the form asks for, so a picture that is needed but not requested would
  // make the expansion fail.
  const given = new Map(mediaRequests(spec).map(({ src }) => [src, picture]));
  const { assets } = normalizeProject(expandAgentProject(spec, { media: given }));
  // Only the scene itself may be listed: the pictures of its clips were loaded too, but get no
  // assets of their own.
  expect(assets).toMatchObject([{ scene: { layers: layers.map(({ id }) => ({ id })) } }]);
});

test('the text of a scene that an agent has put into the library is drawn when the project opens', () => {
  const text = { id: 'title', text: { content: 'Words' }, timing: { start: 0, end: 2 }, sceneId: 's' };
  const scenes = [{ id: 's', name: 'Opening', start: 0, end: 2 }];
  const { project } = applyPatch({ layers: [text], scenes } as object, { op: 'store', scene: 's' });
  // The first text is the one on the timeline; the second is its copy inside the stored scene,
  // which has to be drawn as well.
  const [, inScene] = textsToDraw(project);
  const given = new Map(sourcesOf(project).map((src) => [src, { ...picture, src }]));
  // The copy gets a size of its own, so the result shows which of the two drawings was used. Its
  // scale becomes 64 / 1024 = 0.0625.
  const texts = new Map([
    ['title', caption],
    [inScene!.clip.id, { ...caption, dimensions: { width: 64, height: 36 } }],
  ]);
  const { assets } = normalizeProject(expandAgentProject(project, { media: given, texts }));
  expect(assets![0]!.scene!.layers).toMatchObject([
    { src: caption.src, dimensions: { width: 64 }, placement: { scale: 64 / (0.8 * 1280) } },
  ]);
});

test('each medium is asked for once, in the order in which it is needed', () => {
  const fill = { type: 'image', src: 'wood.png' };
  // The sound fragment is cut off, so the first clip already asks for `v.mp4` and the last one
  // adds nothing. A text is drawn anew and its `drawn.png` is not requested, but its fill is.
  // Scenes are walked through after the fonts, which puts `inner.png` last.
  const requests = mediaRequests({
    layers: [
      { src: 'v.mp4#audio' },
      { src: 'https://example.org/My%20Clip.mp4?v=2' },
      { text: { content: 'a', fills: [fill] }, src: 'drawn.png' },
      { src: 'v.mp4' },
    ],
    assets: [{ id: 's', src: 'A.png', scene: { layers: [{ src: 'inner.png' }], fonts: [] } }],
    fonts: [{ id: 'userfont-a', name: 'A', src: 'a.woff2' }],
  });
  expect(requests).toEqual([
    { src: 'v.mp4', name: 'v.mp4', kind: 'file', font: false },
    { src: 'https://example.org/My%20Clip.mp4?v=2', name: 'My Clip.mp4', kind: 'remote', font: false },
    { src: 'wood.png', name: 'wood.png', kind: 'file', font: false },
    { src: 'A.png', name: 'A.png', kind: 'file', font: false },
    { src: 'a.woff2', name: 'a.woff2', kind: 'file', font: true },
    { src: 'inner.png', name: 'inner.png', kind: 'file', font: false },
  ]);
  // A data address has no name, a path that ends in a slash falls back to the whole path, and a
  // percent sign that cannot be decoded leaves the name as written.
  expect(['data:,x', 'folder/', 'a/bad%.png'].map(mediaFileName)).toEqual(['media', 'folder/', 'bad%.png']);
  // In a file name, `#` and `?` end the name only behind an extension or where no dot follows:
  // `take #1.mp4#audio` loses just `#audio`. In a remote address the first of them always ends it,
  // so `b#c.png` becomes `b`.
  const signs = [
    'media/take #1.mp4#audio',
    '#a.png',
    'what?.png?v=2',
    'voice#audio',
    'https://a.org/b#c.png',
  ];
  expect(signs.map(mediaFileName)).toEqual(['take #1.mp4', '#a.png', 'what?.png', 'voice', 'b']);
});

test('a clip without a name is called as its file was before a package named that by its content', () => {
  // 64 hex digits before the extension are what marks a file as named by its content. Only then
  // does the name in the library take the place of the file's.
  const src = `media/${'0a'.repeat(32)}.jpg`;
  const { layers } = expandAgentProject(
    { layers: [{ src }, { src, name: 'Own' }], assets: [{ id: 'a', src, name: 'desert.jpg' }] },
    { media: new Map([[src, { src: 'blob:1', path: src, dimensions: { width: 4, height: 3 } }]]) },
  );
  expect(layers).toMatchObject([{ name: 'desert.jpg' }, { name: 'Own' }]);
});

test('and so is a film that an agent’s patch finds without one', () => {
  const src = `media/${'0a'.repeat(32)}.mp4`;
  const document = { layers: [{ id: 'film', src }], assets: [{ src, name: 'waves.mp4' }] } as Project;
  // The file has no sound, so no clip is split off and one layer remains. The document is changed
  // in place.
  writeOutPlayback(document, new Map([[src, playingFile(src, { duration: 2, fps: 30, hasAudio: false })]]));
  expect(document.layers).toMatchObject([{ name: 'waves.mp4', video: { duration: 2 } }]);
});

test('a file that the library lost comes back under its name there, else under that of the clip which shows it', () => {
  const packed = ['0a', '0b', '0c', '0d'].map((digits) => `media/${digits.repeat(32)}.png`);
  // The last file has a readable name, unlike the packed ones, and keeps it even though its clip
  // is called otherwise.
  const files = [...packed, 'IMG_7.png'];
  const [beach, wood, cliff, cover, hut] = files as [string, string, string, string, string];
  const shape = { type: 'rect', fills: [{ type: 'image', src: wood }] };
  const scene = { layers: [{ src: cliff, name: 'Cliff' }] };
  const spec = {
    layers: [
      { src: beach, name: 'Beach' },
      { src: beach, name: 'Beach 2' },
      { src: hut, name: 'Our hut' },
      { shape },
    ],
    assets: [{ id: 'scene', name: 'Scene', src: cover, scenePath: 'scene/Scene', scene }],
  };
  const given = new Map(files.map((path) => [path, { ...picture, path }]));
  const names = (formerNames?: Map<string, string>) =>
    (expandAgentProject(spec, { media: given, formerNames }).assets as { name: string }[]).map(
      ({ name }) => name,
    );
  // The first of two clips lends its name to `beach`. `wood` is only a fill, so no clip can name
  // it and its file name stays, without the six characters of `media/`.
  expect(names()).toEqual(['Scene', 'Beach', wood.slice(6), 'Cliff', hut]);
  const known = new Map([
    [wood, 'wood.png'],
    [hut, 'Hut'],
  ]);
  // A known former name comes before all others, even before a readable file name: `IMG_7.png`
  // becomes `Hut`.
  expect(names(known)).toEqual(['Scene', 'Beach', 'wood.png', 'Cliff', 'Hut']);
});

test('a film that was taken out of the library stays away while clips play only its sound', () => {
  const sound = { id: 'sound', name: 'Sound', src: 'v.mp4#audio' };
  const library = (...layers: object[]) =>
    open({ layers, assets: [sound] }, ['v.mp4']).assets!.map(({ src }) => src);
  // The film's file is handed over for the sake of its sound, yet only the sound is listed. As
  // soon as a clip shows the film, it returns to the library.
  expect(library({ src: sound.src })).toEqual([soundOf(film.src)]);
  expect(library({ src: sound.src }, { src: 'v.mp4' })).toEqual([soundOf(film.src), film.src]);
});

test('a playable copy that the library lost comes back under the name of its clip', () => {
  // A playable copy carries `-proxy` behind the digits and must be recognized as named by content
  // too.
  const copy = `media/${'0a'.repeat(32)}-proxy.webm`;
  const given = new Map([[copy, { ...picture, path: copy }]]);
  const { assets } = expandAgentProject({ layers: [{ src: copy, name: 'Waves' }] }, { media: given });
  expect(assets).toMatchObject([{ name: 'Waves' }]);
});

test.each([
  ['lost the film', []],
  ['took the copy for the film itself', [{ id: 'waves', src: 'copy.mp4', originalSrc: 'copy.mp4' }]],
])('a library that %s names the file again that a clip plays a copy of', (_fault, assets) => {
  const video = { duration: 2, fps: 30 };
  // The file of the copy claims to be its own original. What the clip says about its original has
  // to win over that, and over a library that repeats the mistake.
  const given = new Map([
    ['copy.mp4', { ...picture, src: 'blob:copy', originalSrc: 'blob:copy', video }],
    ['waves.gif', { ...picture, src: 'blob:gif' }],
  ]);
  const layers = [{ src: 'copy.mp4', originalSrc: 'waves.gif' }];
  expect(expandAgentProject({ layers, assets }, { media: given })).toMatchObject({
    layers: [{ originalSrc: 'blob:gif' }],
    assets: [{ src: 'blob:copy', originalSrc: 'blob:gif' }],
  });
});

test('a film that a shorter one has replaced opens, and plays all again once it is back', () => {
  // The second part lies wholly behind the end of a film of 8 seconds, while the first only
  // reaches beyond it.
  const parts = [
    { start: 0, end: 12 },
    { start: 9, end: 12 },
  ];
  const written: object[] = parts.map((part, index) => ({
    ...{ id: `part-${index}`, src: film.src, timing: { start: 0, end: 3 } },
    video: { ...part, duration: 12, loop: false, muted: true },
  }));
  // Opens the clips with a file of the given length. It also takes layers that it returned
  // earlier, as a saved document would bring them back.
  const openWith = (duration: number, layers: readonly object[]) => {
    const media = new Map([[film.src, { ...film, video: { ...film.video, duration, end: duration } }]]);
    return normalizeProject(expandAgentProject({ durationInFrames: 90, layers }, { media })).layers;
  };
  const shorter = openWith(8, written);
  // The first part is cut to 8 seconds. The second keeps its length of 3 and moves forward to 5,
  // since nothing of 9 to 12 is left.
  expect(shorter).toMatchObject([{ video: { start: 0, end: 8 } }, { video: { start: 5, end: 8 } }]);
  // Opened with the full film, the shortened clips get their old parts back, so the shortening
  // must not lose the times that were written.
  expect(openWith(12, shorter)).toMatchObject(parts.map((video) => ({ video })));
  // The copy that is played may be a little shorter than its file.
  expect(openWith(11.91, written)[1]!.video).toMatchObject({ start: 9, end: 11.91 });
});

test('an animation fills texts and shapes with the first picture of its file', () => {
  const originalSrc = registerMedia(new Blob(['gif'], { type: 'image/gif' }));
  const paint = { fills: [{ type: 'image', src: 'a.gif' }] };
  const layers = [
    { id: 'title', text: { content: 'a', ...paint, label: { icon: 'a.gif' } } },
    { shape: { paint } },
  ];
  // The file plays as a film, but its original is the GIF. Fills and icons need a still picture
  // and so must take `originalSrc`, not the playable source.
  const given = new Map([['a.gif', { ...film, originalSrc }]]);
  const texts = new Map([['title', caption]]);
  const [title, shape] = normalizeProject(expandAgentProject({ layers }, { media: given, texts })).layers;
  expect([title!.text, shape!.shape!.paint]).toMatchObject(Array(2).fill({ fills: [{ src: originalSrc }] }));
  expect(title!.text!.label!.icon).toBe(originalSrc);
});

describe('refuses', () => {
  test.each<[string, unknown]>([
    ['프로젝트에 layers 목록이 필요합니다.', []],
    ['레이어 형식 오류: 2', { layers: [{ src: 'a' }, 7] }],
    ['레이어에 src 또는 text가 필요합니다: b', { layers: [{ id: 'b' }] }],
    ['클립 id "a"가 두 번 쓰였습니다.', { layers: ['a', 'a'].map((id) => ({ id, src: 'A.png' })) }],
    ['width: Canvas size must be an integer from 64 to 4096', { width: 7, layers: [] }],
    ['미디어가 없습니다: lost.png', { layers: [{ src: 'lost.png' }] }],
    [
      '이미지 채우기에는 정지 이미지가 필요합니다.',
      { layers: [{ id: 'title', text: { content: 'a', fills: [{ type: 'image', src: 'v.mp4' }] } }] },
    ],
  ])('%s', (message, spec) => {
    // A string given to `toThrow` has to be only a part of the message, so the rows can leave out
    // its end. Just `v.mp4` is handed over, which makes `lost.png` a missing medium.
    expect(() => open(spec as object, ['v.mp4'])).toThrow(message);
  });

  test('a film as the fill of a text, and names that', () => {
    const text = { content: 'a', fills: [{ type: 'image', src: 'v.mp4' }] };
    // The diagnostic gives the file as the form wrote it, not the source it was loaded under, so
    // that whoever wrote the form can find it there.
    const diagnostic = expect.objectContaining({ layerId: 'title', value: 'v.mp4' });
    expect(() => open({ layers: [{ id: 'title', text }] }, ['v.mp4'])).toThrow(
      expect.objectContaining({ diagnostic }),
    );
  });
});

/*
 * Checks what `normalizeProject` makes of documents and which changes `assertChanges` lets
 * through. Accepted documents are compared down to the order of their keys, which JSON text shows
 * and `toEqual` ignores, and refused ones by the message and place of the error. Many expected
 * messages are Korean, so the tests depend on the locale that is set again after each one. The
 * last groups cover edits to a document that is already faulty, whole projects inside assets, and
 * the form without layers.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { MAX_SECONDS } from '../base/limits.ts';
import { setLocale } from '../language/i18n.ts';
import { errorDiagnostic, type ProjectError } from '../records/diagnostics.ts';
import type { Layer, Project } from '../records/project.ts';
import { assertChanges, normalizeProject } from './project.ts';
import { MP4, PNG, savable, testClip, testProject, WAV } from './testing.ts';

afterEach(() => setLocale('ko'));

const empty = { layers: [], durationInFrames: 1 };
/**
 * At the default 30 frames a second this is 10 seconds, which the times in the cases below are
 * measured against.
 */
const short = { layers: [], durationInFrames: 300 };

/**
 * The final throw stands outside the `try`; inside it, the `catch` would return it as if the
 * document had been refused.
 */
function refused(value: unknown): ProjectError {
  try {
    normalizeProject(value);
  } catch (error) {
    return error as ProjectError;
  }
  throw new Error('The document was accepted');
}

it('completes the smallest document', () => {
  expect(JSON.stringify(normalizeProject(empty))).toBe(
    '{"version":2,"width":1280,"height":720,"fps":30,"layers":[],"scenes":[],"durationInFrames":1,"transparent":true}',
  );
});

it('completes a clip and writes its keys in their order', () => {
  const { layers } = testProject([{ visible: true, notes: 1, src: PNG } as never]);
  expect(JSON.stringify(layers)).toBe(
    `[{"id":"layer-1","name":"이미지 1","autoName":{"key":"image","args":[1],"rendered":"이미지 1"},"src":"${PNG}",` +
      '"effect":{"preset":"none","strength":1,"speed":1,"fade":0.35},"placement":{"x":0,"y":0,"scale":1},' +
      '"dimensions":{"width":1024,"height":576},"visible":true}]',
  );
});

it('keeps the order of all keys', () => {
  const scene = { id: 's', name: 'Intro', start: 0, end: 5 };
  // Some values must not survive: no track is called `none`, and `name` isn't kept. The output may
  // end at 10.0000005 although 300 frames last 10 seconds.
  const value = {
    selectedLayerId: 'a',
    selectedTrackId: 'none',
    tracks: [{ effectTracks: [{ id: 'lane' }], role: 'voice', solo: true, pan: 0.5, gain: 11.96, id: 'a' }],
    selectedEffectTrackId: 'lane',
    markers: [{ id: 'm1', time: 1 }],
    fonts: [{ id: 'userfont-1', name: 'Font', src: 'data:font/woff2;base64,AA' }],
    assetFolders: ['/a/b/', 'a/b', ''],
    assets: [
      { id: 'x', folder: 'c/d', src: PNG, audioAssetId: 'y' },
      { id: 'y', src: WAV, video: { duration: 1 } },
    ],
    master: { gain: 0, limiter: false },
    output: { start: 0, end: 10.0000005 },
    scenes: [scene],
    layers: [{ id: 'a', sceneId: 's', timing: { start: 0, end: 5 }, src: PNG }],
    durationInFrames: 300,
    name: 'dropped',
  };
  const project = savable(value as never);
  expect(Object.keys(project).join(' ')).toBe(
    'version width height fps layers scenes output master assets assetFolders fonts markers tracks ' +
      'selectedEffectTrackId durationInFrames transparent selectedLayerId',
  );
  // `/a/b/` and `a/b` become one entry and the empty one goes. The asset's folder `c/d` brings its
  // parent `c` along, while a listed folder doesn't bring `a`.
  expect(project.assetFolders).toEqual(['a/b', 'c', 'c/d']);
  expect(Object.keys(project.tracks![0]!).join(' ')).toBe('id gain pan solo role name autoName effectTracks');
  expect(project.tracks![0]!.gain).toBe(12);
  expect(Object.keys(project.assets![0]!).join(' ')).toBe(
    'id folder audioAssetId name autoName src dimensions',
  );
});

// Several rows lie just past a limit, such as one frame over the longest project or a width of 63
// where 64 is the least.
it.each([
  [{ ...short, durationInFrames: 0 }, '길이는 1프레임'],
  [{ ...short, durationInFrames: MAX_SECONDS * 30 + 1 }, '길이는 1프레임'],
  [{ ...short, width: 63 }, '캔버스 가로'],
  [{ ...short, fps: 29.97 }, '프레임 속도는'],
  [{ ...short, output: { start: 2, end: 2 } }, '출력 구간 오류'],
  [{ ...short, master: { gain: 24.5 } }, '마스터 설정 오류'],
  [{ ...short, tracks: {} }, '트랙 목록 오류'],
  [{ ...short, tracks: [{ id: 'a', gain: 12.1 }] }, '트랙 믹서 설정 오류'],
  [{ ...short, tracks: [{ id: 'a', pan: Number.NaN }] }, '트랙 믹서 설정 오류'],
  [{ ...short, assetFolders: ['a/../b'] }, '에셋 폴더 정보 오류'],
  [{ ...short, assetFolders: ['a\\b'] }, '에셋 폴더 정보 오류'],
  [{ ...short, fonts: [{ id: 'Arial', name: 'x', src: 'data:font/ttf;base64,AA' }] }, '글꼴 정보 오류'],
  [{ ...short, assets: [{ src: PNG }] }, 'Missing asset ID'],
  [{ ...short, scenes: [{ id: 's', name: 'x', start: 0, end: 11 }] }, 'Invalid scene'],
])('refuses %o', (value, message) => {
  expect(refused(value).message).toContain(message);
});

// The fields are laid over a picture clip that stands after `first`, so rows can repeat that id or
// link to it.
it.each([
  [{ id: 'bad id' }, '이미지 레이어 ID 오류'],
  [{ id: 'first' }, '클립 id "first"가 두 번 쓰였습니다'],
  [{ src: 'https://example.com/a.png' }, 'PNG · JPG · WebP'],
  [{ src: `${PNG}"` }, 'PNG · JPG · WebP'],
  [{ src: MP4 }, '영상 길이 정보 오류'],
  [{ src: WAV, video: { duration: 1, reverse: true } }, '역재생·프리즈는'],
  [{ visible: 'yes' }, '이미지 표시 설정 오류'],
  [{ shape: {} }, '도형 설정 오류'],
  [{ text: null }, '텍스트 설정 오류'],
  [{ timing: null }, '적용 구간 형식 오류'],
  [{ group: 1 }, 'Invalid group flag'],
  [{ frame: { x: 0, y: 0, width: 20, height: 20 } }, 'Invalid group frame'],
  [{ focus: {}, text: {} }, 'Invalid focus clip'],
  [{ followContour: { sourceId: 'first' } }, 'Invalid contour link'],
  [{ originalSrc: MP4 }, '원본 미디어 정보 오류'],
  [{ src: MP4, video: { duration: 1 }, sprite: { columns: 2, rows: 2 } }, '스프라이트는 정지 이미지'],
])('refuses a clip with %o and says where it is', (fields, message) => {
  const error = refused({ ...short, layers: [testClip('first'), { src: PNG, ...fields }] });
  expect(error.message).toContain(message);
  expect(error.diagnostic.path).toMatch(/^layers\.1/);
  // An id that was written is named even when it is invalid; otherwise the second clip goes by its
  // generated `layer-2`.
  expect(error.diagnostic.layerId).toBe('id' in fields ? fields.id : 'layer-2');
});

it('names the field that is out of range', () => {
  const error = refused({ ...short, layers: [testClip('a', { placement: { scale: 11 } as never })] });
  expect(JSON.stringify(errorDiagnostic(error, { value: 1 }))).toBe(
    '{"code":"VALIDATION_ERROR","path":"layers.0.placement.scale","field":"placement.scale","value":1,' +
      '"allowed":{"min":0.05,"max":10},"message":"이미지 배치 범위 오류: scale","layerId":"a"}',
  );
});

it('names the track that has too many effects', () => {
  const effectTracks = Array.from({ length: 17 }, (_, place) => ({ id: `lane-${place}`, effects: [] }));
  const tracks = [{ id: 'a' }, { id: 'full', effectTracks }] as never;
  const error = refused({ ...short, layers: [testClip('a')], tracks });
  expect(error.diagnostic).toMatchObject({ path: 'tracks.1.effectTracks', trackId: 'full' });
});

it('drops what has no effect', () => {
  // The prefix before the data is 22 characters long, so the whole string has exactly `length`.
  // That puts the two PNG posters on either side of a limit: 1048575 is kept, 1048576 is dropped.
  const poster = (length: number) => `data:image/png;base64,${'A'.repeat(length - 22)}`;
  const project = savable({
    ...short,
    master: { gain: 0.004 },
    selectedLayerId: 'gone',
    layers: [
      testClip('a', {
        poster: poster(1048575),
        groupId: 'lone',
        lamp: null as never,
        blend: 'normal' as never,
        motion: { until: 1 } as never,
      }),
      testClip('b', { poster: poster(1048576), groupId: 'pair', video: undefined }),
      testClip('c', { poster: 'data:image/gif;base64,AA', groupId: 'pair' }),
    ],
  } as never);
  // A gain of 0.004 is dropped as having no effect, and the whole `master` entry with it.
  expect(project).not.toHaveProperty('master');
  expect(project).not.toHaveProperty('selectedLayerId');
  // The group `lone` has a single member and is dissolved, while `pair` has two and stays.
  const [a, b, c] = project.layers;
  expect(Object.keys(a!)).toEqual(
    'id name autoName src effect placement dimensions visible poster'.split(' '),
  );
  expect([b!.groupId, c!.groupId, b!.poster, c!.poster]).toEqual(['pair', 'pair', undefined, undefined]);
});

it('orders clips by their tracks', () => {
  // The track is the first letter of the id, so `a` and `a2` share one, and `x` has a track that
  // no list below names.
  const layers = ['a', 'x', 'b', 'a2'].map((id) => testClip(id, { trackId: id[0] }));
  const order = (...tracks: string[]) =>
    testProject(layers, { tracks: tracks.map((id) => ({ id })) as never }).layers.map((clip) => clip.id);
  // Clips follow the listed tracks and keep their own order within one; those without a listed
  // track come last.
  expect(order('b', 'a')).toEqual(['b', 'a', 'a2', 'x']);
  expect(order()).toEqual(['a', 'x', 'b', 'a2']);
});

it('writes a group that a clip takes over from its track where a stored one stands', () => {
  // The group passes both ways: clip `a` takes it from its track `in`, and track `old` takes it
  // from its clip `b`.
  const project = testProject(
    [
      testClip('g', { group: true, trackId: 'g' }),
      testClip('a', { trackId: 'in' }),
      testClip('b', { trackId: 'old', groupId: 'g' }),
    ],
    { tracks: [{ id: 'g' }, { id: 'in', groupId: 'g' }, { id: 'old', name: 'x' }] as never },
  );
  expect(project.layers.map((clip) => clip.groupId)).toEqual([undefined, 'g', 'g']);
  expect(project.tracks!.map((track) => track.groupId)).toEqual([undefined, 'g', 'g']);
});

it('leaves out folders that its assets name when there would be too many to read again', () => {
  const assets = Array.from({ length: 200 }, (_, index) => ({
    id: `a${index}`,
    src: PNG,
    folder: `f${index}`,
  }));
  // The 200 folders of the assets and the 100 empty ones would make 300, more than the 256
  // allowed. `f1` can be left out, since the asset in it still names it; the empty ones would be
  // lost.
  const assetFolders = ['f1', ...Array.from({ length: 100 }, (_, index) => `empty${index}`)];
  const project = savable({ ...short, assets, assetFolders } as never);
  expect(project.assetFolders).toHaveLength(100);
  expect(project.assets![1]!.folder).toBe('f1');
});

describe('an edit', () => {
  const line = [
    [0, 0],
    [9, 9],
  ];
  const shape = { type: 'path', closed: false, width: 9, height: 9, paths: [line] };
  // This clip follows the contour of `a`, so a change to `a` alone can make it invalid.
  const follower = { shape, dimensions: shape, followContour: { sourceId: 'a' } } as never;
  const base = testProject([testClip('a'), testClip('b', follower)], {
    tracks: [{ id: 'a' }, { id: 'b' }] as never,
    assets: [{ id: 'x', src: PNG }] as never,
  });
  const lost = 'blob:lost';
  const [a, b] = base.layers as [Layer, Layer];
  const far = { ...a, placement: { ...a.placement, x: 1e6 } };

  it.each<[string, Partial<Project>]>([
    ['이미지 배치 범위 오류: x', { layers: [far, b] }],
    ['트랙 믹서 설정 오류', { tracks: [{ id: 'a', pan: 2 }, { id: 'b' }] as never }],
    ['PNG', { assets: [{ ...base.assets![0]!, src: lost }] }],
    ['출력 구간 오류', { output: { start: 0, end: 99 } }],
    ['Invalid contour source', { layers: [{ ...a, text: { content: 'A' } as never }, b] }],
  ])('is refused with "%s", unless that was wrong before', (message, fault) => {
    const after = { ...base, ...fault };
    expect(() => assertChanges(base, after)).toThrow(message);
    // Each record is copied with a harmless change and the fault stays in it. The edit must pass
    // because it didn't bring the fault in, and object identity can't tell that, since the records
    // are new.
    const next = {
      ...after,
      width: 1000,
      layers: after.layers.map((clip) => ({ ...clip, visible: false })),
      tracks: after.tracks!.map((track) => ({ ...track, visible: false })),
      assets: after.assets!.map((asset) => ({ ...asset, folder: 'New' })),
    };
    assertChanges(after, next);
  });
});

describe('scene assets', () => {
  const asset = (fields: object) => ({
    ...short,
    assets: [{ id: 's', src: PNG, scene: short, scenePath: 'scene/Intro', ...fields }],
  });

  it('hold a whole project without scenes', () => {
    // A scene entry of 1 isn't refused here: inside an asset the scenes are emptied. The bounds
    // come from the size, with the height filled in as 720.
    const [scene] = savable(asset({ scene: { ...short, width: 640, scenes: [1] } }) as never).assets!;
    expect(scene).toMatchObject({ kind: 'scene', bounds: { x: 0, y: 0, width: 640, height: 720 } });
    expect(scene!.scene!.scenes).toEqual([]);
  });

  // A `scene` of `null` is refused and not taken for a missing one.
  it.each([
    [{ scene: null }, 'Nested scene assets'],
    [{ scene: { ...short, assets: [{ id: 'x', src: PNG, scene: short }] } }, 'Nested scene assets'],
    [{ scene: { src: PNG, durationInFrames: 3 } }, 'Invalid scene asset'],
    [{ scenePath: 'scene/../x' }, 'Invalid scene path'],
    [{ bounds: { x: 0, y: 0, width: 0, height: 1 } }, 'Invalid scene asset rectangle'],
  ])('refuse %o', (fields, message) => {
    expect(refused(asset(fields)).message).toContain(message);
  });
});

it('keeps the oldest form of a document in its own shape', () => {
  // Without `layers` the source, effect and placement stay at the top level, and neither `version`
  // nor `layers` nor `scenes` is added.
  expect(normalizeProject({ src: PNG, durationInFrames: 90 })).toEqual({
    width: 1280,
    height: 720,
    fps: 30,
    src: PNG,
    effect: { preset: 'none', strength: 1, speed: 1, fade: 0.35 },
    placement: { x: 0, y: 0, scale: 1 },
    durationInFrames: 90,
    transparent: true,
  });
});

/*
 * Plans where assets and editor-made clips land on the timeline, and checks the span, track and
 * grouping that come out. Assets go through a preview and a plan, which have to agree on the same
 * span or the same error. A plan changes no document by itself: the tests append its clips, take
 * over its whole track list, lengthen the timeline and then pass the result through `savable`.
 * Track lists run back to front, so the last entry is the frontmost.
 */
import { describe, expect, test } from 'vitest';
import { MP4, PNG, savable, testClip, testProject, WAV } from '../document/testing.ts';
import type { Asset, Layer, Project, Track } from '../records/project.ts';
import {
  autoTrackFor,
  createAssetPlacementPreview,
  extendTimelineForClips,
  planAssetPlacement,
} from './asset-placement.ts';
import { planGeneratedPlacement } from './generated-placement.ts';

/**
 * Later spreads win, so `more` can override any default. The end follows the duration: `video(10)`
 * plays from 0 to 10 and needs 10 s on a track.
 */
const video = (duration: number, more = {}) => ({
  ...{ duration, fps: 30, start: 0, end: duration, speed: 1, loop: true, muted: true, volume: 1 },
  ...{ hasAudio: false, ...more },
});
const picture = { id: 'picture', name: 'cat.png', src: PNG, dimensions: { width: 8, height: 8 } } as Asset;
const film: Asset = { ...picture, id: 'film', name: 'film.mp4', src: MP4, video: video(10) };
const sound: Asset = {
  ...{ id: 'sound', name: 'film.mp4 · Audio', src: WAV, dimensions: { width: 16, height: 16 } },
  video: video(10, { muted: false, hasAudio: true }),
};
/**
 * The picture asset names its sound by id alone, so the pair can be broken by changing that id, as
 * one row below does.
 */
const talking: Asset = { ...film, id: 'talking', audioAssetId: 'sound' };

const track = (id: string, more: Partial<Track> = {}): Track => ({ id, name: id, ...more });
/**
 * `more` is spread last. The song needs that: `testClip` picks the MP4 source as soon as there is
 * a `video`, and the WAV source replaces it.
 */
const clip = (id: string, trackId: string, start: number, end: number | null, more: Partial<Layer> = {}) =>
  testClip(id, { trackId, timing: { start, end }, ...more });

/** `v` has clips from 2 to 4 and from 5.5 to 9, `empty` none; `a` is for sounds. */
const project = (): Project =>
  testProject(
    [
      clip('one', 'v', 2, 4),
      clip('two', 'v', 5.5, 9),
      clip('song', 'a', 0, 3, { src: WAV, video: video(3) }),
    ],
    {
      tracks: [track('a', { kind: 'audio' }), track('v'), track('empty')],
      assets: [picture, film, sound, talking],
    },
  );

/**
 * Starts from a fresh `project()`, so it suits only plans made for that same document. The film
 * put at 9 ends at 19, past the document's 10 s, hence the lengthening before saving.
 */
function placed(plan: { layers: Layer[]; tracks: Track[] }): Project {
  const after = project();
  after.layers.push(...plan.layers);
  after.tracks = plan.tracks;
  extendTimelineForClips(after, plan.layers);
  return savable(after);
}

// A string as the last value is the expected error, a pair the expected span. The first row is
// rounded to a frame: 1.016 s is frame 30.48 at 30 fps, so the clip starts at frame 30, or 1 s. A
// picture takes 3 s where it can and 1.5 s between 4 and 5.5, while the 10 s film is refused
// there.
test.each<[string, Asset, number, string | undefined, string | [number, number]]>([
  ['a whole frame', picture, 1.016, 'empty', [1, 4]],
  ['no time before 0', picture, -3, 'empty', [0, 3]],
  ['a picture shrinks to the gap', picture, 4, 'v', [4, 5.5]],
  ['clips may touch', film, 9, 'v', [9, 19]],
  ['a film never shrinks', film, 4, 'v', '클립이 겹칩니다. 빈 구간에 놓으세요.'],
  ['no time that is taken', picture, 3, 'v', '클립이 겹칩니다. 빈 구간에 놓으세요.'],
  ['a new track is always free', film, 3, undefined, [3, 13]],
  ['no picture among sounds', picture, 5, 'a', '이미지·영상은 미디어 트랙에 놓으세요.'],
  ['no sound among pictures', sound, 5, 'empty', '음성은 오디오 트랙에 놓으세요.'],
  ['no unknown track', picture, 5, 'gone', '트랙 ID 오류'],
  ['no unthinkable time', picture, 1e12, 'empty', '에셋을 놓을 시간 범위를 초과했습니다.'],
  [
    'no sound that is gone',
    { ...talking, audioAssetId: 'x' },
    0,
    'empty',
    '연결된 음성 에셋이 없습니다. 영상을 다시 가져오세요.',
  ],
])('%s', (_, asset, at, trackId, expected) => {
  const preview = createAssetPlacementPreview(project());
  if (typeof expected === 'string') {
    expect(() => preview(asset, at, trackId)).toThrow(expected);
    expect(() => planAssetPlacement(project(), asset, at, trackId)).toThrow(expected);
    return;
  }
  const [start, end] = expected;
  expect(preview(asset, at, trackId)).toEqual({ start, end });
  const plan = planAssetPlacement(project(), asset, at, trackId);
  expect(plan.layers[0]!.timing).toEqual({ start, end });
  placed(plan);
});

// At 24 fps the two ends fall on frames 24.8 and 27.2, so the nearest whole frame lies once after
// the end and once before it. The new clip still has to start exactly at the end and fill the 2 s
// gap, without overlap or sliver.
test('clips that end between two frames, as after a change of the frame rate, are met by the next one', () => {
  for (const end of [31 / 30, 34 / 30]) {
    const other = testProject([clip('one', 'v', 0, end), clip('two', 'v', end + 2, 9)], {
      ...{ fps: 24, tracks: [track('v')] },
    });
    const room = createAssetPlacementPreview(other)(picture, end, 'v');
    expect(room).toEqual({ start: end, end: end + 2 });
  }
});

// The clip that starts last before 5 is already over at 2, but the one from 0 to 8 still covers
// that time. Looking only at the nearest earlier start would miss it.
test('a clip that reaches past later ones still takes its time', () => {
  const overlapping = testProject([clip('long', 'v', 0, 8), clip('short', 'v', 1, 2)], {
    tracks: [track('v')],
  });
  expect(() => createAssetPlacementPreview(overlapping)(picture, 5, 'v')).toThrow('클립이 겹칩니다');
});

describe('a film with a sound', () => {
  test('becomes a group of two clips on tracks of their own', () => {
    const plan = planAssetPlacement(project(), talking, 1);
    const [picture, audio, group] = plan.layers;
    expect(plan.selectedId).toBe(group!.id);
    expect(group).toMatchObject({ group: true, groupOrigin: 1, timing: { start: 1, end: 11 } });
    expect([picture!.groupId, audio!.groupId]).toEqual([group!.id, group!.id]);
    expect(picture!.video).toMatchObject({ muted: true, hasAudio: false, loop: false, oneShot: true });
    expect(audio!.video).toMatchObject({ muted: false, hasAudio: true });
    // The document has three tracks of its own, so the rest are new. The group's track comes
    // first, behind those of its two members.
    const added = plan.tracks.slice(3);
    expect(added.map(({ id, kind, groupId }) => [id, kind, groupId])).toEqual([
      [group!.trackId, undefined, undefined],
      [picture!.trackId, 'media', group!.id],
      [audio!.trackId, 'audio', group!.id],
    ]);
    expect(placed(plan).layers).toHaveLength(6);
  });

  // The first film fills 1 to 11, so the second touches it at 11. `placed` can't be used for the
  // second plan, because it would begin again without the first group.
  test('joins the group whose track it is put on', () => {
    const first = placed(planAssetPlacement(project(), talking, 1));
    const inner = first.tracks!.find(({ kind, groupId }) => kind === 'media' && groupId)!;
    const plan = planAssetPlacement(first, talking, 11, inner.id);
    expect(plan.layers.at(-1)).toMatchObject({ trackId: inner.id, groupId: inner.groupId });
    first.layers.push(...plan.layers);
    first.tracks = plan.tracks;
    extendTimelineForClips(first, plan.layers);
    savable(first);
  });
});

// `v` is moved to the end of the list to make it frontmost. At 4 it has 1.5 s free, enough for a
// picture but not for the film; at 4.8 only 0.7 s is left.
test('without a chosen track the frontmost with room is taken', () => {
  const both = project();
  both.tracks = [track('a', { kind: 'audio' }), track('empty'), track('v')];
  expect(autoTrackFor(both, picture, 4)).toBe('v');
  // Less than a second is left there.
  expect(autoTrackFor(both, picture, 4.8)).toBe('empty');
  expect(autoTrackFor(both, film, 4)).toBe('empty');
  // The only audio track is taken by the song from 0 to 3, so there is none to offer.
  expect(autoTrackFor(both, sound, 1)).toBeNull();
  both.tracks[2]!.visible = false;
  expect(autoTrackFor(both, picture, 4), 'nobody would see it').toBe('empty');
  // The tracks added with the group lie in front and are free at 20, since their clips end at 11,
  // yet a film from outside the group is not put there.
  expect(autoTrackFor(placed(planAssetPlacement(project(), talking, 1)), film, 20)).toBe('empty');
});

// 5.01 s is frame 150.3 at 30 fps, rounded up to 151 so that the clip's end fits. The exported
// range is held at the former 120 frames, or 4 s.
test('the timeline grows, and what is exported stays', () => {
  const short = testProject([], { durationInFrames: 120 });
  extendTimelineForClips(short, [{ timing: { start: 2, end: 5.01 } }]);
  expect(short).toMatchObject({ output: { start: 0, end: 4 }, durationInFrames: 151 });
});

describe('a clip that the editor makes', () => {
  const light = testClip('light');
  // Reduces a plan to its track and span. A new track is reported as 'new' because its id can't be
  // known beforehand.
  const times = (at: number, of: Project, options = {}) => {
    const { layers, newTrack } = planGeneratedPlacement(of, light, at, options);
    const { start, end } = layers[0]!.timing!;
    return [newTrack ? 'new' : layers[0]!.trackId, start, end];
  };
  // Leaves `v` free from 4 to 6 and `f`, in front of it, free from 5 to 10. Only the exported
  // range differs between cases.
  const busy = (output: Project['output']) =>
    testProject([clip('one', 'v', 0, 4), clip('two', 'v', 6, 10), clip('front', 'f', 0, 5)], {
      tracks: [track('v'), track('f')],
      output,
    });

  // A clip takes 3 s where there is room. From 3, the gap on `v` at 4 is nearer, but `f` covers it
  // until 5, so the clip goes to `f` at 5. When drawn over the picture it may not shift in time,
  // and gets a new track at 3 instead. In the case at 24 fps, frame 42 is still taken until 42.4,
  // so the clip begins there and ends at 61.6, where the next one starts.
  test.each<[string, number, Project, object, unknown[]]>([
    [
      'takes the room at the playhead',
      5.5,
      busy({ start: 0, end: 10 }),
      { preferredTrackId: 'v' },
      ['v', 5.5, 6],
    ],
    ['or the nearest', 3, busy({ start: 0, end: 10 }), {}, ['f', 5, 8]],
    ['never behind what shows', 4.5, busy({ start: 0, end: 10 }), {}, ['f', 5, 8]],
    ['the frontmost of equals', 8, busy({ start: 0, end: 10 }), {}, ['f', 8, 10]],
    ['stays inside what is exported', 3, busy({ start: 0, end: 4 }), {}, ['new', 3, 4]],
    ['lasts as long as there is room', 9, testProject([], { tracks: [] }), {}, ['new', 9, 10]],
    [
      'may reach past the end beyond it',
      20,
      busy({ start: 0, end: 10 }),
      { preferredTrackId: 'v' },
      ['v', 20, 23],
    ],
    [
      'meets what ends and begins between two frames',
      42 / 24,
      testProject([clip('one', 'v', 0, 42.4 / 24), clip('two', 'v', 61.6 / 24, 10)], {
        ...{ fps: 24, tracks: [track('v')] },
      }),
      {},
      ['v', 42.4 / 24, 61.6 / 24],
    ],
    ['stays where it was drawn', 3, busy({ start: 0, end: 10 }), { isDrawnOver: true }, ['new', 3, 6]],
    ['with room there or without', 5, busy({ start: 0, end: 10 }), { isDrawnOver: true }, ['f', 5, 8]],
  ])('%s', (_, at, of, options, expected) => expect(times(at, of, options)).toEqual(expected));
});

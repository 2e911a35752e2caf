/*
 * Checks how a clip is split, sliced and trimmed, and what becomes of its source range, fades and
 * volume or pitch curves. Nearly all cases start from `videoClip`, where one timeline second takes
 * two source seconds, and many pass the result through `parts` to prove that it can still be
 * saved. Times given to splits and trims are timeline seconds, while curve keys count from the
 * clip's own start, so a key at 2 is heard at 4 s.
 */
import { describe, expect, it } from 'vitest';
import { savable, testClip, testProject } from '../document/testing.ts';
import type { Layer, VideoSettings, VolumeKey } from '../records/project.ts';
import { envelopeAt } from '../sound/audio-dsp.ts';
import { sliceClip, splitVideoClip, trimVideoClip } from './clip-cuts.ts';
import { followSplit } from './follow-split.ts';

/** A clip from 2 s to 6 s that plays its source from 10 s at double speed, once. */
function videoClip(video: Partial<VideoSettings> = {}, fields: Partial<Omit<Layer, 'video'>> = {}): Layer {
  const clip = testClip('a', {
    timing: { start: 2, end: 6 },
    video: { start: 10, end: 18, speed: 2, loop: false, ...video },
    ...fields,
  });
  return testProject([clip]).layers[0]!;
}

/**
 * Puts the clips into an otherwise empty project and returns them as they would be saved. Calls
 * whose result is ignored are checks too: they fail the test when `savable` throws.
 */
function parts(...clips: Layer[]): Layer[] {
  return savable({ ...testProject([]), layers: clips }).layers;
}

const source = ({ video }: Layer) => [video!.start, video!.end];

describe('splitting', () => {
  it.each([
    ['forwards', {}, [10, 12], [12, 18]],
    ['backwards', { reverse: true }, [16, 18], [10, 16]],
  ] as const)('cuts the source of a clip that plays %s', (_, video, first, second) => {
    // At 30 frames a second, 3.01 s is frame 90.3, so the cut snaps to 3 s. The first part then
    // takes 2 s of source, which are 16 to 18 when the clip plays backwards from 18.
    const [left, right] = parts(...splitVideoClip(videoClip(video), 3.01, 30, 'b'));
    expect([left!.timing, right!.timing]).toEqual([
      { start: 2, end: 3 },
      { start: 3, end: 6 },
    ]);
    expect([source(left!), source(right!)]).toEqual([first, second]);
    expect(left!.effect).toMatchObject({ endAnimation: 'none', endFade: false });
    expect(right!.effect).toMatchObject({ startAnimation: 'none', startFade: false });
    expect([left!.name, right!.name]).toEqual(['이미지 1', '이미지 1 (뒤)']);
  });

  it('deals out fades and curves', () => {
    const clip = videoClip({
      fadeIn: 1,
      fadeOut: 1,
      duck: { amount: -12, attack: 0, release: 0, ranges: [] },
      pitchKeys: [
        { time: 0, pitch: 0, curve: 'smooth' },
        { time: 2, pitch: 4 },
        { time: 4, pitch: 0 },
      ],
    });
    const [left, right] = parts(...splitVideoClip(clip, 3, 30, 'b')).map((part) => part.video!);
    expect([left!.fadeIn, left!.fadeOut, right!.fadeIn, right!.fadeOut]).toEqual([
      1,
      undefined,
      undefined,
      1,
    ]);
    expect([left!.duck, right!.duck]).toEqual([undefined, undefined]);
    // The first part lasts only 1 s but keeps the keys at 2 and 4, so the bend towards the cut
    // stays as it was.
    expect(left!.pitchKeys).toEqual([
      { time: 0, pitch: 0, curve: 'smooth' },
      { time: 2, pitch: 4 },
      { time: 4, pitch: 0 },
    ]);
    // Keys move 1 s earlier. The new one at 0 has pitch 2, halfway from 0 to 4, and `since` keeps
    // the key before the cut, because the rest of a smooth curve can't be told from its remaining
    // points alone.
    expect(right!.pitchKeys).toEqual([
      { time: 0, pitch: 2, curve: 'smooth', since: { time: -1, pitch: 0, curve: 'smooth' } },
      { time: 1, pitch: 4 },
      { time: 3, pitch: 0 },
    ]);
  });

  it('keeps a full curve short enough to be saved', () => {
    // The last of the 64 keys is at about 2.47 s and the cut at 3 s, so every key is heard in the
    // first part. One more point at the cut would make 65.
    const volumeKeys = Array.from({ length: 64 }, (_, index) => ({ time: 0.5 + index / 32, volume: 1 }));
    const [left] = parts(...splitVideoClip(videoClip({ volumeKeys }), 5, 30, 'b'));
    expect(left!.video!.volumeKeys).toHaveLength(64);
  });

  it.each([3, 4, 5])('keeps a jump of the volume when it is cut at %s s', (time) => {
    // Two keys at the same time make a jump, here at 4 s on the timeline. The cuts fall before it,
    // exactly on it and behind it.
    const volumeKeys = [
      { time: 0, volume: 1 },
      { time: 2, volume: 1 },
      { time: 2, volume: 0.2 },
    ];
    const [left, right] = parts(...splitVideoClip(videoClip({ volumeKeys }), time, 30, 'b'));
    // Drawing the second part out to 2 s has to bring back the level from before the cut as well,
    // so it is also measured where the first part would be heard.
    const whole = trimVideoClip(right!, 'start', 2, 30);
    for (const at of [2.5, 3.9, 4.1, 5.5]) {
      const level = at < 4 ? 1 : 0.2;
      for (const clip of [at < time ? left! : right!, whole]) {
        const { start } = clip.timing!;
        expect(envelopeAt(clip.video!.volumeKeys!, at - start, 'volume')).toBeCloseTo(level);
      }
    }
  });

  it('loses no point that is heard for those behind the cut', () => {
    const dense = [0.1, 0.11, 0.12].map((time, index) => ({ time, volume: index % 2 }));
    const volumeKeys = [
      ...dense,
      ...Array.from({ length: 61 }, (_, index) => ({ time: 2 + index / 32, volume: 1 })),
    ];
    const [left] = parts(...splitVideoClip(videoClip({ volumeKeys }), 3, 30, 'b'));
    // Points at 0 and at the cut are added to 64 keys, so two have to go. They are the last two,
    // far behind the cut, and not the closely spaced ones that are heard.
    expect(left!.video!.volumeKeys).toMatchObject([
      { time: 0 },
      ...dense,
      { time: 1 },
      ...volumeKeys.slice(3, 62),
    ]);
  });

  it('keeps a transition with the first part, and others that follow with the second', () => {
    const clip = videoClip({}, { transitionIn: { from: 'x', type: 'dissolve' } });
    const next = testClip('next', {
      timing: { start: 5, end: 8 },
      transitionIn: { from: 'a', type: 'dissolve' },
    });
    const [left, right] = splitVideoClip(clip, 3, 30, 'b');
    // The split itself sees only one clip, so `followSplit` has to point the next clip at the new
    // id. It changes `next` in place.
    followSplit({ ...testProject([]), layers: [left, right, next] }, left, right);
    expect([left, right, next].map((layer) => layer.transitionIn?.from)).toEqual(['x', undefined, 'b']);
  });

  it('cuts pictures, held frames and members that start before zero', () => {
    const early = { start: -2, end: 6, preRoll: true } as const;
    const group = testClip('g', { group: true, timing: { start: 0, end: 6 } });
    const [, picture] = testProject([group, testClip('p', { groupId: 'g', timing: early })]).layers;
    // The cut lies before zero, so both parts still start there and both need `preRoll`.
    const [left, right] = splitVideoClip(picture!, -1, 30, 'b');
    expect([left.timing, right.timing]).toEqual([
      { start: -2, end: -1, preRoll: true },
      { start: -1, end: 6, preRoll: true },
    ]);
    parts(group, left, right);
    // A held frame can be split although `loop` is set, which is refused for a playing clip, and
    // both its parts show the same picture.
    expect(splitVideoClip(videoClip({ freeze: 11, loop: true }), 3, 30, 'b')[1].video!.freeze).toBe(11);
  });

  // The edges 2 and 6 are refused because one part would be empty. With a source end of 12 the
  // film plays for only 1 s, so at 3 s nothing is left to play.
  it.each([
    ['반복을 끈 뒤', { loop: true }, 3],
    ['클립 안에 재생 위치를', {}, 2],
    ['클립 안에 재생 위치를', {}, 6],
    ['실제 영상이 재생되는', { end: 12 }, 3],
  ])('refuses with "%s"', (message, video, time) => {
    expect(() => splitVideoClip(videoClip(video), time, 30, 'b')).toThrow(message);
  });
});

it('slices a part out of a clip', () => {
  // The range 1 to 3 counts from the clip's start, so the source begins at 10 + 1 × 2 = 12. The
  // fade in belongs to an edge that isn't part of the slice.
  const [part] = parts(sliceClip(videoClip({ fadeIn: 1 }), 1, 3, 20, 30, 'b'));
  expect(part).toMatchObject({ id: 'b', timing: { start: 20, end: 22 }, video: { start: 12, end: 16 } });
  expect(part!.video!.fadeIn).toBeUndefined();
  const kept = sliceClip(videoClip({ reverse: true }), 0, 1, 2, 30);
  expect([kept.name, ...source(kept)]).toEqual(['이미지 1', 16, 18]);
  // A hundredth of a second is less than half a frame at 30 a second, so nothing would be left.
  expect(() => sliceClip(videoClip(), 1, 1.01, 0, 30)).toThrow('클립 안에');
});

// The source lasts 2 s here and the slice begins at 3 s, so the frame that still stands is taken:
// 2 / 30 s of source, one timeline frame at double speed. Backwards, that frame is at the low end.
it.each<[string, Partial<VideoSettings>, number[]]>([
  ['last', {}, [14 - 2 / 30, 14]],
  ['first', { reverse: true }, [10, 10 + 2 / 30]],
])('slices the %s frame out of a clip whose source is over', (_, video, played) => {
  const [part] = parts(sliceClip(videoClip({ end: 14, fps: 10, ...video }), 3, 4, 20, 30));
  expect(source(part!)).toEqual(played);
});

describe('trimming', () => {
  // Trimming moves the source edge by twice the timeline distance, within the source and not
  // before zero. Ten seconds of source before the clip would reach back to -3, so it stops at 0
  // with source second 6. Backwards, the clip's start belongs to the source's end: 18 to 20 gives
  // one second more. A clip that really repeats keeps its source range, but one whose single pass
  // just fills it is cut like any other.
  it.each([
    ['inwards', {}, 'start', 3, [3, 6], [12, 18]],
    ['out to the source, whose first second lies before 0', {}, 'start', -9, [0, 6], [6, 18]],
    ['out to the start of the source', { start: 2 }, 'start', 0, [1, 6], [0, 18]],
    ['out to the end of the source', { duration: 20 }, 'end', 60, [2, 7], [10, 20]],
    ['backwards at its start', { reverse: true, duration: 20 }, 'start', 0, [1, 6], [10, 20]],
    ['backwards at its end', { reverse: true }, 'end', 5, [2, 5], [12, 18]],
    ['a held frame without limits', { freeze: 11 }, 'end', 90, [2, 90], [10, 18]],
    ['to one frame at least', {}, 'end', 0, [2, 2.1], [10, 10.2]],
    ['inwards where the source is over', { end: 14 }, 'end', 5, [2, 5], [10, 14]],
    ['beyond the end of the source', { end: 14, fps: 10 }, 'start', 5, [5, 6], [13.9, 14]],
    ['backwards beyond its source', { end: 14, fps: 10, reverse: true }, 'start', 5, [5, 6], [10, 10.1]],
    ['on repeating all of its source', { duration: 18, loop: true }, 'end', 9, [2, 9], [10, 18]],
    ['on repeating to an earlier end', { end: 14, loop: true }, 'end', 3, [2, 3], [10, 14]],
    ['on repeating from a later start', { end: 14, loop: true }, 'start', 5, [5, 6], [10, 14]],
    ['inwards where nothing repeats yet', { loop: true }, 'start', 3, [3, 6], [12, 18]],
  ] as const)('goes %s', (_, video, edge, time, timing, played) => {
    const trimmed = trimVideoClip(videoClip(video), edge, time, 10);
    expect([trimmed.timing!.start, trimmed.timing!.end]).toEqual(timing);
    // Compared closely but not exactly, since edges such as 13.9 come from decimal fractions.
    source(trimmed).forEach((second, index) => {
      expect(second).toBeCloseTo(played[index]!);
    });
    parts(trimmed);
  });

  it('leaves a volume curve on its sounds', () => {
    const volumeKeys = [
      { time: 1, volume: 1 },
      { time: 3, volume: 0 },
    ];
    const from = (start: number) =>
      trimVideoClip(videoClip({ volumeKeys }), 'start', start, 30).video!.volumeKeys;
    expect(from(1)).toEqual([
      { time: 2, volume: 1 },
      { time: 4, volume: 0 },
    ]);
    // The cut at 4 s is halfway between the keys, where the level is about 0.1 and not 0.5, so
    // volume doesn't run linearly. The key that was cut away stays in `earlier`, at its time from
    // the new start.
    expect(from(4)).toEqual([
      { time: 0, volume: expect.closeTo(0.1), earlier: [{ time: -1, volume: 1 }] },
      { time: 1, volume: 0 },
    ]);
    expect(from(5.5)).toMatchObject([{ time: 0, volume: 0 }]);
  });

  it.each<[string, VolumeKey[]]>([
    [
      'bent',
      [
        { time: 1, volume: 1, bend: -0.6 },
        { time: 3, volume: 0.1 },
      ],
    ],
    [
      'straight',
      [
        { time: 0.5, volume: 0 },
        { time: 1, volume: 1 },
        { time: 1.2, volume: 0.2 },
        { time: 3, volume: 1 },
      ],
    ],
    [
      'level',
      [
        { time: 0.5, volume: 0.3 },
        { time: 1, volume: 1 },
      ],
    ],
  ])('gives a %s curve back where it is taken back', (_, volumeKeys) => {
    // Two cuts in a row, with saving after them, must not lose what the first one took away.
    const once = trimVideoClip(videoClip({ volumeKeys }), 'start', 3.5, 30);
    const cut = parts(trimVideoClip(once, 'start', 4, 30))[0]!;
    expect(trimVideoClip(cut, 'start', 2, 30).video!.volumeKeys).toEqual(volumeKeys);
    const partly = trimVideoClip(cut, 'start', 3.5, 30).video!.volumeKeys!;
    // A quarter second after 3.5 s is the same moment as 1.75 s after the original start at 2 s.
    expect(envelopeAt(partly, 0.25, 'volume')).toBeCloseTo(envelopeAt(volumeKeys, 1.75, 'volume'));
  });

  it('keeps the level before a point that was drawn away from the cut', () => {
    const volumeKeys = [
      { time: 0, volume: 0 },
      { time: 1, volume: 1 },
    ];
    const [cut] = parts(trimVideoClip(videoClip({ volumeKeys }), 'start', 2.5, 30));
    // The point made by the cut moves from 2.5 s to 3.5 s and becomes the only one, so its level
    // holds before it too. At 3.2 s the old rise from 0 must not come back, whether the clip is
    // drawn out or cut further.
    cut!.video!.volumeKeys![0]!.time = 1;
    const level = cut!.video!.volumeKeys![0]!.volume;
    cut!.video!.volumeKeys!.splice(1);
    for (const start of [2, 3]) {
      const { volumeKeys: keys } = trimVideoClip(cut!, 'start', start, 30).video!;
      expect(envelopeAt(keys!, 3.2 - start, 'volume')).toBeCloseTo(level);
    }
  });

  it('can be saved wherever a new full curve is cut that was drawn behind an old one', () => {
    const full = Array.from({ length: 63 }, (_, index) => ({ time: 0.1 + index / 40, volume: index % 2 }));
    const [cut] = parts(trimVideoClip(videoClip({ volumeKeys: full }), 'start', 4, 30));
    // The point at the cut carries the old curve, and the 63 new keys behind it make 64 again.
    // Drawing the start out to 2 s would join both curves, and 5.5 s cuts through the new one.
    cut!.video!.volumeKeys = [cut!.video!.volumeKeys![0]!, ...full];
    for (const time of [2, 5.5]) parts(trimVideoClip(cut!, 'start', time, 30));
    parts(...splitVideoClip(cut!, 5.5, 30, 'b'));
  });

  it('keeps the level that was drawn at the cut, and gives back what was before it', () => {
    const volumeKeys = [
      { time: 1, volume: 1 },
      { time: 3, volume: 0.1 },
    ];
    const cut = trimVideoClip(videoClip({ volumeKeys }), 'start', 4, 30);
    cut.video!.volumeKeys![0]!.volume = 0.8;
    // An untouched cut point vanishes when the clip is drawn out again. This one was changed, so
    // it stays as a key of its own at 2 s, between the two old ones.
    expect(trimVideoClip(cut, 'start', 2, 30).video!.volumeKeys).toEqual(
      volumeKeys.toSpliced(1, 0, { time: 2, volume: 0.8 }),
    );
  });
});

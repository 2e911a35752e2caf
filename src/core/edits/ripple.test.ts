/*
 * Checks the edits that slide later clips along a track: deleting with a ripple, closing gaps and
 * holding a frame. Small projects are built in seconds, edited, and then compared by the start
 * times or spans of their clips. The functions that work out shifts leave the project alone and
 * `applyShifts` carries the shifts out, while `insertHold` and `shiftClip` edit the project they
 * get. Tests of refused edits also compare the project with its earlier state, as a failed edit
 * must leave no trace.
 */
import { describe, expect, it } from 'vitest';
import { parseTransform } from '../base/matrix.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { sampleLayer } from '../effects/sampling.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Project } from '../records/project.ts';
import { applyShifts, gapShifts, insertHold, rippleShifts, shiftClip } from './ripple.ts';

/**
 * An `end` of null makes a clip without an end. `fields` is spread last, so it can also replace
 * the track or the timing.
 */
const clip = (id: string, track: string, start: number, end: number | null, fields: object = {}) =>
  testClip(id, { trackId: track, timing: { start, end }, ...fields });
const starts = (project: Project) =>
  Object.fromEntries(savable(project).layers.map(({ id, timing }) => [id, timing!.start]));
const range = (id: string, clipId: string, start: number, end: number) => ({
  id,
  clipId,
  start,
  end,
  effect: { preset: 'float' },
});

/** Deletes clips as the editor does: the others move first. */
function rippleDelete(project: Project, ids: string[], tracks?: string[] | 'all'): Project {
  // The shifts are worked out while the clips are still there, as `rippleShifts` throws on ids it
  // can't find. If it or `applyShifts` throws, the filter below is not reached and nothing is
  // deleted.
  applyShifts(project, rippleShifts(project, ids, tracks));
  project.layers = project.layers.filter((layer) => !ids.includes(layer.id));
  return project;
}

describe('ripple delete', () => {
  it('pulls the later clips of the track', () => {
    const project = testProject([
      clip('a', 't', 0, 1),
      clip('b', 't', 2, 4),
      clip('c', 't', 5, 6),
      clip('d', 'u', 5, 6),
    ]);
    // Only the 2 s that b took are closed: c goes from 5 to 3, and the gaps before and after b
    // stay. Track u loses no clip and isn't named, so d keeps its place.
    expect(starts(rippleDelete(project, ['b']))).toEqual({ a: 0, c: 3, d: 5 });
  });

  it('counts the time of a video and its sound once', () => {
    const project = testProject([
      clip('video', 't', 0, 5, { video: {} }),
      clip('sound', 'u', 0, 5, { video: {}, src: WAV }),
      clip('a', 't', 5, 6),
      clip('b', 'u', 6, 7),
    ]);
    // Both tracks lose a clip, so both follow. The two spans from 0 to 5 cover 5 s together, not
    // 10: a goes from 5 to 0 and b from 6 to 1.
    expect(starts(rippleDelete(project, ['video', 'sound']))).toEqual({ a: 0, b: 1 });
  });

  it('refuses clips that cross what is removed', () => {
    const project = testProject([clip('a', 't', 0, 5), clip('b', 'u', 4, 8), clip('c', 'u', 9, 10)]);
    // With 'all', track u has to follow though it loses nothing, and b, from 4 to 8, overlaps the
    // removed 0 to 5.
    expect(() => rippleShifts(project, ['a'], 'all')).toThrow('Clip b spans a removed range');
    // On a track that loses a clip itself, only a real collision counts.
    const busy = testProject([
      clip('gone', 't', 0, 1),
      clip('long', 't', 1, 6),
      clip('next', 't', 6, 7),
      clip('other', 'u', 2, 5),
    ]);
    // Crossing 2 to 5 alone is no reason to refuse long, since its track loses a clip. It moves by
    // 1 s to 0–5, but next has 1 + 3 s removed before it and would go from 6 to 2, under long.
    expect(() => rippleShifts(busy, ['gone', 'other'])).toThrow('Clip long spans a removed range');
  });

  it('takes groups along with their members', () => {
    const project = testProject(
      [
        clip('a', 't', 0, 2),
        clip('g', 't', 3, 6, { group: true, groupOrigin: 3 }),
        clip('m', 'in', 4, 5, { groupId: 'g' }),
      ],
      {
        tracks: [
          { id: 't' },
          { id: 'in', groupId: 'g', effectTracks: [{ id: 'fx', effects: [range('r', 'm', 4, 5)] }] },
        ] as never,
      },
    );
    expect(() => rippleShifts(project, ['m'])).toThrow('Clips inside a group cannot be ripple-deleted: m');
    rippleDelete(project, ['a']);
    // Only g gets a shift of its own, -2; its member m, the group's origin and the effect range on
    // m must move by the same amount, or they would drift apart.
    expect(starts(project)).toEqual({ g: 1, m: 2 });
    expect(project.layers[0]!.groupOrigin).toBe(1);
    expect(project.tracks![1]!.effectTracks![0]!.effects[0]).toMatchObject({ start: 2, end: 3 });
  });

  // What is put behind a clip begins on the frame nearest to its end, which may lie between two.
  it.each([42.4, 41.6, 41.5])('lets clips meet that lie beside one which ends after %f frames', (end) => {
    const project = (): Project =>
      testProject([clip('a', 't', 0, end / 24), clip('b', 't', 42 / 24, 4), clip('c', 't', 4, 5)], {
        fps: 24,
      });
    const inFrames = (edited: Project) =>
      Object.entries(starts(edited)).map(([id, start]) => `${id} ${(start * 24).toFixed(1)}`);
    // Counted in frames, c lands on 96 - 42 = 54 wherever exactly a ended, because b is what must
    // reach 0.
    expect(inFrames(rippleDelete(project(), ['a']))).toEqual(['b 0.0', 'c 54.0']);
    // Here c must meet the true end of a, such as 42.4, and not frame 42 where b began.
    expect(inFrames(rippleDelete(project(), ['b']))).toEqual(['a 0.0', `c ${end.toFixed(1)}`]);
    // The spans of a and b overlap or leave a sliver between them, depending on `end`. Either way
    // they have to count as 96 frames in one piece, or c would miss 0.
    expect(inFrames(rippleDelete(project(), ['a', 'b']))).toEqual(['c 0.0']);
  });

  it('changes nothing when a clip would leave its scene', () => {
    const scene = { id: 's', name: 'S', start: 3, end: 6 };
    const project = testProject([clip('a', 't', 0, 2), clip('b', 't', 3, 6, { sceneId: 's' })], {
      scenes: [scene],
    });
    // A copy is needed for comparing, as `rippleDelete` edits the project it is given. The shift
    // would put b at 1 to 4, outside its scene from 3 to 6.
    const before = structuredClone(project);
    expect(() => rippleDelete(project, ['a'])).toThrow('Clip lies outside its scene: b');
    expect(project).toEqual(before);
  });
});

describe('closing gaps', () => {
  // Makes a new project for each case, since `applyShifts` changes the one it gets.
  const project = () =>
    testProject([clip('a', 't', 1, 2), clip('b', 't', 3, 4), clip('c', 't', 6, 7), clip('x', 'u', 0, null)]);
  // Without a time, the space before the first clip is no gap, so a stays at 1. At 0.5 that space
  // is named and closes, taking all later clips along by 1 s. A time on the edge of a gap counts
  // as well: 3 is where b starts, and the gap from 2 to 3 closes.
  it.each([
    [undefined, { a: 1, b: 2, c: 3, x: 0 }],
    [5, { a: 1, b: 3, c: 4, x: 0 }],
    [3, { a: 1, b: 2, c: 5, x: 0 }],
    [0.5, { a: 0, b: 2, c: 5, x: 0 }],
  ])('at %s', (at, expected) => {
    const edited = project();
    applyShifts(edited, gapShifts(edited, 't', at));
    expect(starts(edited)).toEqual(expected);
  });

  it.each([
    ['t', 3.5, '3.5s is inside clip b, not a gap'],
    ['t', 9, 'No gap at 9s on track t'],
    ['u', undefined, 'No gap on track u'],
    ['v', undefined, 'No clips on track v'],
  ])('on %s at %s: %s', (track, at, message) => {
    expect(() => gapShifts(project(), track, at)).toThrow(message);
  });

  it('finds none where clips meet within half a frame, as after a change of the frame rate', () => {
    const edited = testProject(
      [clip('a', 't', 0, 41.6 / 24), clip('b', 't', 42 / 24, 84.4 / 24), clip('c', 't', 84 / 24, 5)],
      { fps: 24 },
    );
    // The second pair overlaps by 0.4 frames instead of lying apart, so 84 is both inside b and
    // the start of c. It must be reported as no gap, not as a time inside a clip.
    for (const at of [undefined, 41.9 / 24, 84 / 24]) {
      expect(() => gapShifts(edited, 't', at)).toThrow(/^No gap/);
    }
  });

  it('slides no clip under a long one that another overlaps', () => {
    const project = testProject([clip('long', 't', 0, 5), clip('short', 't', 1, 2), clip('last', 't', 7, 8)]);
    applyShifts(project, gapShifts(project, 't'));
    // The last clip follows the furthest end so far, 5, and not the end of short at 2.
    expect(starts(project)).toEqual({ long: 0, short: 1, last: 5 });
  });
});

describe('a frame hold', () => {
  const ids = { holdId: 'hold', rightId: 'right' };
  // The clip shows its source from 10 s while it stands at 2 s on the track, so a cut at 4 must
  // freeze the picture at 10 + (4 - 2) = 12.
  const video = { start: 10, end: 14, loop: false };
  const project = () =>
    testProject(
      [
        clip('a', 't', 2, 6, { video }),
        clip('b', 't', 6, 10),
        clip('over', 'u', 5, 8, { transitionIn: { from: 'a', type: 'dissolve' } }),
      ],
      {
        tracks: [
          { id: 't', effectTracks: [{ id: 'fx', effects: [range('r', 'a', 2, 6), range('s', 'b', 6, 7)] }] },
          { id: 'u' },
        ] as never,
      },
    );

  it('splits the clip around a still and moves the rest on', () => {
    const edited = project();
    expect(insertHold(edited, 'a', 4, 1.5, ids)).toMatchObject({ hold: 'hold', right: 'right' });
    const saved = savable(edited);
    expect(saved.layers.map(({ id, timing }) => [id, timing!.start, timing!.end])).toEqual([
      ['a', 2, 4],
      ['hold', 4, 5.5],
      ['right', 5.5, 7.5],
      ['b', 7.5, 11.5],
      ['over', 5, 8],
    ]);
    // The film grows to the new end of b: 11.5 s at 30 frames a second.
    expect(saved.durationInFrames).toBe(345);
    expect(saved.layers[1]!.video).toMatchObject({ freeze: 12, muted: true });
    // The clip over stays at 5, which now lies within the hold from 4 to 5.5, so its transition
    // has to come from the hold and no longer from a.
    expect(saved.layers.at(-1)!.transitionIn!.from).toBe('hold');
    const [lane] = saved.tracks![0]!.effectTracks!;
    expect(lane!.effects.map(({ id, clipId, start, end }) => [id, clipId, start, end])).toEqual([
      ['r', 'a', 2, 4],
      [expect.stringMatching(/^r--p/), 'hold', 4, 5.5],
      [expect.stringMatching(/^r--p/), 'right', 5.5, 7.5],
      ['s', 'b', 7.5, 8.5],
    ]);
  });

  it('moves the next clip on, also if that begins a little before the end of the film', () => {
    const edited = testProject([clip('a', 't', 0, 42.4 / 24, { video }), clip('b', 't', 42 / 24, 4)], {
      fps: 24,
    });
    insertHold(edited, 'a', 1, 1, ids);
    // Frame 42 comes before the end of a at 42.4, yet b counts as a later clip and moves by 24
    // frames to 66.
    expect(starts(edited).b).toBe(66 / 24);
  });

  it('shows the picture as the clip shows it at that moment', () => {
    const edited = project();
    edited.tracks![0]!.effectTracks = [
      { ...range('before', 'a', 2, 3), effect: { preset: 'move', moveDistance: 90 } },
      { ...range('size', 'a', 3, 6), effect: { preset: 'zoom', zoomTo: 2 } },
      { ...range('colour', 'a', 3, 6), effect: { preset: 'color', brightness: 0.2 } },
      { ...range('focus', 'a', 3, 6), effect: { preset: 'blur', blurFrom: 0, blurTo: 20 } },
    ].map((effect) => ({ id: effect.id, effects: [effect] })) as never;
    // Takes the first active layer in document order. That matters at frames 179 and 209, where
    // the time of over also covers the frame.
    const look = (document: Project, frame: number) => {
      const { durationInFrames, fps, layers, tracks } = savable(document);
      const samples = layers.map((layer) => sampleLayer(frame, durationInFrames, fps, layer, tracks));
      const { transform, blur, grade } = samples.find(({ active }) => active)!.style;
      const numbers = [...parseTransform(transform, 9, 9), blur!, grade!.brightness];
      return numbers.map((value) => value.toFixed(3));
    };
    const before = [120, 121, 179].map((frame) => look(edited, frame));
    insertHold(edited, 'a', 4, 1, ids);
    // The hold fills frames 120 to 149 and must look like frame 120 throughout, though zoom,
    // colour and blur were under way. From 150 on, each frame looks as it did 30 frames earlier.
    expect([120, 135, 149].map((frame) => look(edited, frame))).toEqual([before[0], before[0], before[0]]);
    expect([150, 151, 209].map((frame) => look(edited, frame))).toEqual(before);
  });

  it('can be saved with the ids that the editor makes, and on a full lane', () => {
    const uuid = () => crypto.randomUUID();
    const [id, rightId, holdId] = [`layer-${uuid()}`, `layer-${uuid()}`, `layer-${uuid()}`];
    const effects = Array.from({ length: 16 }, (_, index) =>
      range(`effect-${uuid()}`, id, 2 + index / 4, 2.25 + index / 4),
    );
    const full = testProject([clip(id, 't', 2, 6, { video })], {
      tracks: [{ id: 't', effectTracks: [{ id: 'fx', effects }] }] as never,
    });
    insertHold(full, id, 4.1, 1, { holdId, rightId });
    const lanes = savable(full).tracks![0]!.effectTracks!;
    // The cut at 4.1 falls within the effect from 4 to 4.25, which becomes three parts: 15 whole
    // ones and 3 parts make 18, two more than the first lane keeps.
    expect(lanes.map((lane) => lane.effects.length)).toEqual([16, 2]);
  });

  // At 2 the clip only begins, so nothing would be left of the cut. The huge duration passes the
  // first check and fails only once the clips have moved, which shows that late errors undo
  // everything too.
  it.each([
    ['a', 4, 0, 'Hold duration is seconds > 0'],
    ['b', 7, 1, 'A frame hold needs a plain video clip'],
    ['a', 2, 1, '클립 안에 재생 위치를'],
    ['a', 4, 9007199250, 'past the supported time range'],
  ])('on %s at %f for %f s: %s', (id, time, duration, message) => {
    const edited = project();
    expect(() => insertHold(edited, id, time, duration, ids)).toThrow(message);
    expect(edited).toEqual(project());
  });
});

it('moves a clip that says only when it ends', () => {
  const project = testProject([clip('a', 't', 0, 2)]);
  project.layers[0]!.timing = { end: 2 } as TimeRange;
  shiftClip(project, project.layers[0]!, 3);
  // The missing start has to be filled in as 0 first, because a range without a finite start is
  // not shifted.
  expect(savable(project).layers[0]!.timing).toEqual({ start: 3, end: 5 });
});

it('leaves a part of a motion as it is', () => {
  const motion = { before: 3, after: 1 };
  const part = { ...range('r', 'a', 1 / 3, 0.4), motion };
  const project = testProject([clip('a', 't', 1 / 3, 2)], {
    tracks: [{ id: 't', effectTracks: [{ id: 'x', name: 'x', effects: [part] }] }] as never,
  });
  shiftClip(project, project.layers[0]!, 7 / 30);
  expect(project.tracks![0]!.effectTracks![0]!.effects[0]!.motion).toEqual(motion);
});

it('lets members of a group start before zero', () => {
  const project = testProject([
    clip('g', 't', 1, 6, { group: true }),
    clip('m', 'in', 1, 5, { groupId: 'g' }),
  ]);
  // Only the member moves, from 1 to -1, while its group stays where it is. `shiftClip` sets no
  // lower limit.
  shiftClip(project, project.layers[1]!, -2);
  expect(savable(project).layers[1]!.timing).toEqual({ start: -1, end: 3, preRoll: true });
});

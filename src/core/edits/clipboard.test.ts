/*
 * Places effects on lanes, moves clips between tracks and pastes copied clips or effects, each
 * time into a small project built for one case. The builders take bare times in seconds, and the
 * edits change the project they are given, so cases that compare several outcomes build or clone
 * one for each. Copying and pasting are two steps: a payload taken by `copyClips` or `copyEffect`
 * stays usable while the project loses tracks, fonts or clips or gets another canvas, and several
 * cases change the project between the two. Results are read back by clip id, often through
 * `savable`.
 */
import { describe, expect, it } from 'vitest';
import { clone } from '../base/clone.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { lutEntry } from '../effects/looks/lut.ts';
import type { Layer, Project } from '../records/project.ts';
import { copyClips, pasteClips } from './clipboard.ts';
import { clipEffects, copyEffect, pasteEffect, placeEffect } from './effect-placement.ts';
import { moveClipToTrack } from './move-to-track.ts';
import { removeClips } from './remove-clips.ts';
import { reframeProject as resizeCanvas } from './resize-canvas.ts';

/**
 * `fields` is spread last, so it may also replace the track or the timing given before it.
 */
const clip = (id: string, track: string, start: number, end: number, fields: object = {}) =>
  testClip(id, { trackId: track, timing: { start, end }, ...fields });
/**
 * The times are those of the project, not counted from the clip: a range on a clip that starts at
 * 1 also starts at 1 or later.
 */
const range = (id: string, clipId: string, start: number, end: number, preset = 'float') => ({
  id,
  clipId,
  start,
  end,
  effect: { preset },
});
/**
 * The id doubles as the name, so a case can ask for the same lane by `laneId` or by `laneName`.
 */
const lane = (id: string, ...effects: object[]) => ({ id, name: id, effects });
/**
 * The result is spread into the other fields of a project. The cast lets cases write tracks with
 * just the fields they are about.
 */
const tracks = (...list: object[]): Partial<Project> => ({ tracks: list as never });
const effect = (preset: string) => ({ preset, strength: 1, speed: 1, fade: 0.35 }) as never;

/** Where the clips with these ids lie. */
function places(
  project: Project,
  ids: readonly string[],
): [track: string | undefined, start: number, end: number | null][] {
  // The places come back in the order of `ids`, not of the layers. An id without a clip makes the
  // destructuring below throw, so a lost clip fails the case at once.
  const { layers } = savable(project);
  return ids.map((id) => {
    const { trackId, timing } = layers.find((layer) => layer.id === id)!;
    return [trackId, timing!.start, timing!.end];
  });
}

/**
 * Cases that change the project between copying and pasting can't use this and call both functions
 * themselves.
 */
const paste = (project: Project, ids: string[], at: number, options?: Parameters<typeof pasteClips>[3]) =>
  pasteClips(project, copyClips(project, ids), at, options);
/**
 * Gives the record in the project itself, not a copy, so it can be passed on to edits and compared
 * by identity. For an unknown id it is undefined in spite of the type.
 */
const byId = (project: Project, id: string): Layer => project.layers.find((layer) => layer.id === id)!;

describe('placing an effect', () => {
  // Clip `a` runs from 1 to 5 and `b` from 6 to 8. The lanes belong to the track, so both clips
  // share them.
  const project = (...lanes: object[]) =>
    testProject([clip('a', 't', 1, 5), clip('b', 't', 6, 8)], tracks({ id: 't', effectTracks: lanes }));
  // The effect goes on clip `a` in each call, and calls on the same project add up: what one has
  // placed is in the way of the next.
  const place = (edited: Project, preset: string, options: object) => {
    const placed = placeEffect(edited, byId(edited, 'a'), effect(preset), options);
    savable(edited);
    return [placed.lane.name, placed.segment.start, placed.segment.end];
  };

  it('keeps its time and takes the lane of its name, another or a new one', () => {
    const edited = project(lane('x'), lane('y', range('r', 'a', 2, 3)));
    // Lane `y` is asked for but taken from 2 to 3, so the effect keeps its time and goes to `x`
    // instead.
    expect(place(edited, 'float', { at: 2, laneName: 'y' })).toEqual(['x', 2, 3]);
    // From 3 on `y` is free, since a range may begin just where another one ends.
    expect(place(edited, 'float', { at: 3, laneName: 'y' })).toEqual(['y', 3, 4]);
    // By now both `x` and `y` are taken from 2 to 3, so a lane is added, and it gets the name that
    // was asked for.
    expect(place(edited, 'shake', { at: 2, laneName: '셰이크' })).toEqual(['셰이크', 2, 3]);
    // Three lanes are taken at 2, and without a name the new one is called by its number, 4.
    expect(place(edited, 'shake', { at: 2 })).toEqual(['효과 트랙 4', 2, 3]);
    // Two seconds from 4.5 would end at 6.5, behind the clip's end at 5. The range moves back to 3
    // and keeps its length, which fits because `x` is taken only from 2 to 3.
    expect(place(edited, 'shake', { at: 4.5, span: 2, laneId: 'x' })).toEqual(['x', 3, 5]);
  });

  it('moves or shortens it only when no lane can be added', () => {
    // With 16 lanes no further one is added. All are taken for the whole clip but the first, which
    // has a gap from 4.5 to 5.
    const full = Array.from({ length: 16 }, (_, index) =>
      lane(`l${index}`, range('r', 'a', 1, index ? 5 : 4.5)),
    );
    // The effect is wanted at 1 but lands in the only gap, half a second long, and is shortened to
    // it.
    expect(place(project(...full), 'float', { at: 1 })).toEqual(['l0', 4.5, 5]);
    // This closes the gap, so that neither moving nor shortening helps and placing has to throw.
    full[0]!.effects = [range('r', 'a', 1, 5)];
    expect(() => place(project(...full), 'float', {})).toThrow('클립에 효과를 넣을 빈 구간이 없습니다.');
  });

  it('anchors entries, and pastes a copied range at the last frame at the latest', () => {
    const edited = project(lane('x', range('r', 'a', 2, 3)));
    // An entry belongs at the clip's start: 4 is ignored, and half a second from 1 gives 1 to 1.5.
    expect(place(edited, 'enter', { at: 4, span: 0.5 })).toEqual(['x', 1, 1.5]);
    // A range with an open end must still yield a finite span. Here it is 8, longer than clip `b`,
    // so pasting has to cut it.
    const payload = copyEffect(edited, { ...edited.tracks![0]!.effectTracks![0]!.effects[0]!, end: null });
    expect(payload.span).toBe(8);
    // The time 20 lies behind clip `b`, which ends at 8. The range is moved back into the clip
    // and, being longer than its 2 seconds, fills it from 6 to 8.
    const { segment } = pasteEffect(edited, payload, byId(edited, 'b'), 20);
    expect([segment.start, segment.end]).toEqual([6, 8]);
  });

  it('lets a clip that begins between two frames enter on the one from which on it shows', () => {
    // Odd numbers of sixtieths lie midway between two frames at 30 frames a second, where the
    // least rounding decides which frame is nearest. Six digits err both ways: 1/60 becomes
    // 0.016667, just above the middle, and 5/60 becomes 0.083333, just below.
    for (let half = 1; half < 60; half += 2) {
      // As agents write it, and whatever else rounds to microseconds.
      const start = Number((half / 60).toFixed(6));
      const edited = testProject([clip('a', 't', start, 4)], tracks({ id: 't' }));
      placeEffect(edited, byId(edited, 'a'), effect('enter'));
      expect(validateProjectStructure(savable(edited)).errors, `at ${start} s`).toEqual([]);
    }
  });

  it('shows the same part of a motion on a clip that is shorter', () => {
    // Four seconds of the way lie before this range of four seconds, so it shows the second half
    // of a way of eight.
    const half = { ...range('r', 'a', 1, 5), motion: { before: 4, after: 0 } };
    const edited = project(lane('x', half));
    const payload = copyEffect(edited, edited.tracks![0]!.effectTracks![0]!.effects[0]!);
    const { segment } = pasteEffect(edited, payload, byId(edited, 'b'), 6);
    // Clip `b` has room for 2 seconds, half the length, so `before` is halved as well: 2 of 4
    // seconds are still the second half. Keeping 4 would show the last third instead.
    expect(segment).toMatchObject({ start: 6, end: 8, motion: { before: 2, after: 0 } });
  });
});

describe('moving a clip to another track', () => {
  // Track `v` holds sound, `w` the group and `in` its member. A new project for each call also
  // gives the refusals below something untouched to compare with.
  const project = () =>
    testProject(
      [
        clip('a', 't', 1, 3),
        clip('b', 'u', 4, 6),
        clip('s', 'v', 0, 9, { src: WAV, video: {} }),
        clip('g', 'w', 0, 5, { group: true }),
        clip('m', 'in', 0, 1, { groupId: 'g' }),
      ],
      tracks(
        { id: 't', effectTracks: [lane('x', range('r', 'a', 1, 2))] },
        { id: 'u' },
        { id: 'v' },
        { id: 'w' },
        { id: 'in', groupId: 'g' },
      ),
    );

  it('takes its effects along', () => {
    const edited = project();
    const held = byId(edited, 'a');
    expect(moveClipToTrack(edited, 'a', 'u', { at: 9 })).toBe('u');
    // The clip is changed in place and not replaced, so code that holds the record goes on seeing
    // the current one.
    expect(byId(edited, 'a')).toBe(held);
    expect(places(edited, ['a'])).toEqual([['u', 9, 11]]);
    // The clip now ends at 11 seconds, which at 30 frames a second makes the project 330 frames
    // long.
    expect(edited.durationInFrames).toBe(330);
    const [placed] = clipEffects(edited, 'a');
    // Track `u` had no lanes. The range keeps its id and the name of its lane, and moves from 1 to
    // 9 with its clip.
    expect([placed!.lane.name, placed!.segment.id, placed!.segment.start]).toEqual(['x', 'r', 9]);
  });

  it('leaves those hidden that were so, and copies them hidden', () => {
    const edited = project();
    edited.tracks![0]!.effectTracks![0]!.visible = false;
    // The target already has a lane of the same name that isn't hidden. Taking it for its name
    // alone would make the hidden effect show.
    edited.tracks![1]!.effectTracks = [lane('x')] as never;
    moveClipToTrack(edited, 'a', 'u', { at: 9 });
    const [copy] = paste(edited, ['a'], 20, { target: 't' });
    for (const id of ['a', copy!]) {
      expect(clipEffects(savable(edited), id)).toMatchObject([{ lane: { visible: false } }]);
    }
  });

  it('makes a track in front when none is named, where the clip is as loud or hidden as before', () => {
    const edited = project();
    Object.assign(edited.tracks![2]!, { gain: -12, pan: 0.5, solo: true });
    edited.tracks![4]!.visible = false;
    // Leaving the track out and passing null mean the same: a new track.
    const sound = moveClipToTrack(edited, 's');
    const member = moveClipToTrack(edited, 'm', null);
    // New tracks go to the end of the list. The sound's takes over the level, pan and solo of `v`;
    // the member's stays in the group and hidden, like `in`.
    expect(savable(edited).tracks!.slice(-2)).toMatchObject([
      { id: sound, kind: 'audio', name: byId(edited, 's').name, gain: -12, pan: 0.5, solo: true },
      { id: member, groupId: 'g', visible: false },
    ]);
  });

  // Each row breaks one rule. Clip `a` lasts 2 seconds, so at 3 it would meet `b`, which begins at
  // 4; the rows at 9 and 5 use free times, so that the kind of track or the group is what refuses
  // them. The messages are parts of the full ones.
  it.each([
    ['none', 't', 0, '클립을 찾을 수 없습니다.'],
    ['a', 'none', 0, '트랙을 찾을 수 없습니다.'],
    ['a', 'u', -1, '적용 구간은 0초 이상'],
    ['a', 'u', 3, '옮길 트랙의 같은 시간에'],
    ['a', 'v', 9, '이미지·영상은 미디어 트랙에만'],
    ['s', 't', 9, '음성은 오디오 트랙에만'],
    ['a', 'in', 5, '같은 그룹 안에서만'],
    ['m', 't', 5, '같은 그룹 안에서만'],
  ])('refuses %s on %s at %f: %s', (id, track, at, message) => {
    const edited = project();
    expect(() => moveClipToTrack(edited, id, track, { at })).toThrow(message);
    // A refused move must leave no trace, so all checks have to come before the first change.
    expect(edited).toEqual(project());
  });
});

describe('pasting clips', () => {
  it('moves them together to the first free time', () => {
    const project = testProject(
      [clip('a', 't', 0, 2), clip('b', 'u', 1, 2), clip('c', 'u', 4, 7)],
      tracks({ id: 't', effectTracks: [lane('x', range('r', 'a', 0, 1))] }, { id: 'u' }),
    );
    // At 3, `a` would fit, but `b` begins one second later and would meet `c`, which lies on `u`
    // from 4 to 7. Both wait until `b` can start at 7, which puts `a` at 6. The ids don't come
    // back in the order asked for: that of `a` is first.
    const ids = paste(project, ['b', 'a'], 3);
    expect(places(project, ids)).toEqual([
      ['t', 6, 8],
      ['u', 7, 8],
    ]);
    expect(clipEffects(project, ids[0]!).map(({ segment }) => [segment.start, segment.end])).toEqual([
      [6, 7],
    ]);
    expect(byId(project, ids[0]!).name).toBe('이미지 1 복사');
  });

  it('meets a clip that ends between two frames', () => {
    for (let end = 1; end < 2; end += 0.01) {
      const film = testProject([clip('a', 't', 0, end)], tracks({ id: 't' }));
      // Asked for at 0, the copy has to wait for the original's end; asked for at that end, it
      // must not be pushed on by rounding. Both give the same start.
      for (const at of [0, end]) {
        paste(film, ['a'], at);
        // Taking the copy out again leaves the track as it was for the second time.
        const pasted = film.layers.pop()!;
        expect(pasted.timing!.start, `${end} at ${at}`).toBeCloseTo(end, 9);
      }
    }
  });

  it('leaves no empty frame in a group that ends between two frames, also in a film of another rate', () => {
    // The group ends at frame 171.4 and its member at 171, both counted at 30 frames a second.
    const members = [
      clip('g', 't', 0, 171.4 / 30, { group: true }),
      clip('a', 'u', 0, 5.7, { groupId: 'g' }),
    ];
    const payload = copyClips(testProject(members, tracks({ id: 't' }, { id: 'u', groupId: 'g' })), ['g']);
    const film = testProject([], { fps: 60 });
    pasteClips(film, payload, 0);
    // At 60 frames a second the group's own end would be frame 342.8, rounded to 343, while its
    // member ends at 342. The group has to end with the member, or its last frame would be empty.
    expect(film.layers.map(({ timing }) => timing!.end)).toEqual([5.7, 5.7]);
  });

  it('makes a new track for those whose track is gone', () => {
    const project = testProject(
      [clip('a', 't', 0, 2), clip('b', 'u', 1, 2)],
      tracks({ id: 't' }, { id: 'u', name: 'Logo' }),
    );
    const payload = copyClips(project, ['a', 'b']);
    // Track `u` and its clip go only after copying, so the payload must know the track's name by
    // itself.
    project.tracks!.pop();
    project.layers.pop();
    const ids = pasteClips(project, payload, 1);
    const [, [track]] = places(project, ids) as [unknown, [string]];
    // The original `a` keeps `t` busy until 2, so the copies start there instead of at 1, and `b`
    // stays one second behind `a`.
    expect(places(project, ids)).toEqual([
      ['t', 2, 4],
      [track, 3, 4],
    ]);
    expect(project.tracks!.at(-1)).toMatchObject({ id: track, name: 'Logo 복사' });
  });

  it('brings the font of a text along, which the project may have let go of', () => {
    const src = 'data:font/ttf;base64,AAAA';
    const fonts = ['base', 'run', 'other'].map((name) => ({ id: `userfont-${name}`, name, src }));
    // One font is used by the text as a whole, one only by a run of it, and the third by nothing.
    const runs = [{ start: 0, end: 1, fontFamily: 'userfont-run' }];
    const text = { content: 'ab', fontFamily: 'userfont-base', runs } as Layer['text'];
    const project = testProject([clip('a', 't', 0, 2, { text })], { ...tracks({ id: 't' }), fonts });
    const payload = copyClips(project, ['a']);
    project.fonts = [fonts[1]!];
    pasteClips(project, payload, 3);
    // The missing font is added behind the one still there, which isn't doubled, and the unused
    // one doesn't come along.
    expect(savable(project).fonts).toEqual([fonts[1], fonts[0]]);
  });

  it('looks on another canvas as its original does there', () => {
    const text = { content: 'ab' } as Layer['text'];
    const frame = { x: 100, y: 50, width: 1800, height: 900 };
    const move = { ...range('r', 'a', 0, 2), effect: { preset: 'move', moveAngle: 30 } };
    const project = testProject(
      [
        clip('a', 't', 0, 2, { text, placement: { x: 900, y: -400, scale: 1 } }),
        clip('g', 'u', 0, 2, { group: true, dimensions: { width: 1920, height: 1080 }, frame }),
        clip('m', 'v', 0, 2, { groupId: 'g', placement: { x: 9000, y: 40, scale: 2 } }),
      ],
      {
        ...tracks({ id: 't', effectTracks: [lane('x', move)] }, { id: 'u' }, { id: 'v', groupId: 'g' }),
        width: 1920,
        height: 1080,
      },
    );
    // Both payloads are taken before the canvas changes, so they hold sizes and positions of the
    // old one and pasting has to convert them.
    const payload = copyClips(project, ['a', 'g']);
    const copiedMove = copyEffect(project, move as never);
    const { project: smaller } = resizeCanvas(project, { width: 270, height: 480, fps: 30 });
    // Leaves out ids and times, in which a copy must differ from its original.
    const look = ({ id, placement, dimensions, frame, text }: Layer) => {
      const moves = clipEffects(smaller, id).map(({ segment }) => segment.effect);
      return { placement, dimensions, frame, text, moves };
    };
    // This is read before pasting, as the copies would be among the layers afterwards.
    const originals = savable(smaller).layers.map(look);
    const pasted = pasteClips(smaller, payload, 3);
    expect(pasted.map((id) => look(byId(savable(smaller), id)))).toEqual(originals);
    // An effect pasted by itself is converted too: its distance must equal that of the original
    // that was resized with the project.
    const { segment } = pasteEffect(smaller, copiedMove, byId(smaller, 'a'), 0);
    expect(segment.effect).toMatchObject({
      moveDistance: clipEffects(smaller, 'a')[0]!.segment.effect.moveDistance,
    });
  });

  it('keeps looks over the whole clip where that ends between two frames', () => {
    for (let frames = 5; frames < 30; frames++) {
      // Lengths in 24ths of a second mostly miss the frames of a film at 30: 5/24 seconds are 6.25
      // frames.
      const timing = { start: 0, end: frames / 24 };
      const whole = range('r', 'a', 0, timing.end, 'color');
      const film = testProject(
        [testClip('a', { trackId: 't', timing })],
        tracks({ id: 't', effectTracks: [lane('x', whole)] }),
      );
      const [id] = paste(film, ['a'], 4);
      const [{ segment }] = clipEffects(film, id!) as [ReturnType<typeof placeEffect>];
      const copy = byId(film, id!).timing;
      // Clip and range must be rounded alike, or the look would stop short of the clip's end or
      // reach past it.
      expect([segment.start, segment.end], `${frames} frames`).toEqual([copy!.start, copy!.end]);
    }
  });

  it('lets a clip take over from another one only where that came along, or where it was cut out itself', () => {
    const film = testProject(
      [clip('a', 't', 0, 5), clip('b', 'u', 4, 6, { transitionIn: { from: 'a', type: 'dissolve' } })],
      tracks({ id: 't' }, { id: 'u' }),
    );
    // Copies always come from `film`, while `project` is what they are pasted into. With both
    // clips pasted, the first is the copy of `a` and the last that of `b`.
    const takesOverFrom = (project: Project, ids: readonly string[]) => {
      const pasted = pasteClips(project, copyClips(film, ids), 1).map((id) => byId(project, id));
      const { transitionIn } = pasted.at(-1)!;
      return transitionIn && (transitionIn.from === pasted[0]!.id ? 'its copy' : transitionIn.from);
    };
    // The original `b` is still there and goes on taking over from `a`, so its copy gets no
    // transition.
    expect(takesOverFrom(clone(film), ['b'])).toBeUndefined();
    expect(takesOverFrom(clone(film), ['a', 'b'])).toBe('its copy');
    // Here `b` is missing from the project, as after cutting it out, so the pasted clip takes its
    // place and its transition from `a`.
    expect(takesOverFrom({ ...clone(film), layers: [clone(film.layers[0]!)] }, ['b'])).toBe('a');
  });

  it('gives a clip that was cut out back to the lights, outlines and clips that go by it', () => {
    const light = { ...range('r', 'a', 0, 5), effect: { preset: 'light', lightSource: 'lamp' } };
    const size = { width: 10, height: 10 };
    const paths = [[[0, 0], [10, 9], [0, 9]]]; // biome-ignore format: one line
    const outline = { dimensions: size, shape: { type: 'path', paths, ...size } };
    const film = testProject(
      [
        clip('lamp', 'l', 0, 5, { lamp: {} }),
        clip('picture', 'p', 0, 5),
        clip('a', 't', 4, 9, { transitionIn: { from: 'picture', type: 'dissolve' } }),
        clip('outline', 'o', 0, 5, { ...outline, followContour: { sourceId: 'picture' } }),
      ],
      tracks({ id: 'l' }, { id: 'p' }, { id: 't', effectTracks: [lane('x', light)] }, { id: 'o' }),
    );
    const payload = copyClips(film, ['lamp', 'picture']);
    // A function, because the names have to be read anew after each edit.
    const named = () => [
      clipEffects(film, 'a')[0]!.segment.effect.lightSource,
      byId(film, 'a').transitionIn!.from,
      byId(film, 'outline').followContour!.sourceId,
    ];
    // While the originals exist, a further copy of them must not draw the names to itself.
    pasteClips(film, payload, 6);
    expect(named()).toEqual(['lamp', 'picture', 'picture']);
    removeClips(film, ['lamp', 'picture']);
    // Now the names lead to no clip, and the same payload gives them new ones: each must change to
    // the id of the matching copy.
    const [lamp, picture] = pasteClips(film, payload, 1);
    expect(named()).toEqual([lamp, picture, picture]);
    savable(film);
  });

  it('brings the colour table of an effect along, which another project lacks', () => {
    const luts = [1, 2, 3].map((shade) =>
      lutEntry({ name: 'Film', size: 2, data: new Uint8Array(24).fill(shade) }),
    );
    const effect = { preset: 'color' as const, lut: luts[0]!.id };
    const effects = [{ id: 'r', start: 0, end: 2, effect, enabled: true }];
    // The second table is named only by an effect that was trimmed away, and must come along for
    // when that is drawn out again. The third is named by nothing.
    const trimmedEffects = [{ ...effects[0], start: 2, end: 3, effect: { ...effect, lut: luts[1]!.id } }];
    const project = testProject([clip('a', 't', 0, 2, { effects, trimmedEffects } as never)], {
      ...tracks({ id: 't' }),
      luts,
    });
    const payload = copyClips(project, ['a']);
    delete project.luts;
    pasteClips(project, payload, 3);
    // Pasting twice shows that tables already brought are not added again.
    pasteClips(project, payload, 6);
    expect(savable(project).luts).toEqual(luts.slice(0, 2));

    project.luts = luts;
    const range = copyEffect(project, byId(project, 'a').effects![0]!);
    delete project.luts;
    pasteEffect(project, range, byId(project, 'a'), 1);
    expect(savable(project).luts).toEqual([luts[0]]);
  });

  it('sends clips to a new track when their own is never free again', () => {
    // `b` fills the track for so long that no time behind it is left. The copy keeps the time 5
    // and changes the track instead.
    const project = testProject([clip('a', 't', 0, 2), clip('b', 't', 2, 9007199254)], tracks({ id: 't' }));
    expect(places(project, paste(project, ['a'], 5))[0]![1]).toBe(5);
    expect(project.tracks).toHaveLength(2);
  });

  it('sends clips to a new track in their group when their own lacks lanes for their effects at the same time', () => {
    const member = (id: string, start: number, end: number) => clip(id, 't', start, end, { groupId: 'g' });
    const others = Array.from({ length: 16 }, (_, index) => member(`c${index}`, index + 2, index + 3));
    const full = others.map(({ id, timing }) => range(id, id, timing!.start, timing!.end!));
    const own = range('r', 'a', 0, 1);
    const lanes = Array.from({ length: 14 }, (_, index) => lane(`l${index}`, ...full));
    // Fourteen lanes and `x` hold 16 ranges each, `y` just one. The ranges of `a` on `x` and `y`
    // run at the same time, so they need two lanes that can take another.
    lanes.push(lane('x', own, ...full.slice(1)), lane('y', own));
    const project = testProject(
      [clip('g', 'u', 0, 40, { group: true }), member('a', 0, 2), ...others],
      tracks({ id: 'u' }, { id: 't', groupId: 'g', effectTracks: lanes }),
    );
    const [id] = paste(project, ['a'], 5, { target: 't' }) as [string];
    // The target is free from 18 on, and so are its lanes: how many ranges they hold already, not
    // when, sends the copy elsewhere. It keeps the time found, on a new track.
    expect(places(project, [id])).toEqual([[project.tracks![2]!.id, 18, 20]]);
    expect(byId(project, id).groupId).toBe('g');
    const times = clipEffects(project, id).map(({ segment }) => [segment.start, segment.end]);
    expect(times).toEqual(Array(2).fill([18, 19]));
  });

  it('keeps clips as loud or hidden as they are where a group beside them sends all to new tracks', () => {
    const music = { src: WAV, video: {} };
    const project = testProject(
      [clip('g', 't', 0, 2, { group: true }), clip('m', 'u', 0, 2, music), clip('h', 'v', 0, 2)],
      tracks({ id: 't' }, { id: 'u', gain: -12, pan: 0.5, role: 'voice' }, { id: 'v', visible: false }),
    );
    paste(project, ['g', 'm', 'h'], 5);
    // Index 3 is the new track of the group; those of the sound and the hidden clip follow it.
    expect(savable(project).tracks!.slice(4)).toMatchObject([
      { gain: -12, pan: 0.5, role: 'voice' },
      { visible: false },
    ]);
  });

  it('copies groups with their members, empty tracks and what they name', () => {
    const project = testProject(
      [
        clip('g', 't', 1, 5, { group: true, groupOrigin: 1 }),
        clip('m', 'in', 1, 3, { groupId: 'g' }),
        clip('n', 'over', 2, 5, { groupId: 'g', transitionIn: { from: 'm', type: 'dissolve' } }),
      ],
      tracks(
        { id: 't' },
        { id: 'in', groupId: 'g', visible: false },
        { id: 'over', groupId: 'g', gain: -12, pan: 0.5, role: 'voice' },
        { id: 'empty', groupId: 'g' },
      ),
    );
    const [group, first, second] = paste(project, ['g'], 0, { target: 't' }) as [string, string, string];
    const saved = savable(project);
    // The copy starts at 0 rather than 1, and `groupOrigin` moves by the same second, so members
    // keep their place within the group.
    expect(byId(saved, group)).toMatchObject({ group: true, groupOrigin: 0, timing: { start: 0, end: 4 } });
    expect(byId(saved, second)).toMatchObject({ groupId: group, transitionIn: { from: first } });
    // The original four tracks stay in front. Then come the track of the copied group and its
    // three inner ones, the empty one included.
    expect(saved.tracks!.map((track) => track.groupId)).toEqual([
      undefined,
      'g',
      'g',
      'g',
      undefined,
      group,
      group,
      group,
    ]);
    expect(saved.tracks!.slice(5, 7)).toMatchObject([
      { visible: false },
      { gain: -12, pan: 0.5, role: 'voice' },
    ]);
  });

  it('lets clips join the group whose track they are pasted into, and its scene', () => {
    const scenes = ['s', 'o'].map((id, index) => ({ id, name: id, start: index * 5, end: index * 5 + 5 }));
    const project = testProject(
      [
        clip('g', 't', 0, 5, { group: true, sceneId: 's' }),
        clip('m', 'in', 0, 1, { groupId: 'g' }),
        clip('a', 'u', 0, 1, { sceneId: 's', groupId: 'pair' }),
        clip('b', 'u', 1, 2, { sceneId: 's', groupId: 'pair' }),
        clip('c', 'u', 5, 6, { sceneId: 'o' }),
      ],
      { scenes, ...tracks({ id: 't' }, { id: 'in', groupId: 'g' }, { id: 'u' }) },
    );
    // The clip gives up its old group for `g`. It carries no scene of its own, since it now has
    // that of the group.
    const [joined] = paste(project, ['a'], 1, { target: 'in' }) as [string];
    expect(byId(savable(project), joined).groupId).toBe('g');
    expect(byId(project, joined)).not.toHaveProperty('sceneId');
    // Scene `o` runs from 5 to 10, and group `g` belongs to `s`.
    expect(() => paste(project, ['c'], 3, { target: 'in' })).toThrow('Cannot paste into a different scene');

    // Outside the group the copy can't take the scene from it any more, so it has to name the
    // scene itself.
    const [alone] = paste(project, ['m'], 3, { sameTrack: false }) as [string];
    expect(byId(savable(project), alone)).toMatchObject({ sceneId: 's' });
    expect(byId(project, alone)).not.toHaveProperty('groupId');
    // One clip alone makes no pair, so the copy drops the group id; both together get a new one
    // that they share.
    expect(byId(project, paste(project, ['a'], 2)[0]!)).not.toHaveProperty('groupId');
    const pair = paste(project, ['a', 'b'], 3).map((id) => byId(project, id).groupId);
    expect(pair[0]).toMatch(/^group-/);
    expect(pair[1]).toBe(pair[0]);
  });

  it('takes a group out of the group that is in a scene, with its members', () => {
    const project = testProject(
      [
        clip('outer', 'o', 0, 4, { group: true, sceneId: 's', sceneOverflow: true }),
        clip('film', 'f', 0, 4, { group: true, groupId: 'outer', sceneOverflow: false }),
        clip('m', 'in', 0, 4, { groupId: 'film' }),
      ],
      {
        scenes: [{ id: 's', name: 's', start: 0, end: 9 }],
        ...tracks({ id: 'o' }, { id: 'f', groupId: 'outer' }, { id: 'in', groupId: 'film' }),
      },
    );
    // Without `outer` above it, the copied group has to carry the scene itself. Its member takes
    // on the overflow mark of `outer`, not the false one of `film`.
    const [group, member] = paste(project, ['film'], 5).map((id) => byId(savable(project), id));
    expect(group).toMatchObject({ sceneId: 's' });
    expect(member).toMatchObject({ groupId: group!.id, sceneOverflow: true });
    expect(member).not.toHaveProperty('sceneId');
  });

  it('leaves copies in their scene where that is, and pastes them without it anywhere else', () => {
    const project = testProject(
      [
        clip('a', 't', 0, 1, { sceneId: 's', sceneOverflow: false }),
        clip('wide', 'u', 3, 6, { sceneId: 's', sceneOverflow: true }),
        clip('g', 'v', 0, 4, { group: true, sceneId: 's' }),
        clip('m', 'in', 1, 2, { groupId: 'g', sceneOverflow: true }),
      ],
      {
        scenes: [{ id: 's', name: 's', start: 0, end: 5 }],
        ...tracks({ id: 't' }, { id: 'u' }, { id: 'v' }, { id: 'in', groupId: 'g' }),
      },
    );
    const payload = copyClips(project, ['a', 'wide', 'g'])!;
    // Each call pastes into a fresh copy, so the times don't affect each other.
    const pasted = (at: number) => {
      const copy = structuredClone(project);
      const ids = pasteClips(copy, payload, at);
      return ids.map((id) => [byId(savable(copy), id).sceneId, byId(copy, id).sceneOverflow]);
    };
    const member = [undefined, true];
    // The scene ends at 5. The group just fits from 1 to 5, and `wide` may run past the end, from
    // 4 to 7, because it is marked so.
    expect(pasted(1)).toEqual([['s', false], ['s', true], ['s', undefined], member]);
    // Half a second later the group would end at 5.5 without being allowed to, so it leaves the
    // scene and its member loses the mark too.
    expect(pasted(1.5)).toEqual([
      ['s', false],
      ['s', true],
      [undefined, undefined],
      [undefined, undefined],
    ]);
    expect(pasted(7)).toEqual(Array(4).fill([undefined, undefined]));
    // The payload still names the scene that the project has lost, and none of the copies may
    // bring it back.
    project.scenes = [];
    for (const layer of project.layers)
      for (const key of ['sceneId', 'sceneOverflow']) Reflect.deleteProperty(layer, key);
    expect(pasted(1)).toEqual(Array(4).fill([undefined, undefined]));
  });

  it('moves pictures aside within reach', () => {
    const project = testProject(
      [clip('a', 't', 0, 1, { placement: { x: 13430, y: 0, scale: 1 } })],
      tracks({ id: 't' }),
    );
    const [id] = paste(project, ['a'], 1, { offset: { x: 24, y: 24 } }) as [string];
    // 13430 and 24 make 13454, but the clip is held at 13440; the other axis moves by its full 24.
    expect(byId(savable(project), id).placement).toMatchObject({ x: 13440, y: 24 });
  });
});

/*
 * Checks that a film and its separate sound play the same seconds of their file after a change of
 * speed, start, end, direction or repetition, and that the clips behind them end up in the right
 * place. A test opens a project, edits the live document in the shared session and asks `played`
 * which seconds are seen and heard frame by frame. The expected seconds mostly come from `run`.
 * Opening comes first, because edits, selection and playhead work on that one session, and
 * `recordEdit` closes the step that an undo takes back. Besides the fixed cases, one test makes
 * chains of random edits and compares them with a model of its own.
 */
import { expect, test } from 'vitest';
import { middleOfFrame, nearestFrame, timeRange } from '#core/clips/time-span.ts';
import { GROUP_SOURCE, groupWindow, playedSpan } from '#core/document/group-model.ts';
import { foundWith, savable } from '#core/document/testing.ts';
import type { VideoPatch } from '#core/edits/change-video.ts';
import { playedVideo } from '#core/edits/groups/cut-away.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { registerMedia, soundOf } from '#core/media/media-store.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import { clipPlacement, soundingClips } from '#core/mix/clip-sound.ts';
import type { Layer } from '#core/records/project.ts';
import { clipGain } from '#core/sound/audio-dsp.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import { closeGapBefore, hasGapBefore, splitAtPlayhead } from './commands/clip-commands.ts';
import { holdFrame, keepClipParts, soundPartners } from './commands/clip-parts.ts';
import { recordEdit } from './commands/commands.ts';
import { relocateMembers } from './commands/group-commands.ts';
import { changeLiveGroupSpeed, changeLiveVideo } from './films-in-step.ts';
import { goToStep, stepHistory } from './history/history.ts';
import type { Snapshot } from './history/history-types.ts';
import { copyLastStep } from './press-copy.ts';
import { select } from './selection.ts';
import { session } from './session.ts';
import { clip, layer, messages, openProject } from './testing.ts';
import {
  changeOfOthers,
  cuts,
  type FilmRow,
  retimings,
  type ShownFilm,
  wrongFrame,
} from './testing-films.ts';

const FPS = 30;
/** More random edits, and others, with `RUNS=4000 SEED=1000`. */
const { RUNS = 40, SEED = 1 } = process.env;
/**
 * The blob holds no real film. What the tests compare are times computed from the document, so no
 * picture has to be decoded.
 */
const file = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
/** In one file, so that its second tells which film is seen. */
const film = { duration: 12, start: 0, end: 4, speed: 1, loop: false, oneShot: true };
/**
 * Its seconds 10 to 12 don't overlap with the 0 to 4 of `film`. A 10.5 in a result can therefore
 * only come from this one.
 */
const next = { ...film, start: 10, end: 12 };

/** A film with its sound, as it comes from the library. */
const placed = (id: string, start: number, end: number, video: object): Layer[] => [
  clip(`${id}-film`, start, end, { groupId: id, src: file, video: { ...video, hasAudio: false } as never }),
  clip(`${id}-sound`, start, end, {
    ...{ groupId: id, src: soundOf(file)! },
    video: { ...video, muted: false } as never,
  }),
  clip(id, start, end, { trackId: 'row', group: true, groupSpeed: 1, groupOrigin: start, src: GROUP_SOURCE }),
];
/**
 * Gives the group a third member, for the cases in which it holds more than a film and its sound.
 * It adds no second to what is seen or heard.
 */
const caption = clip('caption', 1, 2, { groupId: 'one', text: { content: 'Hello' } as never });

/**
 * Goes down into groups, whose members are in `children`. The test against null matters: second 0
 * is a valid time and has to be counted, while a layer without a film adds nothing.
 */
function secondsSeen(layers: readonly SceneLayer[]): number[] {
  return layers.flatMap(({ videoTime, children }) => [
    ...(videoTime == null ? [] : [videoTime]),
    ...secondsSeen(children?.layers ?? []),
  ]);
}

/** The seconds of the file that are seen and heard in each frame. */
function played(count = 12 * FPS): { seen: number[]; heard: number[] }[] {
  // Pictures and sounds are both worked out from this one project, so a difference between them
  // comes from the document and not from two moments of the session.
  const project = savable(session.state);
  // The placement gives start and end in samples but the place in the file in seconds. The window
  // is what the surrounding groups leave of the clip, in seconds of the timeline.
  const sounds = soundingClips(project).map((sound) => ({
    ...clipPlacement(sound, project),
    window: groupWindow(project, sound),
  }));
  return Array.from({ length: count }, (_, frame) => {
    const time = frame / FPS;
    // A faster group may end between two frames.
    const middle = middleOfFrame(frame, FPS);
    // A sound counts for a frame if its samples cover the frame's beginning and the group's window
    // covers the frame's middle. At speed 1.7 four seconds end at 2.353: frame 70 has its middle
    // at 2.35 and still sounds, frame 71 at 2.383 doesn't.
    const now = sounds.filter(({ start, end, window }) => {
      const sample = Math.round(time * SAMPLE_RATE);
      return sample >= start && sample < end && middle > window.start && middle < window.end;
    });
    // Turns the time on the timeline into one of the file. A sound that starts at 4 s with second
    // 10 and plays at speed 2 is at 10 + 0.5 × 2 = 11 when the timeline is at 4.5 s.
    const heard = now.map(({ start, source, speed }) => source.start + (time - start / SAMPLE_RATE) * speed);
    return { seen: secondsSeen(sceneFrame(project, frame).layers), heard };
  });
}

/**
 * The seconds of the file that successive frames show, beginning with `from` and without `to`.
 * From 0 to 4 at speed 1.7 that is 70.6 frames, rounded to 71, the last one at 3.967. Equal ends
 * give an empty list, which the callers use for a film without a cut.
 */
const run = (from: number, to: number, speed = 1) =>
  Array.from({ length: Math.round(((to - from) / speed) * FPS) }, (_, frame) => from + (frame / FPS) * speed);

// The numbers of a row are the range of the file that should play afterwards and its speed, which
// is 1 where it is left out.
test.each<[string, VideoPatch, number[]]>([
  ['another speed', { speed: 2 }, [0, 4, 2]],
  ['a speed that ends between two frames', { speed: 1.7 }, [0, 4, 1.7]],
  ['another start', { start: 2 }, [2, 4]],
  ['another end', { end: 3 }, [0, 3]],
  ['all of them', { start: 1, end: 3, speed: 0.5 }, [1, 3, 0.5]],
])(
  'a film that gets %s in its group stays in step with its sound, and what follows comes right behind it',
  async (_, patch, [from, to, speed = 1]) => {
    // Editing the film or its sound has to give the same result, also beside a caption and after a
    // cut through the whole group at second 1.
    for (const [which, others, cut] of [
      ['film', [], 0],
      ['sound', [], 0],
      ['film', [caption], 0],
      ['film', [], 1],
      ['film', [caption], 1],
    ] as const) {
      openProject([...placed('one', 0, 4, film), ...placed('two', 4, 6, next), ...others], {
        durationInFrames: 12 * FPS,
      });
      if (cut) {
        select('one');
        session.frame = cut * FPS;
        splitAtPlayhead();
      }
      const before = structuredClone(session.state.layers);
      // The last match is the part behind the cut, if there is one. Group two is left out because
      // its clips have the same sources.
      const { id } = before.findLast(
        ({ src, groupId }) => groupId !== 'two' && src === (which === 'film' ? file : soundOf(file)),
      )!;
      copyLastStep().change(() => changeLiveVideo(id, patch));
      expect(recordEdit()).toBe(true);
      // The second half of the film begins with what is seen of it.
      const first = cut && patch.start === undefined ? cut : from!;
      const wanted = [...run(0, cut), ...run(first, to!, speed), ...run(10, 12)];
      const frames = played();
      // Nothing may be seen or heard after the expected end. Together with the check below, that
      // there is one picture and one sound in each expected frame, this rules out gaps and
      // overlaps too.
      expect(frames.findLastIndex(({ seen, heard }) => seen.length || heard.length)).toBe(wanted.length - 1);
      for (const [frame, second] of wanted.entries()) {
        const { seen, heard } = frames[frame]!;
        expect([seen.length, heard.length]).toEqual([1, 1]);
        // Clips begin on frames though the film may end between two, so a picture may be off by
        // what one frame covers of the file. At speed 2 that is 2/30 of a second.
        expect(Math.abs(seen[0]! - second)).toBeLessThan(speed / FPS + 1e-3);
        expect(Math.abs(heard[0]! - second)).toBeLessThan(speed / FPS + 1e-3);
      }
      // One undo has to bring back the clips exactly, with their times and speeds. The restored
      // state may come a little later, hence the polling.
      stepHistory(-1);
      await expect.poll(() => session.state.layers).toEqual(before);
    }
  },
);

// The same clips once in their groups and once loose, with the films on one track and the sounds
// on another. The group clips themselves are dropped in the second case.
test.each([
  ['in a group', (clips: Layer[]) => clips],
  [
    'outside of groups',
    (clips: Layer[]) =>
      clips.flatMap(({ groupId: _, ...one }) =>
        one.group ? [] : { ...one, trackId: one.id.endsWith('sound') ? 'sounds' : 'films' },
      ),
  ],
])('a part of a film %s stays in step with its sound, which wasn’t cut itself', async (_, arranged) => {
  openProject(arranged([...placed('one', 0, 4, film), ...placed('two', 4, 6, next)]), {
    durationInFrames: 12 * FPS,
  });
  // With the group expanded the film can be selected by itself, and the splits leave its sound
  // whole. The film then has the parts 0 to 1, 1 to 3 and 3 to 4.
  session.expandedGroups.add('one');
  select('one-film');
  for (const time of [1, 3]) {
    session.frame = time * FPS;
    splitAtPlayhead();
  }
  const before = structuredClone(session.state.layers);
  const { id } = before.find(({ src, timing }) => src === file && timing!.start === 1)!;
  copyLastStep().change(() => changeLiveVideo(id, { speed: 2 }));
  // The old value comes again when that is given up.
  copyLastStep().change(() => changeLiveVideo(id, { speed: 1 }));
  // Making room for the change may cut the sound. At the old speed nothing of that may remain, so
  // the clips have to equal the earlier ones and not just play alike.
  expect(session.state.layers).toEqual(before);
  // On the way to another speed.
  for (const speed of [4, 0.5]) copyLastStep().change(() => changeLiveVideo(id, { speed }));
  expect(recordEdit()).toBe(true);
  // The sound is now in three parts like the film, since only its middle may slow down. That makes
  // two clips more, however many speeds were tried on the way.
  expect(session.state.layers).toHaveLength(before.length + 2);
  const frames = played();
  // Two seconds at half speed take 120 frames. With the untouched second on either side and the
  // next film that makes 240.
  for (const [frame, second] of [...run(0, 1), ...run(1, 3, 0.5), ...run(3, 4), ...run(10, 12)].entries()) {
    const { seen, heard } = frames[frame]!;
    expect([seen.length, heard.length]).toEqual([1, 1]);
    expect(Math.abs(seen[0]! - second) + Math.abs(heard[0]! - second)).toBeLessThan(1 / FPS + 1e-3);
  }
  stepHistory(-1);
  await expect.poll(() => session.state.layers).toEqual(before);
});

test.each([
  ['a film', () => changeLiveVideo('one-film', { speed: 2 })],
  ['its group', () => changeLiveGroupSpeed('one', 2)],
])('where %s gets faster, the next film takes its sound along from another track', (_, edit) => {
  // The second film loses its group. Its picture is put on the row of the first one and its sound
  // stays on another track, so the two have to be recognised as belonging together in order to
  // move together.
  const later = placed('two', 4, 6, next).flatMap(({ groupId: _group, ...one }) => (one.group ? [] : one));
  later[0]!.trackId = 'row';
  openProject([...placed('one', 0, 4, film), ...later], { durationInFrames: 12 * FPS });
  const begin = { seen: [expect.closeTo(10)], heard: [expect.closeTo(10)] };
  const before = savable(session.state);
  copyLastStep().change(edit);
  expect(recordEdit()).toBe(true);
  // Four seconds at speed 2 end at second 2, where the next film has to begin with both picture
  // and sound at its second 10.
  expect(played()[2 * FPS]).toEqual(begin);
  // Also a silent one, of a film that runs backwards meanwhile.
  openProject(before.layers, before);
  // While the later film runs backwards its sound is silent, but it still has to move with it.
  // Otherwise it would be in the wrong place when the film is turned forwards again.
  for (const change of [
    () => changeLiveVideo('two-film', { reverse: true }),
    edit,
    () => changeLiveVideo('two-film', { reverse: undefined }),
  ]) {
    change();
    recordEdit();
  }
  expect(played()[2 * FPS]).toEqual(begin);
});

test.each<[string, VideoPatch, number[]]>([
  ['another speed', { speed: 2 }, [0, 4, 2]],
  ['another start', { start: 0.5 }, [0.5, 4]],
  ['a start behind the first cut', { start: 2.5 }, [2.5, 4]],
  ['another end', { end: 1.5 }, [0, 1.5]],
])(
  'a whole film or sound gets %s together with what was cut of the other one',
  (_, patch, [from, to, speed = 1]) => {
    // Names the clip that stays whole. The other one is cut at 1 and 2 and loses the part between,
    // so the edit has to reach the pieces at 0 to 1 and 2 to 4.
    for (const [whole, others] of [
      ['film', []],
      ['sound', []],
      ['film', [{ ...caption, timing: { start: 0, end: 1 } }]],
    ] as const) {
      openProject([...placed('one', 0, 4, film), ...placed('two', 4, 6, next), ...others], {
        durationInFrames: 12 * FPS,
      });
      session.expandedGroups.add('one');
      select(whole === 'film' ? 'one-sound' : 'one-film');
      for (const time of [1, 2]) {
        session.frame = time * FPS;
        splitAtPlayhead();
      }
      // A word is taken out.
      session.state.layers = session.state.layers.filter(
        ({ id, timing }) => id === 'caption' || timing!.start !== 1,
      );
      recordEdit();
      // On the way to the value the later parts may be gone for a while.
      for (const one of [{ end: 0.5 }, patch])
        copyLastStep().change(() => changeLiveVideo(`one-${whole}`, one));
      expect(recordEdit()).toBe(true);
      const frames = played();
      for (const [frame, second] of [...run(from!, to!, speed), ...run(10, 12)].entries()) {
        const { seen, heard } = frames[frame]!;
        // The missing word is second 1 to 2 of the file. The bounds lie a hundredth lower so that
        // rounding doesn't put second 1 or second 2 on the wrong side.
        const isOut = second > 0.99 && second < 1.99;
        // In the gap the whole clip plays alone: a picture without sound, or a sound without
        // picture.
        expect([seen.length, heard.length]).toEqual(isOut ? (whole === 'film' ? [1, 0] : [0, 1]) : [1, 1]);
        for (const time of [...seen, ...heard]) expect(Math.abs(time - second)).toBeLessThan(2 / FPS + 1e-3);
      }
    }
  },
);

// The two lists are what should play while the outer group is trimmed, and what should play once
// it is drawn out. A new start of 1.5 lies behind the hidden first second, so there both begin at
// 1.5.
test.each<[string, () => void, number[], number[]]>([
  ['its film gets faster', () => changeLiveVideo('one-film', { speed: 2 }), [1, 3, 2], [0, 4, 2]],
  ['its film gets another start', () => changeLiveVideo('one-film', { start: 1.5 }), [1.5, 3], [1.5, 4]],
  ['its film gets another end', () => changeLiveVideo('one-film', { end: 2.5 }), [1, 2.5], [0, 2.5]],
  ['a group in it gets faster', () => changeLiveGroupSpeed('one', 2), [1, 3, 2], [0, 4, 2]],
])('what a group hides of a film stays hidden when %s, and can be drawn out', (_, edit, seen, whole) => {
  const [picture, sound, group] = placed('one', 4, 8, film);
  // Puts the film's group into a second group of the same length. It is the outer one that gets
  // trimmed, so the hidden parts are two levels below it.
  const inner = { ...group!, trackId: 'inner', groupId: 'outer' };
  openProject([picture!, sound!, inner, { ...group!, id: 'outer' }], { durationInFrames: 12 * FPS });
  const trim = (start: number, end: number) => {
    layer('outer').timing = { start, end };
    recordEdit();
  };
  const shown = () => played().flatMap((frame) => (frame.seen.length || frame.heard.length ? [frame] : []));
  const wanted = ([from, to, speed]: number[]) =>
    run(from!, to!, speed).map((second) => ({
      seen: [expect.closeTo(second)],
      heard: [expect.closeTo(second)],
    }));
  // Hides the first and the last of the film's four seconds.
  trim(5, 7);
  copyLastStep().change(edit);
  expect(recordEdit()).toBe(true);
  // What is visible still begins at second 5. If the film were sped up from its own beginning
  // instead, another picture would have come there.
  expect(played()[5 * FPS]!.seen).toEqual([expect.closeTo(seen[0]!)]);
  expect(shown()).toEqual(wanted(seen));
  trim(0, 12);
  expect(shown()).toEqual(wanted(whole));
});

test.each([
  ['its beginning and its end', 0.5, 2],
  ['its end', 0, 2],
  ['its beginning', 1, 4],
])(
  'a film of which a group hides %s can still be drawn out after it was turned round or repeated',
  (_, from, to) => {
    // Returns what is seen while the group is trimmed and what is seen after it is drawn out.
    // Every patch is a step of its own, so later ones start from what earlier ones left in the
    // document.
    const seenAfter = (...patches: VideoPatch[]) => {
      openProject(placed('one', 4, 8, film), { durationInFrames: 12 * FPS });
      const trim = (start: number, end: number) => {
        layer('one').timing = { start, end };
        recordEdit();
      };
      trim(4 + from, 4 + to);
      for (const patch of patches) {
        changeLiveVideo('one-film', patch);
        expect(recordEdit()).toBe(true);
      }
      const seen = () => played().flatMap((frame) => frame.seen);
      const trimmed = seen();
      trim(0, 12);
      return [trimmed, seen()];
    };
    const close = (seconds: number[]) => seconds.map((second) => expect.closeTo(second) as number);
    const [part, whole] = [run(from, to), run(0, 4)];
    // Turning round keeps the visible part and reverses it. With 0.5 to 2 visible, the frames go
    // from 1.967 down to 0.5, and drawing the group out shows 3.967 down to 0.
    expect(seenAfter({ reverse: true })).toEqual([part, whole].map((seconds) => close(seconds.toReversed())));
    expect(seenAfter({ reverse: true }, { reverse: undefined })).toEqual([part, whole].map(close));
    const [once, drawnOut] = seenAfter({ loop: true });
    expect(once).toEqual(close(part));
    expect(drawnOut!.length).toBeGreaterThanOrEqual(whole.length);
    // A film that repeats does so with the part that was visible. For 0.5 to 2 that is 45 frames,
    // so frame 45 shows 0.5 again.
    expect(drawnOut).toEqual(close(drawnOut!.map((_, frame) => part[frame % part.length]!)));
  },
);

test.each<[string, number, number, [number, number]]>([
  ['end', 0, 2, [2, 4]],
  ['beginning', 2, 4, [0, 2]],
])('what a group hides of a film at its %s stays there when that is turned round', (_, from, to, rest) => {
  // The caption reaches from 2 to 10 and the film from 4 to 8, so the group is longer than its
  // film on both sides.
  const longer = { ...caption, timing: { start: 2, end: 10 } };
  const seenAfter = (...patches: VideoPatch[]) => {
    openProject([...placed('one', 4, 8, film), longer], { durationInFrames: 12 * FPS });
    const trim = (start: number, end: number) => {
      layer('one').timing = { start, end };
      recordEdit();
    };
    // Gives 2 to 6 where the film's end is hidden and 6 to 10 where its beginning is, so the group
    // is trimmed on one side.
    trim(from ? 4 + from : 2, from ? 10 : 4 + to);
    for (const patch of patches) {
      changeLiveVideo('one-film', patch);
      expect(recordEdit()).toBe(true);
    }
    const seen = () => played().flatMap((frame) => frame.seen);
    const trimmed = seen();
    trim(2, 10);
    return [trimmed, seen()];
  };
  const close = (seconds: number[]) => seconds.map((second) => expect.closeTo(second) as number);
  const [part, hidden] = [close(run(from, to)).toReversed(), close(run(...rest))];
  // The hidden half keeps its side and still runs forwards. With the end hidden, the whole is
  // 1.967 down to 0, followed by 2 up to 3.967.
  const whole = from ? [...hidden, ...part] : [...part, ...hidden];
  expect(seenAfter({ reverse: true })).toEqual([part, whole]);
  expect(seenAfter({ reverse: true }, { reverse: undefined })).toEqual([
    close(run(from, to)),
    close(run(0, 4)),
  ]);
  const [once, drawnOut] = seenAfter({ loop: true }, { reverse: true });
  expect([once, drawnOut!.length]).toEqual([part, 4 * FPS]);
});

test.each<[string, VideoPatch, object]>([
  ['one-film', { reverse: true }, {}],
  ['one-film', { reverse: true }, { loop: true }],
  ['one-sound', { fadeOut: 1 }, {}],
])('of what repeats, or is over by then, a group can hide the end when %s gets %o', (id, patch, sound) => {
  const longer = { ...caption, timing: { start: 0, end: 12 } };
  // The clips are eight seconds long but use four seconds of the file. At normal speed these are
  // through at second 6, before the group's new end at 8, unless they repeat.
  openProject([...placed('one', 2, 10, film), longer], { durationInFrames: 12 * FPS });
  Object.assign(layer('one-sound').video!, sound);
  layer('one').timing = { start: 0, end: 8 };
  recordEdit();
  changeLiveVideo(id, patch);
  expect(recordEdit()).toBe(true);
  expect(layer(id).video).toMatchObject(patch);
});

// Both ways of cutting leave the first second of the timeline. Backwards from 4 this is 3 to 4 of
// the file, although the silent sound hasn't been turned round itself.
test.each<[string, () => void]>([
  [
    'a trimmed group shows of that',
    () => {
      layer('one').timing = { start: 0, end: 1 };
      recordEdit();
    },
  ],
  [
    'its first part has once both are cut',
    () => {
      for (const id of ['one-film', 'one-sound']) {
        select(id);
        session.frame = FPS;
        splitAtPlayhead();
      }
    },
  ],
])('the silent sound of a film that runs backwards has the start and end that %s', (_, cut) => {
  const shown = () => ['one-film', 'one-sound'].map((id) => playedVideo(session.state, layer(id)));
  // The new end is set once on the film and once on its sound, and has to reach the other one
  // either way.
  for (const id of ['one-film', 'one-sound']) {
    openProject(placed('one', 0, 4, film));
    session.expandedGroups.add('one');
    changeLiveVideo('one-film', { reverse: true });
    recordEdit();
    cut();
    expect(shown()).toMatchObject([
      { start: 3, end: 4 },
      { start: 3, end: 4 },
    ]);
    changeLiveVideo(id, { end: 3.5 });
    recordEdit();
    expect(shown()).toMatchObject([
      { start: 3, end: 3.5 },
      { start: 3, end: 3.5 },
    ]);
    // An end of 3.5 leaves 3 to 3.5, which plays for half a second from the beginning of the
    // timeline.
    expect(playedSpan(session.state, layer(id), 10)).toEqual({ start: 0, end: 0.5 });
  }
});

test('the start and end of a part of the silent sound are those of what its film plays backwards meanwhile', () => {
  openProject(placed('one', 0, 4, film));
  session.expandedGroups.add('one');
  changeLiveVideo('one-film', { reverse: true });
  recordEdit();
  select('one-sound');
  session.frame = FPS;
  splitAtPlayhead();
  expect(playedVideo(session.state, layer('one-sound'))).toMatchObject({ start: 3, end: 4 });
  // The film is still whole here, unlike its sound. The new start therefore has to cut it as well,
  // so that its first part plays the same half second as the sound's.
  changeLiveVideo('one-sound', { start: 3.5 });
  recordEdit();
  for (const id of ['one-sound', 'one-film'])
    expect(playedVideo(session.state, layer(id))).toMatchObject({ start: 3.5, end: 4 });
});

test.each(['one-sound', 'one-film'])(
  '%s fades where it is heard to begin and to end, also in a trimmed group',
  (id) => {
    const [picture, sound, group] = placed('one', 4, 8, film);
    // The other arrangement: a film that carries its sound itself, with no separate sound clip in
    // the group.
    const ownSound = { ...picture!, video: { ...picture!.video!, hasAudio: true, muted: false } };
    openProject(id === 'one-film' ? [ownSound, group!] : [picture!, sound!, group!], {
      durationInFrames: 12 * FPS,
    });
    layer('one').timing = { start: 5, end: 7 };
    recordEdit();
    // Two patches in one step, and the second must leave the first in place.
    for (const patch of [{ fadeIn: 1 }, { fadeOut: 0.5 }]) changeLiveVideo(id, patch);
    expect(recordEdit()).toBe(true);
    const heard = soundingClips(savable(session.state)).find((one) => one.id === id);
    const levelAt = (time: number) => clipGain(heard!.video!, time - heard!.timing!.start, 2);
    // The group shows seconds 5 to 7. The sound rises from 0 to 1 between 5 and 6 and falls from
    // 6.5 to 7, so 6.75 is halfway down. Counted from the hidden beginning at 4 it would be at
    // full level at 5.
    expect([5, 5.5, 6, 6.75, 7].map(levelAt)).toEqual([0, 0.5, 1, 0.5, 0]);
    if (id === 'one-sound')
      expect(soundPartners(layer(id)).pictures, 'silence is taken out of both').toHaveLength(1);
    // What the group hides of it is there when that is drawn out again.
    layer('one').timing = { start: 4, end: 8 };
    recordEdit();
    // At 4.5 and 7.5 the film is in the parts that the group had hidden. Fades must not have cut
    // them off.
    for (const time of [4.5, 6, 7.5]) {
      const second = expect.closeTo(time - 4);
      expect(played()[time * FPS]).toEqual({ seen: [second], heard: [second] });
    }
  },
);

test('a film with its sound gets a typed speed as that of its group, which the other one can have trimmed meanwhile', () => {
  openProject([...placed('one', 0, 4, film), ...placed('two', 4, 6, next)], { durationInFrames: 12 * FPS });
  const base = savable(session.state);
  const theirs = structuredClone(base);
  // The other side trims the group by a second and leaves the next one at 4, so a gap of one
  // second lies between them.
  Object.assign(theirs.layers.find(({ id }) => id === 'one')!, {
    timing: { start: 0, end: 3 },
    groupTrimmed: true,
  });
  copyLastStep().change(() => changeLiveVideo('one-film', { speed: 2 }));
  const { project, conflicts } = mergeDocuments(base, savable(session.state), theirs);
  // The merge keeps both edits: three seconds at speed 2 last 1.5, and the gap of one second
  // stays, so the next group begins at 2.5.
  const times = ['one', 'two'].map((id) => project.layers.find((one) => one.id === id)!.timing);
  expect([times, conflicts]).toEqual([
    [
      { start: 0, end: 1.5 },
      { start: 2.5, end: 4.5 },
    ],
    [],
  ]);
});

test.each<[string, (speed: number) => void]>([
  ['the film', (speed) => changeLiveVideo('one-film', { speed })],
  ['its group', (speed) => changeLiveGroupSpeed('one', speed)],
])('a film with its sound gets its length back after other speeds of %s', (_, edit) => {
  openProject(placed('one', 0, 4.1, { ...film, end: 4.1 }));
  // Such speeds end between frames: 123 frames at speed 8 become 15.375. If a rounded length were
  // the basis of the next speed, the film wouldn't come back to exactly 4.1 seconds.
  for (const speed of [8, 0.9, 7, 1]) {
    edit(speed);
    recordEdit();
    expect([layer('one-film').video!.speed, layer('one').groupSpeed]).toEqual([speed, speed]);
  }
  expect(layer('one-film').timing).toEqual({ start: 0, end: 4.1 });
});

/** When each film is seen, in frames, and what it plays then. */
function rowOf(films: readonly ShownFilm[]): FilmRow {
  // Computed once for all films and then sliced, since drawing up a minute of frames is the costly
  // part. The films' ids are those of their groups.
  const all = played(60 * FPS);
  return new Map(
    films.map(({ id }) => {
      const { start, end } = layer(id).timing!;
      const [first, last] = [nearestFrame(start, FPS), nearestFrame(end!, FPS)];
      return [id, { first, last, moments: all.slice(first, last) }];
    }),
  );
}

test('whatever is done to a film, it shows and sounds like the right moments, and all others play as before', () => {
  const edits = { ...retimings, ...cuts };
  const found = foundWith(
    (random) => {
      const long = { ...film, duration: 60 };
      // The films start at seconds 2, 20 and 30 of a long file, so an edit can also draw them out
      // at their beginning. Group three lies a second behind group two, so that one gap is there
      // from the start.
      openProject([
        ...placed('one', 0, 4, { ...long, start: 2, end: 6 }),
        ...placed('two', 4, 6, { ...long, start: 20, end: 22 }),
        ...placed('three', 7, 9, { ...long, start: 30, end: 32 }),
      ]);
      // The test's own idea of what should play, kept apart from the session. Edits return the new
      // model of a film, and a cut can turn one film into several.
      let films: readonly ShownFilm[] = session.state.layers.flatMap(({ src, groupId, video }) =>
        src === file ? { id: groupId!, pieces: [video!] } : [],
      );
      // One entry for each step of the history, beginning with the opened project. An undo
      // compares the page with the entry that it returns to.
      const steps = [{ films, row: rowOf(films) }];
      const told: string[] = [];
      for (let tries = 0; tries < 10; tries++) {
        const isUndone = steps.length > 1 && random.chance(0.1);
        const name = isUndone ? 'undo' : random.pick(Object.keys(edits));
        const { id } = random.pick(films);
        if (isUndone) {
          steps.pop();
          // Undone by going straight to the earlier snapshot, so the next lines can look at the
          // result without waiting.
          const index = session.historyIndex - 1;
          goToStep(index, session.history[index] as Snapshot);
          films = steps.at(-1)!.films;
        } else {
          const next = edits[name]!(films.find((one) => one.id === id)!, random);
          // The edit doesn't suit this film, so nothing was changed. The try is used up all the
          // same.
          if (!next) continue;
          films = films.flatMap((one) => (one.id === id ? next : one));
        }
        told.push(isUndone ? name : `${name} of ${id}`);
        const row = rowOf(films);
        // After a new speed, start or end the later films may move. After a cut or an undo they
        // have to stay where they were.
        const others = { edited: isUndone ? undefined : id, follow: name in retimings };
        // First the films are held against the model, then the others against the last entry in
        // `steps`. After an undo that entry is already the older one, because the undone one was
        // popped.
        const wrong =
          films.map((one) => wrongFrame(one, row.get(one.id)!.moments)).find(Boolean) ??
          changeOfOthers(steps.at(-1)!.row, row, others);
        // Names the edits in order up to the failure, so that it can be followed by hand.
        if (wrong) return `${told.join(', ')}: ${wrong}`;
        if (isUndone) continue;
        // The same value again is no step.
        if (session.historyIndex < steps.length) steps.pop();
        steps.push({ films, row });
      }
      return undefined;
    },
    { runs: Number(RUNS), seed: Number(SEED) },
  );
  expect(found).toEqual([]);
});

/** Opens films, each with its sound in a group, within another group that shows a part of them. */
function openWithin(start: number, end: number, films: readonly Layer[]): void {
  // Only the groups move into the outer one. Films and sounds keep their own group, which gives
  // two levels.
  const clips = films.map((one) => (one.group ? { ...one, groupId: 'outer' } : one));
  const group = clip('outer', start, end, {
    group: true,
    groupTrimmed: true,
    groupSpeed: 1,
    src: GROUP_SOURCE,
  });
  openProject([...clips, group], { durationInFrames: 12 * FPS });
}

test('a group that cuts off a film shows as much of that as before when an earlier one, itself cut, gets shorter', () => {
  // The outer group shows two seconds of the first film and one second of the other.
  openWithin(0, 3, [...placed('one', 0, 4, film), ...placed('two', 2, 4, next)]);
  layer('one').timing = { start: 0, end: 2 };
  recordEdit();
  changeLiveVideo('one-film', { end: 1 });
  recordEdit();
  const seen = played().flatMap((frame) => frame.seen);
  // The first film loses a second and the next one moves up. The outer group has to get shorter
  // with it: at its old length it would show second 11 to 12 as well.
  expect(seen).toEqual([...run(0, 1), ...run(10, 11)].map((second) => expect.closeTo(second)));
});

test('a film that a group hides is still there, and hidden, at another speed, and the next one is seen as before', () => {
  // The outer group begins where the first film ends, so that one is hidden completely. Its new
  // length must not move what is visible.
  openWithin(4, 6, [...placed('one', 0, 4, film), ...placed('two', 4, 6, next)]);
  const before = played();
  for (const speed of [8, 0.9]) {
    changeLiveGroupSpeed('one', speed);
    recordEdit();
    expect([layer('one-film').video!.speed, played()]).toEqual([speed, before]);
  }
});

test.each<[string, VideoPatch]>([
  ['one-film', { reverse: true }],
  ['one-sound', { fadeIn: 0.5, fadeOut: 0.5 }],
])('%s can play otherwise also while its group hides all of it', (id, patch) => {
  // Once the group ends before its film begins at 4, and once it begins after the film has ended
  // at 8.
  for (const timing of [timeRange(0, 3), timeRange(9, 12)]) {
    openProject(placed('one', 4, 8, film));
    layer('one').timing = timing;
    recordEdit();
    changeLiveVideo(id, patch);
    expect(layer(id).video).toMatchObject(patch);
  }
});

test('a film of which hardly anything is left in a cut group is still seen for a frame', () => {
  openProject([...placed('one', 0, 4, film), ...placed('two', 4, 6, next)]);
  layer('one').timing = { start: 0, end: 1 };
  recordEdit();
  // Leaves a hundredth of a second, less than a third of a frame. It is rounded up to one frame,
  // not down to none.
  changeLiveVideo('one-film', { start: 0.99 });
  recordEdit();
  expect(played(2).map(({ seen }) => seen.length)).toEqual([1, 0]);
});

test('a film gets shorter by a typed start also in a group that ended between two frames', () => {
  // At speed 4 these 142 frames last 35.5. The new start takes away five frames of the file, which
  // leaves 137 / 4 = 34.25, and the clip's end goes up to frame 35.
  const length = 142 / FPS;
  openProject(placed('one', 0, length, { ...film, start: 1, end: 1 + length }));
  changeLiveGroupSpeed('one', 4);
  recordEdit();
  copyLastStep().change(() => changeLiveVideo('one-film', { start: 35 / FPS }));
  recordEdit();
  expect(layer('one-film').timing!.end! * FPS).toBeCloseTo(35);
});

test('a film whose beginning was cut off shows nothing of that at another speed', () => {
  openProject(placed('one', 4, 8, film), { durationInFrames: 12 * FPS });
  layer('one').timing = { start: 5, end: 8 };
  recordEdit();
  // The hidden second lasts 7.5 frames at speed 4, so the film's own beginning can't lie on a
  // frame. The first visible picture must be second 1 nevertheless, and not one shortly before it.
  for (const speed of [4, 0.9, 1.7]) {
    changeLiveGroupSpeed('one', speed);
    recordEdit();
    const { seen, heard } = played()[5 * FPS]!;
    for (const second of [...seen, ...heard]) expect(second).toBeCloseTo(1, 3);
  }
});

test('a caption that a cut group hides stays hidden when its film gets slower', () => {
  openProject([...placed('one', 0, 4, film), { ...caption, timing: { start: 3, end: 4 } }]);
  select('one');
  session.frame = 2 * FPS;
  splitAtPlayhead();
  changeLiveVideo('one-film', { speed: 0.5 });
  const hidden = layer('caption');
  // The half that is left doubles from two seconds to four. The caption began one second behind
  // the group's end and still does: 3 becomes 5 as 2 becomes 4.
  expect([groupWindow(session.state, hidden).end, hidden.timing!.start]).toEqual([4, 5]);
});

test.each([true, false])(
  'a film that was cut loses its pauses with its sound (moved together: %s)',
  (pack) => {
    openProject([...placed('one', 0, 4, film)], { durationInFrames: 12 * FPS });
    session.expandedGroups.add('one');
    select('one-film');
    for (const time of [1, 2, 3]) {
      session.frame = time * FPS;
      splitAtPlayhead();
    }
    const sound = session.state.layers.find(({ id }) => id === 'one-sound')!;
    // The second range runs across the film's cut at 3, so its picture consists of two parts while
    // the sound there was one.
    const keep: [number, number][] = [
      [0.5, 0.8],
      [2.2, 3.5],
    ];
    expect(keepClipParts(sound, keep, pack, { with: soundPartners(sound).pictures })).not.toBeNull();
    const kept = keep.map(([from, to]) => run(from, to));
    const frames = played().flatMap(({ seen, heard }, frame) =>
      seen.length || heard.length ? [{ seen, heard, frame }] : [],
    );
    expect(frames).toHaveLength(kept.flat().length);
    for (const [place, second] of kept.flat().entries()) {
      const { seen, heard, frame } = frames[place]!;
      // Moved together, the parts fill frames 0 to 47 without a gap. Otherwise they stay where
      // they were, and as the film starts at 0 its second is also the place on the timeline.
      expect(frame).toBe(pack ? place : Math.round(second * FPS));
      expect([seen, heard]).toEqual([[expect.closeTo(second)], [expect.closeTo(second)]]);
    }
  },
);

test('a film without its pauses has no empty frame at another speed, and is the same again at its own', () => {
  openProject(placed('one', 0, 4, film), { durationInFrames: 12 * FPS });
  const sound = layer('one-sound');
  // Pairs of frames that make five parts, of 11, 11, 7, 11 and 11 frames. Their odd lengths end
  // between frames at the speeds below: 11 frames at speed 4 last 2.75.
  const frames = [3, 14, 20, 31, 40, 47, 60, 71, 90, 101].map((frame) => frame / FPS);
  const keep = [0, 2, 4, 6, 8].map((at): [number, number] => [frames[at]!, frames[at + 1]!]);
  keepClipParts(sound, keep, true, { with: soundPartners(sound).pictures });
  const seen = () => played(Math.round(layer('one').timing!.end! * FPS)).map((frame) => frame.seen);
  const before = seen();
  for (const speed of [4, 0.5, 1.7, 1]) {
    changeLiveGroupSpeed('one', speed);
    recordEdit();
    expect(seen().map(({ length }) => length)).not.toContain(0);
  }
  // Back at speed 1 the seconds have to match those from before, so rounding at the other speeds
  // must not have added up.
  expect(seen()).toEqual(before.map(([second]) => [expect.closeTo(second!)]));
  // Parts that got speeds of their own end within a frame.
  for (const { id } of session.state.layers.filter(({ src }) => src === file)) {
    copyLastStep().change(() => changeLiveVideo(id, { speed: 1.7 }));
    recordEdit();
  }
  changeLiveGroupSpeed('one', 0.5);
  recordEdit();
  expect(seen().map(({ length }) => length)).not.toContain(0);
});

test.each([false, true])(
  'a film that ran backwards in its group sounds as before once it runs forwards again (muted: %s)',
  (muted) => {
    openProject(placed('one', 0, 4, film));
    changeLiveVideo('one-sound', { muted });
    for (const reverse of [true, undefined] as const) {
      changeLiveVideo('one-film', { reverse });
      expect(recordEdit()).toBe(true);
      const { seen, heard } = played()[FPS]!;
      // One second into the film it shows about 3 backwards and 1 forwards. Running backwards it
      // is silent, and afterwards it is heard again unless it had been muted before.
      expect([Math.round(seen[0]!), heard.length]).toEqual(reverse ? [3, 0] : [1, muted ? 0 : 1]);
    }
  },
);

test('a film that was cut while it ran backwards is heard again where a part of it runs forwards', () => {
  openProject(placed('one', 0, 4, film));
  session.expandedGroups.add('one');
  changeLiveVideo('one-film', { reverse: true });
  recordEdit();
  select('one-film');
  session.frame = FPS;
  splitAtPlayhead();
  // The first part plays 4 down to 3. Turned forwards it shows 3 to 4 with sound, while the second
  // part goes on backwards from 3 to 0 in silence.
  changeLiveVideo('one-film', { reverse: undefined });
  recordEdit();
  const moments = played(4 * FPS).map(({ seen, heard }) => [...seen, ...heard]);
  const forwards = run(3, 4).map((second) => [expect.closeTo(second), expect.closeTo(second)]);
  expect(moments.slice(0, FPS)).toEqual(forwards);
  expect(moments.slice(FPS)).toEqual(
    run(0, 3)
      .map((second) => [expect.closeTo(second)])
      .toReversed(),
  );
});

test('a part of a fast film is heard to its end once it runs forwards again in a group that hides its beginning', () => {
  openProject(placed('one', 0, 4, film));
  changeLiveGroupSpeed('one', 1.7);
  recordEdit();
  session.expandedGroups.add('one');
  select('one-film');
  // At speed 1.7 the cut at half a second falls on 0.85 of the file. The new end of 1.5 then lasts
  // 26.5 frames, so the part ends within a frame.
  session.frame = FPS / 2;
  splitAtPlayhead();
  const turn = (reverse?: true) => changeLiveVideo('one-film', { reverse });
  const trim = () => {
    layer('one').timing!.start = 12 / FPS;
  };
  for (const edit of [
    () => changeLiveVideo('one-film', { end: 1.5 }),
    () => turn(true),
    trim,
    () => turn(),
  ]) {
    edit();
    expect(recordEdit()).toBe(true);
  }
  const heard = played(2 * FPS).map((frame) => frame.heard.length);
  // From frame 12 on, where the trimmed group begins, there must be sound in each frame, also
  // where the first part meets the second.
  expect(heard.slice(12)).not.toContain(0);
});

test.each([
  ['its end', 4, 5],
  ['its beginning and its end', 5, 6.5],
])('a group that hides %s stays as long when a part of its film is turned round', (_, start, end) => {
  openProject(placed('one', 4, 8, film));
  session.expandedGroups.add('one');
  select('one-film');
  session.frame = 7 * FPS;
  splitAtPlayhead();
  // The first part of the film fills 4 to 7, so the group's end lies within the part that is
  // turned round.
  layer('one').timing = { start, end };
  recordEdit();
  changeLiveVideo('one-film', { reverse: true });
  recordEdit();
  expect(layer('one').timing).toEqual({ start, end });
});

test.each<[string, number, () => void]>([
  [
    'gets faster and then another start',
    2,
    () => {
      changeLiveGroupSpeed('one', 8);
      recordEdit();
      changeLiveVideo('one-film', { start: 0.003 });
    },
  ],
  ['ends within its last frame and gets slower', 43.7 / FPS, () => changeLiveGroupSpeed('one', 0.25)],
])('no black frame lies behind a film that %s', (_, end, edit) => {
  // The clip takes up whole frames even where the film ends within one: 43.7 frames get a clip of
  // 44. Slowed to a quarter the film lasts 174.8 frames, and a clip four times as long would end
  // on a black one.
  openProject(placed('one', 4, 4 + Math.ceil(end * FPS) / FPS, { ...film, end }));
  edit();
  recordEdit();
  const frames = played(nearestFrame(layer('one').timing!.end!, FPS)).slice(4 * FPS);
  expect(frames.map(({ seen }) => seen.length)).not.toContain(0);
});

test('what was cut off a fast film stays away when that gets another start and slows down', () => {
  openProject(placed('one', 0, 4, film), { durationInFrames: 12 * FPS });
  layer('one').timing = { start: 0, end: 1 };
  recordEdit();
  for (const patch of [{ speed: 7 }, { start: 0.3 }, { speed: 0.25 }]) {
    changeLiveVideo('one-film', patch);
    recordEdit();
  }
  // The group was cut at second 1. A later second would mean that the changes of speed and start
  // had brought back something from behind the cut.
  expect(Math.max(...played().flatMap(({ seen, heard }) => [...seen, ...heard]))).toBeLessThan(1);
});

test('after a change of the frame rate the next film moves with its sound, though it was put on the frame nearest to the end of the first', () => {
  const [first, ...others] = [
    clip('one', 0, 42.4 / 24, { src: file, video: { ...film, end: 42.4 / 24 } as never }),
    ...placed('two', 42 / 24, 90 / 24, next).filter(({ group }) => !group),
  ];
  const rows = others.map(({ groupId: _, ...one }) => (one.src === file ? { ...one, trackId: 'one' } : one));
  openProject([first!, ...rows], { fps: 24, durationInFrames: 300 });
  changeLiveVideo('one', { speed: 0.5 });
  recordEdit();
  const starts = ['two-film', 'two-sound'].map((id) => nearestFrame(layer(id).timing!.start, 24));
  // Picture and sound are on different tracks and have to arrive on the same frame.
  expect(starts).toEqual([84, 84]);
});

test.each<[string, number, Layer[], number]>([
  ['slower', 42, [], 0.7],
  ['faster', 44, [], 2],
  ['faster beside a caption', 43, [{ ...caption, timing: { start: 1, end: 1.2 } }], 2],
])(
  'after a change of the frame rate a film that gets %s still meets the next one on its track',
  (_, frames, others, speed) => {
    const end = frames / FPS;
    openProject([
      ...placed('one', 0, end, { ...film, end }),
      ...placed('two', end, end + 2, next),
      ...others,
    ]);
    // The times in seconds stay, so the meeting point is no longer on a frame: 42 frames at 30 a
    // second are 33.6 at 24.
    session.state = reframeProject(session.state, { ...session.state, fps: 24 }).project;
    recordEdit();
    changeLiveVideo('one-film', { speed });
    recordEdit();
    expect(layer('two').trackId).toBe('row');
    expect(hasGapBefore(layer('two'))).toBe(false);
  },
);

test('a film gets much slower with its sound, though that was cut into several parts', () => {
  const [picture, sound] = placed('one', 0, 4, film) as [Layer, Layer];
  openProject(
    [picture, sound].map((one) => ({ ...one, groupId: undefined })),
    { durationInFrames: 20 * FPS },
  );
  // The later cut comes first. The part in front of a cut keeps the id, so the same clip can be
  // selected again for the cut at 2.
  for (const second of [3, 2]) {
    select(sound.id);
    session.frame = second * FPS;
    splitAtPlayhead();
  }
  changeLiveVideo(picture.id, { speed: 0.25 });
  recordEdit();
  // Four seconds at a quarter of the speed last 16. The parts of the sound have to move apart as
  // they grow, without a gap or an overlap.
  for (const [frame, { seen, heard }] of played(16 * FPS).entries()) {
    expect([seen.length, heard.length], `frame ${frame}`).toEqual([1, 1]);
    expect(Math.abs(heard[0]! - seen[0]!)).toBeLessThan(1 / FPS);
  }
});

test.each([2, 0.5])(
  'later films keep their sounds when one that has lost its picture plays at speed %d',
  (speed) => {
    const rows = [...placed('one', 0, 4, film), ...placed('two', 4, 6, next)].filter(({ id }) =>
      id.includes('-'),
    );
    const free = rows.map(({ groupId: _, ...one }) => ({
      ...one,
      trackId: one.src === file ? 'films' : 'sounds',
    }));
    // Leaves out the first film's picture, so its sound is alone on the track in front of the
    // second film's sound.
    openProject(free.slice(1), { durationInFrames: 12 * FPS });
    changeLiveVideo('one-sound', { speed });
    expect(recordEdit()).toBe(true);
    expect(['two-film', 'two-sound'].map((id) => layer(id).timing)).toEqual([
      { start: 4, end: 6 },
      { start: 4, end: 6 },
    ]);
    // At speed 2 the sound gets shorter and can stay on its track. At half speed it lasts until 8
    // and would run into the next sound at 4, so it has to go to another track and the later film
    // stays.
    expect(layer('one-sound').trackId === layer('two-sound').trackId).toBe(speed > 1);
  },
);

/** What is seen plays with its sound, apart from a still of the first second. */
function expectInStep(): void {
  expect(recordEdit(), messages.at(-1)).toBe(true);
  const inOrder = (seconds: number[]) => seconds.sort((a, b) => a - b);
  const frames = played().map(({ seen, heard }) => ({ seen: inOrder(seen), heard: inOrder(heard) }));
  // Makes sure that the second film does play almost to its end. Without this, frames with neither
  // picture nor sound would pass the loop below.
  expect(frames.some(({ seen }) => seen.at(-1)! > 10.6)).toBe(true);
  for (const { seen, heard } of frames) {
    // A held frame has no sound. More pictures than sounds are accepted only if the one picture is
    // that still, at second 1.
    const isStill = seen.length > heard.length;
    if (!isStill) expect(heard).toEqual(seen.map((second) => expect.closeTo(second, 1)));
    else expect(seen).toEqual([expect.closeTo(1, 1)]);
  }
}

test.each<[string, () => void]>([
  ['its group gets faster', () => changeLiveGroupSpeed('two', 2)],
  ['its group gets slower', () => changeLiveGroupSpeed('two', 0.5)],
  ['it gets slower itself', () => changeLiveVideo('two-film', { speed: 0.5 })],
  ['its sound gets another start', () => changeLiveVideo('two-sound', { start: 10.5 })],
  [
    'the first half of its group gets another end',
    () => {
      session.state.layers = session.state.layers.filter(({ id }) => id !== 'caption');
      select('two');
      session.frame = 5 * FPS;
      splitAtPlayhead();
      changeLiveVideo('two-film', { end: 10.5 });
    },
  ],
  [
    'a film on another track gets another end',
    () => {
      // On a track of its own the group doesn't follow the first film there, but its film and
      // sound must still agree.
      layer('two').trackId = 'own';
      changeLiveVideo('one-film', { end: 3 });
    },
  ],
  ['the film before it shows a still', () => holdFrame(layer('one-film'), 1, 0.5)],
  [
    'the gap before it closes',
    () => {
      session.state.layers = session.state.layers.filter(({ id }) => id !== 'one-film' && id !== 'one-sound');
      closeGapBefore(layer('two'));
    },
  ],
])('a film that lies in a group without its sound stays in step with that when %s', (_, edit) => {
  const last = { ...film, start: 6, end: 8 };
  const rows = [...placed('one', 0, 4, film), ...placed('two', 4, 6, next), ...placed('three', 6, 8, last)];
  // The sounds all go onto one track outside of groups. Only the second film stays in its group,
  // with a caption, and the other two lie loose beside that group in the row.
  const clips = rows.flatMap(({ groupId, ...one }): Layer[] => {
    if (one.src === soundOf(file)) return [{ ...one, trackId: 'sounds' }];
    if (groupId === 'two') return [{ ...one, groupId }];
    return one.group && one.id !== 'two' ? [] : [{ ...one, trackId: 'row' }];
  });
  openProject([...clips, { ...caption, groupId: 'two', timing: { start: 4, end: 6 } }], {
    durationInFrames: 12 * FPS,
  });
  edit();
  expectInStep();
});

test.each<[string, () => void]>([
  ['that gets faster', () => changeLiveGroupSpeed('two', 2)],
  ['its sound gets slower', () => changeLiveVideo('two-sound', { speed: 0.5 })],
  ['the film before that gets another end', () => changeLiveVideo('one-film', { end: 3 })],
  [
    'the gap before that closes',
    () => {
      session.state.layers = session.state.layers.filter(({ id }) => !id.startsWith('one'));
      closeGapBefore(layer('two'));
    },
  ],
])('a film that was taken out of its group stays in step with its sound there when %s', (_, edit) => {
  openProject([...placed('one', 0, 4, film), ...placed('two', 4, 6, next)], { durationInFrames: 12 * FPS });
  // The reverse of the case above: the picture is loose and its sound stays behind in the group.
  relocateMembers(['two-film'], null);
  edit();
  expectInStep();
});

test('a film gets faster beside a longer sound that repeats, which goes on as it was', () => {
  const [one, sound] = placed('one', 0, 4, film);
  openProject(
    [
      { ...one!, timing: { start: 0, end: 2 } },
      { ...sound!, video: { ...sound!.video!, loop: true } },
    ].map(({ groupId: _, ...plain }) => plain),
  );
  changeLiveVideo('one-film', { speed: 2 });
  // Speed 2 halves the film's two seconds. The sound was already longer and repeats, so it isn't
  // cut or sped up along with the film.
  expect(session.state.layers.map(({ timing }) => timing!.end)).toEqual([1, 4]);
});

test.each<[string, () => void, [a: number, b: number, c: number]]>([
  ['gets faster', () => changeLiveVideo('a', { speed: 2 }), [2, 1, 4]],
  ['gets slower', () => changeLiveVideo('a', { speed: 0.5 }), [8, 7, 10]],
  ['begins later in its file', () => changeLiveVideo('a', { start: 1 }), [3, 2, 5]],
])('the next film goes on taking over from one that %s', (_, edit, expected) => {
  const more = { src: file, video: { ...film, hasAudio: false } as never };
  openProject([
    clip('a', 0, 4, { ...more, trackId: 'row' }),
    clip('c', 6, 8, { trackId: 'row' }),
    clip('b', 3, 7, { ...more, trackId: 'front', transitionIn: { from: 'a', type: 'dissolve' } }),
  ]);
  edit();
  recordEdit();
  savable(session.state);
  expect([layer('a').timing!.end, layer('b').timing!.start, layer('c').timing!.start]).toEqual(expected);
});

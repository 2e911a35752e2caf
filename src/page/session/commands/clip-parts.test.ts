/*
 * Exercises edits that must keep a film and the clip with its sound in step: freezing a frame,
 * cutting parts out, closing gaps and ripple deletion. Nothing stores the link in the fixtures; a
 * picture and its sound are paired by a shared media source and by when they play, so the tests
 * vary sources, times, tracks and groups. The tests work on the one shared `session`, which is
 * opened anew before each of them, and some replace that project with their own. After `holdFrame`
 * the tests call `finishEdit` themselves, whereas `rippleDelete` and `closeGapBefore` end their
 * own edit.
 */
import { beforeEach, expect, test } from 'vitest';
import { clipStart } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { savable, WAV } from '#core/document/testing.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { registerMedia, soundOf } from '#core/media/media-store.ts';
import { stepHistory } from '../history/history.ts';
import { panels } from '../panels.ts';
import { select, toggleMulti } from '../selection.ts';
import { session } from '../session.ts';
import { blindStage, clip, layer, openProject, track } from '../testing.ts';
import { closeGapBefore, rippleDelete } from './clip-commands.ts';
import { holdFrame, keepClipParts, soundPartners, spokenClip } from './clip-parts.ts';
import { finishEdit } from './commands.ts';
import { makeGroup, relocateMembers } from './group-commands.ts';

const video = { duration: 8, start: 0, end: 8, speed: 1, loop: false } as never;
const file = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
const ids = () => session.state.layers.map(({ id }) => id);

beforeEach(() => {
  openProject([
    clip('film', 1, 9, { src: file, video }),
    clip('other', 1, 2),
    clip('sound', 1, 9, { src: soundOf(file)!, video }),
  ]);
  panels.stage = blindStage();
});

// The copy has the same source and the same times as the film, so nothing tells which picture the
// sound belongs to. The result is then no picture at all, flagged as ambiguous, and not a list of
// both.
test('a sound finds the one picture that it belongs to', () => {
  expect(soundPartners(layer('sound'))).toMatchObject({
    pictures: [layer('film')],
    ambiguous: false,
    others: 0,
  });
  expect(soundPartners(layer('film'))).toMatchObject({ pictures: [], video: true });
  const copy = structuredClone(layer('film'));
  session.state.layers.push({ ...copy, id: 'copy' });
  expect(soundPartners(layer('sound'))).toMatchObject({ pictures: [], ambiguous: true });
});

test('what is said in a film is heard in its sound, unless that plays backwards', () => {
  layer('film').video!.hasAudio = false;
  expect([layer('film'), layer('sound')].map(spokenClip)).toEqual([layer('sound'), layer('sound')]);
  expect(spokenClip(layer('other'))).toBeUndefined();
  layer('sound').video!.reverse = true;
  expect(spokenClip(layer('film'))).toBeUndefined();
});

// Holding the frame at 3 for 2 seconds cuts 1–9 into 1–3 and 5–11, with the still between them.
// The next film moves from 9–17 to 11–19, and its effect range from 12–13 to 14–15.
test('a film that stands still for a while stays in step with its sound, and so do the films after it', () => {
  const next = registerMedia(new Blob(['next'], { type: 'video/mp4' }));
  const range = { id: 'r', clipId: 'next', start: 12, end: 13, effect: presetEffect('float'), enabled: true };
  openProject(
    [
      clip('film', 1, 9, { src: file, video }),
      clip('next', 9, 17, { src: next, video, trackId: 'film' }),
      clip('sound', 1, 9, { src: soundOf(file)!, video }),
      clip('nextSound', 9, 17, { src: soundOf(next)!, video, trackId: 'sound' }),
      clip('bell', 17, 18, { src: WAV, video, trackId: 'sound' }),
    ],
    {
      durationInFrames: 540,
      tracks: [{ id: 'film', name: '', effectTracks: [{ id: 'l', name: '', effects: [range] }] }],
    },
  );
  holdFrame(layer('film'), 3, 2);
  finishEdit();
  // Stills are left out, so both lists hold moving parts only. Sorting by start makes the
  // comparison independent of the order in which a split puts its parts into `layers`.
  const times = (isHeard: boolean) =>
    session.state.layers
      .filter(({ src, video }) => isAudioSource(src) === isHeard && video!.freeze === undefined)
      .map(({ timing }) => [timing!.start, timing!.end])
      .sort(([a], [b]) => a! - b!);
  const inStep = [
    [1, 3],
    [5, 11],
    [11, 19],
  ];
  expect([times(false), times(true)]).toEqual([inStep, [...inStep, [17, 18]]]);
  // The moved sound now covers 11–19 and would overlap the bell at 17–18. The bell keeps its time,
  // and the sound changes track.
  expect(track('film').effectTracks![0]!.effects).toMatchObject([{ start: 14, end: 15 }]);
  // The bell was in the way.
  expect(layer('nextSound').trackId).not.toBe(layer('bell').trackId);
  savable(session.state);
});

// The hold gives 1–3, a still at 3–5, and 5–11. Deleting the still pulls the last part to 3–9, and
// closing the gap before the first moves both by 1, to 0–2 and 2–8.
test('film and sound slide together when a still is taken out again and when a gap closes', () => {
  holdFrame(layer('film'), 3, 2);
  finishEdit();
  const { id } = session.state.layers.find((part) => part.video?.freeze !== undefined)!;
  rippleDelete([id]);
  closeGapBefore(layer('film'));
  // The clip `other` has no video and would count as a picture here, so `played` filters it out.
  const times = (isHeard: boolean) =>
    session.state.layers
      .filter(({ src, video: played }) => played && isAudioSource(src) === isHeard)
      .map(({ timing }) => timing);
  const inStep = [
    { start: 0, end: 2 },
    { start: 2, end: 8 },
  ];
  expect([times(false), times(true)]).toEqual([inStep, inStep]);
  savable(session.state);

  // Its sound goes by itself, and takes the later ones along then.
  rippleDelete(['film']);
  expect([times(false), times(true)]).toEqual([[{ start: 0, end: 6 }], inStep]);
  rippleDelete(['sound']);
  expect(times(true)).toEqual(times(false));
});

test('a film that shows on two tracks slides on one of them with the sound of that one', () => {
  const copies = ['film', 'copy'].flatMap((id) => [
    clip(`${id}-sound`, 1, 9, { src: soundOf(file)!, video }),
    clip(id, 1, 9, { src: file, video }),
  ]);
  openProject(copies);
  closeGapBefore(layer('copy'));
  const starts = session.state.layers.map((part) => [part.id, clipStart(part)]);
  expect(Object.fromEntries(starts)).toEqual({ film: 1, 'film-sound': 1, copy: 0, 'copy-sound': 0 });
});

test.each<[string, number[], number[]]>([
  ['picture', [0, 5, 10], [0, 10]],
  ['sound', [0, 10], [0, 5, 10]],
])('a freeze keeps film and sound in step where only the %s was cut before', (_, seenAt, heardAt) => {
  // Each part starts in its source at the same second as on the timeline, so the difference
  // between the two starts is exactly the delay that the freeze added.
  const parts = (id: string, src: string, edges: number[]) =>
    edges.slice(1).map((end, index) => {
      const start = edges[index]!;
      return clip(`${id}${index}`, start, end, {
        src,
        trackId: id,
        video: { duration: 10, start, end, loop: false } as never,
      });
    });
  openProject([...parts('film', file, seenAt), ...parts('sound', soundOf(file)!, heardAt)], {
    durationInFrames: 400,
  });
  holdFrame(layer('film0'), 2, 1);
  finishEdit();
  const moving = session.state.layers.filter((part) => part.video!.freeze === undefined);
  // Parts that start before the freeze at 2 have delay 0, later ones 1. With the picture cut at 5,
  // it plays from 0, 3 and 6 and the sound from 0 and 3, which makes five moving parts.
  for (const part of moving) {
    const late = clipStart(part) - part.video!.start;
    expect(late, part.id).toBeCloseTo(clipStart(part) < 2 ? 0 : 1);
  }
  expect(moving).toHaveLength(5);
});

test.each([
  ['film', 'copy', 8],
  ['copy', 'film', 8],
  // A closer view of some seconds of it, with or without a sound of its own.
  ['film', 'copy', 4],
  ['copy', 'film', 4],
  ['silent-copy', 'film', 4],
])('a freeze of a %s leaves the %s alone that plays at the same time, and its sound', (frozen, left, end) => {
  const play = (id: string, src: string, until: number) =>
    clip(id, 0, until, { src, video: { duration: 8, start: 0, end: until, loop: false } as never });
  const pair = (id: string, until: number) => [
    play(`${id}-sound`, soundOf(file)!, until),
    play(id, file, until),
  ];
  const copy = frozen === 'silent-copy' ? [play(frozen, file, end)] : pair('copy', end);
  openProject([...pair('film', 8), ...copy], { durationInFrames: 400 });
  holdFrame(layer(frozen), 2, 1);
  finishEdit();
  // The frozen clip keeps its id on the part before the still, so it ends at 2, while the clip
  // left alone keeps its full length. A silent copy has no sound layer to look up, hence the
  // condition below.
  const ends = (id: string) => [id, `${id}-sound`].map((one) => layer(one).timing!.end);
  expect(ends(left)).toEqual(Array(2).fill(left === 'film' ? 8 : end));
  if (frozen !== 'silent-copy') expect(ends(frozen)).toEqual([2, 2]);
});

test('cutting inside a group takes the empty end off it, and is one undo step', async () => {
  select('film');
  toggleMulti('other');
  makeGroup();
  const group = session.selectedId!;
  relocateMembers(['sound'], group);
  const before = ids();
  const steps = session.historyIndex;
  const { pictures, others } = soundPartners(layer('sound'));
  expect(others).toBe(1);
  // Seconds of the clip, not of the timeline, where it starts at 1. Of 8 seconds 3 stay, so 5 are
  // removed in two gaps, 2–4 and 5–8, and the group shrinks from 1–9 to 1–4. Film and sound become
  // two parts each, which with `other` and the group makes six layers.
  const keep: [number, number][] = [
    [0, 2],
    [4, 5],
  ];
  expect(keepClipParts(layer('sound'), keep, true, { with: pictures })).toEqual({ gaps: 2, removed: 5 });
  expect([layer(group).timing, session.selectedId, ids().length]).toEqual([{ start: 1, end: 4 }, 'sound', 6]);
  expect(session.historyIndex).toBe(steps + 1);
  savable(session.state);
  stepHistory(-1);
  // The undo does not show in the state at once, so the ids are polled before the group's timing
  // is read.
  await expect.poll(ids).toEqual(before);
  expect(layer(group).timing).toEqual({ start: 1, end: 9 });
});
